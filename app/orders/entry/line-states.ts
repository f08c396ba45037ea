import { CONFIG_MENU } from '../../menu/menu-record';
import { counterparts } from '../../ordering/lines';
import { stationOf } from '../../ordering/menu';
import { type OrderLine, type Progress, progressOf } from '../../ordering/order';
import { entry, storedOrder, unsentPortions } from './entry';

export interface LineState {
  station: string;
  is: 'unsent' | Progress;
  /** Number of unsent portions. */
  unsent: number;
  isPaid: boolean;
}

/** Finds the stored version of each order line, if possible even if the line has unsent changes. */
export function storedLines(lines: OrderLine[], stored: OrderLine[]): (OrderLine | undefined)[] {
  const same = counterparts(lines, stored);
  return lines.map(({ id }, position) => {
    const there = stored[position];
    return same[position] ?? (there?.id === id && !same.includes(there) ? there : undefined);
  });
}

/** The kitchen's progress with each order line. Empty if the order was not sent yet, or has been closed. */
export function lineStates(): LineState[] {
  const order = entry.ID_COMANDA_ATTUALE && storedOrder();
  if (!order) return [];
  const stored = storedLines(entry.CARRELLO_COMANDA, order.carrello);
  const unsent = unsentPortions();
  return entry.CARRELLO_COMANDA.map((line, position) => {
    const there = stored[position];
    const { stato_kds, pagato_online } = there ?? line;
    const station = stationOf(CONFIG_MENU.value, line.id, line);
    return {
      station,
      is: there ? progressOf({ ...line, stato_kds }, station, order) : 'unsent',
      unsent: unsent[position] ?? 0,
      isPaid: pagato_online === true,
    };
  });
}

/** Whether an order line is paid or cooked: portions added to it would count as paid, or never be cooked. */
export function hasEnded(position: number) {
  const state = lineStates()[position];
  return state !== undefined && (state.isPaid || !['waiting', 'unsent'].includes(state.is));
}
