import { html } from 'lit-html';
import { TAKEAWAY } from '../../ordering/order';
import { showCustomAlert } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { openEntry } from '../entry/dialog';
import { forgetTakeaway, rememberTakeaway } from '../entry/takeaway-values';
import { areOrdersRead, openOrder } from '../order-record';
import { type Customer, takeawayLabel, whenText } from './takeaway-orders';

/** Opens the order dialog for a new customer. Nothing is stored until the order is sent. */
export function openForCustomer(customer: Customer, isAtOnce: boolean) {
  rememberTakeaway({ ...customer, forza_chiamata_asporto: isAtOnce });
  const kind =
    customer.metodo_consegna === 'consegna'
      ? `🛵 ${spoken('Consegna', 'Delivery')}`
      : `🛍️ ${spoken('Asporto', 'Takeaway')}`;
  openEntry({
    table: { sala: TAKEAWAY, tavolo: takeawayLabel(customer) },
    title: html`${kind}: <mark>${customer.cliente_nome}</mark> (${whenText(customer)})`,
  });
}

/** Opens the order dialog with a stored order and its customer. */
export function riapriAsporto(id: string) {
  if (!areOrdersRead.value) return;
  const order = openOrder(id);
  if (!order)
    return showCustomAlert(spoken(html`Ordine non trovato.`, html`Order not found.`), text('js_errore'));
  forgetTakeaway();
  openEntry({
    table: order,
    title: html`
      🛍️ ${spoken('Asporto', 'Takeaway')}: <mark>${order.cliente_nome || spoken('Cliente', 'Customer')}</mark>
      (${order.orario_ritiro || '--:--'})
    `,
    order,
  });
}
