import { deleteApp, initializeApp } from 'firebase/app';
import {
  collection,
  connectFirestoreEmulator,
  deleteDoc,
  doc,
  getDoc,
  getDocs,
  getFirestore,
  setDoc,
  writeBatch,
} from 'firebase/firestore/lite';
import { SERVICE_KEY } from './accounts';
import { hasAccount, signUp, tokenOf } from './installation';

export type Fields = Record<string, unknown>;

const BATCH_SIZE = 100;
const PARALLEL_BATCHES = 50;

/** Reads and writes the database directly, without the pages. */
export interface Backstage {
  write(path: string, fields: Fields): Promise<void>;
  /** Writes thousands of documents, by their paths. */
  writeMany(documents: [path: string, fields: Fields][]): Promise<void>;
  read(path: string): Promise<Fields | undefined>;
  remove(path: string): Promise<void>;
  /** Returns all documents of a collection. */
  list(path: string): Promise<Fields[]>;
  /** Creates an account, if necessary, and writes its role record. By default, the privacy text is accepted. */
  hire(email: string, record: Fields): Promise<void>;
  fire(email: string): Promise<void>;
}

/** Opens the database without the access rules or, with `email`, with the rights of that user. */
export async function openBackstage(
  address: string,
  email?: string,
): Promise<Backstage & { close(): Promise<void> }> {
  const options = await (await fetch(`${address}/__/firebase/init.json`)).json();
  const app = initializeApp(options, `backstage ${address} ${email}`);
  const db = getFirestore(app);
  const { hostname, port } = new URL(address);
  const mockUserToken = email ? await tokenOf(address, email) : SERVICE_KEY;
  connectFirestoreEmulator(db, hostname, Number(port), { mockUserToken });

  const write = (path: string, fields: Fields) => setDoc(doc(db, path), fields, { merge: true });
  const remove = (path: string) => deleteDoc(doc(db, path));
  return {
    write,
    async writeMany(documents) {
      const writeNext = async () => {
        for (let next = rest.splice(0, BATCH_SIZE); next.length > 0; next = rest.splice(0, BATCH_SIZE)) {
          const batch = writeBatch(db);
          for (const [path, fields] of next) batch.set(doc(db, path), fields);
          await batch.commit();
        }
      };
      const rest = [...documents];
      await Promise.all(Array.from({ length: PARALLEL_BATCHES }, writeNext));
    },
    read: async (path) => (await getDoc(doc(db, path))).data(),
    list: async (path) => (await getDocs(collection(db, path))).docs.map((found) => found.data()),
    async hire(email, record) {
      if (!hasAccount(email)) await signUp(address, email);
      await write(`ruoli_utenti/${email}`, { email, privacyAccepted: true, ...record });
    },
    remove,
    fire: (email) => remove(`ruoli_utenti/${email}`),
    close: () => deleteApp(app),
  };
}
