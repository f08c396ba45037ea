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
import { allIsAnswered, isAnswerAwaited, isSilence, untilAnswered, untilKnown } from './arrival';
import { isServerThere } from './connection';
import { db } from './database';
import { isDeviceFull, isInMemory } from './full-device';
import { forgetKept, keptSince, noteKept } from './kept-here';
import { divided } from './portions';
import { auth } from './project';
import { leaveSideClient, sideClient } from './side-client';
import { inTime, NoAnswer, pause, soon } from './silence';

/**
 * Whether a record is safe: with the server, or, while that is silent, in the queue of this device. A write that
 * is queued does not settle until the server has answered; `refused` hears of a refusal also when it comes late.
 */
export function isSaved(write: Promise<unknown>, refused: (error: Error) => void): Promise<boolean> {
  const sent = (isInMemory() ? untilServerHasIt(write) : write).then(
    () => true,
    (error) => {
      refused(error);
      return false;
    },
  );
  unsent.add(sent);
  sent.finally(() => {
    unsent.delete(sent);
    // What needs the network fails without one, and says nothing of what an earlier visit has left here.
    if (keptSince()) forgetOnceSent();
  });
  if (isInMemory()) return sent;
  return soon(sent, async () => {
    keepRoom();
    noteKept();
    await allIsAnswered();
    await earlierWritesAreKept();
    return true;
  });
}

/**
 * Fails on a full device without a network: what is entered would stand in all lists there, and be gone with the page. A photo that
 * still finds room would wait for its record for good.
 */
export async function needsRoomOrServer() {
  if (isDeviceFull() && !isServerThere()) throw new DOMException('The device is full.', 'QuotaExceededError');
}

/** On a full device a record that waits is lost with the page. */
const untilServerHasIt = (write: Promise<unknown>) =>
  inTime(untilAnswered(write), 'unknown').catch((error) => {
    throw error instanceof NoAnswer ? new NoAnswer('unknown', write) : error;
  });

const unsent = new Set<Promise<boolean>>();

/** Whatever has saved it, be it a tab that is closed by now: once the server has answered to all, nothing waits here. */
export const forgetOnceSent = () =>
  waitForPendingWrites(db).then(() => unsent.size || forgetKept(), console.info);

let isRoomKept = false;

/** A browser that runs out of room clears whole sites away, with all that has not left yet, unless it was asked not to. */
function keepRoom() {
  if (!isRoomKept) navigator.storage?.persist?.().catch(console.warn);
  isRoomKept = true;
}

/** Whether something that was saved here still waits for its answer. */
export const isSaving = () => unsent.size > 0 || isAnswerAwaited();

/**
 * Ends when the server has answered to all that has been saved here: whoever asks it for many records wants those of a moment
 * ago among them. A slow line is not waited for.
 */
export const writesAreSent = () => Promise.race([Promise.all(unsent), pause(1500)]);

/** The package works in turn: a look into its cache, whatever it finds, ends after the writes before it are stored. */
const earlierWritesAreKept = () => getDocFromCache(doc(db, 'any/document')).catch(() => {});

/**
 * So many documents can be written in one commit. A cloud project looks up the writer's role for each of them anew, 20 times
 * at most, and the mark of the change is one of them. Two copies of a record stay together.
 */
export const MOST_TOGETHER = 18;

/**
 * Divides what is too much for one commit. After an interruption, whoever asks for what is left goes on. A document that
 * each commit only reads takes the room of one that it writes.
 */
export const inPortions = <T>(things: T[], read = 0): T[][] => divided(things, MOST_TOGETHER - read);

/** After so long without an answer, the server is asked whether a change has arrived. */
const ONCE_MORE = 3000;

/** So often a change may be overtaken by others of the same record. A busy evening has more than the usual five. */
const MANY_AT_ONCE = 15;

/**
 * Which try of a change has arrived, if any so far: for whoever got no answer, and may have started the page anew since.
 * Tries are counted from 0; `mark` is what the change was given.
 */
export async function arrivedTry(mark: string): Promise<number | undefined> {
  const record = doc(db, mark);
  const arrived = (await inTime(getDocFromServer(record))).data();
  if (arrived) deleteDoc(record).catch(console.warn);
  return arrived?.prova;
}

/** A change, and what came of each try. A mark (idempotency key) stored with it says which of them has arrived. */
interface Change<T> {
  /** Whoever has not signed in has no place for one. */
  mark?: DocumentReference;
  isMarked: boolean;
  outcomes: T[];
}

