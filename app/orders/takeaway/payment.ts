import { html } from 'lit-html';
import { openStore } from '../../ground/state';
import { accountOf } from '../../ordering/account';
import type { Order } from '../../ordering/order';
import { settledAtTill } from '../../ordering/payments';
import { showCustomAlert, showFailure, showPassingAlert } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { perCover } from '../options/options-record';
import { changeOrder } from '../order-record';

/** The fields of an order that is paid at the till from now on, or no longer. */
export const paymentOf = (order: Order, stato_pagamento: Order['stato_pagamento']): Partial<Order> => ({
  stato_pagamento,
  ...settledAtTill(order, stato_pagamento === 'pagato', perCover()),
});

/** Notes whether an order is paid, of a table or of a customer. */
export async function cambiaStatoPagamento(id: string, stato_pagamento: Order['stato_pagamento']) {
  const store = openStore();
  if (!store) return;
  const title = spoken('Pagamento', 'Payment');
  try {
    const { order } = await changeOrder(store, id, (stored) => paymentOf(stored, stato_pagamento));
    if (stato_pagamento === 'da_pagare' && order && accountOf(order, perCover()).isPaid)
      return showCustomAlert(
        spoken(
          html`Questo conto è stato pagato online: non resta nulla da pagare.`,
          html`This bill was paid online: nothing is left to pay.`,
        ),
        title,
      );
  } catch (error) {
    console.warn(error);
    return showFailure(
      spoken('Stato pagamento non modificato: ', 'The payment was not noted: '),
      error,
      title,
    );
  }
  showPassingAlert(spoken(html`Stato pagamento aggiornato!`, html`Payment noted!`), title, '💶');
}
