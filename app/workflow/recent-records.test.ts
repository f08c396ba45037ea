import { Timestamp } from 'firebase/firestore';
import { afterEach, expect, test, vi } from 'vitest';
import { detectClockOffset } from '../ground/clock';
import type { StoredChecklist } from './checklist-record';
import {
  isOutAtNight,
  isSignedOn,
  isStillAsLeft,
  lastVehicleSignature,
  recentRecords,
} from './recent-records';

afterEach(() => vi.useRealTimers());

const at = (day: number, hour: number) => new Date(2026, 2, day, hour);
const record = (fase: string, moment: Date, is_lost = false) =>
  ({ fase, is_lost, timestamp: Timestamp.fromDate(moment) }) as StoredChecklist;

test.each([
  ['CHIUSURA', 23, true],
  ['CHIUSURA', 24, false],
  ['APERTURA', 23, true],
  ['APERTURA', 24, false],
])('%s was signed on the %ith, not just recorded as missed: %s', (phase, day, isSigned) => {
  recentRecords.value = new Map([
    ['a', record('CHIUSURA', at(23, 23))],
    ['b', record('APERTURA', at(23, 13), true)],
    ['c', record('Fase Unica', at(23, 10))],
    ['d', record('APERTURA', at(24, 13), true)],
  ]);
  expect(isSignedOn(phase, `2026-03-${day}`)).toBe(isSigned);
});

test('if a vehicle ends a trip after midnight, its next trip that day still has to be ended', () => {
  const records: [string, StoredChecklist][] = [['a', record('FINE_CORSA', at(24, 0))]];
  const hasEnded = () => {
    recentRecords.value = new Map(records);
    return isSignedOn('FINE_CORSA', '2026-03-24');
  };
  expect(hasEnded()).toBe(true);
  records.push(['b', record('INIZIO_CORSA', at(24, 6))]);
  expect(hasEnded()).toBe(false);
  records.push(['c', record('FINE_CORSA', at(24, 19))]);
  expect(hasEnded()).toBe(true);
});

const setTime = (moment: Date) => {
  vi.setSystemTime(moment);
  detectClockOffset(new Headers({ date: moment.toUTCString() }), +moment);
};

test('a signature dated in the future by a wrong clock counts only once that time has come', () => {
  recentRecords.value = new Map([['a', record('CHIUSURA', at(24, 22))]]);
  setTime(at(24, 10));
  expect(isSignedOn('CHIUSURA', '2026-03-24')).toBe(false);
  setTime(at(24, 23));
  expect(isSignedOn('CHIUSURA', '2026-03-24')).toBe(true);
});

test('a trip has not ended if a wrong clock has dated its end in the future', () => {
  setTime(at(24, 17));
  recentRecords.value = new Map([
    ['a', record('FINE_CORSA', at(24, 7))],
    ['b', record('INIZIO_CORSA', at(24, 16))],
    ['c', record('FINE_CORSA', at(24, 23))],
  ]);
  expect(lastVehicleSignature()).toBe(+at(24, 16));
  expect(isOutAtNight()).toBe(true);
});

test('the latest signature of a vehicle counts, whichever phase was signed', () => {
  setTime(at(24, 17));
  const records = [record('FINE_CORSA', at(23, 19)), record('INIZIO_CORSA', at(24, 8))];
  recentRecords.value = new Map(records.map((one, place) => [String(place), one]));
  expect(lastVehicleSignature()).toBe(+at(24, 8));
  recentRecords.value = new Map([...recentRecords.value, ['stop', record('DESTINAZIONE', at(24, 11))]]);
  expect(lastVehicleSignature()).toBe(+at(24, 11));
});

test.each([
  ['nobody has cleaned', [], true],
  ['was only tidied during the last stay', [record('HK_FERMATA', at(24, 9))], true],
  ['was tidied just after the last guest left', [record('HK_FERMATA', at(24, 11))], true],
  ['was cleaned just before the last guest left', [record('HK_PARTENZA', at(24, 9))], false],
  ['was tidied after the new guest arrived', [record('HK_FERMATA', at(24, 13))], false],
])('whether a room that %s is still as the last guest left it', (_, records, isAsLeft) => {
  setTime(at(24, 14));
  recentRecords.value = new Map(records.map((one, place) => [String(place), one]));
  expect(isStillAsLeft({ isCheckedIn: true, partito_il: +at(24, 10), arrivato_il: +at(24, 12) })).toBe(
    isAsLeft,
  );
});

test.each([
  ['arrives days later', at(28, 12), '2026-03-28', true],
  ['has slept there already', at(27, 12), '2026-03-27', false],
  ['was entered yesterday for today', at(27, 20), '2026-03-28', true],
])('whether an uncleaned room needs preparing for a guest who %s', (_, came, checkIn, isAsLeft) => {
  setTime(at(28, 14));
  const room = { isCheckedIn: true, checkIn, partito_il: +at(24, 10), arrivato_il: +came };
  recentRecords.value = new Map([['a', record('HK_FERMATA', at(24, 9))]]);
  expect(isStillAsLeft(room)).toBe(isAsLeft);
  recentRecords.value = new Map([['a', record('APERTURA', at(25, 9))]]);
  expect(isStillAsLeft(room)).toBe(false);
});
