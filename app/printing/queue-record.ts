import { doc, setDoc } from 'firebase/firestore';
import type { QueuedTicket } from '../ordering/tickets';
import { storeCollection } from '../stores/store-record';

let latest = 0;

/** The program at the till puts tickets in order by their moments: no two of a device have the same. */
function nextMoment() {
  latest = Math.max(Date.now(), latest + 1);
  return latest;
}

/** Leaves a ticket to the program at the till, which prints it and takes it out of the queue. */
export const queueTicket = (
  store: string,
  ticket: Pick<QueuedTicket, 'printerIp' | 'payload_base64' | 'tipo_stampa'>,
) =>
  setDoc(doc(storeCollection<QueuedTicket>(store, 'spooler_stampe')), {
    ...ticket,
    timestamp: nextMoment(),
    stato: 'da_stampare',
  });
