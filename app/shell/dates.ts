import { companyClock, companyHour, dayAfter, storeNow } from '../ground/clock';
import { type Language, state } from '../ground/state';
import { isDay } from '../ground/stored';

/** A point in time, or a calendar day as the records keep it: `YYYY-MM-DD`. */
type Moment = Date | number | string | Timed;
type Timed = { toDate(): Date };

/*
 * Every text is written in the legal language unless another one is given, and says what the company's clock and calendar
 * show, wherever the device is. The figures are put together here, since browsers disagree on the leading zeros of Italian
 * dates.
 */

/** 24/3/2026. A stored day that is none stays as it is, for whoever can make sense of it. */
export function dateText(moment: Moment, language = state.COMPANY_LEGAL_LANG) {
  if (typeof moment === 'string' && !isDay(moment)) return moment;
  const date = shown(moment);
  return inOrder(date.getUTCDate(), date.getUTCMonth() + 1, language, date.getUTCFullYear());
}

/** 24/03/2026 */
export function paddedDateText(moment: Moment, language = state.COMPANY_LEGAL_LANG) {
  const date = shown(moment);
  return inOrder(
    twoDigits(date.getUTCDate()),
    twoDigits(date.getUTCMonth() + 1),
    language,
    date.getUTCFullYear(),
  );
}

/** 24/03 */
export function dayAndMonthText(moment: Moment, language = state.COMPANY_LEGAL_LANG) {
  const date = shown(moment);
  return inOrder(twoDigits(date.getUTCDate()), twoDigits(date.getUTCMonth() + 1), language);
}

/** 09:15 */
export function timeText(moment: Moment, language = state.COMPANY_LEGAL_LANG) {
  const date = shown(moment);
  const minutes = twoDigits(date.getUTCMinutes());
  return language === 'en'
    ? `${twoDigits(twelveHours(date))}:${minutes} ${halfOfDay(date)}`
    : `${twoDigits(date.getUTCHours())}:${minutes}`;
}

/** 09:15:00 */
export function exactTimeText(moment: Moment, language = state.COMPANY_LEGAL_LANG) {
  const date = shown(moment);
  const rest = `${twoDigits(date.getUTCMinutes())}:${twoDigits(date.getUTCSeconds())}`;
  return language === 'en'
    ? `${twelveHours(date)}:${rest} ${halfOfDay(date)}`
    : `${twoDigits(date.getUTCHours())}:${rest}`;
}

/** 24/3/2026 09:15, for screens and prints */
export const dateAndTimeText = (moment: Moment, language = state.COMPANY_LEGAL_LANG) =>
  `${dateText(moment, language)} ${timeText(moment, language)}`;

/** 24/3/2026, 09:15:00, as records keep it: readers that need only the date cut it at the comma */
export const legalDateText = (moment: Moment, language = state.COMPANY_LEGAL_LANG) =>
  `${dateText(moment, language)}, ${exactTimeText(moment, language)}`;

/**
 * When something was recorded, for people to read. The text that stands beside the moment is in the way of the browser that
 * wrote it, where 3/5 may be a day in March: it counts only where there is no moment.
 */
export const recordedAt = (moment: Timed | number | undefined, stored = '', language?: Language) =>
  moment && !Number.isNaN(shown(moment).getTime()) ? legalDateText(moment, language) : stored;

/** Martedì 24 Marzo, with its year where that is asked for */
export const longDayText = (moment: Moment, language = state.COMPANY_LEGAL_LANG, year?: 'numeric') =>
  shown(moment)
    .toLocaleDateString(language, { weekday: 'long', day: 'numeric', month: 'long', year, timeZone: 'UTC' })
    .replace(/(^|\s)\p{L}/gu, (start) => start.toUpperCase());

/** The calendar day of a moment, `YYYY-MM-DD`. */
export function calendarDay(moment: Moment = storeNow()) {
  const date = shown(moment);
  const year = String(date.getUTCFullYear()).padStart(4, '0');
  return [year, twoDigits(date.getUTCMonth() + 1), twoDigits(date.getUTCDate())].join('-');
}

/*
 * Who types day and month alone over those of another day leaves its year: "2/1" would lie a year ago in December, and "30/12" a
 * year ahead in January. What the field is for says which year is meant.
 */

/** The day for which somebody is booked. A guest of the hotel may have come three months ago, or before New Year. */
export function dayAhead(typed: string, before: string, isStay: boolean, today = calendarDay()) {
  const [next, last] = [inYear(typed, 1), inYear(typed, -1)];
  const oldest = dayAfter(today, isStay ? -120 : -7);
  if (typed < oldest) return next < oldest ? typed : next;
  if (typed < today && isNearer(next, typed, before)) return next;
  return last >= dayAfter(today, isStay ? -7 : 0) && isNearer(last, typed, before) ? last : typed;
}

/** The day on which something has happened. What is to come within a month may be entered beforehand. */
export function dayPast(typed: string, before: string, today = calendarDay()) {
  if (typed > dayAfter(today, 30)) return inYear(typed, -1);
  const next = inYear(typed, 1);
  return next <= today && isNearer(next, typed, before) ? next : typed;
}

/** The same day some years later. A 29 February that is missing there stays. */
function inYear(day: string, later: number) {
  const other = `${Number(day.slice(0, 4)) + later}${day.slice(4)}`;
  return isDay(other) ? other : day;
}

const isNearer = (day: string, other: string, to: string) => distance(day, to) < distance(other, to);
const distance = (day: string, other: string) => Math.abs(Date.parse(day) - Date.parse(other));

/** A day as it was typed stays as it is: while somebody types a year it is the year 20, and an empty one is none. */
const dayOf = (moment: Moment) => (typeof moment === 'string' ? moment : calendarDay(moment));

/** The midnight at which the day of a moment begins. */
export const startOfDay = (moment: Moment = storeNow()) => companyHour(dayOf(moment), 0);

/** The last millisecond of the day of a moment. */
export const endOfDay = (moment: Moment = storeNow()) => new Date(+companyHour(dayOf(moment), 24) - 1);

/** How many calendar days lie from one moment to another. The nights of the clock change make one of them longer or shorter. */
export const daysBetween = (earlier: Date, later: Date) =>
  Math.round((later.getTime() - earlier.getTime()) / 86_400_000);

/** Whole minutes since a moment that another device has noted: its clock may be ahead. */
export const minutesSince = (moment: number, now: number) =>
  moment ? Math.max(0, Math.floor((now - moment) / 60_000)) : 0;

/** A stored day is that day on every device, whatever its hour. */
function shown(moment: Moment) {
  if (typeof moment === 'string') return new Date(`${moment}T00:00Z`);
  return companyClock(typeof moment === 'object' && 'toDate' in moment ? moment.toDate() : moment);
}

const inOrder = (day: number | string, month: number | string, language: Language, year?: number) =>
  [...(language === 'en' ? [month, day] : [day, month]), ...(year ? [year] : [])].join('/');

export const twoDigits = (figure: number) => String(figure).padStart(2, '0');
const twelveHours = (date: Date) => date.getUTCHours() % 12 || 12;
const halfOfDay = (date: Date) => (date.getUTCHours() < 12 ? 'AM' : 'PM');
