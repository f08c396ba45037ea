import { settings } from '../ground/cloud';
import { readOnServer } from '../ground/reading';
import { inTime, NoAnswer } from '../ground/timeouts';
import { isInAndroidShell, openInDeviceBrowser } from './android';
import { untilReloadIsSafe } from './safe-reload';
import { systemControl } from './system-control-record';
import { showUpdateNotice } from './system-screens';

/**
 * The version of these pages, from `package.json`. `VERSION` has dots, and is shown to users. `CURRENT_APP_VERSION` has
 * underscores, like the expected version that the technician sets.
 */
export const VERSION: string = import.meta.env.VITE_VERSION;
export const CURRENT_APP_VERSION = VERSION.replaceAll('.', '_');

/** The version of the Android package that these pages are made for. It has releases of its own. */
export const LOCAL_APK_VERSION = '18_01_01';

const ATTEMPT_KEY = 'last_update_attempt';

let expectedVersion: string | undefined;

/**
 * Reloads the page if the server expects another version: once per tab and version, and as soon as no unsaved work is
 * lost.
 */
export async function runExpectedVersion(expected: string | undefined) {
  expectedVersion = expected;
  if (!expected || expected === CURRENT_APP_VERSION) return forgetUpdateAttempt();
  const shouldUpdate = () => expectedVersion === expected && sessionStorage.getItem(ATTEMPT_KEY) !== expected;
  if (shouldUpdate()) await untilReloadIsSafe(shouldUpdate);
  if (!shouldUpdate()) return;
  sessionStorage.setItem(ATTEMPT_KEY, expected);
  try {
    await downloadNewestRelease();
    // The user may have begun to enter something during a slow download. Wait again, so that the reload loses nothing.
    await untilReloadIsSafe();
    location.reload();
  } catch {
    // Allow another attempt to update: the listener for new versions fires again as soon as the network is back.
    forgetUpdateAttempt();
  }
}

export const forgetUpdateAttempt = () => sessionStorage.removeItem(ATTEMPT_KEY);

/**
 * Downloads the newest release before a reload. The old one stays until the new one is complete: if the network fails
 * meanwhile, the application still opens.
 */
export async function downloadNewestRelease() {
  try {
    const answer = await inTime(fetch('/sw.js', { cache: 'no-store' }));
    if (!answer.ok) throw new Error(`${answer.status}`);
    // Without https there is no service worker to update.
    const workers = (await navigator.serviceWorker?.getRegistrations()) ?? [];
    await Promise.all(workers.map(updateWorker));
  } catch (error) {
    console.info('Release:', error);
    throw new NoAnswer('nothing changed');
  }
}

async function updateWorker(registration: ServiceWorkerRegistration) {
  await registration.update();
  const next = registration.installing ?? registration.waiting;
  if (!next) return;
  await new Promise<void>((arrived, lost) => {
    const look = () => {
      if (next.state === 'activated') arrived();
      if (next.state === 'redundant') lost(new Error('lost on its way'));
    };
    next.addEventListener('statechange', look);
    look();
  });
}

/** Blocks the application on Android if the service's settings require another version than `LOCAL_APK_VERSION`. */
export async function checkNativeAppUpdates() {
  if (!isInAndroidShell()) return;
  try {
    const control = (await readOnServer(systemControl())).data();
    if (!control || (control.apk_version || '01_00') === LOCAL_APK_VERSION) return;
    const address = control.apk_download_link || packageAddress();
    showUpdateNotice(() => openInDeviceBrowser(address));
  } catch (error) {
    console.warn('Errore controllo aggiornamenti APK:', error);
  }
}

/** Default web address of the Android package. The technician can set another one. */
export const packageAddress = (file = `Zelu-HACCP-v${LOCAL_APK_VERSION}.apk`) =>
  settings.app || `${location.origin}/${file}`;
