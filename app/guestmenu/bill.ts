import { type Category, NO_STATION, stationOf } from '../ordering/menu';
import { type Order, type OrderLine, progressOf } from '../ordering/order';
import type { ServiceOptions } from '../ordering/service-options';

/** How far a dish is, as the guests are told. */
export function stateOf(
  line: OrderLine,
  order: Order,
  { metodo, timeout = 45 }: Partial<ServiceOptions>,
  menu: Category[],
  now: number,
): '✔️ Servito' | '🔔 Pronto / In arrivo al tavolo!' | '⏳ In preparazione' {
  const station = stationOf(menu, line.id, line);
  const progress = progressOf(line, station, order);
  const isReady = progress !== 'waiting';
  // Where nobody says that it was brought, it was brought after a while.
  const since = order.timestamp_modifica;
  const isBrought = metodo === 'automatico' && since > 0 && now - since > timeout * 1000;
  if (station === NO_STATION || progress === 'collected' || (isReady && isBrought)) return '✔️ Servito';
  return isReady ? '🔔 Pronto / In arrivo al tavolo!' : '⏳ In preparazione';
}
