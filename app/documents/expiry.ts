import { dayAfter } from '../ground/clock';

const NOTICE_DAYS = 30;

/** Returns whether an expiry date is over or within the next 30 days; `null` if it is later. */
export function expiryOn(today: string, expiry: string): 'over' | 'soon' | null {
  if (expiry < today) return 'over';
  return expiry <= dayAfter(today, NOTICE_DAYS) ? 'soon' : null;
}
