import { doc, writeBatch } from 'firebase/firestore';
import { createStore, del, get, keys, promisifyRequest, type UseStore } from 'idb-keyval';
import { html } from 'lit-html';
import { auth } from '../ground/cloud';
import { db } from '../ground/database';
import { storeFile } from '../ground/files';
import { showCustomAlert } from './dialogs';

/** What a record holds in place of the address of a photo that waits for the network. */
export const WAITING_FOR_NETWORK = 'in_attesa_di_rete';

/** A photo taken without a network, where it belongs, and the records that wait for its address. */
export interface OfflinePhoto {
  fileBlob: Blob;
  storagePath: string;
  targets: { collection: string; docId: string; urlField: string }[];
}

let opened: UseStore | undefined;

const queue = () => {
  opened ??= createStore('Zelu_HACCP', 'offline_photos_queue');
  return opened;
};

/** Keeps a photo on this device until the network is back. */
export async function queueOfflinePhoto(photo: OfflinePhoto) {
  for (let moment = Date.now(); ; moment++) {
    try {
      await queue()('readwrite', (store) => promisifyRequest(store.add(photo, `photo_${moment}`)));
      return;
    } catch (error) {
      // Another photo of the same millisecond has the key.
      if ((error as Error).name !== 'ConstraintError') throw error;
    }
  }
}

/** Sends the photos that wait, now that the network is back, and says so. */
export const processOfflinePhotoQueue = () =>
  drain((waiting) =>
    showCustomAlert(
      html`Sincronizzazione di ${waiting} foto in background avviata...`,
      'Rete Ripristinata',
      '📡',
    ),
  );

/** Sends what an earlier visit left behind. Nobody lost a network just now, so nothing is said. */
export const sendLeftPhotos = () => drain(() => {});

let draining = false;

/** One drain at a time: in this page, and in all tabs where the browser offers locks (not on plain http). */
async function drain(announce: (waiting: number) => void) {
  if (draining || !navigator.onLine || !auth.currentUser) return;
  draining = true;
  try {
    if (!navigator.locks) await sendAll(announce);
    else
      await navigator.locks.request('offline_photos_queue', { ifAvailable: true }, async (lock) => {
        if (lock) await sendAll(announce);
      });
  } catch (error) {
    console.warn('Coda foto offline:', error);
  } finally {
    draining = false;
  }
}

async function sendAll(announce: (waiting: number) => void) {
  const tried = new Set<string>();
  const untried = async () => (await keys<string>(queue())).filter((key) => !tried.has(key));
  let waiting = await untried();
  if (waiting.length) announce(waiting.length);
  // While a weak network carries these, the next reading may leave its photo here as well.
  for (; waiting.length; waiting = await untried()) {
    const key = waiting[0]!;
    tried.add(key);
    try {
      const photo = await get<OfflinePhoto>(key, queue());
      if (!photo) continue;
      await send(photo);
      await del(key, queue());
    } catch (error) {
      // It stays and is tried again; the others go on.
      console.warn(`Foto offline ${key} non inviata:`, error);
    }
  }
}

async function send({ fileBlob, storagePath, targets }: OfflinePhoto) {
  const { file_url } = await storeFile(storagePath, fileBlob);
  if (!targets.length) return;
  const batch = writeBatch(db);
  for (const { collection, docId, urlField } of targets) {
    batch.update(doc(db, collection, docId), { [urlField]: file_url });
  }
  await batch.commit();
}
