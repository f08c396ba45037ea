import { type CollectionReference, type DocumentReference, doc, type Transaction } from 'firebase/firestore';
import { asLine, asNumber } from '../ground/stored';
import { changeOnServer } from '../ground/writing';

/** What nearly every record here has: names, and numbers that can be counted with. */
export const asName = (stored: unknown) => asLine(stored) ?? '';
export const asCount = (stored: unknown) => asNumber(stored) ?? 0;

/** Records that were sent, and of which nobody knows yet whether they have arrived. */
const unanswered = new Map<string, { record: DocumentReference; since: number }>();

/** Asked for again later than this, it is meant to happen once more. */
const STILL_THE_SAME = 5 * 60_000;

/**
 * Adds a record together with all that changes by it: everything, or nothing. Whoever repeats a step because no answer
 * has come asks for the same again: it keeps its identifier, and counts once.
 */
export async function recordStep<T>(
  records: CollectionReference<T>,
  asked: unknown,
  write: (transaction: Transaction, record: DocumentReference<T>) => Promise<void>,
) {
  const step = JSON.stringify([records.path, asked]);
  const earlierTry = unanswered.get(step);
  const isRepeated = earlierTry && Date.now() - earlierTry.since < STILL_THE_SAME;
  const record = (isRepeated ? earlierTry.record : doc(records)) as DocumentReference<T>;
  unanswered.set(step, { record: record as DocumentReference, since: Date.now() });
  await changeOnServer(async (transaction) => {
    const earlier = await transaction.get(record);
    if (!earlier.exists()) await write(transaction, record);
  });
  unanswered.delete(step);
}
