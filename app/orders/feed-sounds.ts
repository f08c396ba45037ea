import type { SoundKind } from '../kitchen/notification-sounds';
import { counterparts } from '../ordering/lines';
import { courseOf, isGuestOrder, lastCall, type OpenOrder, type OrderLine } from '../ordering/order';
import type { OrdersTab } from './current-tab';

/** Who listens: what the device shows, and the lines that its kitchen station makes. */
interface Listener {
  tab: OrdersTab;
  isOwn?: (line: OrderLine) => boolean;
}

/** What a new or changed order sounds like. `before` is the order as it was; a new one has none. */
export function soundOf(
  order: OpenOrder,
  before: OpenOrder | undefined,
  { tab, isOwn }: Listener,
): SoundKind | undefined {
  if (tab === 'kds' && isOwn) return kitchenSound(order, before, isOwn);
  if (tab === 'sala' && concernsWaiters(order, before)) return 'sala';
}

function kitchenSound(
  order: OpenOrder,
  before: OpenOrder | undefined,
  isOwn: (line: OrderLine) => boolean,
): SoundKind | undefined {
  const lines = order.carrello.filter(isOwn);
  const call = order.ultima_chiamata;
  if (before && call && call !== before.ultima_chiamata) {
    return lines.some((line) => courseOf(line) === lastCall(order)) ? 'kds_chiama' : undefined;
  }
  // Another dish in the place of one, or an allergy that is told later: whoever has read the ticket does not read it again.
  if (counterparts(lines, before?.carrello.filter(isOwn) ?? []).includes(undefined)) return 'kds_nuovo';
}

/** Colleagues know what they have sent themselves: only guests and the kitchen have something to say. */
function concernsWaiters(order: OpenOrder, before: OpenOrder | undefined): boolean {
  if (!before) return isGuestOrder(order);
  const ready = ({ carrello }: OpenOrder) =>
    carrello.filter(({ stato_kds }) => stato_kds === 'pronto').length;
  const finished = ({ uscite_smarcate }: OpenOrder) => JSON.stringify(Object.entries(uscite_smarcate).sort());
  return (
    finished(order) !== finished(before) ||
    ready(order) > ready(before) ||
    (Boolean(order.richiesta_cliente) && order.richiesta_cliente !== before.richiesta_cliente)
  );
}
