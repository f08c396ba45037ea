import { companyMoment, dayAfter, storeNow } from '../ground/clock';
import { calendarDay } from '../shell/dates';
import { sellingDay } from '../workflow/working-day';

/*
 * The day for which a guest is expected. After midnight, guests still belong to the evening before, until the next
 * working day begins.
 */

/**
 * Whether a guest comes on a later day. 00:30 tomorrow counts as tonight, since the staff's working day (`businessDay`)
 * lasts past midnight.
 */
export const isOfLaterDay = (day: string, time: string | undefined, today: string, businessDay: string) =>
  day > today && sellingDayOf(day, time) > businessDay;

function sellingDayOf(day: string, time?: string) {
  const moment = companyMoment(day, time || '12:00');
  return Number.isNaN(moment.getTime()) ? day : sellingDay(moment);
}

const HALF_A_DAY = 12 * 3_600_000;

/** The day meant by a time without a date. Entered in the evening, 00:30 means tomorrow. */
export function dayOfTime(time: string, now = storeNow()) {
  const today = calendarDay(now);
  if (!time) return today;
  const moment = companyMoment(today, time);
  const isOver = +now - +moment > HALF_A_DAY || sellingDay(moment) < sellingDay(now);
  return isOver ? dayAfter(today) : today;
}

/**
 * Returns `day` if it belongs to the current working day, otherwise `''`. When the user changes the time, the form may
 * change only such a day.
 */
export const automaticDayOf = (day: string, time: string, now = storeNow()) =>
  sellingDayOf(day, time) === sellingDay(now) ? day : '';
