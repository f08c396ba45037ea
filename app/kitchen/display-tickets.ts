import { type Category, stationOf } from '../ordering/menu';
import { courseOf, isCourseCalled, type OpenOrder, type Order, type OrderLine } from '../ordering/order';
import type { BoardTab } from './display-state';
import { byUrgency, isCalled, isForCustomer, isForLater, isJustDone } from './urgency';

/** A station's dishes for one course of an order. */
export interface DisplayTicket {
  order: OpenOrder;
  course: number;
  call: Call;
  /** Each order line with its position in the order. */
  lines: [line: OrderLine, position: number][];
}

/** The urgency of a ticket. `planned`: a takeaway that is not urgent yet. */
export type Call = 'later' | 'done' | 'recalled' | 'at once' | 'now' | 'planned' | 'waiting';

export const isFinished = (order: Pick<Order, 'uscite_smarcate'>, station: string, course: number) =>
  Boolean(order.uscite_smarcate[station]?.includes(course));

/** A station's tickets in one tab. The most urgent orders come first, except in the tab of finished courses. */
export function ticketsFor(
  station: string,
  tab: BoardTab,
  orders: OpenOrder[],
  menu: Category[],
  now: number,
): DisplayTicket[] {
  const isDone = tab === 'completati';
  const latest = (one: Order, other: Order) => other.timestamp_modifica - one.timestamp_modifica;
  return orders
    .filter((order) => !order.cestinato)
    .filter((order) => (isDone ? isJustDone(order, now) : isForLater(order, now) === (tab === 'futuri')))
    .sort(isDone ? latest : byUrgency(now))
    .flatMap((order) => {
      const lines = order.carrello
        .map((line, position): [OrderLine, number] => [line, position])
        .filter(([line]) => stationOf(menu, line.id, line) === station);
      return [...new Set(lines.map(([line]) => courseOf(line)))]
        .filter((course) => isFinished(order, station, course) === isDone)
        .sort((one, other) => one - other)
        .map((course) => ({
          order,
          course,
          call: callOf(order, station, course, tab, now),
          lines: lines.filter(([line]) => courseOf(line) === course),
        }));
    });
}

function callOf(order: Order, station: string, course: number, tab: BoardTab, now: number): Call {
  if (tab === 'futuri') return 'later';
  if (tab === 'completati') return 'done';
  if (order.uscite_ripristinate[station]?.includes(course)) return 'recalled';
  if (isForCustomer(order)) return isCalled(order, now) ? 'at once' : 'planned';
  return isCourseCalled(order, course) ? 'now' : 'waiting';
}
