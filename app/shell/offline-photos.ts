import { doc, writeBatch } from 'firebase/firestore';
import { createStore, del, get, keys, promisifyRequest, type UseStore } from 'idb-keyval';
import { html } from 'lit-html';
import { auth } from '../ground/cloud';
import { db } from '../ground/database';
import { storeFile } from '../ground/files';
import { inTime } from '../ground/silence';
import { showCustomAlert } from './dialogs';

/** What a record holds in place of the address of a photo that waits for the network. */
export const WAITING_FOR_NETWORK = 'in_attesa_di_rete';

/** A photo that has yet to be sent, where it belongs, and the records that wait for its address. */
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

/** The photos that this visit has tried to send, and the addresses of those that have arrived: their records wait. */
const tried = new Set<string>();
const arrived = new Map<string, string>();

/** Keeps a photo on this device until the network carries it. An attempt to send it may still be going on. */
export async function queueOfflinePhoto(photo: OfflinePhoto, attempt?: Promise<string>) {
  const key = await add(photo);
  if (!attempt) return;
  tried.add(key);
  attempt
    .then(
      (address) => arrived.set(key, address),
      () => {},
    )
    .then(sendLeftPhotos);
}

async function add(photo: OfflinePhoto): Promise<string> {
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

/** How many photos lie on this device alone. */
export const countLeftPhotos = () =>
  keys<string>(queue()).then(
    (waiting) => waiting.filter((key) => !arrived.has(key)).length,
    () => 0,
  );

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
  const unseen = async () => (await keys<string>(queue())).filter((key) => !seen.has(key));
  let waiting = await unseen();
  if (waiting.length) announce(waiting.length);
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
  const photo = await get<OfflinePhoto>(key, queue());
  if (!photo) return;
  if (!arrived.has(key)) {
    const { file_url } = await storeFile(nameOfAttempt(key, photo.storagePath), photo.fileBlob);
    arrived.set(key, file_url);
  }
  await tellRecords(photo, arrived.get(key)!);
  await del(key, queue());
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

/** The records may still be on their way, or belong to somebody who has signed out: then they are told later. */
async function tellRecords({ targets }: OfflinePhoto, address: string) {
  if (!targets.length) return;
  const batch = writeBatch(db);
  for (const { collection, docId, urlField } of targets) {
    batch.update(doc(db, collection, docId), { [urlField]: address });
  }
  await inTime(batch.commit(), 'unknown');
}
