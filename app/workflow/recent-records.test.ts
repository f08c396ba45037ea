import { Timestamp } from 'firebase/firestore';
import { afterEach, expect, test, vi } from 'vitest';
import { detectClockOffset } from '../ground/clock';
import type { StoredChecklist } from './checklist-record';
import { isOutAtNight, isSignedOn, isStillAsLeft, readingsEnded, recentRecords } from './recent-records';

afterEach(() => vi.useRealTimers());

const at = (day: number, hour: number) => new Date(2026, 2, day, hour);
const record = (fase: string, moment: Date, is_lost = false) =>
  ({ fase, is_lost, timestamp: Timestamp.fromDate(moment) }) as StoredChecklist;

test.each([
  ['CHIUSURA', 23, true],
  ['CHIUSURA', 24, false],
  ['APERTURA', 23, true],
  ['APERTURA', 24, false],
])('whether %s was signed on the %ith, recorded as missed or not: %s', (phase, day, isSigned) => {
  recentRecords.value = new Map([
    ['a', record('CHIUSURA', at(23, 23))],
    ['b', record('APERTURA', at(23, 13), true)],
    ['c', record('Fase Unica', at(23, 10))],
    ['d', record('APERTURA', at(24, 13), true)],
  ]);
  expect(isSignedOn(phase, `2026-03-${day}`)).toBe(isSigned);
});

test('a vehicle that came back after midnight can end the next trip of the day, too', () => {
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

const itIs = (moment: Date) => {
  vi.setSystemTime(moment);
  detectClockOffset(new Headers({ date: moment.toUTCString() }), +moment);
};

test('what a wrong clock has signed for tonight is still to be done', () => {
  recentRecords.value = new Map([['a', record('CHIUSURA', at(24, 22))]]);
  itIs(at(24, 10));
  expect(isSignedOn('CHIUSURA', '2026-03-24')).toBe(false);
  itIs(at(24, 23));
  expect(isSignedOn('CHIUSURA', '2026-03-24')).toBe(true);
});

test('the end of a trip that a wrong clock has set on tonight tells nothing of the one under way', () => {
  itIs(at(24, 17));
  recentRecords.value = new Map([
    ['a', record('FINE_CORSA', at(24, 7))],
    ['b', record('INIZIO_CORSA', at(24, 16))],
    ['c', record('FINE_CORSA', at(24, 23))],
  ]);
  expect(readingsEnded()).toBe(+at(24, 16));
  expect(isOutAtNight()).toBe(true);
});

test('what was read before the last signature tells nothing of a delivery', () => {
  itIs(at(24, 17));
  const records = [record('FINE_CORSA', at(23, 19)), record('INIZIO_CORSA', at(24, 8))];
  recentRecords.value = new Map(records.map((one, place) => [String(place), one]));
  expect(readingsEnded()).toBe(+at(24, 8));
  recentRecords.value = new Map([...recentRecords.value, ['stop', record('DESTINAZIONE', at(24, 11))]]);
  expect(readingsEnded()).toBe(+at(24, 11));
});

test.each([
  ['nobody has seen to', [], true],
  ['was only tidied for the last guest', [record('HK_FERMATA', at(24, 9))], true],
  ['was tidied until after he had left', [record('HK_FERMATA', at(24, 11))], true],
  ['was cleaned while he paid', [record('HK_PARTENZA', at(24, 9))], false],
  ['was tidied since', [record('HK_FERMATA', at(24, 13))], false],
])("what is missing in a room that %s is its last guest's, or not", (_, records, isAsLeft) => {
  itIs(at(24, 14));
  recentRecords.value = new Map(records.map((one, place) => [String(place), one]));
  expect(isStillAsLeft({ isCheckedIn: true, partito_il: +at(24, 10), arrivato_il: +at(24, 12) })).toBe(
    isAsLeft,
  );
});

test.each([
  ['has come today, after days', at(28, 12), '2026-03-28', true],
  ['has slept there', at(27, 12), '2026-03-27', false],
  ['was typed over the last one yesterday, for today', at(27, 20), '2026-03-28', true],
])(
  'a room that nobody has cleaned is to be prepared for a guest who %s, or not',
  (_, came, checkIn, isAsLeft) => {
    itIs(at(28, 14));
    const room = { isCheckedIn: true, checkIn, partito_il: +at(24, 10), arrivato_il: +came };
    recentRecords.value = new Map([['a', record('HK_FERMATA', at(24, 9))]]);
    expect(isStillAsLeft(room)).toBe(isAsLeft);
    recentRecords.value = new Map([['a', record('APERTURA', at(25, 9))]]);
    expect(isStillAsLeft(room)).toBe(false);
  },
);
