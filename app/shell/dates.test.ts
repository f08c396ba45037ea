import { afterEach, expect, test, vi } from 'vitest';
import {
  calendarDay,
  dateAndTimeText,
  dateText,
  dayAndMonthText,
  daysBetween,
  endOfDay,
  legalDateText,
  longDayText,
  meantBookingDay,
  meantPastDay,
  paddedDateText,
  recordedAt,
  startOfDay,
  timeText,
} from './dates';

const morning = new Date(2026, 2, 4, 9, 5, 7);
const midnight = new Date(2026, 11, 24, 0, 30);
const afternoon = new Date(2026, 2, 24, 15, 0);

test.each([
  [dateText, morning, '4/3/2026', '3/4/2026'],
  [dateText, '2026-03-05', '5/3/2026', '3/5/2026'],
  [dateText, { toDate: () => morning }, '4/3/2026', '3/4/2026'],
  [paddedDateText, morning.getTime(), '04/03/2026', '03/04/2026'],
  [dayAndMonthText, morning, '04/03', '03/04'],
  [timeText, morning, '09:05', '09:05 AM'],
  [timeText, afternoon, '15:00', '03:00 PM'],
  [dateAndTimeText, midnight, '24/12/2026 00:30', '12/24/2026 12:30 AM'],
  [legalDateText, morning, '4/3/2026, 09:05:07', '3/4/2026, 9:05:07 AM'],
  [longDayText, afternoon, 'Martedì 24 Marzo', 'Tuesday, March 24'],
])('%o shows %o in Italian and in English', (write, moment, italian, english) => {
  expect(write(moment, 'it')).toBe(italian);
  expect(write(moment, 'en')).toBe(english);
});

test.each(['Pacific/Honolulu', 'Europe/Rome', 'Pacific/Auckland'])(
  "the company's local time is shown on a device set to %s",
  (zone) => {
    vi.stubEnv('TZ', zone);
    const moment = new Date('2026-03-03T23:00:01Z');
    expect(legalDateText(moment, 'it')).toBe('4/3/2026, 00:00:01');
    expect(calendarDay(moment)).toBe('2026-03-04');
    expect(calendarDay(endOfDay('2026-03-04'))).toBe('2026-03-04');
    expect(startOfDay('2026-03-04')).toEqual(new Date('2026-03-03T23:00Z'));
    expect(startOfDay(moment)).toEqual(new Date('2026-03-03T23:00Z'));
    expect(dateText('2026-03-04', 'it')).toBe('4/3/2026');
    expect(longDayText(moment, 'it')).toBe('Mercoledì 4 Marzo');
  },
);

test('an empty date, or one with an incomplete year, causes no error', () => {
  expect([startOfDay(''), endOfDay('')].map(Number)).toEqual([Number.NaN, Number.NaN]);
  expect(+endOfDay('0020-03-04')).toBeLessThan(+startOfDay('2000-01-01'));
  expect(calendarDay('0020-03-04')).toBe('0020-03-04');
  expect(calendarDay(Number.NaN)).toContain('NaN');
});

test.each([
  ['2026-09-01', '2026-10-30', 60],
  ['2026-03-01', '2026-03-31', 31],
  ['2028-02-28', '2028-02-29', 2],
])('from %s to %s there are %s days, despite clock changes', (first, last, days) => {
  vi.stubEnv('TZ', 'Europe/Rome');
  expect(daysBetween(startOfDay(first), endOfDay(last))).toBe(days);
});

test.each([
  ['the stored time, not the text beside it', afternoon, '3/24/2026, 3:00:00 PM', '24/3/2026, 15:00:00'],
  ['the text if there is no time', undefined, '24/3/2026', '24/3/2026'],
  ['the text if the time is invalid', Number.NaN, '24/3/2026', '24/3/2026'],
  ['nothing if both are missing', undefined, undefined, ''],
])('as the date of a record, the user sees %s', (_, moment, stored, shown) => {
  expect(recordedAt(moment?.valueOf(), stored, 'it')).toBe(shown);
});

afterEach(() => vi.unstubAllEnvs());

test.each([
  ['table', '2026-12-29', '2026-12-29', '2026-01-02', '2027-01-02'],
  ['table', '2026-12-29', '2026-12-29', '2026-07-15', '2027-07-15'],
  ['table', '2028-12-28', '2028-12-28', '2028-09-15', '2029-09-15'],
  ['table', '2026-03-10', '2026-12-30', '2026-01-02', '2027-01-02'],
  ['stay', '2026-12-29', '2026-12-29', '2026-07-15', '2027-07-15'],
  ['stay', '2026-12-29', '2027-01-02', '2027-12-31', '2026-12-31'],
  ['stay', '2027-01-01', '2027-01-01', '2027-12-31', '2026-12-31'],
  // In the next cases, the year that the user typed is right, and must stay: for example, a dinner yesterday, or a stay
  // next autumn.
  ['table', '2026-12-29', '2026-12-29', '2026-12-28', '2026-12-28'],
  ['stay', '2026-12-29', '2026-12-29', '2026-10-01', '2026-10-01'],
  ['stay', '2027-01-04', '2027-01-10', '2027-10-15', '2027-10-15'],
  ['table', '2027-01-10', '2027-01-10', '2027-12-20', '2027-12-20'],
  ['table', '2026-12-29', '2028-06-10', '2028-06-17', '2028-06-17'],
  // 29 February 2028 is past, but 2029 has no such day. So the date stays as typed.
  ['table', '2028-12-28', '2028-12-28', '2028-02-29', '2028-02-29'],
])('booking a %s on %s: %s changed to %s means %s', (what, today, before, typed, day) => {
  expect(meantBookingDay(typed, before, what === 'stay', today)).toBe(day);
});

test.each([
  ['2027-01-04', '2027-01-04', '2027-12-30', '2026-12-30'],
  ['2028-01-10', '2027-12-15', '2027-01-10', '2028-01-10'],
  // In the next cases, the year that the user typed stays. 29 February 2028 cannot mean 2027, which has no such day.
  ['2027-01-04', '2027-01-04', '2027-01-05', '2027-01-05'],
  ['2027-12-20', '2027-12-20', '2027-01-15', '2027-01-15'],
  ['2028-01-20', '2027-01-10', '2027-01-15', '2027-01-15'],
  ['2028-01-04', '2028-01-04', '2028-02-29', '2028-02-29'],
])('past event, entered on %s: %s changed to %s means %s', (today, before, typed, day) => {
  expect(meantPastDay(typed, before, today)).toBe(day);
});
