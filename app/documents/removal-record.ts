import type { DocumentReference } from 'firebase/firestore';
import { deleteFile, type StoredFile } from '../ground/files';
import { changeOnServer } from '../ground/writing';

/**
 * Removes a record, and then its file. In that order a lost network leaves at worst a file that nobody lists, and never
 * a record whose file is gone. Meanwhile a colleague may have given it another file: then that one goes.
 */
export async function removeWithFile(record: DocumentReference<unknown>, known?: string | null) {
  const path = await changeOnServer(async (transaction) => {
    const stored = (await transaction.get(record)).data() as Partial<StoredFile> | undefined;
    transaction.delete(record);
    return stored?.file_path || known;
  });
  if (path) await deleteFile(path);
}
