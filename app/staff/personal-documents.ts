import {
  addDoc,
  type CollectionReference,
  collection,
  deleteDoc,
  doc,
  type QuerySnapshot,
} from 'firebase/firestore';
import { deleteObject, getDownloadURL, ref, uploadBytes } from 'firebase/storage';
import { db, storage } from '../ground/cloud';
import { follow } from '../ground/listeners';
import { select } from '../ground/selection';

/** A certificate or licence of somebody who works here. */
export interface PersonalDocument {
  nome: string;
  /** A calendar day, YYYY-MM-DD. */
  scadenza: string | null;
  file_url: string;
  file_path: string;
  /** When it was uploaded, in epoch milliseconds. */
  timestamp: number;
}

/** They are filed under the user's account, or under the e-mail of one whose account is not known. */
const documentsOf = (user: string) =>
  collection(db, 'users', user, 'documenti') as CollectionReference<PersonalDocument>;

export const FOLLOWED_DOCUMENTS = 'unsubUserDocs';

/** The latest upload first. */
export const followDocuments = (user: string, show: (documents: QuerySnapshot<PersonalDocument>) => void) =>
  follow(FOLLOWED_DOCUMENTS, select({ from: documentsOf(user), orderBy: [['timestamp', 'desc']] }), show);

export async function fileDocument(user: string, nome: string, scadenza: string | null, file: File) {
  const file_path = `utenti_docs/${user}/${Date.now()}_${file.name}`;
  const stored = ref(storage, file_path);
  await uploadBytes(stored, file);
  const file_url = await getDownloadURL(stored);
  await addDoc(documentsOf(user), { nome, scadenza, file_url, file_path, timestamp: Date.now() });
}

/** The record goes first: a file that nobody lists any more harms less than a record whose file is gone. */
export async function removeDocument(user: string, id: string, path?: string) {
  await deleteDoc(doc(documentsOf(user), id));
  if (path) await deleteObject(ref(storage, path)).catch((error) => console.warn(error.message));
}
