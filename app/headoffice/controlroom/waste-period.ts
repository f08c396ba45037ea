import { startOfDay } from '../../shell/dates';

export type WastePeriod = 'oggi' | 'settimana' | 'mese' | 'anno';

/** The local midnight at which a period begins that lasts until now. */
export function startOfPeriod(period: WastePeriod, now = new Date()): Date {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  if (period === 'settimana') return new Date(year, month, day - 7);
  if (period === 'mese') return new Date(year, month);
  if (period === 'anno') return new Date(year, 0);
  return startOfDay(now);
}
