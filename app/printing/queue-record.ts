import { doc, setDoc, type Transaction } from 'firebase/firestore';
import { countOnServer } from '../ground/bulk';
import { storeNow } from '../ground/clock';
import type { QueuedTicket } from '../ordering/tickets';
import { storeCollection } from '../stores/store-record';

let latest = 0;

/** The print program sorts tickets by time, so no two tickets of a device may have the same time. */
function nextMoment() {
  latest = Math.max(+storeNow(), latest + 1);
  return latest;
}

type Ticket = Pick<QueuedTicket, 'printerIp' | 'payload_base64' | 'tipo_stampa'>;

const queued = (ticket: Ticket): QueuedTicket => ({
  ...ticket,
  timestamp: nextMoment(),
  stato: 'da_stampare',
});

const queueOf = (store: string) => storeCollection<QueuedTicket>(store, 'spooler_stampe');

const nextIn = (store: string) => doc(queueOf(store));

/** How many tickets the program at the till has not printed yet. */
export const countWaiting = (store: string) => countOnServer({ from: queueOf(store) });

/** Queues a ticket. The program at the till prints it and removes it from the queue. */
export const queueTicket = (store: string, ticket: Ticket) => setDoc(nextIn(store), queued(ticket));

/**
 * Queues a ticket within a transaction. Its ID ends with the printer's position in the list, so that the access rules
 * find the printer without a search.
 */
export function queueWithin(transaction: Transaction, store: string, ticket: Ticket, place: number) {
  const { parent, id } = nextIn(store);
  transaction.set(doc(parent, `${id}-${place}`), queued(ticket));
}
