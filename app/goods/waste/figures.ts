import { companyPeriod, storeNow } from '../../ground/clock';
import { calendarDay } from '../../shell/dates';
import { knownSum, type ListedWaste, unknownRest, type WasteReason } from './waste-record';

/** Returns the cost of this quantity of a product, in euro. An unreadable quantity (`null`) counts as 0. */
export const priceOf = (quantity: number | null, product: { unit_cost: number } | undefined) =>
  (quantity ?? 0) * (product?.unit_cost ?? 0);

/** Returns the number and the cost of the losses in the month of `today`. */
export function monthFigures(log: readonly ListedWaste[], today = storeNow()) {
  const [start, end] = companyPeriod(calendarDay(today).slice(0, 7)).map(Number) as [number, number];
  const ofMonth = log.filter(({ timestamp }) => timestamp >= start && timestamp <= end);
  const costs = ofMonth.map(({ cost }) => cost);
  return { count: costs.length, cost: knownSum(costs), rest: unknownRest(costs) };
}

interface WasteFilters {
  from: Date | null;
  to: Date | null;
  reason: WasteReason | 'ALL';
}

/** Returns the entries that match the filters. */
export const matchingWaste = (log: readonly ListedWaste[], { from, to, reason }: WasteFilters) =>
  log.filter(
    (waste) =>
      (!from || waste.timestamp >= from.getTime()) &&
      (!to || waste.timestamp <= to.getTime()) &&
      (reason === 'ALL' || waste.reason === reason),
  );
