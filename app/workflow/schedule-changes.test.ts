import { Timestamp } from 'firebase/firestore';
import { expect, it, vi } from 'vitest';
import { detectClockOffset } from '../ground/clock';
import { beganAt } from '../stores/store-record';
import { phasesOver } from './day';
import {
  hoursToStore,
  isHour,
  isStoreOn,
  typedHours,
  wasShut,
  withHours,
  withPhaseSwitched,
  withStoreSwitched,
} from './schedule-changes';
import { DEFAULT_SCHEDULE, type Schedule } from './schedule-record';

const NOW = new Date(2026, 2, 24, 8);

it('if a store is switched off and on again, its shift phase stays off', () => {
  const withShift = withPhaseSwitched(DEFAULT_SCHEDULE, 'TURNO', true, NOW);
  const closed = withStoreSwitched(withShift, 'fisso', false, NOW);
  const open = withStoreSwitched(closed, 'fisso', true, NOW);
  const active = [closed, open].map(({ APERTURA, TURNO, CHIUSURA }) =>
    [APERTURA, TURNO, CHIUSURA].map((phase) => phase?.active),
  );
  expect(active).toEqual([
    [false, false, false],
    [true, false, true],
  ]);
  expect([closed, open].map((schedule) => isStoreOn(schedule, 'fisso'))).toEqual([false, true]);
});

it('if a store was off all day, that day counts as closed, even after it is on again', () => {
  const at = (day: number, hour: number) => new Date(2026, 2, day, hour);
  const closed = withStoreSwitched(DEFAULT_SCHEDULE, 'fisso', false, at(22, 23));
  const open = withStoreSwitched(closed, 'fisso', true, at(24, 7));
  const shut = (schedule: Schedule, day: number, { phases = [''], cleanings = [''] } = {}) =>
    wasShut(schedule, 'fisso', `2026-03-${day}`, { phases, cleanings });
  const nothing = { phases: [], cleanings: [] };
  expect([22, 23, 24].map((day) => shut(open, day, nothing))).toEqual([false, true, false]);
  expect([22, 23].map((day) => shut(closed, day, nothing))).toEqual([false, true]);
  expect(shut({ ...open, daily_mode: true, daily_h24: true }, 23, nothing)).toBe(true);
  // The store was cleaned on a day without phases. Once the store is switched on again, this counts as a closing day.
  expect([closed, open].map((schedule) => shut(schedule, 23, { phases: [] }))).toEqual([false, true]);
  expect(shut(open, 23, { cleanings: [] })).toBe(false);
});

it('switching a store on or off adds the phases that its schedule lacks', () => {
  expect(withStoreSwitched({ APERTURA: { start: 6 } }, 'fisso', true, NOW)).toEqual({
    ...{ APERTURA: { start: 6, active: true } },
    ...{ TURNO: { start: 14, end: 16, active: false }, CHIUSURA: { start: 18, end: 23, active: true } },
  });
  const van = withStoreSwitched({ SOSTA: { start: 5, end: 9 } }, 'mobile', false, NOW);
  const off = { active: false, attivo_prima: { dal: 0, al: NOW.getTime() } };
  expect(van.SOSTA).toEqual({ start: 5, end: 9, ...off });
  expect(van.FINE_CORSA).toEqual({ start: 0, end: 23, ...off });
  expect(isStoreOn(van, 'mobile')).toBe(false);
});

it.each([
  ['APERTURA', '0', '0', { start: 0, end: 11 }],
  ['APERTURA', '', '', { start: 7, end: 11 }],
  ['APERTURA', '08', '12:00', { start: 8, end: 12 }],
  ['CHIUSURA', '18', '0', { start: 18, end: 24 }],
  ['CHIUSURA', '18', '24', { start: 18, end: 24 }],
  ['CHIUSURA', '24', '2', { start: 0, end: 2 }],
  ['CHIUSURA', '18', '', { start: 18, end: 23 }],
  ['daily', '8', '0', { start: 8, end: 24 }],
] as const)('hours for %s, typed as "%s" and "%s", are read as %j', (phase, start, end, hours) => {
  expect(typedHours(phase, start, end)).toEqual(hours);
});

it('the user can type whole hours from 0 to 24, or leave the field empty', () => {
  const none = ['25', '99', '-1', '8:30', '11,45', '8.5', 'sera', '12 h'];
  expect([...none, '24', '0', '', ' 08 ', '8:00'].filter((typed) => !isHour(typed))).toEqual(none);
});

it.each([
  ['typed here', true, { start: 5, end: 9 }, { start: 7, end: 11 }],
  ['changed by a colleague', false, { start: 5, end: 9 }, { start: 5, end: 9 }],
  ['never stored', false, undefined, { start: 7, end: 11 }],
  ['stored without a valid end', false, { end: 0 }, { start: 7, end: 11 }],
])('saving keeps stored hours that the user has not changed: %s', (_, isTyped, stored, hours) => {
  expect(hoursToStore({ start: 7, end: 11 }, isTyped, stored)).toEqual(hours);
});

