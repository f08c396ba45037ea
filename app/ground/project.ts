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
import { limitSignInDelay } from './timeouts';

/**
 * The page's project and its sign-in service: all that the sign-in card needs. The other services are many times
 * larger, and load while the user types the password.
 */
export let settings: Settings;
export let app: FirebaseApp;
export let auth: Auth;

/** Opens a cloud project, or our own server, which speaks the same protocol on the page's own origin. */
export function openProject(given: Settings) {
  settings = given;
  setCompanyZone(given.zone);
  app = initializeApp(given.project);
  limitSignInDelay(() => {
    auth = signInService(app, true);
    return auth.authStateReady();
  });
}

/** Creates the sign-in service of an app. Unless the sign-in is `remembered`, it ends when the page closes. */
export function signInService(forApp: FirebaseApp, remembered: boolean): Auth {
  const service = initializeAuth(forApp, {
    persistence: remembered ? [indexedDBLocalPersistence, browserLocalPersistence] : inMemoryPersistence,
  });
  if (settings.own) connectAuthEmulator(service, location.origin, { disableWarnings: true });
  return service;
}

/** Runs a task with a second sign-in service, so that the current user stays signed in. */
export async function withSecondSignIn<T>(task: (second: Auth) => Promise<T>): Promise<T> {
  const second = initializeApp(settings.project, `second-${Date.now()}`);
  try {
    return await task(signInService(second, false));
  } finally {
    await deleteApp(second);
  }
}

export const isTechnicianAccount = () =>
  Boolean(settings.technician) && auth.currentUser?.email === settings.technician;
