import {
  type DocumentReference,
  type DocumentSnapshot,
  getDoc,
  getDocFromCache,
  getDocs,
  getDocsFromCache,
  type Query,
  type QuerySnapshot,
} from 'firebase/firestore';
import { showSoon, soon } from './silence';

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
  soon(getDocs(source), () => allKept(source));

/** The same where nothing kept is an answer too: a slow server is not worth the wait. */
export const readAllKnown = <T>(source: Query<T>): Promise<QuerySnapshot<T>> =>
  soon(getDocs(source), () => getDocsFromCache(source));

/** Shows what a query finds: while the server is slow what this device remembers, and then the server's answer. */
export const showAllSoon = <T>(source: Query<T>, show: (found: QuerySnapshot<T>) => void) =>
  showSoon(getDocs(source), () => allKept(source), show);

async function allKept<T>(source: Query<T>): Promise<QuerySnapshot<T>> {
  const kept = await getDocsFromCache(source);
  if (kept.empty) throw new Error('nothing kept');
  return kept;
}