/** Changes that got no answer, by what was asked for: until it is known that one has arrived, the same means the same one. */
const undecided = new Map<string, Change<unknown>>();

function changeFor<T>(asked: string): Change<T> {
  const user = auth.currentUser?.uid;
  const mark = user ? doc(collection(db, 'users', user, 'modifiche')) : undefined;
  const wanted = { mark, isMarked: false, outcomes: [], ...undecided.get(asked) } as Change<T>;
  if (wanted.isMarked) undecided.set(asked, wanted);
  return wanted;
}

/**
 * Changes records as the server has them at this moment, so that what two people do at once is kept of both. It takes
 * a network: without one, and with a silent server, it fails within seconds. (Transaction, conflict, retry)
 *
 * It counts once, also where its answer is lost and the client tries again by itself. `asked` says what somebody wants:
 * asked for again before anybody knows whether it has arrived, it is still the same change, and has the outcome of the try
 * that did. Under the same number of a form that numbers what it sends it always is.
 */
export const changeOnServer = <T>(
  change: (transaction: Transaction, mark?: string) => Promise<T>,
  asked?: unknown,
  isNumbered = false,
): Promise<T> => untilAnswered(sendChange(change, asked, isNumbered));

async function sendChange<T>(
  change: (transaction: Transaction, mark?: string) => Promise<T>,
  wish: unknown,
  isNumbered: boolean,
): Promise<T> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  const asked = wish ? JSON.stringify([auth.currentUser?.uid, wish]) : '';
  const wanted = changeFor<T>(asked);
  const client = await sideClient();
  let isGivenUp = false;
  const attempt = async (transaction: Transaction) => {
    const outcome = await changeOnce(client, transaction, change, wanted);
    // The package tries again by itself. By now somebody may have sent a newer version, which has to stay.
    if (isGivenUp) throw new NoAnswer('nothing changed');
    return outcome;
  };
  try {
    const outcome = await inTime(runTransaction(client, attempt, { maxAttempts: MANY_AT_ONCE }), 'unknown');
    if (wanted.isMarked) deleteDoc(wanted.mark!).catch(console.warn);
    undecided.delete(asked);
    return outcome;
  } catch (error) {
    isGivenUp = true;
    if (error instanceof NoAnswer) {
      leaveSideClient();
      // Before it has its mark, nothing has left this device.
      if (wanted.mark && !wanted.isMarked) throw new NoAnswer('nothing changed');
    }
    if (!wanted.isMarked || !isSilence(error as Error)) throw error;
    if (!asked) throw new NoAnswer('unknown');
    undecided.set(asked, wanted);
    const later = isNumbered ? undefined : arrival(asked, wanted);
    // Not everybody waits for it.
    later?.catch(() => {});
    throw new NoAnswer('unknown', later);
  }
}

/** Ends when the server says that a change has arrived, and fails where it has not. Asked for again, it is told of there. */
async function arrival(asked: string, wanted: Change<unknown>) {
  await pause(ONCE_MORE);
  const found = await untilKnown(async () => (await inTime(getDocFromServer(wanted.mark!))).exists());
  if (undecided.get(asked) !== wanted) await new Promise(() => {});
  // It may still be on its way: asked for again, it stays the same one.
  if (!found) throw new NoAnswer('nothing changed');
  undecided.delete(asked);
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
  const own = throughClient(client, transaction, () => {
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

/** A transaction of another client that takes the page's own references, and asks no question for ever. */
function throughClient(client: Firestore, transaction: Transaction, writing: () => void): Transaction {
  const there = ({ path, converter }: DocumentReference) => {
    const place = doc(client, path);
    return converter ? place.withConverter(converter) : place;
  };
  const own = {
    get: (record: DocumentReference) => inTime(transaction.get(there(record))),
    set(record: DocumentReference, ...rest: [DocumentData, SetOptions]) {
      writing();
      transaction.set(there(record), ...rest);
      return own;
    },
    update(record: DocumentReference, ...rest: [DocumentData]) {
      writing();
      transaction.update(there(record), ...rest);
      return own;
    },
    delete(record: DocumentReference) {
      writing();
      transaction.delete(there(record));
      return own;
    },
  };
  return own as unknown as Transaction;
}

/** Merges fields into a record that counts for everybody: now, or not at all. */
export const mergeOnServer = <T>(record: DocumentReference<T>, fields: PartialWithFieldValue<T>) =>
  changeOnServer(async (transaction) => void transaction.set(record, fields, { merge: true }));
