import { dayAfter } from '../ground/clock';

/** So many days ahead an inspection is announced. */
const NOTICE = 30;

/** How a calendar day that must not be missed stands on another one: it is over, it comes soon, or there is time. */
export function expiryOn(today: string, expiry: string): 'over' | 'soon' | null {
  if (expiry < today) return 'over';
  return expiry <= dayAfter(today, NOTICE) ? 'soon' : null;
}
