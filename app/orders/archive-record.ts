import { doc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { isAnswer, showKnown } from '../ground/reading';
import { select } from '../ground/selection';
import { asMoment, readAs } from '../ground/stored';
import { NoAnswer } from '../ground/timeouts';
import { changeOnServer } from '../ground/writing';
import { type OpenOrder, type Order, orderFrom } from '../ordering/order';
import { storeCollection } from '../stores/store-record';
import { perCover } from './options/options-record';
import { showWhenStored } from './order-record';

/** An order as it was when it was closed. */
export interface ArchivedOrder extends Order {
  /** The ID that the order had while it was open. */
  id: string;
  stato: 'chiuso';
  timestamp_chiusura: number;
  /** The cover charge when the order was closed, to recalculate the bill. */
  costo_coperto?: number;
}

const archiveOf = (store: string) => storeCollection<ArchivedOrder>(store, 'storico_comande');

/** Thrown if the dishes have changed since the user was asked whether to close the order. */
export class OrderHasChanged extends Error {
  constructor(readonly order: OpenOrder) {
    super('The order has changed.');
  }
}

const dishesOf = ({ carrello }: Order) => carrello.map(({ id, qty }) => `${id} ${qty}`).join();

/**
 * Moves an order into the archive, with the server's current data. Rejects with `OrderHasChanged` if its dishes differ
 * from `seen`. If a colleague has already closed it, nothing is written.
 */
export function archiveOrder(store: string, id: string, seen?: Order) {
  const copy = doc(archiveOf(store));
  return showWhenStored(
    store,
    changeOnServer(async (transaction) => {
      const record = doc(storeCollection<Order>(store, 'comande_attive'), id);
      const stored = await transaction.get(record);
      if (!stored.exists()) return { id };
      const now = { ...orderFrom(stored.data()), id };
      if (seen && dishesOf(now) !== dishesOf(seen)) throw new OrderHasChanged(now);
      transaction.set(copy, {
        ...stored.data(),
        id,
        stato: 'chiuso',
        timestamp_chiusura: +storeNow(),
        costo_coperto: perCover(now),
      });
      transaction.delete(record);
      return { id };
    }),
  );
}

const archivedFrom = (stored: object) =>
  ({
    ...orderFrom(stored),
    timestamp_chiusura: asMoment((stored as ArchivedOrder).timestamp_chiusura) ?? 0,
  }) as ArchivedOrder;

/**
 * Shows takeaways that were closed after `since`, latest first. Rejects if the server is silent and the cache empty.
 */
export async function showClosedTakeaways(
  store: string,
  since: number,
  show: (orders: ArchivedOrder[]) => void,
) {
  let isKnown = false;
  await showKnown(
    select({
      from: archiveOf(store).withConverter(readAs(archivedFrom)),
      where: [
        ['tipo_ordine', '==', 'asporto'],
        ['timestamp_chiusura', '>=', since],
      ],
      orderBy: [['timestamp_chiusura', 'desc']],
    }),
    (found) => {
      if (!isAnswer(found)) return;
      isKnown = true;
      show(found.docs.map((order) => order.data()));
    },
  );
  if (!isKnown) throw new NoAnswer('nothing changed');
}
