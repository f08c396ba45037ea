import {
  type CollectionReference,
  collection,
  doc,
  type QueryDocumentSnapshot,
  type QuerySnapshot,
} from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { db } from '../ground/database';
import { deleteFile, type Progress, type StoredFile, storeFile } from '../ground/files';
import { latestOnly } from '../ground/latest';
import { follow, release } from '../ground/listeners';
import { isAnswer } from '../ground/reading';
import { sideClient } from '../ground/side-client';
import { asDeadline, asText, asWhen, settled } from '../ground/stored';
import { changeOnServer } from '../ground/writing';

/** A certificate or licence of an employee. */
export interface PersonalDocument extends StoredFile {
  nome: string;
  /** A calendar day, YYYY-MM-DD. */
  scadenza: string | null;
  /** When the document was uploaded, in epoch milliseconds. */
  timestamp: number;
}

/** A user's documents. They are stored under the account ID, or under the e-mail if the ID is unknown. */
const documentsOf = (user: string, database = db): CollectionReference<PersonalDocument> =>
  collection(database, 'users', user, 'documenti').withConverter(
    settled<PersonalDocument>(
      {},
      {
        nome: (stored) => asText(stored) ?? '',
        scadenza: (stored) => asDeadline(stored) ?? null,
        file_url: (stored) => asText(stored) ?? '',
        file_path: (stored) => asText(stored) ?? '',
        timestamp: asWhen,
      },
    ),
  );

const SLOT = 'unsubUserDocs';
const nextPerson = latestOnly();

/** Listens to a user's documents, latest upload first. They are not cached on this device, and so not shown offline. */
export async function followDocuments(
  user: string,
  show: (documents: QueryDocumentSnapshot<PersonalDocument>[]) => void,
  showUnavailable: () => void,
) {
  const isLatest = stopFollowing();
  const documents = documentsOf(user, await sideClient());
  if (!isLatest()) return;
  const latestFirst = ({ docs }: QuerySnapshot<PersonalDocument>) =>
    docs.toSorted((one, other) => other.data().timestamp - one.data().timestamp);
  follow(SLOT, documents, (found) => (isAnswer(found) ? show(latestFirst(found)) : showUnavailable()));
}

export function stopFollowing() {
  release(SLOT);
  return nextPerson();
}

/** Uploads a document's file, which the browser must not cache. */
export const storeDocument = (user: string, file: File, progress?: Progress) =>
  storeFile(`utenti_docs/${user}/${Date.now()}_${file.name}`, file, progress, 'no-store');

export const fileDocument = (user: string, document: Omit<PersonalDocument, 'timestamp'>) =>
  changeOnServer(
    async (transaction) =>
      void transaction.set(doc(documentsOf(user)), { ...document, timestamp: +storeNow() }),
  );

/** Deletes the record first: an unused file does less harm than a record without its file. */
export async function removeDocument(user: string, id: string, path?: string) {
  await changeOnServer(async (transaction) => void transaction.delete(doc(documentsOf(user), id)));
  if (path) await deleteFile(path);
}
