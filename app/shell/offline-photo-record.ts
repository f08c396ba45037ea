import { doc, writeBatch } from 'firebase/firestore';
import { createStore, del, get, keys, promisifyRequest, type UseStore } from 'idb-keyval';
import { db } from '../ground/database';
import { inTime } from '../ground/silence';

/** A photo that has yet to be sent, where it belongs, and the records that wait for its address. */
export interface OfflinePhoto {
  fileBlob: Blob;
  storagePath: string;
  targets: { collection: string; docId: string; urlField: string }[];
}

let opened: UseStore | undefined;

/** They lie on this device alone. */
const queue = () => {
  opened ??= createStore('Zelu_HACCP', 'offline_photos_queue');
  return opened;
};

export const waitingPhotos = () => keys<string>(queue());

export const readPhoto = (key: string) => get<OfflinePhoto>(key, queue());

export const removePhoto = (key: string) => del(key, queue());

export async function addPhoto(photo: OfflinePhoto): Promise<string> {
  for (let moment = Date.now(); ; moment++) {
    const key = `photo_${moment}`;
    try {
      await queue()('readwrite', (store) => promisifyRequest(store.add(photo, key)));
      return key;
    } catch (error) {
      // Another photo of the same millisecond has the key.
      if ((error as Error).name !== 'ConstraintError') throw error;
    }
  }
}

/** The records may still be on their way, or belong to somebody who has signed out: then they are told later. */
export async function tellRecords({ targets }: OfflinePhoto, address: string) {
  if (!targets.length) return;
  const batch = writeBatch(db);
  for (const { collection, docId, urlField } of targets) {
    batch.update(doc(db, collection, docId), { [urlField]: address });
  }
  await inTime(batch.commit(), 'unknown');
}
