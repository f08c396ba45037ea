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
import { inTime, NoAnswer } from './timeouts';

/** The fields with which a record refers to its file. To open the file, use `fileAddress`. */
export interface StoredFile {
  file_url: string;
  file_path: string;
}

/** Receives the share of a file that has been uploaded, from 0 to 1. */
export type Progress = (share: number) => void;

/**
 * Uploads a file. Write its record afterwards, so that no record refers to a missing file. The `uid` in the metadata
 * lets the access rules keep colleagues from replacing the file.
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

/** An upload is cancelled after this time without any progress, in ms. */
export const STALL_TIMEOUT = 20_000;

/** Maximum number of attempts before the user has to press the button again. */
const MAX_ATTEMPTS = 3;

/** Uploads a file, however slow the network is. An upload that breaks off, as when the server restarts, is repeated. */
async function send(file: Blob, place: StorageReference, metadata: UploadMetadata, progress?: Progress) {
  for (let left = MAX_ATTEMPTS; ; ) {
    let isOnItsWay = false;
    try {
      return await sendOnce(file, place, metadata, (share) => {
        isOnItsWay ||= share > 0;
        progress?.(share);
      });
    } catch (error) {
      const isCutOff =
        isOnItsWay && (isRetryLimitExceeded(error as StorageError) || isUploadUnknown(error as StorageError));
      if (isCutOff && --left) continue;
      throw isNetworkFailure(error as StorageError) ? new NoAnswer('nothing changed') : error;
    }
  }
}

/** Cancels an upload that makes no progress: Firebase would wait for ever. */
function sendOnce(file: Blob, place: StorageReference, metadata: UploadMetadata, progress: Progress) {
  const upload = uploadBytesResumable(place, file, metadata);
  let stallTimer: ReturnType<typeof setTimeout>;
  return new Promise<void>((arrived, failed) => {
    const restartTimer = () => {
      clearTimeout(stallTimer);
      stallTimer = setTimeout(() => upload.cancel(), STALL_TIMEOUT);
    };
    restartTimer();
    upload.on(
      'state_changed',
      ({ bytesTransferred, totalBytes }) => {
        restartTimer();
        if (totalBytes) progress(bytesTransferred / totalBytes);
      },
      failed,
      arrived,
    );
  }).finally(() => clearTimeout(stallTimer));
}

const isRetryLimitExceeded = ({ code }: StorageError) => code === 'storage/retry-limit-exceeded';
const isUploadUnknown = ({ status }: StorageError) => status === 404;

const isNetworkFailure = (error: StorageError) =>
  error.code === 'storage/canceled' || isRetryLimitExceeded(error);

/** Deletes a file that no record uses. Errors are only logged, since a file that stays behind does no harm. */
export const deleteFile = (path: string) => removeFile(path).catch((error) => console.warn(error.message));

/** Deletes a file. Also resolves if a colleague has already deleted it. */
export const removeFile = (path: string) =>
  inTime(deleteObject(ref(storage, path))).catch((error) => {
    if (error.code !== 'storage/object-not-found') throw error;
  });

/** The names of the files in a folder, without its subfolders. */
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

/** Returns the storage path in a file's address. */
export const pathIn = (address: string) => decodeURIComponent(/\/o\/([^/?]+)/.exec(address)?.[1] ?? '');

const OWN_SERVER_PATH = /^\/v0\/b\/[^/]+\/o\//;

/**
 * Returns the current address of a stored file: our own server may have a new address since the upload. Only web
 * addresses are allowed, because a record could contain a script.
 */
export function fileAddress(
  stored: string | null | undefined,
  ownServer: string | null = settings.own ? location.origin : null,
): string | undefined {
  if (!stored || !URL.canParse(stored)) return undefined;
  const { protocol, pathname, search, href } = new URL(stored);
  if (protocol !== 'https:' && protocol !== 'http:') return undefined;
  return ownServer && OWN_SERVER_PATH.test(pathname) ? ownServer + pathname + search : href;
}
