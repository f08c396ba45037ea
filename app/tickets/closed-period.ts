import { endOfDay, startOfDay } from '../shell/dates';

/** The periods for which closed tickets can be listed. */
export type ClosedFilter = 'oggi' | 'ieri' | 'mese_corso' | 'mese_prec' | 'anno';

/** The first and the last millisecond of a period. */
export function daysOfFilter(filter: ClosedFilter, now = new Date()): [start: number, end: number] {
  const [year, month, today] = [now.getFullYear(), now.getMonth(), now.getDate()];
  const [first, last] = {
    oggi: [now, now],
    ieri: [new Date(year, month, today - 1), new Date(year, month, today - 1)],
    mese_corso: [new Date(year, month, 1), now],
    mese_prec: [new Date(year, month - 1, 1), new Date(year, month, 0)],
    anno: [new Date(year, 0, 1), now],
  }[filter] as [Date, Date];
  return [startOfDay(first).getTime(), endOfDay(last).getTime()];
}
