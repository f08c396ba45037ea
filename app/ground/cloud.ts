import { deleteApp, type FirebaseApp, initializeApp } from 'firebase/app';
import {
  type Auth,
  browserLocalPersistence,
  connectAuthEmulator,
  indexedDBLocalPersistence,
  initializeAuth,
  inMemoryPersistence,
} from 'firebase/auth';
import {
  type Firestore,
  initializeFirestore,
  persistentLocalCache,
  persistentMultipleTabManager,
} from 'firebase/firestore';
import { type Functions, getFunctions } from 'firebase/functions';
import { connectStorageEmulator, type FirebaseStorage, getStorage } from 'firebase/storage';
import type { Settings } from './settings';
import { hurry } from './silence';

/** The settings of this installation and the cloud services, there from `connectCloud` on. */
export let settings: Settings;
export let auth: Auth;
export let db: Firestore;
export let storage: FirebaseStorage;
export let functions: Functions;

let app: FirebaseApp;

/** Connects the page to its cloud project, or to our own server, which speaks the same language on this origin. */
export function connectCloud(given: Settings) {
  settings = given;
  app = initializeApp(given.project);
  hurry(() => {
    auth = signInService(app, true);
    return auth.authStateReady();
  });
  const secure = location.protocol === 'https:';
  db = initializeFirestore(app, {
    localCache: persistentLocalCache({ tabManager: persistentMultipleTabManager() }),
    ...(given.own && { host: location.host, ssl: secure }),
  });
  storage = getStorage(app);
  storage.maxOperationRetryTime = 15_000;
  storage.maxUploadRetryTime = 15_000;
  if (given.own) {
    // The official call always means http; behind https the public accessor of the class does, which the types lack.
    if (secure) Object.assign(storage, { host: location.host });
    else connectStorageEmulator(storage, location.hostname, Number(location.port || 80));
  }
  functions = getFunctions(app, given.own ? `${location.origin}/functions` : given.region);
}

function signInService(forApp: FirebaseApp, remembered: boolean): Auth {
  const service = initializeAuth(forApp, {
    persistence: remembered ? [indexedDBLocalPersistence, browserLocalPersistence] : inMemoryPersistence,
  });
  if (settings.own) connectAuthEmulator(service, location.origin, { disableWarnings: true });
  return service;
}

/** Runs a task with a second, forgetful sign-in service, so that whoever is signed in here stays signed in. */
export async function withSecondSignIn<T>(task: (second: Auth) => Promise<T>): Promise<T> {
  const second = initializeApp(settings.project, `second-${Date.now()}`);
  try {
    return await task(signInService(second, false));
  } finally {
    await deleteApp(second);
  }
}

/** Whether the signed-in account is the platform technician's. */
export const isTechnicianAccount = () =>
  Boolean(settings.technician) && auth.currentUser?.email === settings.technician;
