import type { DocumentReference } from 'firebase/firestore';
import { deleteFile, type StoredFile } from '../ground/files';
import { changeOnServer } from '../ground/writing';

/** Deletes a record, and then its file: if the network drops in between, only an unused file remains. */
export async function removeWithFile(record: DocumentReference<unknown>, known?: string | null) {
  const path = await changeOnServer(async (transaction) => {
    const stored = (await transaction.get(record)).data() as Partial<StoredFile> | undefined;
    transaction.delete(record);
    return stored?.file_path || known;
  });
  if (path) await deleteFile(path);
}
