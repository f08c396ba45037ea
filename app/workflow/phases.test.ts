import { expect, it } from 'vitest';
import { dailyHours, hoursOf, isSignedLate, phaseOfRecord, stateAt } from './phases';
import { DEFAULT_SCHEDULE, type Schedule, scheduleFrom } from './schedule-record';

const at = (hour: number, minute = 0) => new Date(2026, 2, 24, hour, minute);

it.each([
  [
    'opening',
    { start: 7, end: 11 },
    { 6: 'waiting', 7: 'due', 10: 'due', 11: 'late', 12: 'late', 13: 'lost' },
  ],
  ['closing, until midnight of its day', { start: 18, end: 23 }, { 0: 'waiting', 22: 'due', 23: 'late' }],
  ['without an end, or with 0', { start: 0, end: 0 }, { 0: 'due', 22: 'due', 23: 'late' }],
  ['an end before its start', { start: 10, end: 8 }, { 9: 'waiting', 10: 'lost' }],
])('%s', (_, entry, states) => {
  for (const [hour, state] of Object.entries(states))
    expect(stateAt(hoursOf(entry), at(+hour, 59))).toBe(state);
});

const daily: Schedule = { ...DEFAULT_SCHEDULE, daily_mode: true, daily_h24: false, daily_end: 20 };

it.each<[string, string, Schedule, Date, boolean]>([
  ['in its last minute', 'APERTURA', DEFAULT_SCHEDULE, at(10, 59), false],
  ['without any grace', 'APERTURA', DEFAULT_SCHEDULE, at(11), true],
  ['a closing after midnight', 'CHIUSURA', DEFAULT_SCHEDULE, at(0, 10), false],
  ['a room between bookings', 'HK_FERMATA', DEFAULT_SCHEDULE, at(23), false],
  ['the one phase of a day, by its own hours', 'APERTURA', daily, at(19, 59), false],
  ['the one phase of a day, after them', 'APERTURA', daily, at(20), true],
  ['the one phase of a whole day', 'APERTURA', { ...daily, daily_h24: true }, at(23, 59), false],
])('signed late: %s', (_, phase, schedule, now, late) => {
  expect(isSignedLate(phase, schedule, now)).toBe(late);
});

it('gives the one phase of a day hours only where the store asks for them', () => {
  expect(dailyHours(daily)).toEqual({ start: 0, end: 20 });
  expect(dailyHours({ daily_mode: true })).toBeNull();
});

it('knows the one phase of a day by its older names', () => {
  expect(['Fase Unica', 'daily', 'GIORNALIERO', 'Chiusura', undefined].map(phaseOfRecord)).toEqual([
    ...['APERTURA', 'APERTURA', 'APERTURA'],
    ...['CHIUSURA', ''],
  ]);
});

it('settles whatever a stored schedule holds, and works with usual hours where there is nothing', () => {
  const odd = {
    APERTURA: { start: '8', end: null, active: 'no' },
    TURNO: 'x',
    daily_mode: true,
    daily_end: {},
  };
  expect(scheduleFrom(odd as never)).toEqual({ APERTURA: { start: 8 }, daily_mode: true });
  expect([undefined, {}, { CHIUSURA: null }].map((stored) => scheduleFrom(stored as never))).toEqual(
    Array(3).fill(DEFAULT_SCHEDULE),
  );
});
