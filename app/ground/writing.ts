import {
  collection,
  type DocumentData,
  type DocumentReference,
  deleteDoc,
  doc,
  type Firestore,
  getDocFromCache,
  getDocFromServer,
  type PartialWithFieldValue,
  runTransaction,
  type SetOptions,
  type Transaction,
  waitForPendingWrites,
} from 'firebase/firestore';
import { divided } from './chunks';
import { isServerThere } from './connection';
import { db } from './database';
import { isDeviceFull, isInMemory } from './full-device';
import { isAnswerPending, isNoAnswer, retryUntilAnswered, trackAnswer, waitForAnswers } from './new-records';
import { clearPendingMark, pendingSince, setPendingMark } from './pending-writes';
import { auth } from './project';
import { leaveSideClient, sideClient } from './side-client';
import { inTime, NoAnswer, pause, withLocalFallback } from './timeouts';

/**
 * Resolves to `true` once a write is safe: on the server or, if that is silent, stored in this device's queue. If the
 * write fails, `refused` is called with the error, even much later.
 */
export function isSaved(write: Promise<unknown>, refused: (error: Error) => void): Promise<boolean> {
  const sent = (isInMemory() ? confirmedByServer(write) : write).then(
    () => true,
    (error) => {
      refused(error);
      return false;
    },
  );
  unsent.add(sent);
  sent.finally(() => {
    unsent.delete(sent);
    // Writes of an earlier visit may still be queued, so the mark of pending writes stays until the last of them is
    // sent.
    if (pendingSince()) clearMarkOnceSent();
  });
  if (isInMemory()) return sent;
  return withLocalFallback(sent, async () => {
    requestPersistence();
    setPendingMark();
    await waitForAnswers();
    await earlierWritesAreStored();
    return true;
  });
}

/**
 * Throws on a full device without a network: the record would be lost when the page closes, and its photo would wait
 * for ever.
 */
export async function failIfFullAndOffline() {
  if (isDeviceFull() && !isServerThere()) throw new DOMException('The device is full.', 'QuotaExceededError');
}

/** On a full device, a pending write is lost when the page closes, so wait for the server. */
const confirmedByServer = (write: Promise<unknown>) =>
  inTime(trackAnswer(write), 'unknown').catch((error) => {
    throw error instanceof NoAnswer ? new NoAnswer('unknown', write) : error;
  });

const unsent = new Set<Promise<boolean>>();

/**
 * Removes the mark that this user has pending writes, once the server has answered all of them. Writes of other tabs
 * count as well, even of closed ones.
 */
export const clearMarkOnceSent = () =>
  waitForPendingWrites(db).then(() => unsent.size || clearPendingMark(), console.info);

let isPersistenceRequested = false;

/** A browser that runs out of space deletes whole sites with their pending writes, unless the page asks it not to. */
function requestPersistence() {
  if (!isPersistenceRequested) navigator.storage?.persist?.().catch(console.warn);
  isPersistenceRequested = true;
}

/** Whether anything that was saved on this page still waits for its answer. */
export const isSaving = () => unsent.size > 0 || isAnswerPending();

/** Resolves once the server has answered this page's writes, so that a query finds them, or after 1.5 seconds. */
export const writesAreSent = () => Promise.race([Promise.all(unsent), pause(1500)]);

/**
 * Firestore's package handles its tasks in order: once it has answered a read of its cache, even with an error, all
 * earlier writes are stored on this device.
 */
const earlierWritesAreStored = () => getDocFromCache(doc(db, 'any/document')).catch(() => {});

/**
 * Maximum number of documents per commit. A cloud project looks up the user's role for each of them, and allows 20
 * look-ups. An even number keeps a record and its copy in the group register together.
 */
export const MAX_BATCH_SIZE = 18;

/**
 * Splits a list into parts that fit into one commit. `read` is how many documents each commit reads: they count as
 * well.
 */
export const inBatches = <T>(things: T[], read = 0): T[][] => divided(things, MAX_BATCH_SIZE - read);

/** Delay before asking the server whether a change without an answer has arrived, in ms. */
const CONFIRMATION_DELAY = 3000;

/**
 * Maximum number of attempts for a transaction that collides with others. On a busy evening, Firestore's default of
 * five is not enough.
 */
const MAX_ATTEMPTS = 15;

/**
 * Returns which attempt to save a change has reached the server, counted from 0, or `undefined` if none has. `mark` is
 * the path that `changeOnServer` has passed to the change.
 */
export async function readArrivedAttempt(mark: string): Promise<number | undefined> {
  const record = doc(db, mark);
  const arrived = (await inTime(getDocFromServer(record))).data();
  if (arrived) deleteDoc(record).catch(console.warn);
  return arrived?.prova;
}

/**
 * A change that the user asked for. Its mark (idempotency key) is stored with it, and tells which attempt has arrived.
 */
interface Change<T> {
  /** The document with the change's idempotency key. Missing if no user is signed in: each key belongs to a user. */
  mark?: DocumentReference;
  isMarked: boolean;
  outcomes: T[];
}

/**
 * Changes that got no answer. The key says what the user asked for: if the user repeats the request, the same change
 * continues.
 */
const unconfirmedChanges = new Map<string, Change<unknown>>();

