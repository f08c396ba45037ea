import { doc, writeBatch } from 'firebase/firestore';
import { createStore, del, get, keys, promisifyRequest, type UseStore, values } from 'idb-keyval';
import { storeNow } from '../ground/clock';
import { db } from '../ground/database';
import { pathIn } from '../ground/files';
import { inTime } from '../ground/timeouts';

/** A queued photo, its storage path, and the records that need its address. */
export interface OfflinePhoto {
  fileBlob: Blob;
  storagePath: string;
  targets: { collection: string; docId: string; urlField: string }[];
  /** The photo's address, once it is uploaded. Then only its records still have to be updated. */
  address?: string;
}

/** The photo is stored as bytes, since Safari often refuses to store a `Blob`. Earlier releases stored a `Blob`. */
interface StoredPhoto extends Omit<OfflinePhoto, 'fileBlob'> {
  fileBlob: ArrayBuffer | Blob;
  type?: string;
}

let photoStore: UseStore | undefined;

const queue = () => {
  photoStore ??= createStore('Zelu_HACCP', 'offline_photos_queue');
  return photoStore;
};

export const waitingPhotos = () => keys<string>(queue());

export async function readPhoto(key: string): Promise<OfflinePhoto | undefined> {
  const photo = await get<StoredPhoto>(key, queue());
  if (!photo) return;
  const { fileBlob: file, type } = photo;
  return { ...photo, fileBlob: file instanceof Blob ? file : new Blob([file], { type }) };
}

/** How many photos are still to be uploaded. */
export const countPhotosLeft = async () =>
  (await values<StoredPhoto>(queue())).filter(({ address }) => !address).length;

/** Marks a photo as uploaded, and drops its file: from now on, only updating its records is retried. */
export const markUploaded = (key: string, address: string) =>
  queue()('readwrite', async (store) => {
    const photo: StoredPhoto | undefined = await promisifyRequest(store.get(key));
    if (photo) store.put({ ...photo, fileBlob: new ArrayBuffer(), address }, key);
    return promisifyRequest(store.transaction);
  });

export const removePhoto = (key: string) => del(key, queue());

export async function addPhoto({ fileBlob, ...place }: OfflinePhoto): Promise<string> {
  const photo: StoredPhoto = { ...place, fileBlob: await fileBlob.arrayBuffer(), type: fileBlob.type };
  for (let moment = +storeNow(), failures = 0; ; moment++) {
    const key = `photo_${moment}`;
    try {
      // Wait until the transaction has ended: only then is it certain that the device had enough space for the photo.
      await queue()('readwrite', (store) =>
        Promise.all([store.add(photo, key), store.transaction].map(promisifyRequest)),
      );
      return key;
    } catch (error) {
      // A `ConstraintError` means that another photo has this key: try the next key. Retry other errors once, since a
      // device that falls asleep aborts the transaction.
      if ((error as Error).name !== 'ConstraintError' && failures++) throw error;
    }
  }
}

/**
 * Stores a photo's address in its records. Fails if one of them is not on the server yet: the queue then tries again
 * later.
 */
export async function updateRecords({ targets }: OfflinePhoto, address: string) {
  if (!targets.length) return;
  const batch = writeBatch(db);
  for (const { collection, docId, urlField } of targets) {
    // Records with `file_url` also store the file's path. The upload may have used another path than planned.
    const place = urlField === 'file_url' ? { file_path: pathIn(address) } : {};
    batch.update(doc(db, collection, docId), { [urlField]: address, ...place });
  }
  await inTime(batch.commit(), 'unknown');
}
