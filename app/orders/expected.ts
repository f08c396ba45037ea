import { companyMoment, dayAfter, storeNow } from '../ground/clock';
import { calendarDay } from '../shell/dates';
import { sellingDay } from '../workflow/working-day';

/*
 * For which day is somebody expected? Who comes after midnight, while tonight's staff are still at work, is a guest of this
 * evening, whatever the calendar says.
 */

/** Whether somebody comes on a later day than `today`, and after the evening that is at work. */
export const isOfLaterDay = (day: string, time: string | undefined, today: string, atWork: string) =>
  day > today && sellingDayOf(day, time) > atWork;

function sellingDayOf(day: string, time?: string) {
  const moment = companyMoment(day, time || '12:00');
  return Number.isNaN(moment.getTime()) ? day : sellingDay(moment);
}

const HALF_A_DAY = 12 * 3_600_000;

/** The day that is meant by a time alone: half past midnight is the coming one, said at noon or at 23:40. */
export function dayOfTime(time: string, now = storeNow()) {
  const today = calendarDay(now);
  if (!time) return today;
  const moment = companyMoment(today, time);
  const isOver = +now - +moment > HALF_A_DAY || sellingDay(moment) < sellingDay(now);
  return isOver ? dayAfter(today) : today;
}

/**
 * The day of a booking for this evening, which changes with its time: who comes at 23:30 in place of half past midnight comes
 * tonight all the same. Any other day was chosen, and stays.
 */
export const unchosenDayOf = (day: string, time: string, now = storeNow()) =>
  sellingDayOf(day, time) === sellingDay(now) ? day : '';
