import { html } from 'lit-html';
import { openStore } from '../../ground/state';
import type { Order } from '../../ordering/order';
import { showPassingAlert } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { changeOrder } from '../order-record';

/** Notes whether an order is paid, of a table or of a customer. */
export async function cambiaStatoPagamento(id: string, stato_pagamento: Order['stato_pagamento']) {
  const store = openStore();
  if (!store) return;
  try {
    await changeOrder(store, id, () => ({ stato_pagamento }));
  } catch (error) {
    return console.warn(error);
  }
  showPassingAlert(
    spoken(html`Stato pagamento aggiornato!`, html`Payment noted!`),
    spoken('Pagamento', 'Payment'),
    '💶',
  );
}
