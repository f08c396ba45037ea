import { deleteField, doc, type Transaction } from 'firebase/firestore';
import { changeOnServer } from '../../ground/writing';
import { menuOf } from '../../menu/menu-record';
import { menuFrom, portionsByDish, sell } from '../../ordering/menu';
import { isTakeaway, type OpenOrder, type Order, orderFrom, tableKey } from '../../ordering/order';
import { type Sending, sent } from '../../ordering/sending';
import { OrderIsClosed, openOrdersOf, showWhenStored, tableRecord } from '../order-record';
import { keepOnItsWay, type Printout } from './on-its-way';

/** What has been stored: of a try that arrived without an answer, what that one sent. */
export interface Sent extends Printout {
  id: string;
  order: OpenOrder;
  sending: Sending;
}

/**
 * Stores an order and takes its new dishes from the stock: both or neither. `id` is that of the open order, `seen` that
 * of one that has meanwhile come up at the table. Sent again under the same number, it is the same sending.
 */
export function sendOrder(
  store: string,
  sending: Sending,
  { id, seen, number }: { id: string | null; seen?: string; number: number },
): Promise<Sent> {
  const fresh = doc(openOrdersOf(store));
  const now = Date.now();
  const change = changeOnServer(
    async (transaction, mark) => {
      const stored = id
        ? await mustBeOpen(transaction, store, id)
        : await openAtTable(transaction, store, sending, seen);
      const menu = (await transaction.get(menuOf(store))).data()?.menu ?? [];
      const { order, added } = sent(sending, menuFrom(menu), now, stored?.data());
      const left = sell(menu, portionsByDish(added));

      if (stored)
        transaction.update(stored.ref, {
          ...order,
          ...(order.stato_pagamento === 'da_pagare' && { metodo_pagamento_qr: deleteField() }),
        });
      else transaction.set(fresh, order as Order);
      const record = stored?.ref ?? fresh;
      if (!id && !isTakeaway(sending))
        transaction.set(tableRecord(store, sending), { comanda: record.id }, { merge: true });
      if (left !== menu) transaction.update(menuOf(store), { menu: left });
      const whole = { ...orderFrom({ ...stored?.data(), ...order }), id: record.id };
      if (mark) keepOnItsWay(store, mark, { order: whole, added });
      return { id: record.id, order: whole, added, sending };
    },
    ['comanda', number],
  );
  return showWhenStored(store, change);
}

/** What lies in the trash is closed too: nobody would cook what is added to it. */
async function mustBeOpen(transaction: Transaction, store: string, id: string) {
  const stored = await transaction.get(doc(openOrdersOf(store), id));
  if (!stored.exists() || stored.data().cestinato) throw new OrderIsClosed(id);
  return stored;
}

/** The order that a guest or a colleague has opened at the same table meanwhile. Customers who fetch have one each. */
async function openAtTable(transaction: Transaction, store: string, table: Sending, seen?: string) {
  if (isTakeaway(table)) return;
  const named = (await transaction.get(tableRecord(store, table))).data()?.comanda;
  for (const id of new Set([named, seen])) {
    const stored = id ? await transaction.get(doc(openOrdersOf(store), id)) : undefined;
    if (stored?.exists() && tableKey(stored.data()) === tableKey(table)) return stored;
  }
}
