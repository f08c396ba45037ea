import { doc, writeBatch } from 'firebase/firestore';
import { createStore, del, get, keys, promisifyRequest, type UseStore, values } from 'idb-keyval';
import { storeNow } from '../ground/clock';
import { db } from '../ground/database';
import { pathIn } from '../ground/files';
import { inTime } from '../ground/timeouts';

/** A photo that has yet to be sent, where it belongs, and the records that wait for its address. */
export interface OfflinePhoto {
  fileBlob: Blob;
  storagePath: string;
  targets: { collection: string; docId: string; urlField: string }[];
  /** There once the file has arrived: then only its records wait. */
  address?: string;
}

/** How it lies here: as its bytes alone, since Safari often refuses to keep a file. Earlier releases have left files. */
interface KeptPhoto extends Omit<OfflinePhoto, 'fileBlob'> {
  fileBlob: ArrayBuffer | Blob;
  type?: string;
}

let opened: UseStore | undefined;

/** They lie on this device alone. */
const queue = () => {
  opened ??= createStore('Zelu_HACCP', 'offline_photos_queue');
  return opened;
};

export const waitingPhotos = () => keys<string>(queue());

export async function readPhoto(key: string): Promise<OfflinePhoto | undefined> {
  const photo = await get<KeptPhoto>(key, queue());
  if (!photo) return;
  const { fileBlob: file, type } = photo;
  return { ...photo, fileBlob: file instanceof Blob ? file : new Blob([file], { type }) };
}

/** How many photos lie on this device alone. */
export const countPhotosLeft = async () =>
  (await values<KeptPhoto>(queue())).filter(({ address }) => !address).length;

/** The file is not needed here any more, and never sent again, however long its records take. */
export const noteArrival = (key: string, address: string) =>
  queue()('readwrite', async (store) => {
    const photo: KeptPhoto | undefined = await promisifyRequest(store.get(key));
    if (photo) store.put({ ...photo, fileBlob: new ArrayBuffer(), address }, key);
    return promisifyRequest(store.transaction);
  });

export const removePhoto = (key: string) => del(key, queue());

export async function addPhoto({ fileBlob, ...place }: OfflinePhoto): Promise<string> {
  const photo: KeptPhoto = { ...place, fileBlob: await fileBlob.arrayBuffer(), type: fileBlob.type };
  for (let moment = +storeNow(), failures = 0; ; moment++) {
    const key = `photo_${moment}`;
    try {
      // Whether there was room for it is known only at the end.
      await queue()('readwrite', (store) =>
        Promise.all([store.add(photo, key), store.transaction].map(promisifyRequest)),
      );
      return key;
    } catch (error) {
      // Another photo of the same millisecond has the key. What a sleep has broken off succeeds the second time.
      if ((error as Error).name !== 'ConstraintError' && failures++) throw error;
    }
  }
}

/** The records may still be on their way, or belong to somebody who has signed out: then they are told later. */
export async function tellRecords({ targets }: OfflinePhoto, address: string) {
  if (!targets.length) return;
  const batch = writeBatch(db);
  for (const { collection, docId, urlField } of targets) {
    // Where the place of the file stands beside its address, it may have arrived under another name.
    const place = urlField === 'file_url' ? { file_path: pathIn(address) } : {};
    batch.update(doc(db, collection, docId), { [urlField]: address, ...place });
  }
  await inTime(batch.commit(), 'unknown');
}
