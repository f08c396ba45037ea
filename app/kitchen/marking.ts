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
import { combined, finishCourse, type Mark, markDish, restoreCourse } from './marks';

/** Changes an order for the chosen station, unless a colleague has finished or reopened the course meanwhile. */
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
  const isUnchanged = (order: Order) =>
    isFinished(order, station, course) === isFinished(seen, station, course);
  const takeBack = showAtOnce(id, { ...seen, ...change(seen, seen, station, course) }, true);
  await saveInBatches(store, id, {
    mark: (order) => (isUnchanged(order) ? change(order, seen, station, course) : undefined),
    takeBack,
  });
}

interface PendingMark {
  mark: Mark;
  takeBack: () => void;
}

interface Batch {
  pressed: PendingMark[];
  stored: Promise<void>;
}

/**
 * Batches of the cook's changes, by order ID. A batch in `waiting` still accepts changes. The promise in `running`
 * resolves after the last batch.
 */
const running = new Map<string, Promise<void>>();
const waiting = new Map<string, Batch>();

/**
 * Saves the cook's changes to an order one batch after the other. Parallel transactions on the same order collide: on a
 * slow network, one of seven failed for good.
 */
function saveInBatches(store: string, id: string, one: PendingMark): Promise<void> {
  const next = waiting.get(id);
  if (next) {
    next.pressed.push(one);
    return next.stored;
  }
  const pressed = [one];
  const stored = Promise.resolve(running.get(id)).then(async () => {
    waiting.delete(id);
    await saveBatch(store, id, pressed);
    if (running.get(id) !== stored) return;
    running.delete(id);
    releaseLocalChange(id);
  });
  waiting.set(id, { pressed, stored });
  running.set(id, stored);
  return stored;
}

async function saveBatch(store: string, id: string, pressed: PendingMark[]) {
  try {
    await changeOrder(store, id, combined(pressed.map(({ mark }) => mark)));
  } catch (error) {
    console.warn(error);
    for (const { takeBack } of pressed) takeBack();
    // The cook's changes were not saved, and disappear from the display: say why.
    if (!(error instanceof OrderIsClosed)) showFailure(text('js_errore'), error);
  }
}

/** Adds `timestamp_pronto`, the time at which the dishes became ready. */
const ready = (marks: ReturnType<Mark>) => marks && { ...marks, timestamp_pronto: +storeNow() };

/** Marks a dish as ready, or removes that mark. `drawn` is the state that the cook saw. */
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
