import {
  deleteObject,
  getDownloadURL,
  list,
  ref,
  type StorageError,
  type StorageReference,
  type UploadMetadata,
  uploadBytesResumable,
} from 'firebase/storage';
import { auth, settings, storage } from './cloud';
import { inTime, NoAnswer } from './silence';

/** What a record keeps of a file. `fileAddress` opens it. */
export interface StoredFile {
  file_url: string;
  file_path: string;
}

/** Hears how much of a file has left this device, from 0 to 1. */
export type Progress = (share: number) => void;

/**
 * Stores a file. Its record is written afterwards, so that no record names a file that never arrived. The file says who
 * has sent it (`uid` in its metadata): by the access rules nobody else of the staff can put another in its place.
 */
export async function storeFile(
  path: string,
  file: Blob,
  progress?: Progress,
  cacheControl?: string,
): Promise<StoredFile> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  const place = ref(storage, path);
  await send(file, place, { customMetadata: { uid: auth.currentUser!.uid }, cacheControl }, progress);
  return { file_url: await inTime(getDownloadURL(place)), file_path: path };
}

/** A network that carries nothing of a file for so long carries none of it. */
export const STANDSTILL = 20_000;

/** So often a file is sent before somebody has to press again. */
const TRIES = 3;

/**
 * Sends a file, however slowly. An upload that is cut off on its way, as by a server that starts again, the package gives
 * up at once, and a server that has started again knows nothing of it: the file is sent anew then. (Retry)
 */
async function send(file: Blob, place: StorageReference, metadata: UploadMetadata, progress?: Progress) {
  for (let left = TRIES; ; ) {
    let isOnItsWay = false;
    try {
      return await sendOnce(file, place, metadata, (share) => {
        isOnItsWay ||= share > 0;
        progress?.(share);
      });
    } catch (error) {
      const isCutOff =
        isOnItsWay && (hasBrokenOff(error as StorageError) || isForgotten(error as StorageError));
      if (isCutOff && --left) continue;
      throw isLost(error as StorageError) ? new NoAnswer('nothing changed') : error;
    }
  }
}

/** Left alone, the package would wait for ever for a network that has gone silent. */
function sendOnce(file: Blob, place: StorageReference, metadata: UploadMetadata, progress: Progress) {
  const upload = uploadBytesResumable(place, file, metadata);
  let patience: ReturnType<typeof setTimeout>;
  return new Promise<void>((arrived, failed) => {
    const moves = () => {
      clearTimeout(patience);
      patience = setTimeout(() => upload.cancel(), STANDSTILL);
    };
    moves();
    upload.on(
      'state_changed',
      ({ bytesTransferred, totalBytes }) => {
        moves();
        if (totalBytes) progress(bytesTransferred / totalBytes);
      },
      failed,
      arrived,
    );
  }).finally(() => clearTimeout(patience));
}

const hasBrokenOff = ({ code }: StorageError) => code === 'storage/retry-limit-exceeded';
const isForgotten = ({ status }: StorageError) => status === 404;

const isLost = (error: StorageError) => error.code === 'storage/canceled' || hasBrokenOff(error);

/** Deletes a file whose record is gone. One that stays behind harms nobody. */
export const deleteFile = (path: string) => removeFile(path).catch((error) => console.warn(error.message));

/** Deletes a file now, or fails. One that somebody else has deleted meanwhile is gone as well. */
export const removeFile = (path: string) =>
  inTime(deleteObject(ref(storage, path))).catch((error) => {
    if (error.code !== 'storage/object-not-found') throw error;
  });

/** The names of all files that lie in a folder itself. */
export async function filesIn(folder: string): Promise<string[]> {
  const names: string[] = [];
  let pageToken: string | undefined;
  do {
    const page = await inTime(list(ref(storage, folder), { pageToken }));
    names.push(...page.items.map(({ name }) => name));
    pageToken = page.nextPageToken;
  } while (pageToken);
  return names;
}

/** Where a stored file lies, as its address tells. */
export const pathIn = (address: string) => decodeURIComponent(/\/o\/([^/?]+)/.exec(address)?.[1] ?? '');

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
