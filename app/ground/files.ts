import { deleteObject, getDownloadURL, ref, uploadBytes } from 'firebase/storage';
import { auth, settings, storage } from './cloud';

/** What a record keeps of a file. `fileAddress` opens it. */
export interface StoredFile {
  file_url: string;
  file_path: string;
}

/**
 * Stores a file. Its record is written afterwards, so that no record names a file that never arrived. The file says who
 * has sent it (`uid` in its metadata): by the access rules nobody else of the staff can put another in its place.
 */
export async function storeFile(path: string, file: Blob, cacheControl?: string): Promise<StoredFile> {
  const place = ref(storage, path);
  await uploadBytes(place, file, { customMetadata: { uid: auth.currentUser!.uid }, cacheControl });
  return { file_url: await getDownloadURL(place), file_path: path };
}

/** Deletes a file whose record is gone. One that stays behind harms nobody. */
export const deleteFile = (path: string) =>
  deleteObject(ref(storage, path)).catch((error) => console.warn(error.message));

const OF_OUR_SERVER = /^\/v0\/b\/[^/]+\/o\//;

/**
 * Today's address of a stored file. A record keeps the address of the day on which it was written, and our own
 * server may have another name by now. Only web addresses are opened: a record could hold anything.
 */
export function fileAddress(
  stored: string | null | undefined,
  ownServer: string | null = settings.own ? location.origin : null,
): string | undefined {
  if (!stored || !URL.canParse(stored)) return undefined;
  const { protocol, pathname, search, href } = new URL(stored);
  if (protocol !== 'https:' && protocol !== 'http:') return undefined;
  return ownServer && OF_OUR_SERVER.test(pathname) ? ownServer + pathname + search : href;
}
