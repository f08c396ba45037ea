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
import { soon } from './silence';

/** Reads a document once, for a screen that is about to open. */
export const readSoon = <T>(source: DocumentReference<T>): Promise<DocumentSnapshot<T>> =>
  soon(getDoc(source), () => getDocFromCache(source));

/** The same for a query; an empty cache is no answer, since this device may never have asked before. */
export const readAllSoon = <T>(source: Query<T>): Promise<QuerySnapshot<T>> =>
  soon(getDocs(source), async () => {
    const kept = await getDocsFromCache(source);
    if (kept.empty) throw new Error('nothing kept');
    return kept;
  });
