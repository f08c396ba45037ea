import { html, nothing } from 'lit-html';
import { openStore } from '../../ground/state';
import { type Account, accountOf } from '../../ordering/account';
import { isTakeaway, type Order } from '../../ordering/order';
import { applySeenRefund, settledAtTill } from '../../ordering/payments';
import { showCustomAlert, showCustomConfirm, showFailure, showPassingAlert } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { euro } from '../../shell/prices';
import { perCover } from '../options/options-record';
import { changeOrder, openOrder } from '../order-record';

/** The fields that mark an order as paid at the till, or as unpaid. */
export const paymentOf = (order: Order, stato_pagamento: Order['stato_pagamento']): Partial<Order> => ({
  stato_pagamento,
  ...settledAtTill(order, stato_pagamento === 'pagato', perCover(order)),
});

/**
 * Marks an order as paid or unpaid. If the guests have paid too much, records instead that they got the surplus back.
 */
export async function cambiaStatoPagamento(id: string, stato_pagamento: Order['stato_pagamento']) {
  const store = openStore();
  if (!store) return;
  const order = openOrder(id);
  // Name the order in the dialogs: the table map has many payment buttons, and the user may press the wrong one.
  const title = `${spoken('Pagamento', 'Payment')}: ${order ? nameOf(order) : ''}`;
  const seen = order && accountOf(order, perCover(order));
  const isGivenBack = seen !== undefined && seen.surplus > 0;
  if (isGivenBack && !(await confirmGivenBack(seen.surplus, title))) return;
  let paid = 0;
  let now: Account | undefined;
  try {
    const { order } = await changeOrder(store, id, (stored) => {
      paid = accountOf(stored, perCover(stored)).due;
      return isGivenBack
        ? applySeenRefund(stored, seen, perCover(stored))
        : paymentOf(stored, stato_pagamento);
    });
    now = order && accountOf(order, perCover(order));
  } catch (error) {
    console.warn(error);
    return showFailure(
      spoken('Stato pagamento non modificato: ', 'The payment was not noted: '),
      error,
      title,
    );
  }
  const isTakenBack = !isGivenBack && stato_pagamento === 'da_pagare';
  if (isTakenBack && now?.isPaid)
    return showCustomAlert(
      spoken(
        html`Questo conto è stato pagato online: non resta nulla da pagare.`,
        html`This bill was paid online: nothing is left to pay.`,
      ),
      title,
    );
  const amount = isTakenBack
    ? html`${spoken('Da pagare:', 'To be paid:')} <b>${euro(now?.due ?? 0)}</b>`
    : html`${spoken('Pagato ora:', 'Paid now:')} <b>${euro(paid)}</b>`;
  showPassingAlert(
    html`${spoken('Stato pagamento aggiornato!', 'Payment noted!')} ${isGivenBack ? nothing : html`<br />${amount}`}`,
    title,
    '💶',
  );
}

const nameOf = (order: Order) =>
  isTakeaway(order) ? order.tavolo : `${spoken('Tavolo', 'Table')} ${order.tavolo} - ${order.sala}`;

const confirmGivenBack = (amount: number, title: string) =>
  showCustomConfirm(
    spoken(html`Hai restituito <b>${euro(amount)}</b>?`, html`Have you given back <b>${euro(amount)}</b>?`),
    title,
    '↩️',
    spoken('Sì, restituiti', 'Yes, given back'),
    spoken('Non ancora', 'Not yet'),
  );
