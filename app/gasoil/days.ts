import { startOfDay } from '../shell/dates';

const LAST_SECOND = 23 * 3600 + 59 * 60 + 59;

/** Whether a moment lies between two calendar days, both included; an empty day sets no bound. */
export function isBetween(moment: number, from: string, to: string) {
  const end = to && startOfDay(to).setSeconds(LAST_SECOND);
  return (!from || moment >= startOfDay(from).getTime()) && (!end || moment <= end);
}
