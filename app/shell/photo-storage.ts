import type { DocumentReference } from 'firebase/firestore';
import { storeFile } from '../ground/files';
import { NoAnswer, pause } from '../ground/timeouts';
import type { OfflinePhoto } from './offline-photo-record';
import { queueOfflinePhoto, WAITING_FOR_NETWORK } from './offline-photos';

/** How long a weak network may keep somebody waiting for a photo to leave. */
const PATIENCE = 4000;

/**
 * Puts a photo where it belongs, and returns what its records keep of it: its address, or `WAITING_FOR_NETWORK`. In
 * that case the photo stays on this device and `inField` says which records get the address later. Draw their
 * identifiers before, and write them right after:
 *
 *     const record = doc(cleaningsOf(store));
 *     await save({
 *       prepare: () => storePhoto(photo, `foto_pulizie/${Date.now()}_${store}.jpg`, [inField(record, 'foto')]),
 *       write: (foto) => addCleaning(record, { ...cleaning, foto }),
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
    const address = await Promise.race([attempt.catch(nullIfLost), pause(PATIENCE).then(() => null)]);
    if (address) return address;
    try {
      await queueOfflinePhoto(waiting, attempt);
    } catch (error) {
      // On a full device nothing waits: the photo arrives now, or its record is not saved either.
      return attempt.catch(() => {
        throw error;
      });
    }
  } else await queueOfflinePhoto(waiting);
  return WAITING_FOR_NETWORK;
}

/** A refusal is told at once; a lost network is no reason to fail. */
function nullIfLost(error: Error) {
  if (error instanceof NoAnswer) return null;
  throw error;
}

/** A record that is about to be written, and its field for the photo's address. */
export const inField = <T>(record: DocumentReference<T>, field: keyof T & string) => ({
  collection: record.parent.path,
  docId: record.id,
  urlField: field,
});
