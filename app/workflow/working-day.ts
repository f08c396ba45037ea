import { companyDay, companyHour, dayAfter, serverNow, storeNow } from '../ground/clock';
import { type StoreType, state } from '../ground/state';
import { dailyHours, deadlineOf, END_OF_NIGHT, entryOf, hoursIn, hoursOf } from './phases';
import { CONFIG_FASI, DEFAULT_SCHEDULE, type Schedule } from './schedule-record';

/*
 * To which day does this moment belong? Where people work into the night, their day ends after midnight: what they record
 * then counts for the evening. A vehicle and a hotel room keep the calendar day, and so does all that is booked for a date.
 */

/** What kind of store it is, and how it divides its day. */
export interface Workplace {
  type: StoreType | null | undefined;
  schedule: Schedule;
}

/** The open store, as far as it is known. */
const here = (): Workplace => ({ type: state.CURRENT_LOCALE_TYPE, schedule: CONFIG_FASI.value });

/** A vehicle is under way, and a room is taken, by the calendar. */
export const keepsCalendarDay = (type: Workplace['type']) => type === 'mobile' || type === 'rooms';

/** The working day of a moment, `YYYY-MM-DD`. */
export function workingDay(moment: Date | number = storeNow(), workplace = here()): string {
  const day = companyDay(moment);
  return +moment < +beginningOf(day, workplace) ? dayAfter(day, -1) : day;
}

/**
 * The evening to which belongs what is sold at a moment. Customers come after midnight to a food truck, too, though its trips
 * go by the calendar.
 */
export const sellingDay = (moment: Date | number = storeNow()) =>
  workingDay(moment, { ...here(), type: 'fisso' });

/**
 * The midnight and the morning at which the day began that the head office looks at. Evenings end after midnight: what went
 * wrong in them is not over at twelve.
 */
export function companyAtWork() {
  const usual = { type: 'fisso', schedule: DEFAULT_SCHEDULE } as const;
  const day = workingDay(serverNow(), usual);
  return { midnight: companyHour(day, 0), morning: workingHours(day, usual)[0] };
}

/** The first and the last millisecond of a working day. */
export const workingHours = (day: string, workplace = here()): [from: Date, to: Date] => [
  beginningOf(day, workplace),
  new Date(+beginningOf(dayAfter(day), workplace) - 1),
];

/**
 * A working day begins at four, or with an earlier opening. Where the evening before can still be closed after four, it
 * begins once that is over, but never after the opening.
 */
function beginningOf(day: string, { type, schedule }: Workplace): Date {
  if (keepsCalendarDay(type)) return companyHour(day, 0);
  const isDaily = schedule.daily_mode === true;
  const opening = isDaily ? dailyHours(schedule) : hoursOf(entryOf('APERTURA', schedule));
  const closing = isDaily
    ? opening
    : entryOf('CHIUSURA', schedule).active !== false && hoursIn(schedule, 'CHIUSURA');
  const night = companyHour(day, END_OF_NIGHT);
  const closed = closing ? deadlineOf(dayAfter(day, -1), closing) : night;
  const opens = opening ? companyHour(day, opening.start) : night;
  return new Date(Math.min(+opens, Math.max(+night, +closed)));
}
