import { deleteField, doc, type Transaction } from 'firebase/firestore';
import { storeNow } from '../../ground/clock';
import { asList } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { menuOf } from '../../menu/menu-record';
import { type Category, menuFrom, portionsByDish, sell } from '../../ordering/menu';
import { isTakeaway, type OpenOrder, type Order, orderFrom, tableKey } from '../../ordering/order';
import { type Sending, sent, slipsOf } from '../../ordering/sending';
import { printMode } from '../../printing/print-mode';
import { queueOrder } from '../../printing/print-routing';
import { isPrinter, printersWithin } from '../../printing/printer-record';
import { perCover } from '../options/options-record';
import { OrderIsClosed, openOrdersOf, showWhenStored, tableRecord } from '../order-record';
import { keepOnItsWay, type Printout } from './on-its-way';

/** What has been stored: of a try that arrived without an answer, what that one sent. */
export interface Sent extends Printout {
  id: string;
  order: OpenOrder;
  sending: Sending;
}

/** `id` is that of the open order, `seen` that of one that has meanwhile come up at the table. */
export interface Target {
  id: string | null;
  seen?: string;
  /** Sent again under the same number, it is the same sending. */
  number: number;
  /** Whose order at the table is meant, once the one that was open here is closed. */
  joins: 'the same guests' | 'nobody' | 'new guests';
}

/** Other guests have sat down at the table, with an order of their own. */
export class TableIsTaken extends Error {}

/**
 * Stores an order, takes its new dishes from the stock, and queues their tickets where this device prints through the
 * queue: all of it or nothing. Tickets that the server refuses keep no order from the kitchen's board.
 */
export async function sendOrder(store: string, sending: Sending, target: Target): Promise<Sent> {
  const isQueued = printMode() === 'web';
  try {
    return await storeOrder(store, sending, target, isQueued);
  } catch (error) {
    if (!isQueued || (error as { code?: string }).code !== 'permission-denied') throw error;
    console.warn(error);
    return storeOrder(store, sending, target, false);
  }
}

function storeOrder(store: string, sending: Sending, { id, seen, number, joins }: Target, isQueued: boolean) {
  const fresh = doc(openOrdersOf(store));
  const now = +storeNow();
  const change = changeOnServer(
    async (transaction, mark): Promise<Sent> => {
      const [stored, printers] = await Promise.all([
        id ? mustBeOpen(transaction, store, id) : openAtTable(transaction, store, sending, seen),
        isQueued ? printersWithin(transaction, store).catch(() => []) : [],
      ]);
      if (stored && !id && joins === 'nobody') throw new TableIsTaken();
      const before = asList((await transaction.get(menuOf(store))).data()?.menu) as Category[];
      const menu = menuFrom(before);
      // What was left of a closed order joins guests who may have paid their covers at another charge.
      const charged = { ...sending, perCover: perCover(stored?.data()) };
      const { order, news, moved } = sent(charged, menu, now, stored?.data());
      const left = sell(before, portionsByDish(news.added));

      if (stored)
        transaction.update(stored.ref, {
          ...order,
          ...(order.stato_pagamento === 'da_pagare' && { metodo_pagamento_qr: deleteField() }),
        });
      else transaction.set(fresh, order as Order);
      const record = stored?.ref ?? fresh;
      if (!id && !isTakeaway(sending))
        transaction.set(tableRecord(store, sending), { comanda: record.id }, { merge: true });
      if (left !== before) transaction.update(menuOf(store), { menu: left });
      const whole = { ...orderFrom({ ...stored?.data(), ...order }), id: record.id };
      const arePrinted = printers.some(isPrinter);
      const slips = slipsOf(news, menu);
      if (arePrinted) queueOrder(transaction, store, whole, slips, printers, menu);
      // Without printers here, whoever prints afterwards looks once more, and tells if there are none.
      const unprinted = arePrinted ? [] : slips;
      if (mark) keepOnItsWay(store, mark, { order: whole, unprinted, moved });
      return { id: record.id, order: whole, unprinted, sending, moved };
    },
    ['comanda', number],
    true,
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
