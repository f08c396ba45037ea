import { calendarDay, startOfDay } from '../shell/dates';

/** So many days ahead an inspection is announced. */
const NOTICE = 30;

/** How a calendar day that must not be missed stands on another one: it is over, it comes soon, or there is time. */
export function expiryOn(today: string, expiry: string): 'over' | 'soon' | null {
  const last = startOfDay(today);
  last.setDate(last.getDate() + NOTICE);
  if (expiry < today) return 'over';
  return expiry <= calendarDay(last) ? 'soon' : null;
}