const DINNER: Schedule = { APERTURA: { start: 17, end: 19 }, CHIUSURA: { start: 22, end: 2 } };
const LUNCH: Schedule = { APERTURA: { start: 7, end: 11 }, CHIUSURA: { start: 13, end: 14 } };
const ALL_DAY: Schedule = { ...LUNCH, daily_mode: true };
const IN_THE_MORNING: Schedule = {
  ...DINNER,
  daily_mode: true,
  daily_h24: false,
  daily_start: 6,
  daily_end: 9,
};
const closingAt = (start: number, end: number): Schedule => ({ ...DINNER, CHIUSURA: { start, end } });
const closed = (schedule: Schedule) => withStoreSwitched(schedule, 'fisso', false, new Date(2026, 2, 24, 15));

const EACH = 'APERTURA 23, APERTURA 24, CHIUSURA 23, CHIUSURA 24';

it.each([
  ['the evening to noon', 17, DINNER, LUNCH, 'APERTURA 23, CHIUSURA 23'],
  ['tonight to an hour ago', 19, DINNER, closingAt(17, 18), 'APERTURA 23, APERTURA 24, CHIUSURA 23'],
  ['tonight to now', 23, DINNER, closingAt(18, 23), EACH],
  ['noon to the evening', 17, LUNCH, DINNER, EACH],
  ['noon to the afternoon', 19, LUNCH, { ...LUNCH, CHIUSURA: { start: 14, end: 15 } }, EACH],
  ['any hour to three phases', 17, ALL_DAY, LUNCH, ''],
  ['three phases to one in the morning', 17, DINNER, IN_THE_MORNING, 'APERTURA 23'],
])('no phase becomes missed by moving hours from %s', (_, hour, before, after, missed) => {
  const changed = withHours(before, after, new Date(2026, 2, 24, hour));
  const missedOn = (schedule: Schedule, ...days: number[]) =>
    phasesOver(
      schedule,
      new Date(2026, 3, 1),
      days.map((day) => `2026-03-${day}`),
    )
      .map(({ phase, day }) => `${phase} ${day.slice(8)}`)
      .join(', ');
  expect(missedOn(changed, 23, 24)).toBe(missed);
  expect(missedOn(changed, 25, 26)).toBe(missedOn(after, 25, 26));
});

it('changing the hours of a store that is off does not make it miss phases', () => {
  const off = closed(DINNER);
  const hours = {
    APERTURA: { ...off.APERTURA, ...LUNCH.APERTURA },
    CHIUSURA: { ...off.CHIUSURA, ...LUNCH.CHIUSURA },
  };
  const now = new Date(2026, 2, 27, 15);
  const changed = withHours(off, { ...off, ...hours }, now);
  expect(phasesOver(withStoreSwitched(changed, 'fisso', true, now), now)).toEqual([]);
});

it('a store can miss phases even if it was switched on by a device with a wrong clock', () => {
  const [now, nextYear] = [new Date(2026, 2, 24, 20), new Date(2027, 2, 24, 9)];
  vi.setSystemTime(now);
  detectClockOffset(new Headers({ date: now.toUTCString() }), +now);
  const { APERTURA } = withStoreSwitched(closed(LUNCH), 'fisso', true, nextYear);
  expect(phasesOver({ APERTURA }, now, ['2026-03-24'])).toHaveLength(1);
  expect(beganAt({ creato_il: Timestamp.fromDate(nextYear) })).toBe(0);
  vi.useRealTimers();
});

const opensAt = (start: number, end: number): Schedule => ({ ...DINNER, APERTURA: { start, end } });
const at = (day: number, hour: number) => new Date(2026, 2, day, hour);
const given = (schedule: Schedule, { APERTURA }: Schedule, now: Date) =>
  withHours(schedule, { ...schedule, APERTURA: { ...schedule.APERTURA, ...APERTURA } }, now);
const shut = withStoreSwitched(opensAt(11, 13), 'fisso', false, at(24, 10));

it.each([
  ['were put back the next day', given(given(DINNER, opensAt(6, 9), at(24, 12)), DINNER, at(25, 12))],
  [
    'were changed while it was shut for some hours',
    withStoreSwitched(given(shut, opensAt(6, 9), at(24, 16)), 'fisso', true, at(24, 20)),
  ],
])('an opening is not missed if its hours %s', (_, schedule) => {
  expect(phasesOver(schedule, at(25, 13), ['2026-03-24']).map(({ phase }) => phase)).toEqual(['CHIUSURA']);
});
