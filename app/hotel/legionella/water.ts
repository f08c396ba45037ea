import { companyDay, companyHour, companyPeriod, dayAfter, storeNow } from '../../ground/clock';
import type { TextKey } from '../../shell/dictionary';

/** °C at the three measuring points; `null` if not measured. */
export interface WaterTemperatures {
  boiler: number | null;
  ritorno: number | null;
  fredda: number | null;
}

export type Point = keyof WaterTemperatures;

/** Legionella grows in lukewarm water. A temperature exactly at its limit is still allowed. */
const LIMITS: [point: Point, isOut: (value: number) => boolean, says: TextKey][] = [
  ['boiler', (value) => value < 60, 'js_boiler_sotto'],
  ['ritorno', (value) => value < 50, 'js_ritorno_sotto'],
  ['fredda', (value) => value > 20, 'js_fredda_sopra'],
];

/** Returns the measured values that are outside their limits, each with the text that the warning shows. */
export const deviationsOf = (water: WaterTemperatures) =>
  LIMITS.flatMap(([point, isOut, says]) => {
    const value = water[point];
    return value !== null && isOut(value) ? [{ says, value }] : [];
  });

/** Text of a water check in the group register. */
export const registerTextOf = ({ boiler, ritorno, fredda }: WaterTemperatures) =>
  `Temp. Boiler: ${boiler ?? '-'}° | Ritorno: ${ritorno ?? '-'}° | Fredda: ${fredda ?? '-'}°`;

/** All records, those of the last n days, or those of a year. */
export type Period = 'ALL' | number | `YEAR_${string}`;

/**
 * Returns the first and the last millisecond of a period, in the company's time zone. Only a calendar year has an end:
 * all other periods also include later records.
 */
export function boundsOf(period: Period, now = storeNow()): { from: number; to: number } {
  const [start, end] = [0, Number.MAX_SAFE_INTEGER];
  if (period === 'ALL') return { from: start, to: end };
  if (typeof period === 'number')
    return { from: companyHour(dayAfter(companyDay(now), -period), 0).getTime(), to: end };
  const year = period.slice('YEAR_'.length);
  const [from, to] = companyPeriod(`${year}-01`, `${year}-12`);
  return { from: from.getTime(), to: to.getTime() };
}
