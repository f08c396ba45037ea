import type { DocumentReference } from 'firebase/firestore';
import { auth } from '../ground/cloud';
import { storeFile } from '../ground/files';
import { pause } from '../ground/silence';
import { queueOfflinePhoto, WAITING_FOR_NETWORK } from '../shell/offline-photos';

/** How long a weak network may keep somebody waiting for a photo to leave. */
const PATIENCE = 4000;

/**
 * Puts a photo where it belongs and returns its address. Where no network carries it now it stays on this device,
 * and the record gets the address later.
 */
export async function storePhoto<T>(photo: string, record: DocumentReference<T>): Promise<string> {
  const path = `foto_rilevazioni/haccp_${Date.now()}_${auth.currentUser!.uid}.jpg`;
  const file = pictureFile(photo);
  const address = navigator.onLine ? await send(path, file) : null;
  if (address) return address;
  await queueOfflinePhoto({
    fileBlob: file,
    storagePath: path,
    targets: [{ collection: record.parent.path, docId: record.id, urlField: 'url_immagine' }],
  });
  return WAITING_FOR_NETWORK;
}

/** The address of the sent file, or `null` when the network did not carry it in time. */
async function send(path: string, file: Blob): Promise<string | null> {
  const sent = storeFile(path, file).then(
    ({ file_url }) => file_url,
    (error) => {
      if (error.code === 'storage/retry-limit-exceeded') return null;
      throw error;
    },
  );
  return Promise.race([sent, pause(PATIENCE).then(() => null)]);
}

function pictureFile(dataUrl: string): Blob {
  const bytes = atob(dataUrl.slice(dataUrl.indexOf(',') + 1));
  return new Blob([Uint8Array.from(bytes, (letter) => letter.charCodeAt(0))], { type: 'image/jpeg' });
}
