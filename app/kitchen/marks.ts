import { counterparts } from '../ordering/lines';
import { type Category, stationOf } from '../ordering/menu';
import { type CourseMap, courseOf, coursesToCollect, type Order, type OrderLine } from '../ordering/order';

/** One course of an order at one station. */
interface StationCourse {
  station: string;
  course: number;
}

type Marks = Partial<
  Pick<
    Order,
    'carrello' | 'uscite_smarcate' | 'uscite_consegnate' | 'uscite_ripristinate' | 'timestamp_pronto'
  >
>;

/**
 * Returns the fields of the order that a cook's action changes, such as marking a dish as ready. Returns `undefined` if
 * the action no longer makes sense.
 */
export type Mark = (order: Order) => Marks | undefined;

/** Combines several changes by the cook into one. Each is applied to the result of the previous ones. */
export const combined =
  (marks: Mark[]): Mark =>
  (order) => {
    const changes: Marks = {};
    for (const mark of marks) Object.assign(changes, mark({ ...order, ...changes }));
    return Object.keys(changes).length ? changes : undefined;
  };

const isMadeFor =
  ({ station, course }: StationCourse, menu: Category[]) =>
  (line: OrderLine) =>
    courseOf(line) === course && stationOf(menu, line.id, line) === station;

const withCourse = (courses: CourseMap, { station, course }: StationCourse): CourseMap => ({
  ...courses,
  [station]: [...new Set([...(courses[station] ?? []), course])],
});

/** The finished courses that are already picked up, as a whole or dish by dish. */
export function withBrought(order: Order, menu: Category[]): CourseMap {
  const isBrought = (stationCourse: StationCourse) => {
    const lines = order.carrello.filter(isMadeFor(stationCourse, menu));
    return lines.length > 0 && lines.every(({ stato_kds }) => stato_kds === 'consegnato');
  };
  return Object.entries(coursesToCollect(order))
    .flatMap(([station, courses]) => courses.map((course) => ({ station, course })))
    .filter(isBrought)
    .reduce(withCourse, order.uscite_consegnate);
}

/** Marks a course as finished, and removes the ready marks of its dishes. */
function finished(order: Order, stationCourse: StationCourse, menu: Category[]): Marks {
  const belongsToCourse = isMadeFor(stationCourse, menu);
  // A waiter may have marked all dishes as served before the cook finishes the course.
  const isServed = order.carrello
    .filter(belongsToCourse)
    .every(({ stato_kds }) => stato_kds === 'consegnato');
  return {
    carrello: order.carrello.map((line) =>
      line.stato_kds === 'pronto' && belongsToCourse(line) ? { ...line, stato_kds: null } : line,
    ),
    uscite_smarcate: withCourse(order.uscite_smarcate, stationCourse),
    ...(isServed && { uscite_consegnate: withCourse(order.uscite_consegnate, stationCourse) }),
  };
}

/**
 * Marks a dish as ready or not. Marking the last dish also finishes the course. `seen`: the order as the cook saw it.
 */
export function markDish(
  order: Order,
  seen: Order,
  position: number,
  isReady: boolean,
  station: string,
  menu: Category[],
): Marks | undefined {
  const dish = counterparts(seen.carrello, order.carrello)[position];
  if (!dish || dish.qty !== seen.carrello[position]!.qty) return;
  const carrello = order.carrello.map((line) =>
    line === dish ? { ...line, stato_kds: isReady ? ('pronto' as const) : null } : line,
  );
  const stationCourse = { station, course: courseOf(dish) };
  const isComplete = carrello.filter(isMadeFor(stationCourse, menu)).every(({ stato_kds }) => stato_kds);
  return isComplete ? finished({ ...order, carrello }, stationCourse, menu) : { carrello };
}

/**
 * Finishes a course if the cook has seen all its dishes. Otherwise, it stays open: the unseen dishes would never be
 * cooked. `seen`: the order as the cook saw it.
 */
export function finishCourse(
  order: Order,
  seen: Order,
  stationCourse: StationCourse,
  menu: Category[],
): Marks | undefined {
  const lines = order.carrello.filter(isMadeFor(stationCourse, menu));
  const known = counterparts(lines, seen.carrello);
  const isUnchanged = lines.every(({ qty }, position) => qty <= (known[position]?.qty ?? 0));
  return isUnchanged ? finished(order, stationCourse, menu) : undefined;
}

/** Puts a finished course back on the list of its station. */
export const restoreCourse = (order: Order, stationCourse: StationCourse): Marks => ({
  uscite_smarcate: {
    ...order.uscite_smarcate,
    [stationCourse.station]: (order.uscite_smarcate[stationCourse.station] ?? []).filter(
      (course) => course !== stationCourse.course,
    ),
  },
  uscite_ripristinate: withCourse(order.uscite_ripristinate, stationCourse),
});
