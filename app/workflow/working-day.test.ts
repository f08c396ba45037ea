import { expect, test } from 'vitest';
import { companyDay } from '../ground/clock';
import { state } from '../ground/state';
import { dayOfOpened, dayToSign } from './completed-today';
import { dayOfPhase, phaseNow, phasesOfDay, phasesOver } from './day';
import { lostPhaseRecords } from './lost-phase-record';
import { deadlineOf } from './phases';
import { CONFIG_FASI, DEFAULT_SCHEDULE, type Schedule } from './schedule-record';
import { type Workplace, workingDay, workingHours } from './working-day';

const fixed = (schedule: Schedule): Workplace => ({
  type: 'fisso',
  schedule: { ...DEFAULT_SCHEDULE, ...schedule },
});

const PLACES = {
  trattoria: fixed({}),
  pizzeria: fixed({ APERTURA: { start: 17, end: 19 }, CHIUSURA: { start: 23, end: 2 } }),
  bar: fixed({ CHIUSURA: { start: 1, end: 4 } }),
  disco: fixed({ APERTURA: { start: 21, end: 23 }, CHIUSURA: { start: 5, end: 7 } }),
  bakery: fixed({ APERTURA: { start: 3, end: 6 }, CHIUSURA: { start: 13, end: 15 } }),
  // The closing's grace period only ends after the next opening has begun.
  kiosk: fixed({ APERTURA: { start: 5, end: 8 }, CHIUSURA: { start: 22, end: 4 } }),
  'one phase': fixed({ daily_mode: true, daily_h24: false, daily_start: 10, daily_end: 23 }),
  'one phase at night': fixed({ daily_mode: true, daily_h24: false, daily_start: 18, daily_end: 4 }),
  'around the clock': fixed({ daily_mode: true, daily_h24: false, daily_start: 8, daily_end: 8 }),
  'night and day': fixed({ daily_mode: true }),
  van: { type: 'mobile', schedule: {} },
  room: { type: 'rooms', schedule: { daily_mode: true } },
} satisfies Record<string, Workplace>;

test.each<[keyof typeof PLACES, hour: string]>([
  ['trattoria', '04:00'],
  ['pizzeria', '04:00'],
  ['bar', '06:00'],
  ['disco', '09:00'],
  ['bakery', '03:00'],
  ['kiosk', '05:00'],
  ['one phase', '04:00'],
  ['one phase at night', '06:00'],
  ['around the clock', '08:00'],
  ['night and day', '04:00'],
  ['van', '00:00'],
  ['room', '00:00'],
])('the working day of "%s" begins at %s', (name, hour) => {
  // A normal day, the first of a month, a leap day and the day after, and both clock changes.
  for (const day of ['2026-03-24', '2026-04-01', '2028-02-29', '2028-03-01', '2026-03-29', '2026-10-25']) {
    const begins = new Date(`${day}T${hour}`);
    const before = new Date(+begins - 1);
    const [eve] = [new Date(+new Date(`${day}T12:00`) - 86_400_000).toISOString().slice(0, 10)];
    const place = PLACES[name];
    expect([workingDay(before, place), workingDay(begins, place)]).toEqual([eve, day]);
    expect([workingHours(eve, place)[1], workingHours(day, place)[0]]).toEqual([before, begins]);
  }
});

test.each<[string, keyof typeof PLACES, 'APERTURA' | 'CHIUSURA', now: string, day: string, signed?: string]>([
  ['in the evening', 'trattoria', 'CHIUSURA', '24T23:30', '24'],
  ['shortly after midnight', 'trattoria', 'CHIUSURA', '25T00:40', '24'],
  ['at closing time', 'pizzeria', 'CHIUSURA', '25T01:30', '24'],
  ['in the morning', 'disco', 'CHIUSURA', '25T05:30', '24'],
  ['during the next opening', 'kiosk', 'CHIUSURA', '25T05:30', '24'],
  ['during the next opening, signed before', 'kiosk', 'CHIUSURA', '25T05:30', '25', '24'],
  ['the single phase after midnight', 'one phase', 'APERTURA', '25T00:20', '24'],
  ['the single phase, signed before', 'one phase', 'APERTURA', '25T00:20', '24', '24'],
  ['the single phase in the morning', 'one phase', 'APERTURA', '25T04:10', '25'],
  ['a night shift, the first to sign', 'night and day', 'APERTURA', '25T00:20', '24'],
  ['a night shift, signed before', 'night and day', 'APERTURA', '25T00:20', '25', '24'],
  ['an early shift', 'night and day', 'APERTURA', '25T04:10', '25'],
])('%s, "%s" signs %s at %s for the %sth', (_, name, phase, now, day, signed) => {
  const isSigned = (_phase: string, of: string) => of === `2026-03-${signed}`;
  const { schedule } = PLACES[name];
  expect(dayOfPhase(phase, schedule, new Date(`2026-03-${now}`), isSigned)).toBe(`2026-03-${day}`);
});

