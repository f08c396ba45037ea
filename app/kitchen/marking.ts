import { storeNow } from '../ground/clock';
import { openStore } from '../ground/state';
import { CONFIG_MENU } from '../menu/menu-record';
import { courseOf, type Order, type OrderLine } from '../ordering/order';
import {
  changeOrder,
  OrderIsClosed,
  openOrder,
  releaseLocalChange,
  showAtOnce,
} from '../orders/order-record';
import { showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { display } from './display-state';
import { isFinished } from './display-tickets';
import { allOf, finishCourse, type Mark, markDish, restoreCourse } from './marks';

/**
 * Marks something of an order for the chosen station. Where a colleague has finished the course or put it back in this
 * very moment, the ticket that was pressed is gone, and nothing happens.
 */
async function mark(
  id: string,
  courseIn: (seen: Order) => number | undefined,
  change: (order: Order, seen: Order, station: string, course: number) => ReturnType<Mark>,
) {
  const store = openStore();
  const station = display.KDS_PARTITA_ATTIVA;
  const seen = openOrder(id);
  const course = seen && courseIn(seen);
  if (!store || !station || !seen || !course) return;
  const isAsSeen = (order: Order) => isFinished(order, station, course) === isFinished(seen, station, course);
  const takeBack = showAtOnce(id, { ...seen, ...change(seen, seen, station, course) }, true);
  await storeInTurn(store, id, {
    mark: (order) => (isAsSeen(order) ? change(order, seen, station, course) : undefined),
    takeBack,
  });
}

interface Pressed {
  mark: Mark;
  takeBack: () => void;
}

interface Batch {
  pressed: Pressed[];
  stored: Promise<void>;
}

/** The latest marks of an order that are on their way, and those that wait for them. */
const latest = new Map<string, Promise<void>>();
const waiting = new Map<string, Batch>();

/**
 * Stores the marks of an order one after the other, and together what is pressed meanwhile. All at once they would get in
 * each other's way on the server: on a slow network, one of seven was given up in the end.
 */
function storeInTurn(store: string, id: string, one: Pressed): Promise<void> {
  const next = waiting.get(id);
  if (next) {
    next.pressed.push(one);
    return next.stored;
  }
  const pressed = [one];
  const stored = Promise.resolve(latest.get(id)).then(async () => {
    waiting.delete(id);
    await storeTogether(store, id, pressed);
    if (latest.get(id) !== stored) return;
    latest.delete(id);
    releaseLocalChange(id);
  });
  waiting.set(id, { pressed, stored });
  latest.set(id, stored);
  return stored;
}

async function storeTogether(store: string, id: string, pressed: Pressed[]) {
  try {
    await changeOrder(store, id, allOf(pressed.map(({ mark }) => mark)));
  } catch (error) {
    console.warn(error);
    for (const { takeBack } of pressed) takeBack();
    // The dishes stand on the board again, and nobody has been called for them.
    if (!(error instanceof OrderIsClosed)) showFailure(text('js_errore'), error);
  }
}

/** From then on it waits to be picked up. */
const ready = (marks: ReturnType<Mark>) => marks && { ...marks, timestamp_pronto: +storeNow() };

/** Marks a dish as ready, or takes the mark away from one that was drawn as ready. */
export const toggleStatoPiattoKDS = (id: string, position: number, drawn: OrderLine['stato_kds']) =>
  mark(
    id,
    ({ carrello }) => carrello[position] && courseOf(carrello[position]),
    (order, seen, station) => {
      const isReady = drawn !== 'pronto';
      const marks = markDish(order, seen, position, isReady, station, CONFIG_MENU.value);
      return isReady ? ready(marks) : marks;
    },
  );

export const smarcaUscitaKDS = (id: string, course: number) =>
  mark(
    id,
    () => course,
    (order, seen, station) => ready(finishCourse(order, seen, { station, course }, CONFIG_MENU.value)),
  );

export const ripristinaUscitaKDS = (id: string, course: number) =>
  mark(
    id,
    () => course,
    (order, _seen, station) => restoreCourse(order, { station, course }),
  );
