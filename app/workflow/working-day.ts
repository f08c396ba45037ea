import { companyDay, companyHour, dayAfter, serverNow, storeNow } from '../ground/clock';
import { type StoreType, state } from '../ground/state';
import { dailyHours, deadlineOf, END_OF_NIGHT, entryOf, hoursIn, hoursOf } from './phases';
import { CONFIG_FASI, DEFAULT_SCHEDULE, type Schedule } from './schedule-record';

/*
 * Assigns moments to working days. In fixed stores, the day ends in the morning, so that records made at night count
 * for the evening before. Vehicles, hotel rooms and bookings use the calendar day.
 */

/** A store's type and schedule. */
export interface Workplace {
  type: StoreType | null | undefined;
  schedule: Schedule;
}

/** The open store's type and schedule, as far as they have loaded. */
const here = (): Workplace => ({ type: state.CURRENT_LOCALE_TYPE, schedule: CONFIG_FASI.value });

export const keepsCalendarDay = (type: Workplace['type']) => type === 'mobile' || type === 'rooms';

/**
 * Returns the working day to which a moment belongs, as `YYYY-MM-DD`. After midnight, this can still be the day before.
 */
export function workingDay(moment: Date | number = storeNow(), workplace = here()): string {
  const day = companyDay(moment);
  return +moment < +startOf(day, workplace) ? dayAfter(day, -1) : day;
}

/** The working day of a sale. Food trucks also sell after midnight, although their trips use the calendar day. */
export const sellingDay = (moment: Date | number = storeNow()) =>
  workingDay(moment, { ...here(), type: 'fisso' });

/**
 * When the head office's day began: at `midnight` for vehicles and hotel rooms, in the `morning` for other stores. The
 * day lasts until the next morning, so that problems of the evening stay visible after midnight.
 */
export function startOfCompanyDay() {
  const usual = { type: 'fisso', schedule: DEFAULT_SCHEDULE } as const;
  const day = workingDay(serverNow(), usual);
  return { midnight: companyHour(day, 0), morning: workingHours(day, usual)[0] };
}

/** The first and the last millisecond of a working day. */
export const workingHours = (day: string, workplace = here()): [from: Date, to: Date] => [
  startOf(day, workplace),
  new Date(+startOf(dayAfter(day), workplace) - 1),
];

/**
 * In a fixed store, a working day usually begins at 04:00. It begins earlier with an early opening, and later if the
 * last closing can still be done.
 */
function startOf(day: string, { type, schedule }: Workplace): Date {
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
