import {
  type DocumentData,
  type DocumentReference,
  doc,
  type Firestore,
  getDocFromCache,
  type PartialWithFieldValue,
  runTransaction,
  type SetOptions,
  type Transaction,
} from 'firebase/firestore';
import { db } from './database';
import { leaveSideClient, sideClient } from './side-client';
import { inTime, NoAnswer, soon } from './silence';

/**
 * Whether a record is safe: with the server, or, while that is silent, in the queue of this device. A write that
 * is queued does not settle until the server has answered; `refused` hears of a refusal also when it comes late.
 */
export function isSaved(write: Promise<unknown>, refused: (error: Error) => void): Promise<boolean> {
  const sent = write.then(
    () => true,
    (error) => {
      refused(error);
      return false;
    },
  );
  unsent.add(sent);
  sent.finally(() => unsent.delete(sent));
  return soon(sent, async () => {
    await Promise.allSettled(changes);
    await earlierWritesAreKept();
    return true;
  });
}

const unsent = new Set<Promise<boolean>>();

/** Ends when the server has answered to all that has been saved here. */
export const writesAreSent = () => Promise.all(unsent);

/** The package works in turn: a look into its cache, whatever it finds, ends after the writes before it are stored. */
const earlierWritesAreKept = () => getDocFromCache(doc(db, 'any/document')).catch(() => {});

/** So many documents can be written in one commit: a cloud project looks up the writer's role for each of them anew. */
export const MOST_TOGETHER = 20;

/** Divides what is too much for one commit. After an interruption, whoever asks for what is left goes on. */
export const inPortions = <T>(things: T[]): T[][] =>
  Array.from({ length: Math.ceil(things.length / MOST_TOGETHER) }, (_, portion) =>
    things.slice(portion * MOST_TOGETHER, (portion + 1) * MOST_TOGETHER),
  );

/** Changes that wait for the server's word. None of them is safe before. */
const changes = new Set<Promise<unknown>>();

/**
 * Changes records as the server has them at this moment, so that what two people do at once is kept of both. It takes
 * a network: without one, and with a silent server, it fails within seconds. Identifiers of new records are drawn
 * before, so that a repeated change adds nothing twice.
 */
export async function changeOnServer<T>(change: (transaction: Transaction) => Promise<T>): Promise<T> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  const client = await sideClient();
  let isGivenUp = false;
  const answer = inTime(
    runTransaction(client, (transaction) => {
      // The package tries again by itself. By now somebody may have sent a newer version, which has to stay.
      if (isGivenUp) throw new NoAnswer('unknown');
      return change(throughClient(client, transaction));
    }),
    'unknown',
  );
  changes.add(answer);
  try {
    return await answer;
  } catch (error) {
    isGivenUp = true;
    if (error instanceof NoAnswer) leaveSideClient();
    throw error;
  } finally {
    changes.delete(answer);
  }
}

/** A transaction of another client that takes the page's own references, and asks no question for ever. */
function throughClient(client: Firestore, transaction: Transaction): Transaction {
  const there = ({ path, converter }: DocumentReference) => {
    const place = doc(client, path);
    return converter ? place.withConverter(converter) : place;
  };
  const own = {
    get: (record: DocumentReference) => inTime(transaction.get(there(record))),
    set(record: DocumentReference, ...rest: [DocumentData, SetOptions]) {
      transaction.set(there(record), ...rest);
      return own;
    },
    update(record: DocumentReference, ...rest: [DocumentData]) {
      transaction.update(there(record), ...rest);
      return own;
    },
    delete(record: DocumentReference) {
      transaction.delete(there(record));
      return own;
    },
  };
  return own as unknown as Transaction;
}

/** Merges fields into a record that counts for everybody: now, or not at all. */
export const mergeOnServer = <T>(record: DocumentReference<T>, fields: PartialWithFieldValue<T>) =>
  changeOnServer(async (transaction) => void transaction.set(record, fields, { merge: true }));
