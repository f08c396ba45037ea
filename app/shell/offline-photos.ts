import { html } from 'lit-html';
import { auth } from '../ground/cloud';
import { storeFile } from '../ground/files';
import { showCustomAlert } from './dialogs';
import {
  addPhoto,
  countPhotosLeft,
  markUploaded,
  type OfflinePhoto,
  readPhoto,
  removePhoto,
  updateRecords,
  waitingPhotos,
} from './offline-photo-record';

/** Stored in a record in place of the photo's address until the photo is uploaded. */
export const WAITING_FOR_NETWORK = 'in_attesa_di_rete';

/** Photos that this page has tried to upload. */
const triedPhotos = new Set<string>();

/** Queues a photo on this device until it can be sent (outbox). `attempt` is an upload that has already begun. */
export async function queueOfflinePhoto(photo: OfflinePhoto, attempt?: Promise<string>) {
  const key = await addPhoto(photo);
  if (!attempt) return;
  triedPhotos.add(key);
  attempt
    .then((address) => markUploaded(key, address))
    .catch(() => {})
    .then(sendLeftPhotos);
}

/** Sends the queued photos when the network is back, and tells the user. */
export const processOfflinePhotoQueue = () =>
  drain((waiting) =>
    showCustomAlert(
      html`Sincronizzazione di ${waiting} foto in background avviata...`,
      'Rete Ripristinata',
      '📡',
    ),
  );

/** Sends the queued photos without showing a message. */
export const sendLeftPhotos = () => drain(() => {});

let draining: Promise<unknown> | undefined;

/** Sends the queued photos. Only one run is active at a time, also across tabs if the browser supports locks. */
async function drain(announce: (waiting: number) => void) {
  if (!navigator.onLine || !auth.currentUser) return;
  draining ??= withLock(() => sendAll(announce))
    .catch((error) => console.warn('Coda foto offline:', error))
    .finally(() => {
      draining = undefined;
    });
  await draining;
}

const withLock = async (work: () => Promise<void>) =>
  navigator.locks
    ? navigator.locks.request('offline_photos_queue', { ifAvailable: true }, (lock) => lock && work())
    : work();

async function sendAll(announce: (waiting: number) => void) {
  const seen = new Set<string>();
  const unseen = async () => (await waitingPhotos()).filter((key) => !seen.has(key));
  let waiting = await unseen();
  // Announce only photos that are still to be uploaded. The queue may also contain uploaded ones whose records are not
  // updated yet.
  const left = await countPhotosLeft();
  if (left) announce(left);
  // On a weak network, more photos may be queued while these are being sent.
  for (; waiting.length; waiting = await unseen()) {
    const key = waiting[0]!;
    seen.add(key);
    try {
      await send(key);
    } catch (error) {
      // This photo stays in the queue. Continue with the others.
      console.warn(`Foto offline ${key} non inviata:`, error);
    }
  }
}

async function send(key: string) {
  const photo = await readPhoto(key);
  if (!photo) return;
  let { address } = photo;
  if (!address) {
    address = (await storeFile(pathOfAttempt(key, photo.storagePath), photo.fileBlob)).file_url;
    // On a full device, the address of the uploaded photo cannot be stored. Update the photo's records anyway.
    await markUploaded(key, address).catch(console.info);
  }
  await updateRecords(photo, address);
  await removePhoto(key);
}

/**
 * Returns the path for the upload of a queued photo. A retry gets a new file name: the earlier upload may still be
 * running, and could replace the new file when it ends.
 */
function pathOfAttempt(key: string, path: string) {
  // If the browser has no locks, another tab may already have tried to upload this photo.
  const isFirst = !triedPhotos.has(key) && navigator.locks;
  triedPhotos.add(key);
  return isFirst ? path : path.replace(/(\.\w+)?$/, `.${Math.random().toString(36).slice(2, 10)}$1`);
}
