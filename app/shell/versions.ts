import { settings } from '../ground/cloud';
import { readOnServer } from '../ground/reading';
import { inTime, NoAnswer } from '../ground/timeouts';
import { isInAndroidShell, openInDeviceBrowser } from './android';
import { untilNobodyLoses } from './new-start';
import { systemControl } from './system-control-record';
import { showUpdateNotice } from './system-screens';

/** The version of these pages, from `package.json`: as people read it, and as the technician announces it. */
export const VERSION: string = import.meta.env.VITE_VERSION;
export const CURRENT_APP_VERSION = VERSION.replaceAll('.', '_');

/** The version of the Android package that these pages are made for. It has releases of its own. */
export const LOCAL_APK_VERSION = '18_01_01';

const ATTEMPT = 'last_update_attempt';

/** The version that the server expects by now. */
let latest: string | undefined;

/**
 * Starts the page again when the server expects another version: once in each tab for each version, and as soon as nobody
 * loses anything by it.
 */
export async function runExpectedVersion(expected: string | undefined) {
  latest = expected;
  if (!expected || expected === CURRENT_APP_VERSION) return forgetUpdateAttempt();
  const isOpen = () => latest === expected && sessionStorage.getItem(ATTEMPT) !== expected;
  if (isOpen()) await untilNobodyLoses(isOpen);
  if (!isOpen()) return;
  sessionStorage.setItem(ATTEMPT, expected);
  try {
    await bringNewestRelease();
    // On a slow network somebody may have begun something meanwhile.
    await untilNobodyLoses();
    location.reload();
  } catch {
    // The server is heard again as soon as the network is back, and then asks again.
    forgetUpdateAttempt();
  }
}

export const forgetUpdateAttempt = () => sessionStorage.removeItem(ATTEMPT);

/**
 * Brings the server's newest release onto this device, for a page that is about to start again. What is here stays until
 * its successor has arrived as a whole: a device that loses its network meanwhile still opens the application.
 */
export async function bringNewestRelease() {
  try {
    const answer = await inTime(fetch('/sw.js', { cache: 'no-store' }));
    if (!answer.ok) throw new Error(`${answer.status}`);
    // Without https there is no worker, and nothing here to renew.
    const workers = (await navigator.serviceWorker?.getRegistrations()) ?? [];
    await Promise.all(workers.map(renew));
  } catch (error) {
    console.info('Release:', error);
    throw new NoAnswer('nothing changed');
  }
}

async function renew(registration: ServiceWorkerRegistration) {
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

/** Where an Android package is found unless the technician says otherwise: that of this release, or the newest. */
export const packageAddress = (file = `Zelu-HACCP-v${LOCAL_APK_VERSION}.apk`) =>
  settings.app || `${location.origin}/${file}`;
