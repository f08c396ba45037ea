import { onLog } from 'firebase/app';
import { persistentLocalCache, persistentMultipleTabManager } from 'firebase/firestore';
import { type Functions, getFunctions } from 'firebase/functions';
import { connectStorageEmulator, type FirebaseStorage, getStorage } from 'firebase/storage';
import { connectDatabase } from './database';
import { noteMemory } from './full-device';
import { app, settings } from './project';
import { askForAnswer } from './server-answer';
import { pause } from './silence';

export { auth, isTechnicianAccount, settings, withSecondSignIn } from './project';

/** The services that hold the files and the functions of the project, there from `connectCloud` on. */
export let storage: FirebaseStorage;
export let functions: Functions;

/**
 * So many bytes of what was read stay on this device. A month of one store's cleaning photos is more than the 40 MB that
 * are usual, and whoever serves eight stores needs all of them where there is no network.
 */
const KEPT_HERE = 1024 ** 3;

export function connectCloud() {
  onLog(heedPackage, { level: 'warn' });
  connectDatabase(settings.own, {
    localCache: persistentLocalCache({
      tabManager: persistentMultipleTabManager(),
      cacheSizeBytes: KEPT_HERE,
    }),
  });
  storage = getStorage(app);
  storage.maxOperationRetryTime = 15_000;
  storage.maxUploadRetryTime = 15_000;
  if (settings.own) {
    // The official call always means http; behind https the public accessor of the class does, which the types lack.
    if (location.protocol === 'https:') Object.assign(storage, { host: location.host });
    else connectStorageEmulator(storage, location.hostname, Number(location.port || 80));
  }
  functions = getFunctions(app, settings.own ? `${location.origin}/functions` : settings.region);
}

/** A page that fails as soon as it has begun would only begin over and over. */
const A_MINUTE = 60_000;

/**
 * An iPad that wakes up may lose what it keeps for a moment, and by that the package gives up for good: the page would go on showing
 * what was there before, and save nothing. On a device that is full at its first visit it keeps nothing at all. It says so in its
 * log alone.
 */
async function heedPackage({ message }: { message: string }) {
  if (message.includes('Falling back to memory cache')) noteMemory();
  if (message.includes('INTERNAL UNHANDLED ERROR') && performance.now() > A_MINUTE) await beginAnew();
}

/** Starts the page again as soon as it can be had. */
export async function beginAnew() {
  while (!(await canBegin())) await pause(1000);
  location.reload();
  // A step in the page's history at this moment calls that off.
  await pause(10_000);
  await beginAnew();
}

/** Over plain http the page comes from the server alone, and the network wakes up later than the iPad. */
const canBegin = () => navigator.serviceWorker?.controller ?? askForAnswer(settings.own).catch(() => null);
