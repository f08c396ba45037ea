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

/** How long the server may keep a screen waiting that the cache could open. */
const PATIENCE = 1000;

/**
 * Reads a document once, for a screen that is about to open. A network that drops packets still counts as
 * online, and the package would wait ten seconds for it: after one, the copy on this device answers.
 */
export const readSoon = <T>(source: DocumentReference<T>): Promise<DocumentSnapshot<T>> =>
  soon(getDoc(source), () => getDocFromCache(source));

/** The same for a query; an empty cache is no answer, since this device may never have asked before. */
export const readAllSoon = <T>(source: Query<T>): Promise<QuerySnapshot<T>> =>
  soon(getDocs(source), async () => {
    const kept = await getDocsFromCache(source);
    if (kept.empty) throw new Error('nothing kept');
    return kept;
  });

function soon<T>(fromServer: Promise<T>, fromCache: () => Promise<T>): Promise<T> {
  const patience = new Promise((done) => setTimeout(done, PATIENCE));
  return Promise.race([fromServer, patience.then(fromCache).catch(() => fromServer)]);
}
