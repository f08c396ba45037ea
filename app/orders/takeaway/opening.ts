import { html } from 'lit-html';
import { TAKEAWAY } from '../../ordering/order';
import { showCustomAlert } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { openEntry } from '../entry/dialog';
import { forgetTakeaway, takeaway } from '../entry/takeaway-values';
import { areOrdersRead, openOrder } from '../order-record';
import { type Customer, takeawayLabel, whenText } from './takeaway-orders';

/** Opens the till for a new customer. Nothing is stored before the order is sent. */
export function openForCustomer(customer: Customer, isAtOnce: boolean) {
  Object.assign(takeaway, {
    ASPORTO_NOME: customer.cliente_nome,
    ASPORTO_DATA: customer.data_ritiro,
    ASPORTO_ORARIO: customer.orario_ritiro,
    ASPORTO_TELEFONO: customer.cliente_telefono,
    ASPORTO_METODO: customer.metodo_consegna,
    ASPORTO_PAGAMENTO: customer.stato_pagamento,
    ASPORTO_VIA: customer.indirizzo_via,
    ASPORTO_CITOFONO: customer.indirizzo_citofono,
    ASPORTO_PIANO: customer.indirizzo_piano,
    ASPORTO_NOTE_CONSEGNA: customer.indirizzo_note,
    ASPORTO_IS_SUBITO: isAtOnce,
  } satisfies typeof takeaway);
  const kind =
    customer.metodo_consegna === 'consegna'
      ? `🛵 ${spoken('Consegna', 'Delivery')}`
      : `🛍️ ${spoken('Asporto', 'Takeaway')}`;
  openEntry({
    table: { sala: TAKEAWAY, tavolo: takeawayLabel(customer) },
    title: html`${kind}: <mark>${customer.cliente_nome}</mark> (${whenText(customer)})`,
  });
}

/** Opens the till with an order that is stored, and keeps its customer. */
export function riapriAsporto(id: string) {
  if (!areOrdersRead.value) return;
  const order = openOrder(id);
  if (!order)
    return showCustomAlert(spoken(html`Ordine non trovato.`, html`The order is gone.`), text('js_errore'));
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
