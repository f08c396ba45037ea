import { dayAfter } from '../ground/clock';

const NOTICE_DAYS = 30;

/** Whether an expiry date is over, or comes within 30 days. Otherwise `null`. */
export function expiryOn(today: string, expiry: string): 'over' | 'soon' | null {
  if (expiry < today) return 'over';
  return expiry <= dayAfter(today, NOTICE_DAYS) ? 'soon' : null;
}
