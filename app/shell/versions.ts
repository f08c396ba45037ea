import { settings } from '../ground/cloud';
import { readOnServer } from '../ground/reading';
import { isInAndroidShell, openInDeviceBrowser } from './android';
import { systemControl } from './system-control-record';
import { showUpdateNotice } from './system-screens';

/** The version of these pages, and of the Android package that they are made for. Compared, never read. */
export const CURRENT_APP_VERSION = '18_01_01';
export const LOCAL_APK_VERSION = '18_01_01';

const ATTEMPT = 'last_update_attempt';

/** Starts the page again when the server expects another version: once in each tab for each version. */
export async function runExpectedVersion(expected: string | undefined) {
  if (!expected || expected === CURRENT_APP_VERSION) {
    forgetUpdateAttempt();
    return;
  }
  if (sessionStorage.getItem(ATTEMPT) === expected) return;
  sessionStorage.setItem(ATTEMPT, expected);
  await startAfresh();
}

export const forgetUpdateAttempt = () => sessionStorage.removeItem(ATTEMPT);

/** Loads the page from the server, past the service worker and what it keeps. */
export async function startAfresh() {
  const workers = (await navigator.serviceWorker?.getRegistrations()) ?? [];
  await Promise.all(workers.map((worker) => worker.unregister()));
  location.reload();
}

/** Covers the application in an Android package that is not the expected one, until it is replaced. */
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

/** Where the Android package is found unless the technician says otherwise. */
export const packageAddress = () => settings.app || `${location.origin}/Zelu-HACCP-v${LOCAL_APK_VERSION}.apk`;
