import { html } from 'lit-html';
import { openStore } from '../../ground/state';
import { accountOf } from '../../ordering/account';
import type { Order } from '../../ordering/order';
import { givenBack, settledAtTill } from '../../ordering/payments';
import { showCustomAlert, showCustomConfirm, showFailure, showPassingAlert } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { euro } from '../../shell/prices';
import { perCover } from '../options/options-record';
import { changeOrder, openOrder } from '../order-record';

/** The fields of an order that is paid at the till from now on, or no longer. */
export const paymentOf = (order: Order, stato_pagamento: Order['stato_pagamento']): Partial<Order> => ({
  stato_pagamento,
  ...settledAtTill(order, stato_pagamento === 'pagato', perCover(order)),
});

/** Notes whether an order is paid, of a table or of a customer. Of one that has paid too much, first that it got the rest back. */
export async function cambiaStatoPagamento(id: string, stato_pagamento: Order['stato_pagamento']) {
  const store = openStore();
  if (!store) return;
  const title = spoken('Pagamento', 'Payment');
  const shown = openOrder(id);
  const surplus = shown ? accountOf(shown, perCover(shown)).surplus : 0;
  if (surplus > 0 && !(await hasGivenBack(surplus, title))) return;
  try {
    const { order } = await changeOrder(store, id, (stored) =>
      surplus > 0 ? givenBack(stored, surplus, perCover(stored)) : paymentOf(stored, stato_pagamento),
    );
    if (!surplus && stato_pagamento === 'da_pagare' && order && accountOf(order, perCover(order)).isPaid)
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

const hasGivenBack = (amount: number, title: string) =>
  showCustomConfirm(
    spoken(html`Hai restituito <b>${euro(amount)}</b>?`, html`Have you given back <b>${euro(amount)}</b>?`),
    title,
    '↩️',
    spoken('Sì, restituiti', 'Yes, given back'),
    spoken('Non ancora', 'Not yet'),
  );
