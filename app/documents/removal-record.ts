import type { DocumentReference } from 'firebase/firestore';
import { deleteFile } from '../ground/files';
import { changeOnServer } from '../ground/writing';

/**
 * Removes a record, and then its file. In that order a lost network leaves at worst a file that nobody lists, and never
 * a record whose file is gone.
 */
export async function removeWithFile(record: DocumentReference<unknown>, path?: string | null) {
  await changeOnServer(async (transaction) => void transaction.delete(record));
  if (path) await deleteFile(path);
}
