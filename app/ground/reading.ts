import {
  type DocumentReference,
  type DocumentSnapshot,
  getDoc,
  getDocFromCache,
  getDocFromServer,
  getDocs,
  getDocsFromCache,
  getDocsFromServer,
  onSnapshot,
  type Query,
  type QuerySnapshot,
} from 'firebase/firestore';
import { askTheHour } from './connection';
import { inTime, NoAnswer, showSoon, soon } from './silence';

/*
 * All ways to read. What is done with the answer decides:
 *
 *   It stays on the screen           `follow` (listeners.ts): what this device knows at once, and every change.
 *     as long as the page lives      `followAlways`; `followServer` where only the server's word counts.
 *     a period with its records      `followPeriod` (period-records.ts)
 *     a log that grows for years     `storeLog` (store-log.ts): the latest entries, and the rest when asked for.
 *     a list with hundreds of rows   `followList` (whole-list.ts) of a store, `groupList` (group-list.ts) of the company.
 *   It is needed now, once           `readSoon`: the server's word, or after a second what this device knows;
 *                                    `readKnown` where that may be nothing, `isKnown` for whether there is a document;
 *                                    `showKnown` where a later answer takes the place of the first.
 *   It is thousands of records       `readMany` (bulk.ts); `readManyOnServer` where none of them may be missing;
 *                                    `countOnServer` where only their number counts.
 *   It is one beside thousands       `readPast` (bulk.ts)
 *   Hundreds of stores have it       `readEach`, `readAllOfEach` (all-stores.ts): a few questions.
 *   It decides what will be written  `readOnServer`: the server's word, or a failure within seconds.
 *   It must not stay on this device  any of them, asked through `sideClient` (side-client.ts).
 *   The page has nothing else yet    `openQuickReader` (quick-reader.ts), for the guests' menu.
 */

/**
 * Reads a document, or all that a query finds, for a screen that opens now or a step that begins. That this device
 * remembers none is no answer, since it may never have asked: then the server is waited for, however long it takes.
 */
export function readSoon<T>(source: DocumentReference<T>): Promise<DocumentSnapshot<T>>;
export function readSoon<T>(source: Query<T>): Promise<QuerySnapshot<T>>;
export function readSoon<T>(source: DocumentReference<T> | Query<T>) {
  return source.type === 'document'
    ? soon<unknown>(getDoc(source), () => kept(getDocFromCache(source)))
    : soon<unknown>(ask(source), () => kept(getDocsFromCache(source)));
}

/** The same for a query where nothing is an answer too: what waits for it cannot wait for a slow server. */
export const readKnown = <T>(source: Query<T>): Promise<QuerySnapshot<T>> =>
  soon(getDocs(source), () => getDocsFromCache(source));

/** Shows what `readKnown` finds, and the server's answer as well when it comes later than that. */
export const showKnown = <T>(source: Query<T>, show: (found: QuerySnapshot<T>) => void) =>
  showSoon(getDocs(source), () => getDocsFromCache(source), show);

/** A lost server has found nothing, says the package. */
async function ask<T>(source: Query<T>): Promise<QuerySnapshot<T>> {
  const found = await getDocs(source);
  return isAnswer(found) ? found : confirmed(source);
}

/** Ends when the server has said what a query finds, however long that takes: also where this device knew it all before. */
export const confirmed = <T>(source: Query<T>) =>
  new Promise<QuerySnapshot<T>>((answered, refused) => {
    const hear = (answer: QuerySnapshot<T>) => {
      if (answer.metadata.fromCache) return;
      stop();
      answered(answer);
    };
    const stop = onSnapshot(source, { includeMetadataChanges: true }, hear, refused);
  });

async function kept<T>(remembered: Promise<DocumentSnapshot<T> | QuerySnapshot<T>>) {
  const found = await remembered;
  if (hasFound(found)) return found;
  throw new Error('This device remembers nothing.');
}

/** A record with its identifier, as lists have it. */
export type Listed<T> = T & { id: string };

/** A found record as a list has it. One that has an `id` of its own is known by that of its place. */
export const withId = <T>(found: { id: string; data(): T }): Listed<T> => ({ ...found.data(), id: found.id });

/** Whether there is a document, or a query has found any. */
export const hasFound = <T>(answer: DocumentSnapshot<T> | QuerySnapshot<T>) =>
  'docs' in answer ? !answer.empty : answer.exists();

/** Whether it is an answer: that this device remembers nothing does not mean that there is nothing. */
export const isAnswer = <T>(found: DocumentSnapshot<T> | QuerySnapshot<T>) =>
  hasFound(found) || !found.metadata.fromCache;

/** Lets a list be shown once there is an answer. From then on an empty one counts too, also without a network. */
export function onceAnswered<T>(show: (found: QuerySnapshot<T>) => void) {
  let isKnown = false;
  return (found: QuerySnapshot<T>) => {
    isKnown ||= isAnswer(found);
    if (isKnown) show(found);
  };
}

/** Whether there is a document, as far as anybody can say at once. */
export const isKnown = (source: DocumentReference): Promise<boolean> => {
  const exists = (read: Promise<DocumentSnapshot>) => read.then(hasFound, () => false);
  return soon(exists(getDoc(source)), () => exists(getDocFromCache(source)));
};

/**
 * Reads what the server itself has: what this device remembers may be old, and an empty list may be one that it has
 * never read. Fails within seconds when there is no answer.
 */
export function readOnServer<T>(source: DocumentReference<T>): Promise<DocumentSnapshot<T>>;
export function readOnServer<T>(source: Query<T>): Promise<QuerySnapshot<T>>;
export async function readOnServer<T>(source: DocumentReference<T> | Query<T>) {
  const answer: Promise<unknown> =
    source.type === 'document' ? getDocFromServer(source) : getDocsFromServer(source);
  try {
    return await inTime(answer);
  } catch (error) {
    // A slow device is not offline: where the server answers at all, its word is on the way.
    if (error instanceof NoAnswer && (await askTheHour())) return inTime(answer);
    throw error;
  }
}
