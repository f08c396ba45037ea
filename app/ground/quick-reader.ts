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
import { divided, MAX_IDS_PER_QUERY } from './chunks';
import { ownPlace, type Settings } from './settings';

/** Opens a small database client, which loads faster than the full one. Its timestamps have a class of their own. */
export function openQuickReader({ own }: Settings) {
  const db = initializeFirestore(getApp(), own ? ownPlace() : {});
  return {
    document: async (path: string): Promise<DocumentData | undefined> => (await getDoc(doc(db, path))).data(),
    /** Returns the documents whose fields have these values. */
    documents: async (path: string, values: Record<string, string> = {}) => {
      const conditions = Object.entries(values).map(([field, value]) => where(field, '==', value));
      const found = await getDocs(query(collection(db, path), ...conditions));
      return found.docs.map((one) => ({ id: one.id, data: one.data() }));
    },
    /** Returns the documents with these IDs, as far as they exist. */
    async named(path: string, names: string[]) {
      const ask = (portion: string[]) =>
        getDocs(query(collection(db, path), where(documentId(), 'in', portion)));
      const found = await Promise.all(divided(names, MAX_IDS_PER_QUERY).map(ask));
      return found.flatMap(({ docs }) => docs.map((one) => ({ id: one.id, data: one.data() })));
    },
  };
}
