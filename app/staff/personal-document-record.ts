import {
  addDoc,
  type CollectionReference,
  collection,
  deleteDoc,
  doc,
  type QuerySnapshot,
} from 'firebase/firestore';
import { db } from '../ground/database';
import { deleteFile, type StoredFile, storeFile } from '../ground/files';
import { follow } from '../ground/listeners';
import { select } from '../ground/selection';

/** A certificate or licence of somebody who works here. */
export interface PersonalDocument extends StoredFile {
  nome: string;
  /** A calendar day, YYYY-MM-DD. */
  scadenza: string | null;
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

/** Stores a file. Its record is being written then: in an object, or the caller would have to wait for that too. */
export async function fileDocument(user: string, nome: string, scadenza: string | null, file: File) {
  const stored = await storeFile(`utenti_docs/${user}/${Date.now()}_${file.name}`, file);
  return { write: addDoc(documentsOf(user), { nome, scadenza, ...stored, timestamp: Date.now() }) };
}

/** The record goes first: a file that nobody lists any more harms less than a record whose file is gone. */
export async function removeDocument(user: string, id: string, path?: string) {
  await deleteDoc(doc(documentsOf(user), id));
  if (path) await deleteFile(path);
}
