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
import { inTime, isNotKept, NoAnswer, pause } from './silence';

/*
 * Whether something has been saved is for the server to say. A device whose answer was lost sends the same again, and may
 * be refused then: the record is there already, or a colleague has gone on with it. Whoever hears of a failure enters it
 * twice. So new records are written by these three, which ask for the record before they believe a refusal. (Retry)
 */

/** Writes a new record under an identifier of its own. Where it exists, it is this very one. */
export const addNew = <T>(place: CollectionReference<T>, record: WithFieldValue<T>): Promise<unknown> =>
  addDoc(place, record).catch((error) => {
    if (error.code !== 'already-exists') throw error;
  });

/** Writes a new record under an identifier that was drawn before. */
export const setNew = <T>(record: DocumentReference<T>, fields: WithFieldValue<T>): Promise<unknown> =>
  setDoc(record, fields).catch((error) => arrivedBefore(record, error));

/** Writes new records together, or none of them, and with them changes of others. */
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
      await arrivedBefore(first, error);
    });
  return batch;
}

/** What only the server's word makes safe. */
const waiting = new Set<Promise<unknown>>();

/** Nothing that waits for its answer like this counts as saved before. */
export function untilAnswered<T>(answer: Promise<T>): Promise<T> {
  waiting.add(answer);
  const end = () => waiting.delete(answer);
  answer.then(end, end);
  return answer;
}

export const isAnswerAwaited = () => waiting.size > 0;

/** Ends when nothing waits any more: what is done with an answer may ask the server, or somebody, once more. */
export async function allIsAnswered() {
  while (waiting.size) {
    await Promise.allSettled(waiting);
    await pause(0);
  }
}

/** How long somebody still waits who has waited in vain already. */
const ONCE_MORE = 2000;

/** Gives the record of a commit that has failed as the server has it, or fails as the commit did. */
export async function arrivedBefore<T>(record: DocumentReference<T>, refusal: Error): Promise<T> {
  if (isNotKept(refusal)) throw refusal;
  const isSilent = isSilence(refusal);
  const look = async () =>
    (await inTime(getDocFromServer(record), 'nothing changed', isSilent ? ONCE_MORE : undefined)).data();
  try {
    const found = await untilAnswered(look());
    if (found !== undefined) return found;
    // What got no answer may still be on its way.
    throw refusal;
  } catch (error) {
    if (!isSilence(error as Error)) throw refusal;
    const later = pause(AGAIN).then(async () => {
      const found = await untilKnown(look);
      if (found === undefined) throw isSilent ? new NoAnswer('nothing changed') : refusal;
      return found;
    });
    // Not everybody waits for it.
    later.catch(() => {});
    throw new NoAnswer('unknown', later);
  }
}

export const isSilence = (error: Error) =>
  error instanceof NoAnswer || (error as { code?: string }).code === 'unavailable';

const AGAIN = 3000;

/** Asks until there is an answer, for what nobody waits for and what has to be known all the same. */
export async function untilKnown<T>(ask: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await ask();
    } catch (error) {
      if (!isSilence(error as Error)) throw error;
    }
    await pause(AGAIN);
  }
}
