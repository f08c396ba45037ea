import { onLog } from 'firebase/app';
import { persistentLocalCache, persistentMultipleTabManager } from 'firebase/firestore';
import { type Functions, getFunctions } from 'firebase/functions';
import { connectStorageEmulator, type FirebaseStorage, getStorage } from 'firebase/storage';
import { connectDatabase } from './database';
import { markInMemory } from './full-device';
import { pingServer } from './ping';
import { app, settings } from './project';
import { pause } from './timeouts';

export { auth, isTechnicianAccount, settings, withSecondSignIn } from './project';

/** File storage and cloud functions, set by `connectCloud`. */
export let storage: FirebaseStorage;
export let functions: Functions;

/**
 * Cache size in bytes. The default of 40 MB is too small for a month of one store's photos, and some users have eight
 * stores.
 */
const CACHE_SIZE = 1024 ** 3;

export function connectCloud() {
  onLog(handlePackageLog, { level: 'warn' });
  connectDatabase(settings.own, {
    localCache: persistentLocalCache({
      tabManager: persistentMultipleTabManager(),
      cacheSizeBytes: CACHE_SIZE,
    }),
  });
  storage = getStorage(app);
  storage.maxOperationRetryTime = 15_000;
  storage.maxUploadRetryTime = 15_000;
  if (settings.own) {
    // For our own server, `connectStorageEmulator` always uses http. For https, set the public `host` property, which
    // the types lack.
    if (location.protocol === 'https:') Object.assign(storage, { host: location.host });
    else connectStorageEmulator(storage, location.hostname, Number(location.port || 80));
  }
  functions = getFunctions(app, settings.own ? `${location.origin}/functions` : settings.region);
}

/** How long a page must have run before an error may reload it, in ms. Otherwise, it might fail and reload for ever. */
const MIN_UPTIME = 60_000;

/**
 * Firestore reports some failures only in its log. After an internal error, the page would show old data and save
 * nothing.
 */
async function handlePackageLog({ message }: { message: string }) {
  if (message.includes('Falling back to memory cache')) markInMemory();
  if (message.includes('INTERNAL UNHANDLED ERROR') && performance.now() > MIN_UPTIME)
    await reloadWhenReachable();
}

export async function reloadWhenReachable() {
  while (!(await canReload())) await pause(1000);
  location.reload();
  // If the user goes back or forward in the history at this moment, the browser cancels the reload: try again.
  await pause(10_000);
  await reloadWhenReachable();
}

/** Whether the page can reload now: from its service worker, or from the server. An iPad's network wakes up late. */
const canReload = () => navigator.serviceWorker?.controller ?? pingServer(settings.own).catch(() => null);