function changeFor<T>(key: string): Change<T> {
  const user = auth.currentUser?.uid;
  const mark = user ? doc(collection(db, 'users', user, 'modifiche')) : undefined;
  const wanted = { mark, isMarked: false, outcomes: [], ...unconfirmedChanges.get(key) } as Change<T>;
  if (wanted.isMarked) unconfirmedChanges.set(key, wanted);
  return wanted;
}

/**
 * Runs a transaction on the server's current data: if two users change a record at once, both changes are kept. Without
 * a network or an answer it rejects within seconds.
 *
 * `asked` says what the user wants. If the answer is lost and the user repeats the request, the change is still made
 * only once. Set `isNumbered` if `asked` contains the number of a submission: only a repeat can have the same number.
 */
export const changeOnServer = <T>(
  change: (transaction: Transaction, mark?: string) => Promise<T>,
  asked?: unknown,
  isNumbered = false,
): Promise<T> => trackAnswer(sendChange(change, asked, isNumbered));

async function sendChange<T>(
  change: (transaction: Transaction, mark?: string) => Promise<T>,
  asked: unknown,
  isNumbered: boolean,
): Promise<T> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  const key = asked ? JSON.stringify([auth.currentUser?.uid, asked]) : '';
  const wanted = changeFor<T>(key);
  const client = await sideClient();
  let isGivenUp = false;
  const attempt = async (transaction: Transaction) => {
    const outcome = await changeOnce(client, transaction, change, wanted);
    // After a timeout, the package may still repeat the transaction, and overwrite what the user has sent since.
    if (isGivenUp) throw new NoAnswer('nothing changed');
    return outcome;
  };
  try {
    const outcome = await inTime(runTransaction(client, attempt, { maxAttempts: MAX_ATTEMPTS }), 'unknown');
    if (wanted.isMarked) deleteDoc(wanted.mark!).catch(console.warn);
    unconfirmedChanges.delete(key);
    return outcome;
  } catch (error) {
    isGivenUp = true;
    if (error instanceof NoAnswer) {
      leaveSideClient();
      // `isMarked` is set just before the change is sent. If it is not set, the server cannot have saved anything.
      if (wanted.mark && !wanted.isMarked) throw new NoAnswer('nothing changed');
    }
    if (!wanted.isMarked || !isNoAnswer(error as Error)) throw error;
    if (!key) throw new NoAnswer('unknown');
    unconfirmedChanges.set(key, wanted);
    const later = isNumbered ? undefined : confirmArrival(key, wanted);
    // Keeps the browser from reporting an unhandled rejection if the caller ignores `later`.
    later?.catch(() => {});
    throw new NoAnswer('unknown', later);
  }
}

/**
 * Resolves once the server confirms that a change has arrived, and rejects if it has not. If the user has repeated the
 * request, only the new request reports the outcome.
 */
async function confirmArrival(key: string, wanted: Change<unknown>) {
  await pause(CONFIRMATION_DELAY);
  const found = await retryUntilAnswered(async () => (await inTime(getDocFromServer(wanted.mark!))).exists());
  if (unconfirmedChanges.get(key) !== wanted) await new Promise(() => {});
  // The change may still arrive. Keep it in `unconfirmedChanges`: if the user repeats the request, it is still made
  // only once.
  if (!found) throw new NoAnswer('nothing changed');
  unconfirmedChanges.delete(key);
  deleteDoc(wanted.mark!).catch(console.warn);
}

async function changeOnce<T>(
  client: Firestore,
  transaction: Transaction,
  change: (transaction: Transaction, mark?: string) => Promise<T>,
  wanted: Change<T>,
): Promise<T> {
  const { mark, outcomes, isMarked } = wanted;
  let writes = false;
  const own = bindToClient(client, transaction, () => {
    writes = true;
  });
  const arrived = isMarked ? (await own.get(mark!)).data() : undefined;
  if (arrived) return outcomes[arrived.prova]!;
  const outcome = await change(own, mark?.path);
  if (mark && writes) {
    own.set(mark, { prova: outcomes.push(outcome) - 1 });
    wanted.isMarked = true;
  }
  return outcome;
}

/**
 * Lets a transaction of a separate Firestore client accept document references of the page's main client. Also sets a
 * timeout for its reads.
 */
function bindToClient(client: Firestore, transaction: Transaction, onWrite: () => void): Transaction {
  const inClient = ({ path, converter }: DocumentReference) => {
    const place = doc(client, path);
    return converter ? place.withConverter(converter) : place;
  };
  const own = {
    get: (record: DocumentReference) => inTime(transaction.get(inClient(record))),
    set(record: DocumentReference, ...rest: [DocumentData, SetOptions]) {
      onWrite();
      transaction.set(inClient(record), ...rest);
      return own;
    },
    update(record: DocumentReference, ...rest: [DocumentData]) {
      onWrite();
      transaction.update(inClient(record), ...rest);
      return own;
    },
    delete(record: DocumentReference) {
      onWrite();
      transaction.delete(inClient(record));
      return own;
    },
  };
  return own as unknown as Transaction;
}

/** Merges fields into a shared record on the server. Without a network it fails. */
export const mergeOnServer = <T>(record: DocumentReference<T>, fields: PartialWithFieldValue<T>) =>
  changeOnServer(async (transaction) => void transaction.set(record, fields, { merge: true }));
