import { getApp } from 'firebase/app';
import {
  collection,
  type DocumentData,
  doc,
  documentId,
  getDoc,
  getDocs,
  initializeFirestore,
  query,
  where,
} from 'firebase/firestore/lite';
import { divided, MOST_NAMES } from './portions';
import { ownPlace, type Settings } from './settings';

/**
 * Reads once, and is there at once: for a page that has to show something before the client is loaded that can follow
 * records, which is three times as large. Times in what it reads are of a type of their own.
 */
export function openQuickReader({ own }: Settings) {
  const db = initializeFirestore(getApp(), own ? ownPlace() : {});
  return {
    document: async (path: string): Promise<DocumentData | undefined> => (await getDoc(doc(db, path))).data(),
    /** Those whose fields have these values. */
    documents: async (path: string, values: Record<string, string> = {}) => {
      const conditions = Object.entries(values).map(([field, value]) => where(field, '==', value));
      const found = await getDocs(query(collection(db, path), ...conditions));
      return found.docs.map((one) => ({ id: one.id, data: one.data() }));
    },
    /** Those of these names that exist. */
    async named(path: string, names: string[]) {
      const ask = (portion: string[]) =>
        getDocs(query(collection(db, path), where(documentId(), 'in', portion)));
      const found = await Promise.all(divided(names, MOST_NAMES).map(ask));
      return found.flatMap(({ docs }) => docs.map((one) => ({ id: one.id, data: one.data() })));
    },
  };
}
