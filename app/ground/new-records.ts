import {
  addDoc,
  type CollectionReference,
  type DocumentReference,
  getDocFromServer,
  setDoc,
  type WithFieldValue,
  type WriteBatch,
  writeBatch,
} from 'firebase/firestore';
import { db } from './database';
import { inTime, isLocalWriteError, NoAnswer, pause } from './timeouts';

/*
 * A write may have arrived even if the server refuses it: the package repeats a write whose answer was lost. The next
 * three functions then report no failure, or the user would enter the record twice.
 */

/** Adds a record under a new random ID. If the server says that the record exists, an earlier attempt has succeeded. */
export const addNew = <T>(place: CollectionReference<T>, record: WithFieldValue<T>): Promise<unknown> =>
  addDoc(place, record).catch((error) => {
    if (error.code !== 'already-exists') throw error;
  });

/** Writes a new record whose ID is already known. */
export const setNew = <T>(record: DocumentReference<T>, fields: WithFieldValue<T>): Promise<unknown> =>
  setDoc(record, fields).catch((error) => readIfArrived(record, error));

/**
 * Creates a batch. Its first `set` must create a record: after a failed commit, that record tells whether the batch has
 * arrived.
 */
export function newBatch(): WriteBatch {
  const batch = writeBatch(db);
  const [set, commit] = [batch.set.bind(batch), batch.commit.bind(batch)];
  let first: DocumentReference | undefined;
  batch.set = (record: DocumentReference, ...rest: [never]) => {
    first ??= record;
    return set(record, ...rest);
  };
  batch.commit = () =>
    commit().catch(async (error) => {
      if (!first) throw error;
      await readIfArrived(first, error);
    });
  return batch;
}

/** Requests that still await the server's answer, and are not queued on this device. */
const pendingAnswers = new Set<Promise<unknown>>();

/** Makes `waitForAnswers` wait for a request, and returns the same promise. */
export function trackAnswer<T>(answer: Promise<T>): Promise<T> {
  pendingAnswers.add(answer);
  const end = () => pendingAnswers.delete(answer);
  answer.then(end, end);
  return answer;
}

export const isAnswerPending = () => pendingAnswers.size > 0;

/** Resolves once no request awaits its answer. It loops because handling one answer can start another request. */
export async function waitForAnswers() {
  while (pendingAnswers.size) {
    await Promise.allSettled(pendingAnswers);
    await pause(0);
  }
}

/** Timeout for reading the record of an unanswered commit, in ms: the user has already waited for the commit. */
const RETRY_TIMEOUT = 2000;

/**
 * Returns the record of a failed commit if the server has it. Otherwise, throws the commit's error, or a `NoAnswer`
 * while the outcome is unknown.
 */
export async function readIfArrived<T>(record: DocumentReference<T>, refusal: Error): Promise<T> {
  if (isLocalWriteError(refusal)) throw refusal;
  const isSilent = isNoAnswer(refusal);
  const look = async () =>
    (await inTime(getDocFromServer(record), 'nothing changed', isSilent ? RETRY_TIMEOUT : undefined)).data();
  try {
    const found = await trackAnswer(look());
    if (found !== undefined) return found;
    // The server does not have the record. If the commit got no answer, it may still arrive: the `catch` block asks
    // again later.
    throw refusal;
  } catch (error) {
    if (!isNoAnswer(error as Error)) throw refusal;
    const later = pause(RETRY_DELAY).then(async () => {
      const found = await retryUntilAnswered(look);
      if (found === undefined) throw isSilent ? new NoAnswer('nothing changed') : refusal;
      return found;
    });
    // Keeps the browser from reporting an unhandled rejection if the caller ignores `later`.
    later.catch(() => {});
    throw new NoAnswer('unknown', later);
  }
}

export const isNoAnswer = (error: Error) =>
  error instanceof NoAnswer || (error as { code?: string }).code === 'unavailable';

const RETRY_DELAY = 3000;

/** Repeats a request until the server answers. For background work only, since it may take for ever. */
export async function retryUntilAnswered<T>(ask: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await ask();
    } catch (error) {
      if (!isNoAnswer(error as Error)) throw error;
    }
    await pause(RETRY_DELAY);
  }
}
