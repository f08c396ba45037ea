import { deleteObject, getDownloadURL, ref, uploadBytes } from 'firebase/storage';
import { storage } from './cloud';

/** What a record keeps of a file. `fileAddress` opens it. */
export interface StoredFile {
  file_url: string;
  file_path: string;
}

/** Stores a file. Its record is written afterwards, so that no record names a file that never arrived. */
export async function storeFile(path: string, file: Blob): Promise<StoredFile> {
  const place = ref(storage, path);
  await uploadBytes(place, file);
  return { file_url: await getDownloadURL(place), file_path: path };
}

/** Deletes a file whose record is gone. One that stays behind harms nobody. */
export const deleteFile = (path: string) =>
  deleteObject(ref(storage, path)).catch((error) => console.warn(error.message));
