import { expect, it } from 'vitest';
import { dailyHours, hoursIn, hoursOf, isSignedLate, phaseOfRecord, stateOn } from './phases';
import { DEFAULT_SCHEDULE, type Schedule, scheduleFrom } from './schedule-record';

const DAY = '2026-03-24';
const at = (hour: number, minute = 0) => new Date(2026, 2, 24, hour, minute);

it.each([
  [
    'opening',
    { start: 7, end: 11 },
    { 6: 'waiting', 7: 'due', 10: 'due', 11: 'late', 12: 'late', 13: 'lost' },
  ],
  [
    'closing, also after midnight',
    { start: 18, end: 23 },
    { 0: 'waiting', 22: 'due', 23: 'late', 24: 'late', 25: 'lost' },
  ],
  ['no end, or an end of 0', { start: 0, end: 0 }, { 0: 'due', 22: 'due', 23: 'late', 24: 'lost' }],
  ['until midnight', { start: 18, end: 24 }, { 23: 'due', 24: 'late', 26: 'lost' }],
  ['until 02:00', { start: 18, end: 2 }, { 2: 'waiting', 23: 'due', 25: 'due', 27: 'late', 28: 'lost' }],
  ['until it starts again', { start: 10, end: 9 }, { 9: 'waiting', 32: 'due', 33: 'late', 34: 'lost' }],
])('a phase is due in its hours, then late, then missed: %s', (_, entry, states) => {
  for (const [hour, state] of Object.entries(states))
    expect([hour, stateOn(DAY, hoursOf(entry), at(+hour, 59))]).toEqual([hour, state]);
});

const nightClub = { APERTURA: { start: 18, end: 20 }, CHIUSURA: { start: 5, end: 7 } };

const daily: Schedule = { ...DEFAULT_SCHEDULE, daily_mode: true, daily_h24: false, daily_end: 20 };

it.each<[string, string, Schedule, Date, boolean]>([
  ['in its last minute', 'APERTURA', DEFAULT_SCHEDULE, at(10, 59), false],
  ['right after its end', 'APERTURA', DEFAULT_SCHEDULE, at(11), true],
  ['a closing after midnight', 'CHIUSURA', DEFAULT_SCHEDULE, at(24, 10), true],
  [
    'a closing until 02:00, one minute before',
    'CHIUSURA',
    { CHIUSURA: { start: 18, end: 2 } },
    at(25, 59),
    false,
  ],
  ['a closing until 02:00, at its end', 'CHIUSURA', { CHIUSURA: { start: 18, end: 2 } }, at(26), true],
  ['a vehicle at night', 'FINE_CORSA', { FINE_CORSA: { start: 0, end: 23 } }, at(23, 30), false],
  ['a room, at any hour', 'HK_FERMATA', DEFAULT_SCHEDULE, at(23), false],
  ['the single daily phase, within its hours', 'APERTURA', daily, at(19, 59), false],
  ['the single daily phase, after its hours', 'APERTURA', daily, at(20), true],
  ['the single daily phase, due all day', 'APERTURA', { ...daily, daily_h24: true }, at(23, 59), false],
])('whether a signature counts as late: %s', (_, phase, schedule, now, late) => {
  expect(isSignedLate(phase, DAY, schedule, now)).toBe(late);
});

it.each<[string, 'TURNO' | 'CHIUSURA', Schedule, number, number]>([
  ['an evening closing', 'CHIUSURA', DEFAULT_SCHEDULE, 18, 23],
  ['an evening closing until 02:00', 'CHIUSURA', { CHIUSURA: { start: 18, end: 2 } }, 18, 26],
  ['a closing at night', 'CHIUSURA', { CHIUSURA: { start: 1, end: 4 } }, 25, 28],
  ['the morning closing of a night club', 'CHIUSURA', nightClub, 29, 31],
  ['a closing at any hour', 'CHIUSURA', { CHIUSURA: { start: 0, end: 23 } }, 0, 23],
  ['a shift at night', 'TURNO', { TURNO: { start: 0, end: 2 } }, 24, 26],
  ['a shift before the opening', 'TURNO', { TURNO: { start: 5, end: 7 } }, 5, 7],
])('hours of %s count from the midnight of its day', (_, phase, schedule, start, end) => {
  expect(hoursIn(schedule, phase)).toEqual({ start, end });
});

it('the single daily phase has hours only if the store sets them', () => {
  expect(dailyHours(daily)).toEqual({ start: 0, end: 20 });
  expect(dailyHours({ daily_mode: true })).toBeNull();
});

it('older names of the single daily phase are recognised', () => {
  expect(['Fase Unica', 'daily', 'GIORNALIERO', 'Chiusura', undefined].map(phaseOfRecord)).toEqual([
    ...['APERTURA', 'APERTURA', 'APERTURA'],
    ...['CHIUSURA', ''],
  ]);
});

it('invalid values of a schedule are dropped, and one without valid values gets the default hours', () => {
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
