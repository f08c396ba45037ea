import type { SoundKind } from '../kitchen/notification-sounds';
import { counterparts } from '../ordering/lines';
import { courseOf, isGuestOrder, lastCall, type OpenOrder, type OrderLine } from '../ordering/order';
import type { OrdersTab } from './current-tab';

/** Sounds depend on this device's open tab, and on the order lines that its kitchen station prepares. */
interface SoundContext {
  tab: OrdersTab;
  isOwn?: (line: OrderLine) => boolean;
}

/** The sound for a new or changed order, if any. `before` is missing for a new one. */
export function soundOf(
  order: OpenOrder,
  before: OpenOrder | undefined,
  { tab, isOwn }: SoundContext,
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
  // A replaced dish or a late allergy note needs a sound, too: cooks do not read a ticket twice.
  if (counterparts(lines, before?.carrello.filter(isOwn) ?? []).includes(undefined)) return 'kds_nuovo';
}

/** Whether the waiters need a sound: only for news from guests or the kitchen, since they know what they have sent. */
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
