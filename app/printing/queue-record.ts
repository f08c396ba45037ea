import { doc, setDoc } from 'firebase/firestore';
import type { QueuedTicket } from '../ordering/tickets';
import { storeCollection } from '../stores/store-record';

/** Leaves a ticket to the program at the till, which prints it and takes it out of the queue. */
export const queueTicket = (
  store: string,
  ticket: Pick<QueuedTicket, 'printerIp' | 'payload_base64' | 'tipo_stampa'>,
) =>
  setDoc(doc(storeCollection<QueuedTicket>(store, 'spooler_stampe')), {
    ...ticket,
    timestamp: Date.now(),
    stato: 'da_stampare',
  });
