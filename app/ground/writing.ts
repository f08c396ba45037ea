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
import { allIsAnswered, isAnswerAwaited, isSilence, untilAnswered } from './arrival';
import { db } from './database';
import { forgetKept, keptSince, noteKept } from './kept-here';
import { operations } from './operations';
import { divided } from './portions';
import { auth } from './project';
import { leaveSideClient, sideClient } from './side-client';
import { inTime, NoAnswer, NotRepeated, pause, soon } from './silence';
import {
  type Change,
  forgetUnanswered,
  keepPressed,
  keepUnanswered,
  noLongerOnItsWay,
  pressedAgain,
  unansweredLike,
} from './unanswered';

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
  sent.finally(() => {
    unsent.delete(sent);
    // What needs the network fails without one, and says nothing of what an earlier visit has left here.
    if (keptSince()) forgetOnceSent();
  });
  return soon(sent, async () => {
    keepRoom();
    noteKept();
    await allIsAnswered();
    await earlierWritesAreKept();
    return true;
  });
}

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

/** What has arrived without an answer is asked for again. */
class ArrivedBefore extends Error {}

function changeFor<T>(wish: unknown, isNumbered: boolean): Change<T> {
  const asked = JSON.stringify(wish);
  const again = asked && pressedAgain<T>(asked);
  if (again) return again;
  const user = auth.currentUser?.uid;
  return {
    asked,
    mark: user ? doc(collection(db, 'users', user, 'modifiche')) : undefined,
    earlier: user && asked && !isNumbered ? unansweredLike(asked) : [],
    outcomes: [],
  };
}

/**
 * Changes records as the server has them at this moment, so that what two people do at once is kept of both. It takes
 * a network: without one, and with a silent server, it fails within seconds. (Transaction, conflict, retry)
 *
 * It counts once, also where its answer is lost and the client tries again by itself. `asked` says what somebody wants:
 * pressed again after a silence in a form that nobody has touched, it is still the same change, and has the outcome of the
 * try that arrived. Asked for later, on whatever day, it is another one, which may have been entered by mistake: where the
 * first has arrived, somebody is asked. Under the same number of a form that numbers what it sends it stays the same.
 */
export const changeOnServer = <T>(
  change: (transaction: Transaction, mark?: string) => Promise<T>,
  asked?: unknown,
  isNumbered = false,
): Promise<T> => untilAnswered(changeAsAsked(change, asked, isNumbered));

async function changeAsAsked<T>(
  change: (transaction: Transaction, mark?: string) => Promise<T>,
  asked: unknown,
  isNumbered: boolean,
): Promise<T> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  const wanted = changeFor<T>(asked, isNumbered);
  try {
    return await sendChange(change, wanted, isNumbered);
  } catch (error) {
    if (!(error instanceof ArrivedBefore)) throw error;
    if (!(await operations.wantsAnother())) throw new NotRepeated();
    forgetAll(wanted.earlier);
    return sendChange(change, { ...wanted, earlier: [] }, isNumbered);
  }
}

/** Somebody knows by now that they have arrived. */
function forgetAll(marks: string[]) {
  for (const mark of marks) deleteDoc(doc(db, mark)).catch(console.warn);
  forgetUnanswered(marks);
}

/** Sends a change, and remembers it for as long as nobody knows whether it has arrived. */
async function sendChange<T>(
  change: (transaction: Transaction, mark?: string) => Promise<T>,
  wanted: Change<T>,
  isNumbered: boolean,
): Promise<T> {
  const client = await sideClient();
  const ownAndEarlier = wanted.asked && wanted.mark ? [...wanted.earlier, wanted.mark.path] : [];
  let isGivenUp = false;
  const attempt = async (transaction: Transaction) => {
    const outcome = await changeOnce(client, transaction, change, wanted);
    // The package tries again by itself. By now somebody may have sent a newer version, which has to stay.
    if (isGivenUp) throw new NoAnswer('nothing changed');
    if (wanted.isMarked && wanted.asked && !isNumbered) keepUnanswered(wanted.mark!.path, wanted.asked);
    return outcome;
  };
  try {
    const outcome = await inTime(runTransaction(client, attempt, { maxAttempts: MANY_AT_ONCE }), 'unknown');
    if (wanted.isMarked) deleteDoc(wanted.mark!).catch(console.warn);
    forgetUnanswered(ownAndEarlier);
    return outcome;
  } catch (error) {
    isGivenUp = true;
    if (error instanceof NoAnswer) leaveSideClient();
    if (error instanceof ArrivedBefore || !wanted.isMarked) throw error;
    if (isSilence(error as Error)) {
      keepPressed(wanted, isNumbered);
      throw new NoAnswer('unknown');
    }
    forgetUnanswered(ownAndEarlier);
    throw error;
  } finally {
    if (wanted.mark) noLongerOnItsWay(wanted.mark.path);
  }
}

async function changeOnce<T>(
  client: Firestore,
  transaction: Transaction,
  change: (transaction: Transaction, mark?: string) => Promise<T>,
  wanted: Change<T>,
): Promise<T> {
  const { mark, outcomes, isMarked, earlier } = wanted;
  let writes = false;
  const own = throughClient(client, transaction, () => {
    writes = true;
  });
  const arrived = isMarked ? (await own.get(mark!)).data() : undefined;
  if (arrived) return outcomes[arrived.prova]!;
  // Read within the change: what is still on its way cannot arrive beside it.
  const equal = await Promise.all(earlier.map((path) => own.get(doc(db, path))));
  if (equal.some((found) => found.exists())) throw new ArrivedBefore();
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
