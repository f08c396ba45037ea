import { openStore } from '../ground/state';
import { CONFIG_MENU } from '../menu/menu-record';
import { courseOf, type Order, type OrderLine } from '../ordering/order';
import { changeOrder, openOrder, showAtOnce } from '../orders/order-record';
import { display } from './display-state';
import { isFinished } from './display-tickets';
import { finishCourse, markDish, restoreCourse } from './marks';

/**
 * Marks something of an order for the chosen station. Where a colleague has finished the course or put it back in this
 * very moment, the ticket that was pressed is gone, and nothing happens.
 */
async function mark(
  id: string,
  courseIn: (seen: Order) => number | undefined,
  change: (order: Order, seen: Order, station: string, course: number) => Partial<Order> | undefined,
) {
  const store = openStore();
  const station = display.KDS_PARTITA_ATTIVA;
  const seen = openOrder(id);
  const course = seen && courseIn(seen);
  if (!store || !station || !seen || !course) return;
  const isAsSeen = (order: Order) => isFinished(order, station, course) === isFinished(seen, station, course);
  const takeBack = showAtOnce(id, { ...seen, ...change(seen, seen, station, course) });
  try {
    await changeOrder(store, id, (order) =>
      isAsSeen(order) ? change(order, seen, station, course) : undefined,
    );
  } catch (error) {
    console.warn(error);
    takeBack();
  }
}

/** Marks a dish as ready, or takes the mark away from one that was drawn as ready. */
export const toggleStatoPiattoKDS = (id: string, position: number, drawn: OrderLine['stato_kds']) =>
  mark(
    id,
    ({ carrello }) => carrello[position] && courseOf(carrello[position]),
    (order, seen, station) => markDish(order, seen, position, drawn !== 'pronto', station, CONFIG_MENU.value),
  );

export const smarcaUscitaKDS = (id: string, course: number) =>
  mark(
    id,
    () => course,
    (order, seen, station) => finishCourse(order, seen, { station, course }, CONFIG_MENU.value),
  );

export const ripristinaUscitaKDS = (id: string, course: number) =>
  mark(
    id,
    () => course,
    (order, _seen, station) => restoreCourse(order, { station, course }),
  );
