import {
  type Firestore,
  initializeFirestore,
  persistentLocalCache,
  persistentMultipleTabManager,
} from 'firebase/firestore';
import { type Functions, getFunctions } from 'firebase/functions';
import { connectStorageEmulator, type FirebaseStorage, getStorage } from 'firebase/storage';
import { app, settings } from './project';

export { auth, isTechnicianAccount, settings, withSecondSignIn } from './project';

/** The services that hold the records, the files and the functions of the project, there from `connectCloud` on. */
export let db: Firestore;
export let storage: FirebaseStorage;
export let functions: Functions;

export function connectCloud() {
  const secure = location.protocol === 'https:';
  db = initializeFirestore(app, {
    localCache: persistentLocalCache({ tabManager: persistentMultipleTabManager() }),
    ...(settings.own && { host: location.host, ssl: secure }),
  });
  storage = getStorage(app);
  storage.maxOperationRetryTime = 15_000;
  storage.maxUploadRetryTime = 15_000;
  if (settings.own) {
    // The official call always means http; behind https the public accessor of the class does, which the types lack.
    if (secure) Object.assign(storage, { host: location.host });
    else connectStorageEmulator(storage, location.hostname, Number(location.port || 80));
  }
  functions = getFunctions(app, settings.own ? `${location.origin}/functions` : settings.region);
}
