import { type Category, NO_STATION, stationOf } from '../ordering/menu';
import { type Order, type OrderLine, progressOf } from '../ordering/order';
import { isAssumedServed, type PickUp } from '../ordering/service-options';

/** Returns the state of a dish, in the words that guests see. */
export function stateOf(
  line: OrderLine,
  order: Order,
  pickUp: PickUp,
  menu: Category[],
  now: number,
): '✔️ Servito' | '🔔 Pronto / In arrivo al tavolo!' | '⏳ In preparazione' {
  const station = stationOf(menu, line.id, line);
  const progress = progressOf(line, station, order);
  const isReady = progress !== 'waiting';
  const isServed = progress === 'collected' || (isReady && isAssumedServed(order, pickUp, now));
  if (station === NO_STATION || isServed) return '✔️ Servito';
  return isReady ? '🔔 Pronto / In arrivo al tavolo!' : '⏳ In preparazione';
}
