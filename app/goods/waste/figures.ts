import { companyPeriod, storeNow } from '../../ground/clock';
import { calendarDay } from '../../shell/dates';
import { knownSum, type ListedWaste, unknownRest, type WasteReason } from './waste-record';

/** What a quantity of a product costs, in euro; `null` is one that nobody could read. */
export const priceOf = (quantity: number | null, product: { unit_cost: number } | undefined) =>
  (quantity ?? 0) * (product?.unit_cost ?? 0);

/** How many losses the month of a day has seen, and what they have cost. */
export function monthFigures(log: readonly ListedWaste[], today = storeNow()) {
  const [start, end] = companyPeriod(calendarDay(today).slice(0, 7)).map(Number) as [number, number];
  const ofMonth = log.filter(({ timestamp }) => timestamp >= start && timestamp <= end);
  const costs = ofMonth.map(({ cost }) => cost);
  return { count: costs.length, cost: knownSum(costs), rest: unknownRest(costs) };
}

interface Wanted {
  from: Date | null;
  to: Date | null;
  reason: WasteReason | 'ALL';
}

/** The losses of a period, its first and its last moment included. */
export const wanted = (log: readonly ListedWaste[], { from, to, reason }: Wanted) =>
  log.filter(
    (waste) =>
      (!from || waste.timestamp >= from.getTime()) &&
      (!to || waste.timestamp <= to.getTime()) &&
      (reason === 'ALL' || waste.reason === reason),
  );
