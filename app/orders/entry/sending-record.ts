import { deleteField, doc, type Transaction } from 'firebase/firestore';
import { storeNow } from '../../ground/clock';
import { asList } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { menuOf } from '../../menu/menu-record';
import { type Category, menuFrom, portionsByDish, sell } from '../../ordering/menu';
import { isTakeaway, type OpenOrder, type Order, orderFrom, tableKey } from '../../ordering/order';
import { orderAfterSending, type Sending, slipsOf } from '../../ordering/sending';
import { printMode } from '../../printing/print-mode';
import { queueOrder } from '../../printing/print-routing';
import { isPrinter, printersWithin } from '../../printing/printer-record';
import { perCover } from '../options/options-record';
import { OrderIsClosed, openOrdersOf, showWhenStored, tableRecord } from '../order-record';
import { keepUnconfirmedOrder, type Printout } from './unconfirmed-order';

/** An order that the server has stored. `sending` is what was sent: the dialog may contain newer changes. */
export interface Sent extends Printout {
  id: string;
  order: OpenOrder;
  sending: Sending;
}

/**
 * The order to which the dishes are added. `id`: the order in the dialog, or `null` if it is new. `seen`: the order
 * that this device shows at the table.
 */
export interface Target {
  id: string | null;
  seen?: string;
  /** Number of the submission. Repeated attempts with the same number count once. */
  number: number;
  /**
   * The guests whose open order at this table may get the dishes. With `nobody`, sending a new order fails if the table
   * already has one.
   */
  joins: 'the same guests' | 'nobody' | 'new guests';
}

/** Thrown if new guests already have an order at this table. */
export class TableIsTaken extends Error {}

/**
 * Stores the order, its stock changes and, if this device prints through the queue, its tickets in one transaction. If
 * the server refuses the tickets, the order is stored without them.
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
  const newRecord = doc(openOrdersOf(store));
  const now = +storeNow();
  const change = changeOnServer(
    async (transaction, mark): Promise<Sent> => {
      const [stored, printers] = await Promise.all([
        id ? readOpenOrder(transaction, store, id) : readOrderAtTable(transaction, store, sending, seen),
        isQueued ? printersWithin(transaction, store).catch(() => []) : [],
      ]);
      if (stored && !id && joins === 'nobody') throw new TableIsTaken();
      const before = asList((await transaction.get(menuOf(store))).data()?.menu) as Category[];
      const menu = menuFrom(before);
      // Use the cover charge of the stored order: the one in the dialog may come from a closed order.
      const charged = { ...sending, perCover: perCover(stored?.data()) };
      const { order, news, moved } = orderAfterSending(charged, menu, now, stored?.data());
      const menuAfter = sell(before, portionsByDish(news.added));

      if (stored)
        transaction.update(stored.ref, {
          ...order,
          ...(order.stato_pagamento === 'da_pagare' && { metodo_pagamento_qr: deleteField() }),
        });
      else transaction.set(newRecord, order as Order);
      const record = stored?.ref ?? newRecord;
      if (!id && !isTakeaway(sending))
        transaction.set(tableRecord(store, sending), { comanda: record.id }, { merge: true });
      if (menuAfter !== before) transaction.update(menuOf(store), { menu: menuAfter });
      const storedOrder = { ...orderFrom({ ...stored?.data(), ...order }), id: record.id };
      const arePrinted = printers.some(isPrinter);
      const slips = slipsOf(news, menu);
      if (arePrinted) queueOrder(transaction, store, storedOrder, slips, printers, menu);
      // `printSlips` prints the tickets that are not queued here.
      const unprinted = arePrinted ? [] : slips;
      if (mark) keepUnconfirmedOrder(store, mark, { order: storedOrder, unprinted, moved });
      return { id: record.id, order: storedOrder, unprinted, sending, moved };
    },
    ['comanda', number],
    true,
  );
  return showWhenStored(store, change);
}

/** Orders in the trash count as closed: the kitchen does not see them. */
async function readOpenOrder(transaction: Transaction, store: string, id: string) {
  const stored = await transaction.get(doc(openOrdersOf(store), id));
  if (!stored.exists() || stored.data().cestinato) throw new OrderIsClosed(id);
  return stored;
}

/** Returns the open order at this table, which another device may have opened meanwhile. Takeaways are never shared. */
async function readOrderAtTable(transaction: Transaction, store: string, table: Sending, seen?: string) {
  if (isTakeaway(table)) return;
  const named = (await transaction.get(tableRecord(store, table))).data()?.comanda;
  for (const id of new Set([named, seen])) {
    const stored = id ? await transaction.get(doc(openOrdersOf(store), id)) : undefined;
    if (stored?.exists() && tableKey(stored.data()) === tableKey(table)) return stored;
  }
}
