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

/**
 * The schedule of a store that is switched off at the first of these hours, on at the second, and so on. Hour 0 is
 * 00:00 on 24 March.
 */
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
])('at %s with %j, the phase to do is %s, and the states are "%s"', (now, schedule, phase, states) => {
  expect(phaseNow(schedule, now, nothing)).toBe(phase);
  const day = phasesOfDay(schedule, nothing, now);
  expect(day.map(({ state }) => state).join(' ')).toBe(states);
});

it('phases show as loading until the records arrive, and a completed phase is never late', () => {
  expect(phasesOfDay(DEFAULT_SCHEDULE, null, at(9)).map(({ state }) => state)).toEqual([
    'loading',
    'loading',
  ]);
  expect(phasesOfDay(DEFAULT_SCHEDULE, signed('APERTURA 2026-03-24'), at(12))[0]?.state).toBe('completed');
});

it('of two phases due now, the home screen offers the unsigned one', () => {
  const overlapping: Schedule = { ...withShift, TURNO: { start: 10, end: 12 } };
  const done = ['APERTURA 2026-03-24', 'TURNO 2026-03-24'];
  const phases = [[], done.slice(0, 1), done].map((ofDay) =>
    phaseNow(overlapping, at(10, 30), signed(...ofDay)),
  );
  expect(phases).toEqual(['APERTURA', 'TURNO', 'APERTURA']);
});

it('a store created in the afternoon has not missed its morning phase', () => {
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
  [
    'nothing new within the grace period',
    DEFAULT_SCHEDULE,
    '2026-03-24T12:59',
    ['APERTURA 23', 'CHIUSURA 23'],
  ],
  [
    'the opening after its grace period',
    DEFAULT_SCHEDULE,
    '2026-03-24T13:00',
    ['APERTURA 23', 'APERTURA 24', 'CHIUSURA 23'],
  ],
  ['no closing before 01:00', DEFAULT_SCHEDULE, '2026-03-25T00:59', ['APERTURA 24']],
  ['the closing from 01:00 on', DEFAULT_SCHEDULE, '2026-03-25T01:00', ['APERTURA 24', 'CHIUSURA 24']],
  ['only the opening, just after a 23-hour day', DEFAULT_SCHEDULE, '2026-03-30T00:30', ['APERTURA 29']],
  ['a night phase from 03:00 of a 23-hour day', allNight, '2026-03-29T03:00', ['APERTURA 28', 'APERTURA 29']],
  ['no night phase before 03:00 of a 25-hour day', allNight, '2026-10-25T02:59', ['APERTURA 24']],
  ['no phase that lasts all day', daily, '2026-03-24T23:59', []],
  ['the single daily phase, by its hours', inHours, '2026-03-24T16:00', ['APERTURA 23', 'APERTURA 24']],
  ['nothing in a closed store', { ...inHours, APERTURA: { active: false } }, '2026-03-24T16:00', []],
  ['no phase of a day on which the store was off', reopenedAt(8), '2026-03-24T13:00', ['APERTURA 24']],
  [
    'a closing that ended before the store was switched off',
    switchedAt(-0.5, 8),
    '2026-03-24T12:00',
    ['APERTURA 23', 'CHIUSURA 23'],
  ],
  [
    'no closing that had not ended when the store was switched off',
    switchedAt(-1.5, 8),
    '2026-03-24T12:00',
    ['APERTURA 23'],
  ],
  [
    'no days off, even if the store is switched on twice',
    switchedAt(-48, 8, 8.1, 8.2),
    '2026-03-24T12:00',
    [],
  ],
  ['only phases that the schedule names', { CHIUSURA: { end: 12 } }, '2026-03-24T09:00', ['CHIUSURA 23']],
])('phases whose deadline has passed: %s', (_, schedule, now, over) => {
  vi.stubEnv('TZ', 'Europe/Rome');
  const found = phasesOver(schedule, new Date(now));
  expect(found.map(({ phase, day }) => `${phase} ${day.slice(-2)}`)).toEqual(over);
});
