import type { DocumentReference } from 'firebase/firestore';
import { storeFile } from '../ground/files';
import { NoAnswer, pause } from '../ground/timeouts';
import type { OfflinePhoto } from './offline-photo-record';
import { queueOfflinePhoto, WAITING_FOR_NETWORK } from './offline-photos';

/** How long the user waits for an upload before the photo is queued, in ms. */
const UPLOAD_TIMEOUT = 4000;

/**
 * Uploads a photo, and returns its address. If the network is missing or slow, queues the photo and returns
 * `WAITING_FOR_NETWORK`: its records get the address later. Write the records right after this call:
 *
 *     const record = newLostItem(store);
 *     await save({
 *       prepare: () => storePhoto(photo, path, [inField(record, 'file_url')]),
 *       write: (file_url) => addLostItem(store, record, { ...item, file_url }),
 *     });
 */
export async function storePhoto(
  photo: Blob,
  path: string,
  records: OfflinePhoto['targets'],
): Promise<string> {
  const waiting = { fileBlob: photo, storagePath: path, targets: records };
  if (navigator.onLine) {
    const attempt = storeFile(path, photo).then(({ file_url }) => file_url);
    const address = await Promise.race([
      attempt.catch(nullIfOffline),
      pause(UPLOAD_TIMEOUT).then(() => null),
    ]);
    if (address) return address;
    try {
      await queueOfflinePhoto(waiting, attempt);
    } catch (error) {
      // If the device's storage is full, the photo cannot be queued. If the upload fails as well, throw, so that the
      // record is not saved without its photo.
      return attempt.catch(() => {
        throw error;
      });
    }
  } else await queueOfflinePhoto(waiting);
  return WAITING_FOR_NETWORK;
}

/** Returns `null` if the network is lost, so that the photo is queued. Other errors are thrown. */
function nullIfOffline(error: Error) {
  if (error instanceof NoAnswer) return null;
  throw error;
}

/** A record that is about to be written, and its field for the photo's address. */
export const inField = <T>(record: DocumentReference<T>, field: keyof T & string) => ({
  collection: record.parent.path,
  docId: record.id,
  urlField: field,
});
