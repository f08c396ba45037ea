import { doc, setDoc, type Transaction } from 'firebase/firestore';
import { countOnServer } from '../ground/bulk';
import { storeNow } from '../ground/clock';
import type { QueuedTicket } from '../ordering/tickets';
import { storeCollection } from '../stores/store-record';

let latest = 0;

/** The program at the till puts tickets in order by their moments: no two of a device have the same. */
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

/** Leaves a ticket to the program at the till, which prints it and takes it out of the queue. */
export const queueTicket = (store: string, ticket: Ticket) => setDoc(nextIn(store), queued(ticket));

/**
 * Queues a ticket together with what else the transaction stores. The name ends with the place of its printer in the
 * store's table: the access rules then have so little to work out that an order fits beside all its tickets.
 */
export function queueWithin(transaction: Transaction, store: string, ticket: Ticket, place: number) {
  const { parent, id } = nextIn(store);
  transaction.set(doc(parent, `${id}-${place}`), queued(ticket));
}
