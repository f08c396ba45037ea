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
import { requestServerTime } from './connection';
import { inTime, NoAnswer, showSoon, withLocalFallback } from './timeouts';

/*
 * All ways to read. Choose by what happens with the result:
 *
 *   It stays on the screen           `follow` (listeners.ts): the cached result at once, and then every change.
 *     until the page is closed       `followAlways`; `followServer` if only values from the server count.
 *     a period with its records      `followPeriod` (period-records.ts)
 *     a log that grows for years     `storeLog` (store-log.ts): the latest entries, and older ones on demand.
 *     a list with hundreds of rows   `followList` (whole-list.ts) of a store, `groupList` (group-list.ts) of the company.
 *   It is needed only once           `readSoon`: from the server or, if that is slow, from the cache;
 *                                    `readKnown` if an empty cache is an answer, too; `isKnown` tells whether a document exists;
 *                                    `showKnown` to show a later answer of the server, too.
 *   It has thousands of records      `readMany` (bulk.ts); `readManyOnServer` if none of them may be missing;
 *                                    `countOnServer` for their number.
 *     and is read again and again    `readWatched` (watched.ts): later reads download only the changes.
 *   One record, while thousands load `readWithoutCache` (bulk.ts)
 *   It comes from hundreds of stores `readEach`, `readAllOfEach` (all-stores.ts): a few queries for all of them.
 *   It decides what will be written  `readOnServer`: from the server, or an error within seconds.
 *   It must not stay on this device  `follow` or `readOnServer`, through `sideClient` (side-client.ts).
 *   The page is still loading        `openQuickReader` (quick-reader.ts), for the guests' menu.
 */

/**
 * Reads once, for a screen that opens now. If the server takes too long, the result comes from the cache. An empty
 * cache is no result, since this device may never have read the records: then it waits for the server.
 */
export function readSoon<T>(source: DocumentReference<T>): Promise<DocumentSnapshot<T>>;
export function readSoon<T>(source: Query<T>): Promise<QuerySnapshot<T>>;
export function readSoon<T>(source: DocumentReference<T> | Query<T>) {
  return source.type === 'document'
    ? withLocalFallback<unknown>(getDoc(source), () => requireFound(getDocFromCache(source)))
    : withLocalFallback<unknown>(askServer(source), () => requireFound(getDocsFromCache(source)));
}

/** Like `readSoon` for a query, but an empty cache is a result, too: for callers that cannot wait for a slow server. */
export const readKnown = <T>(source: Query<T>): Promise<QuerySnapshot<T>> =>
  withLocalFallback(getDocs(source), () => getDocsFromCache(source));

/** Shows the result of `readKnown`, and the server's result if that arrives later. */
export const showKnown = <T>(source: Query<T>, show: (found: QuerySnapshot<T>) => void) =>
  showSoon(getDocs(source), () => getDocsFromCache(source), show);

/** Without a connection, the package returns an empty result instead of an error: then wait for the server. */
async function askServer<T>(source: Query<T>): Promise<QuerySnapshot<T>> {
  const found = await getDocs(source);
  return isAnswer(found) ? found : confirmed(source);
}

/** Resolves once the server has confirmed the result of a query, however long that takes. */
export const confirmed = <T>(source: Query<T>) =>
  new Promise<QuerySnapshot<T>>((answered, refused) => {
    const hear = (answer: QuerySnapshot<T>) => {
      if (answer.metadata.fromCache) return;
      stop();
      answered(answer);
    };
    const stop = onSnapshot(source, { includeMetadataChanges: true }, hear, refused);
  });

async function requireFound<T>(remembered: Promise<DocumentSnapshot<T> | QuerySnapshot<T>>) {
  const found = await remembered;
  if (hasFound(found)) return found;
  throw new Error('This device remembers nothing.');
}

/** A record with its ID, as lists need it. */
export type Listed<T> = T & { id: string };

/** The ID of the document replaces a stored field `id`. */
export const withId = <T>(found: { id: string; data(): T }): Listed<T> => ({ ...found.data(), id: found.id });

export const hasFound = <T>(answer: DocumentSnapshot<T> | QuerySnapshot<T>) =>
  'docs' in answer ? !answer.empty : answer.exists();

/** An empty result from the cache is no answer: this device may never have read the records. */
export const isAnswer = <T>(found: DocumentSnapshot<T> | QuerySnapshot<T>) =>
  hasFound(found) || !found.metadata.fromCache;

/** Wraps a listener's function. An empty cache is ignored at first, since this device may never have read the list. */
export function onceAnswered<T>(show: (found: QuerySnapshot<T>) => void) {
  let isKnown = false;
  return (found: QuerySnapshot<T>) => {
    isKnown ||= isAnswer(found);
    if (isKnown) show(found);
  };
}

/** Whether a document exists on the server or, if that is silent, in the cache. */
export const isKnown = (source: DocumentReference): Promise<boolean> => {
  const exists = (read: Promise<DocumentSnapshot>) => read.then(hasFound, () => false);
  return withLocalFallback(exists(getDoc(source)), () => exists(getDocFromCache(source)));
};

/**
 * Reads from the server only: the cache may be outdated or lack the records. Rejects within seconds if there is no
 * answer.
 */
export function readOnServer<T>(source: DocumentReference<T>): Promise<DocumentSnapshot<T>>;
export function readOnServer<T>(source: Query<T>): Promise<QuerySnapshot<T>>;
export async function readOnServer<T>(source: DocumentReference<T> | Query<T>) {
  const answer: Promise<unknown> =
    source.type === 'document' ? getDocFromServer(source) : getDocsFromServer(source);
  try {
    return await inTime(answer);
  } catch (error) {
    // If the server answers a short request, it is not down: only this result is slow. So wait for the result once
    // more.
    if (error instanceof NoAnswer && (await requestServerTime())) return inTime(answer);
    throw error;
  }
}
