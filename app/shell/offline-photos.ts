import { html } from 'lit-html';
import { auth } from '../ground/cloud';
import { storeFile } from '../ground/files';
import { showCustomAlert } from './dialogs';
import {
  addPhoto,
  countPhotosLeft,
  noteArrival,
  type OfflinePhoto,
  readPhoto,
  removePhoto,
  tellRecords,
  waitingPhotos,
} from './offline-photo-record';

/** What a record holds in place of the address of a photo that waits for the network. */
export const WAITING_FOR_NETWORK = 'in_attesa_di_rete';

/** The photos that this visit has tried to send. */
const tried = new Set<string>();

/** Keeps a photo here (outbox) until the network carries it. An attempt to send it may still be going on. */
export async function queueOfflinePhoto(photo: OfflinePhoto, attempt?: Promise<string>) {
  const key = await addPhoto(photo);
  if (!attempt) return;
  tried.add(key);
  attempt
    .then((address) => noteArrival(key, address))
    .catch(() => {})
    .then(sendLeftPhotos);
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

/** Sends what has been left behind. Nobody lost a network just now, so nothing is said. */
export const sendLeftPhotos = () => drain(() => {});

let draining: Promise<unknown> | undefined;

/** One drain at a time: in this page, and in all tabs where the browser offers locks (not on plain http). */
async function drain(announce: (waiting: number) => void) {
  if (!navigator.onLine || !auth.currentUser) return;
  draining ??= alone(() => sendAll(announce))
    .catch((error) => console.warn('Coda foto offline:', error))
    .finally(() => {
      draining = undefined;
    });
  await draining;
}

const alone = async (work: () => Promise<void>) =>
  navigator.locks
    ? navigator.locks.request('offline_photos_queue', { ifAvailable: true }, (lock) => lock && work())
    : work();

async function sendAll(announce: (waiting: number) => void) {
  const seen = new Set<string>();
  const unseen = async () => (await waitingPhotos()).filter((key) => !seen.has(key));
  let waiting = await unseen();
  // Those that have arrived only wait for their records, and for ever where these have been deleted.
  const left = await countPhotosLeft();
  if (left) announce(left);
  // While a weak network carries these, the next reading may leave its photo here as well.
  for (; waiting.length; waiting = await unseen()) {
    const key = waiting[0]!;
    seen.add(key);
    try {
      await send(key);
    } catch (error) {
      // It stays and is tried again; the others go on.
      console.warn(`Foto offline ${key} non inviata:`, error);
    }
  }
}

async function send(key: string) {
  const photo = await readPhoto(key);
  if (!photo) return;
  let { address } = photo;
  if (!address) {
    address = (await storeFile(nameOfAttempt(key, photo.storagePath), photo.fileBlob)).file_url;
    // A full device cannot note that, and its records are told all the same.
    await noteArrival(key, address).catch(console.info);
  }
  await tellRecords(photo, address);
  await removePhoto(key);
}

/**
 * Each attempt has a name of its own. One that hangs on a weak network may arrive after the next, and would take the
 * place of the file that the record names by then; and what a colleague has sent from here can only be replaced by them.
 */
function nameOfAttempt(key: string, path: string) {
  const isFirst = !tried.has(key) && navigator.locks;
  tried.add(key);
  return isFirst ? path : path.replace(/(\.\w+)?$/, `.${Math.random().toString(36).slice(2, 10)}$1`);
}
