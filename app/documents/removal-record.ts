import type { DocumentReference } from 'firebase/firestore';
import { deleteFile, type StoredFile } from '../ground/files';
import { changeOnServer } from '../ground/writing';

/**
 * Deletes a record, and then its file. If the network drops in between, an unused file remains, but never a record
 * without its file. If a colleague has replaced the file meanwhile, the new one is deleted.
 */
export async function removeWithFile(record: DocumentReference<unknown>, known?: string | null) {
  const path = await changeOnServer(async (transaction) => {
    const stored = (await transaction.get(record)).data() as Partial<StoredFile> | undefined;
    transaction.delete(record);
    return stored?.file_path || known;
  });
  if (path) await deleteFile(path);
}
