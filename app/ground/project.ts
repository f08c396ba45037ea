import { deleteApp, type FirebaseApp, initializeApp } from 'firebase/app';
import {
  type Auth,
  browserLocalPersistence,
  connectAuthEmulator,
  indexedDBLocalPersistence,
  initializeAuth,
  inMemoryPersistence,
} from 'firebase/auth';
import { setCompanyZone } from './clock';
import type { Settings } from './settings';
import { hurry } from './silence';

/**
 * The project that this page belongs to, and its sign-in service: all that the sign-in card needs. The other
 * services are many times larger and follow while the user types the password.
 */
export let settings: Settings;
export let app: FirebaseApp;
export let auth: Auth;

/** Opens the project: a cloud project, or our own server, which speaks the same language on this origin. */
export function openProject(given: Settings) {
  settings = given;
  setCompanyZone(given.zone);
  app = initializeApp(given.project);
  hurry(() => {
    auth = signInService(app, true);
    return auth.authStateReady();
  });
}

/** The sign-in service of an app; one that is not remembered forgets its user with the page. */
export function signInService(forApp: FirebaseApp, remembered: boolean): Auth {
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