test.each<
  [string, keyof typeof PLACES, phase: string, since: string, now: string, opened: string, belongs: string]
>([
  ['an evening', 'trattoria', 'CHIUSURA', '24T22:50', '25T01:10', '24', '24'],
  ['an evening that was left open', 'trattoria', 'CHIUSURA', '24T22:50', '25T08:00', '24', '25'],
  ['an evening whose grace ends with its day', 'pizzeria', 'CHIUSURA', '25T03:50', '25T04:02', '24', '24'],
  ['a long evening', 'pizzeria', 'CHIUSURA', '24T23:10', '25T04:20', '24', '24'],
  ['an evening during the next opening', 'kiosk', 'CHIUSURA', '25T05:50', '25T06:05', '24', '24'],
  ['an opening', 'bakery', 'APERTURA', '24T07:50', '24T08:20', '24', '24'],
  ['an opening that was left open', 'bakery', 'APERTURA', '24T04:30', '25T03:10', '24', '25'],
  ['the single phase', 'one phase at night', 'APERTURA', '25T05:50', '25T06:05', '24', '24'],
  [
    'a single phase that lasts until it starts again',
    'around the clock',
    'APERTURA',
    '25T07:50',
    '25T08:10',
    '24',
    '24',
  ],
  ['the same, left open', 'around the clock', 'APERTURA', '24T08:10', '25T08:10', '24', '25'],
  ['a night shift', 'night and day', 'APERTURA', '25T03:50', '25T04:10', '24', '24'],
  ['a check that was left open', 'night and day', 'APERTURA', '24T15:00', '25T04:10', '24', '25'],
  ['the end of a trip', 'van', 'FINE_CORSA', '24T23:50', '25T00:10', '24', '24'],
  ['the beginning of a trip, left open', 'van', 'INIZIO_CORSA', '24T08:00', '25T00:30', '24', '25'],
  ['a cleaning', 'room', 'APERTURA', '24T23:50', '25T00:10', '24', '24'],
  ['a cleaning that was left open', 'room', 'APERTURA', '24T10:00', '25T00:30', '24', '25'],
])(
  '%s: "%s" opens %s at %s, signs it at %s: days %s and %s',
  (_, name, phase, since, now, opened, belongs) => {
    const { type, schedule } = PLACES[name];
    state.CURRENT_LOCALE_TYPE = type!;
    CONFIG_FASI.value = schedule;
    const opening = new Date(`2026-03-${since}`);
    const day = dayToSign(phase, opening);
    const signed = dayOfOpened({ phase, since: opening, day }, new Date(`2026-03-${now}`));
    expect([day, signed]).toEqual([`2026-03-${opened}`, `2026-03-${belongs}`]);
  },
);

const HALF_AN_HOUR = 30 * 60_000;

// Every half hour for 30 hours from noon: a normal day, a month's end, a leap day and both clock changes.
test.each(['2026-03-24', '2026-01-31', '2028-02-29', '2026-03-28', '2026-10-24'])(
  'on %s, each phase of a fixed store can either be signed or counts as missed',
  (day) => {
    const from = new Date(`${day}T12:00`).getTime();
    const moments = Array.from({ length: 60 }, (_, place) => new Date(from + place * HALF_AN_HOUR));
    for (const [name, { type, schedule }] of Object.entries(PLACES)) {
      if (type !== 'fisso') continue;
      const duties = phasesOver(schedule, new Date(from + 200 * HALF_AN_HOUR), [day]);
      for (const { phase, hours } of duties)
        for (const now of moments) {
          const isOver = phasesOver(schedule, now, [day]).some((one) => one.phase === phase);
          const canBeSigned =
            now < deadlineOf(day, hours) && dayOfPhase(phase, schedule, now, () => false) === day;
          expect([name, phase, now, isOver]).toEqual([name, phase, now, !canBeSigned]);
          // In a store with several phases a day, the home screen offers one of them. Its list of the day must also
          // show this phase as due or late.
          const offered = phaseNow(schedule, now, () => false);
          const line = phasesOfDay(schedule, () => false, now).find((one) => one.phase === offered);
          if (offered && !schedule.daily_mode) expect(line?.state).toMatch(/due|late/);
        }
      for (const { phase, hours } of duties) {
        const lost = lostPhaseRecords({ store: name, phase, hours, day, isDaily: false }, '');
        expect(companyDay(lost.registerCopy.timestamp)).toBe(day);
      }
    }
  },
);
