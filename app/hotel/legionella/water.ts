import { companyDay, companyHour, companyPeriod, dayAfter, storeNow } from '../../ground/clock';
import type { TextKey } from '../../shell/dictionary';

/** °C at the three points where the water is measured; `null` where nobody has. */
export interface WaterTemperatures {
  boiler: number | null;
  ritorno: number | null;
  fredda: number | null;
}

export type Point = keyof WaterTemperatures;

/** Warm water that stands is where the bacteria live. At the limit itself all is well. */
const LIMITS: [point: Point, isOut: (value: number) => boolean, says: TextKey][] = [
  ['boiler', (value) => value < 60, 'js_boiler_sotto'],
  ['ritorno', (value) => value < 50, 'js_ritorno_sotto'],
  ['fredda', (value) => value > 20, 'js_fredda_sopra'],
];

/** What is out of its limits, and by which value. */
export const deviationsOf = (water: WaterTemperatures) =>
  LIMITS.flatMap(([point, isOut, says]) => {
    const value = water[point];
    return value !== null && isOut(value) ? [{ says, value }] : [];
  });

/** What the group register says of a check. */
export const sentenceOf = ({ boiler, ritorno, fredda }: WaterTemperatures) =>
  `Temp. Boiler: ${boiler ?? '-'}° | Ritorno: ${ritorno ?? '-'}° | Fredda: ${fredda ?? '-'}°`;

/** All records, those of the last days, or those of a year. */
export type Period = 'ALL' | number | `YEAR_${string}`;

/** The first and the last millisecond of a period, by the calendar of the company. */
export function boundsOf(period: Period, now = storeNow()): { from: number; to: number } {
  const [start, end] = [0, Number.MAX_SAFE_INTEGER];
  if (period === 'ALL') return { from: start, to: end };
  if (typeof period === 'number')
    return { from: companyHour(dayAfter(companyDay(now), -period), 0).getTime(), to: end };
  const year = period.slice('YEAR_'.length);
  const [from, to] = companyPeriod(`${year}-01`, `${year}-12`);
  return { from: from.getTime(), to: to.getTime() };
}
