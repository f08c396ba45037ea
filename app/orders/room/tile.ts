import { isGuestOrder, isReadyForPickUp, type Order } from '../../ordering/order';
import { isAssumedServed, type PickUp } from '../../ordering/service-options';

/** The state of a table. `ritirare`, `conto` and `servizio` call a waiter. */
export type TableState = 'libero' | 'aperto' | 'occupato' | 'ritirare' | 'conto' | 'servizio';

/** The most important state of the table: a guest's call, then ready dishes, then everything else. */
export function stateOf(order: Order | undefined, pickUp: PickUp, now: number): TableState {
  if (!order) return 'libero';
  if (order.richiesta_cliente) return order.richiesta_cliente === 'conto' ? 'conto' : 'servizio';
  if (isReadyForPickUp(order) && !isAssumedServed(order, pickUp, now)) return 'ritirare';
  return order.carrello.length ? 'occupato' : 'aperto';
}

/** Who sent the order: a guest by QR code, or a colleague, whose name is shortened to fit the tile. */
export function senderOf(order: Pick<Order, 'operatore' | 'metodo_pagamento_qr'>): string {
  if (isGuestOrder(order) || order.metodo_pagamento_qr) return '📱 QR Code';
  const name = order.operatore.split('@')[0] || 'Op.';
  return `👤 ${name.length > 9 ? `${name.slice(0, 8)}.` : name}`;
}
