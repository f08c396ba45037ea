import { dayAfter, storeNow } from '../ground/clock';
import { calendarDay, endOfDay, startOfDay } from '../shell/dates';

/** The periods for which closed tickets can be listed. */
export type ClosedFilter = 'oggi' | 'ieri' | 'mese_corso' | 'mese_prec' | 'anno';

/** The first and the last millisecond of a period. */
export function daysOfFilter(filter: ClosedFilter, now = storeNow()): [start: number, end: number] {
  const today = calendarDay(now);
  const yesterday = dayAfter(today, -1);
  const thisMonth = `${today.slice(0, 7)}-01`;
  const endOfLast = dayAfter(thisMonth, -1);
  const [first, last] = {
    oggi: [today, today],
    ieri: [yesterday, yesterday],
    mese_corso: [thisMonth, today],
    mese_prec: [`${endOfLast.slice(0, 7)}-01`, endOfLast],
    anno: [`${today.slice(0, 4)}-01-01`, today],
  }[filter] as [string, string];
  return [startOfDay(first).getTime(), endOfDay(last).getTime()];
}
