import { dayAfter, serverNow } from '../../ground/clock';
import { calendarDay, startOfDay } from '../../shell/dates';

export type WastePeriod = 'oggi' | 'settimana' | 'mese' | 'anno';

/** Returns the midnight at which the chosen period began. */
export function startOfPeriod(period: WastePeriod, now = serverNow()): Date {
  const today = calendarDay(now);
  const first = {
    oggi: today,
    settimana: dayAfter(today, -7),
    mese: `${today.slice(0, 7)}-01`,
    anno: `${today.slice(0, 4)}-01-01`,
  }[period];
  return startOfDay(first ?? today);
}
