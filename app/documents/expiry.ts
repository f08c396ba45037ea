import { dayAfter } from '../ground/clock';

const NOTICE_DAYS = 30;

/** Returns `over` if the date has passed, `soon` if it is at most 30 days away, and otherwise `null`. */
export function expiryOn(today: string, expiry: string): 'over' | 'soon' | null {
  if (expiry < today) return 'over';
  return expiry <= dayAfter(today, NOTICE_DAYS) ? 'soon' : null;
}
