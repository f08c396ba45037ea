import { boardOf, type Category, stationOf } from '../ordering/menu';
import { courseOf, isCourseCalled, lastCall, type Order } from '../ordering/order';
import { STATIONS, type Station } from '../ordering/stations';
import { isFinished } from './display-tickets';
import { isForLater, isJustDone } from './urgency';

/** How many courses a station has to make now or next, and how many it has finished lately. */
export interface StationWork {
  station: Station;
  now: number;
  waiting: number;
  done: number;
  /** Whether new work has arrived since this page last showed the station's tickets. */
  isNew: boolean;
}

/** Counts the courses that each kitchen station has to make or has just finished. */
export function stationWork(
  menu: Category[],
  orders: Order[],
  lastSeen: Record<string, number>,
  now: number,
): StationWork[] {
  const open = orders.filter(({ cestinato }) => !cestinato);
  const lines = open.flatMap((order) =>
    order.carrello.map((line) => ({
      order,
      station: stationOf(menu, line.id, line),
      course: courseOf(line),
    })),
  );
  const named = [...menu.map(({ partita }) => boardOf(partita)), ...lines.map(({ station }) => station)];
  const stations = [...new Set(named)].filter((station): station is Station => station in STATIONS);

  return (stations.length ? stations : (['cucina'] as const)).map((station) => {
    const work: StationWork = { station, now: 0, waiting: 0, done: 0, isNew: false };
    const courses = new Map<Order, Set<number>>();
    for (const line of lines)
      if (line.station === station)
        courses.set(line.order, (courses.get(line.order) ?? new Set()).add(line.course));
    for (const [order, its] of courses)
      for (const course of its) count(work, order, course, lastSeen[station] ?? 0, now);
    return work;
  });
}

function count(work: StationWork, order: Order, course: number, lastSeen: number, now: number) {
  if (isFinished(order, work.station, course)) {
    if (isJustDone(order, now)) work.done++;
    return;
  }
  if (isForLater(order, now)) return;
  const isCalledSince = course === lastCall(order) && order.timestamp_modifica > lastSeen;
  if (order.timestamp_invio > lastSeen || isCalledSince) work.isNew = true;
  if (isCourseCalled(order, course)) work.now++;
  else work.waiting++;
}
