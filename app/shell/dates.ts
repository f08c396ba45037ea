import { companyClock, companyHour, dayAfter, storeNow } from '../ground/clock';
import { type Language, state } from '../ground/state';
import { isDay } from '../ground/stored';

/** A point in time, or a calendar day as the records keep it: `YYYY-MM-DD`. */
type Moment = Date | number | string | Timed;
type Timed = { toDate(): Date };

/* Dates are in the company's legal language by default, and always in its local time, wherever the device is. */

/** Returns a date such as 24/3/2026. A stored text that is no valid day is returned unchanged. */
export function dateText(moment: Moment, language = state.COMPANY_LEGAL_LANG) {
  if (typeof moment === 'string' && !isDay(moment)) return moment;
  const date = localTimeOf(moment);
  return joinDate(date.getUTCDate(), date.getUTCMonth() + 1, language, date.getUTCFullYear());
}

/** Returns a date such as 24/03/2026, or 03/24/2026 in English. */
export function paddedDateText(moment: Moment, language = state.COMPANY_LEGAL_LANG) {
  const date = localTimeOf(moment);
  return joinDate(
    twoDigits(date.getUTCDate()),
    twoDigits(date.getUTCMonth() + 1),
    language,
    date.getUTCFullYear(),
  );
}

/** 24/03 */
export function dayAndMonthText(moment: Moment, language = state.COMPANY_LEGAL_LANG) {
  const date = localTimeOf(moment);
  return joinDate(twoDigits(date.getUTCDate()), twoDigits(date.getUTCMonth() + 1), language);
}

/** 09:15 */
export function timeText(moment: Moment, language = state.COMPANY_LEGAL_LANG) {
  const date = localTimeOf(moment);
  const minutes = twoDigits(date.getUTCMinutes());
  return language === 'en'
    ? `${twoDigits(twelveHours(date))}:${minutes} ${halfOfDay(date)}`
    : `${twoDigits(date.getUTCHours())}:${minutes}`;
}

/** 09:15:00 */
export function exactTimeText(moment: Moment, language = state.COMPANY_LEGAL_LANG) {
  const date = localTimeOf(moment);
  const rest = `${twoDigits(date.getUTCMinutes())}:${twoDigits(date.getUTCSeconds())}`;
  return language === 'en'
    ? `${twelveHours(date)}:${rest} ${halfOfDay(date)}`
    : `${twoDigits(date.getUTCHours())}:${rest}`;
}

/** Returns a date and time such as 24/3/2026 09:15, for screens and prints. */
export const dateAndTimeText = (moment: Moment, language = state.COMPANY_LEGAL_LANG) =>
  `${dateText(moment, language)} ${timeText(moment, language)}`;

/**
 * Returns a date and time such as 24/3/2026, 09:15:00, for records. Keep the comma: some code cuts the text there to
 * get the date.
 */
export const legalDateText = (moment: Moment, language = state.COMPANY_LEGAL_LANG) =>
  `${dateText(moment, language)}, ${exactTimeText(moment, language)}`;

/**
 * Returns when something was recorded, as a text for users. Uses `stored` only if `moment` is missing or invalid, since
 * "3/5" may mean 3 May or 5 March.
 */
export const recordedAt = (moment: Timed | number | undefined, stored = '', language?: Language) =>
  moment && !Number.isNaN(localTimeOf(moment).getTime()) ? legalDateText(moment, language) : stored;

/** Returns a date such as Martedì 24 Marzo, with the year if requested. */
export const longDayText = (moment: Moment, language = state.COMPANY_LEGAL_LANG, year?: 'numeric') =>
  localTimeOf(moment)
    .toLocaleDateString(language, { weekday: 'long', day: 'numeric', month: 'long', year, timeZone: 'UTC' })
    .replace(/(^|\s)\p{L}/gu, (start) => start.toUpperCase());

/** The calendar day of a moment, `YYYY-MM-DD`. */
export function calendarDay(moment: Moment = storeNow()) {
  const date = localTimeOf(moment);
  const year = String(date.getUTCFullYear()).padStart(4, '0');
  return [year, twoDigits(date.getUTCMonth() + 1), twoDigits(date.getUTCDate())].join('-');
}

/*
 * A user who types only the day and the month leaves the old year in the date field. These functions correct it: for a
 * booking, "2/1" typed in December means next January.
 */

/**
 * Corrects the year of a date that the user has typed for a booking. `before` is the date that the field held until
 * then. A stay may have begun up to 120 days ago.
 */
export function meantBookingDay(typed: string, before: string, isStay: boolean, today = calendarDay()) {
  const [next, last] = [inYear(typed, 1), inYear(typed, -1)];
  const oldest = dayAfter(today, isStay ? -120 : -7);
  if (typed < oldest) return next < oldest ? typed : next;
  if (typed < today && isNearer(next, typed, before)) return next;
  return last >= dayAfter(today, isStay ? -7 : 0) && isNearer(last, typed, before) ? last : typed;
}

/**
 * Returns the day that the user means in a field for past events: corrects the year if the typed day seems wrong. Days
 * up to 30 days ahead are allowed, too.
 */
export function meantPastDay(typed: string, before: string, today = calendarDay()) {
  if (typed > dayAfter(today, 30)) return inYear(typed, -1);
  const next = inYear(typed, 1);
  return next <= today && isNearer(next, typed, before) ? next : typed;
}

/** Moves a date by `later` years. 29 February is returned unchanged if the other year has none. */
function inYear(day: string, later: number) {
  const other = `${Number(day.slice(0, 4)) + later}${day.slice(4)}`;
  return isDay(other) ? other : day;
}

const isNearer = (day: string, other: string, to: string) => distance(day, to) < distance(other, to);
const distance = (day: string, other: string) => Math.abs(Date.parse(day) - Date.parse(other));

/** Returns the calendar day of a moment. A text already is a day, perhaps not completely typed yet. */
const dayOf = (moment: Moment) => (typeof moment === 'string' ? moment : calendarDay(moment));

/** Returns the midnight at which a day begins, in the company's time zone. By default, that of today. */
export const startOfDay = (moment: Moment = storeNow()) => companyHour(dayOf(moment), 0);

/** The last millisecond of the day of a moment. */
export const endOfDay = (moment: Moment = storeNow()) => new Date(+companyHour(dayOf(moment), 24) - 1);

/** The number of days between two dates. Rounded, since a day on which the clocks change has 23 or 25 hours. */
export const daysBetween = (earlier: Date, later: Date) =>
  Math.round((later.getTime() - earlier.getTime()) / 86_400_000);

/** Full minutes since another device's timestamp; 0 if that is missing, or if that device's clock is ahead. */
export const minutesSince = (moment: number, now: number) =>
  moment ? Math.max(0, Math.floor((now - moment) / 60_000)) : 0;

/** Returns a `Date` whose UTC fields show the company's local time. */
function localTimeOf(moment: Moment) {
  if (typeof moment === 'string') return new Date(`${moment}T00:00Z`);
  return companyClock(typeof moment === 'object' && 'toDate' in moment ? moment.toDate() : moment);
}

/** Browsers disagree on the leading zeros of Italian dates, so do not use `toLocaleDateString` here. */
const joinDate = (day: number | string, month: number | string, language: Language, year?: number) =>
  [...(language === 'en' ? [month, day] : [day, month]), ...(year ? [year] : [])].join('/');

export const twoDigits = (figure: number) => String(figure).padStart(2, '0');
const twelveHours = (date: Date) => date.getUTCHours() % 12 || 12;
const halfOfDay = (date: Date) => (date.getUTCHours() < 12 ? 'AM' : 'PM');
