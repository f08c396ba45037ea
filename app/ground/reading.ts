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
import { inTime, showSoon, soon } from './silence';

/**
 * Reads a document once, for a screen that is about to open. That this device remembers none is no answer: it may
 * have been written since.
 */
export const readSoon = <T>(source: DocumentReference<T>): Promise<DocumentSnapshot<T>> =>
  soon(getDoc(source), async () => {
    const kept = await getDocFromCache(source);
    if (!kept.exists()) throw new Error('nothing kept');
    return kept;
  });

/** The same for a query. */
export const readAllSoon = <T>(source: Query<T>): Promise<QuerySnapshot<T>> =>
  soon(ask(source), () => allKept(source));

/** The same where nothing kept is an answer too: a slow server is not worth the wait. */
export const readAllKnown = <T>(source: Query<T>): Promise<QuerySnapshot<T>> =>
  soon(getDocs(source), () => getDocsFromCache(source));

/** Shows what is known of a query so far, be it nothing, and the server's word whenever it comes. */
export const showAllKnown = <T>(source: Query<T>, show: (found: QuerySnapshot<T>) => void) =>
  showSoon(answerOfServer(source), () => getDocsFromCache(source), show);

/** Shows what a query finds: while the server is slow what this device remembers, and then the server's answer. */
export const showAllSoon = <T>(source: Query<T>, show: (found: QuerySnapshot<T>) => void) =>
  showSoon(ask(source), () => allKept(source), show);

/** A lost server has found nothing, says the package; where nothing is kept either, the server is waited for. */
async function ask<T>(source: Query<T>): Promise<QuerySnapshot<T>> {
  const found = await getDocs(source);
  return found.empty && found.metadata.fromCache ? answerOfServer(source) : found;
}

/** Whether there is a document, as far as anybody can say at once. */
export const isThere = (source: DocumentReference): Promise<boolean> => {
  const exists = (document: DocumentSnapshot) => document.exists();
  const nobodyKnows = () => false;
  return soon(getDoc(source).then(exists, nobodyKnows), () =>
    getDocFromCache(source).then(exists, nobodyKnows),
  );
};

/**
 * What the server itself has, for whatever decides a write: what this device remembers may be old, and an empty list
 * may be one that it has never read. Fails within seconds when there is no answer.
 */
export function readOnServer<T>(source: DocumentReference<T>): Promise<DocumentSnapshot<T>>;
export function readOnServer<T>(source: Query<T>): Promise<QuerySnapshot<T>>;
export function readOnServer<T>(source: DocumentReference<T> | Query<T>) {
  return inTime<unknown>(source.type === 'document' ? getDocFromServer(source) : getDocsFromServer(source));
}

/** What the server itself says, however late. */
export function answerOfServer<T>(source: DocumentReference<T>): Promise<DocumentSnapshot<T>>;
export function answerOfServer<T>(source: Query<T>): Promise<QuerySnapshot<T>>;
export function answerOfServer<T>(source: DocumentReference<T> | Query<T>) {
  return new Promise<unknown>((answered, refused) => {
    const hear = (found: DocumentSnapshot<T> | QuerySnapshot<T>) => {
      if (found.metadata.fromCache) return;
      stop();
      answered(found);
    };
    const stop = onSnapshot(source as Query<T>, { includeMetadataChanges: true }, hear, refused);
  });
}

async function allKept<T>(source: Query<T>): Promise<QuerySnapshot<T>> {
  const kept = await getDocsFromCache(source);
  if (kept.empty) throw new Error('nothing kept');
  return kept;
}
