import { afterEach, expect, it, vi } from 'vitest';
import { phaseNow, phasesOfDay, phasesOver } from './day';
import { withStoreSwitched } from './schedule-changes';
import { DEFAULT_SCHEDULE, type Schedule } from './schedule-record';

const at = (hour: number, minute = 0) => new Date(2026, 2, 24, hour, minute);
const withShift: Schedule = { ...DEFAULT_SCHEDULE, TURNO: { start: 14, end: 16 } };
const daily: Schedule = { ...DEFAULT_SCHEDULE, daily_mode: true };
const inHours: Schedule = { ...daily, daily_h24: false, daily_start: 8, daily_end: 14 };

const nothing = () => false;
const signed =
  (...phases: string[]) =>
  (phase: string, day: string) =>
    phases.includes(`${phase} ${day}`);

/** A store that was switched off and on in turn, in hours of the day. */
const switchedAt = (...hours: number[]) =>
  hours.reduce<Schedule>(
    (schedule, hour, turn) => withStoreSwitched(schedule, 'fisso', turn % 2 === 1, at(0, hour * 60)),
    DEFAULT_SCHEDULE,
  );
const reopenedAt = (hour: number) => switchedAt(-48, hour);

it.each([
  [at(0, 30), DEFAULT_SCHEDULE, 'CHIUSURA', 'lost late'],
  [at(1, 30), DEFAULT_SCHEDULE, null, 'lost lost'],
  [at(6, 30), DEFAULT_SCHEDULE, null, 'waiting waiting'],
  [at(12, 30), DEFAULT_SCHEDULE, 'APERTURA', 'late waiting'],
  [at(13), DEFAULT_SCHEDULE, null, 'lost waiting'],
  [at(14), reopenedAt(13), null, 'waiting'],
  [at(17, 59), withShift, 'TURNO', 'lost late waiting'],
  [at(23, 59), withShift, 'CHIUSURA', 'lost lost late'],
  [at(3), daily, 'APERTURA', 'due'],
  [at(0, 20), inHours, 'APERTURA', 'lost'],
  [at(7), inHours, 'APERTURA', 'waiting'],
  [at(14), inHours, 'APERTURA', 'late'],
  [at(16), inHours, 'APERTURA', 'lost'],
])('%s', (now, schedule, phase, states) => {
  expect(phaseNow(schedule, now, nothing)).toBe(phase);
  const day = phasesOfDay(schedule, nothing, now);
  expect(day.map(({ state }) => state).join(' ')).toBe(states);
});

it('knows nothing of a day before its records have come, and keeps what is done from being late', () => {
  expect(phasesOfDay(DEFAULT_SCHEDULE, null, at(9)).map(({ state }) => state)).toEqual([
    'loading',
    'loading',
  ]);
  expect(phasesOfDay(DEFAULT_SCHEDULE, signed('APERTURA 2026-03-24'), at(12))[0]?.state).toBe('completed');
});

it('sees to what is due before what is done', () => {
  const overlapping: Schedule = { ...withShift, TURNO: { start: 10, end: 12 } };
  const done = ['APERTURA 2026-03-24', 'TURNO 2026-03-24'];
  const phases = [[], done.slice(0, 1), done].map((ofDay) =>
    phaseNow(overlapping, at(10, 30), signed(...ofDay)),
  );
  expect(phases).toEqual(['APERTURA', 'TURNO', 'APERTURA']);
});

it('tells a store that opened in the afternoon of no phase missed in the morning', () => {
  const [first] = phasesOfDay(DEFAULT_SCHEDULE, nothing, at(17), at(16).getTime());
  expect(first?.phase).toBe('CHIUSURA');
});

afterEach(() => void vi.unstubAllEnvs());

const allNight: Schedule = {
  ...DEFAULT_SCHEDULE,
  APERTURA: { start: 0, end: 1 },
  CHIUSURA: { active: false },
};

it.each([
  ['nothing new within the grace', DEFAULT_SCHEDULE, '2026-03-24T12:59', ['APERTURA 23', 'CHIUSURA 23']],
  [
    'the opening after it',
    DEFAULT_SCHEDULE,
    '2026-03-24T13:00',
    ['APERTURA 23', 'APERTURA 24', 'CHIUSURA 23'],
  ],
  ['no closing in its own night', DEFAULT_SCHEDULE, '2026-03-25T00:59', ['APERTURA 24']],
  ['the closing from one on', DEFAULT_SCHEDULE, '2026-03-25T01:00', ['APERTURA 24', 'CHIUSURA 24']],
  ['the day before a short one', DEFAULT_SCHEDULE, '2026-03-30T00:30', ['APERTURA 29']],
  ['a night phase once the clock says three', allNight, '2026-03-29T03:00', ['APERTURA 28', 'APERTURA 29']],
  ['a night phase not before three in a long night', allNight, '2026-10-25T02:59', ['APERTURA 24']],
  ['no phase that lasts all day', daily, '2026-03-24T23:59', []],
  ['the one phase of a day by its hours', inHours, '2026-03-24T16:00', ['APERTURA 23', 'APERTURA 24']],
  ['nothing in a closed store', { ...inHours, APERTURA: { active: false } }, '2026-03-24T16:00', []],
  ['nothing of the day on which the store was closed', reopenedAt(8), '2026-03-24T13:00', ['APERTURA 24']],
  [
    'the evening on which it was closed late',
    switchedAt(-0.5, 8),
    '2026-03-24T12:00',
    ['APERTURA 23', 'CHIUSURA 23'],
  ],
  ['no evening on which it was closed before', switchedAt(-1.5, 8), '2026-03-24T12:00', ['APERTURA 23']],
  ['nothing of days off that a second try follows', switchedAt(-48, 8, 8.1, 8.2), '2026-03-24T12:00', []],
  [
    'no phase that the schedule does not name',
    { CHIUSURA: { end: 12 } },
    '2026-03-24T09:00',
    ['CHIUSURA 23'],
  ],
])('is over: %s', (_, schedule, now, over) => {
  vi.stubEnv('TZ', 'Europe/Rome');
  const found = phasesOver(schedule, new Date(now));
  expect(found.map(({ phase, day }) => `${phase} ${day.slice(-2)}`)).toEqual(over);
});
