import { initializeApp } from 'firebase/app';
import { setCompanyZone } from '../ground/clock';
import { pingServer } from '../ground/ping';
import { openQuickReader } from '../ground/quick-reader';
import { readSettings, type Settings } from '../ground/settings';
import { retryUntilSuccess } from './perseverance';

export let settings: Settings;
export let reader: ReturnType<typeof openQuickReader>;

/** Connects without an account, and without a cache on the guest's phone. */
export async function connect() {
  settings = await retryUntilSuccess(readSettings);
  setCompanyZone(settings.zone);
  // Corrects the phone's clock: the kitchen cooks in the order of the times, and phones' clocks are often wrong.
  retryUntilSuccess(() => pingServer(settings.own), console.info);
  initializeApp(settings.project);
  reader = openQuickReader(settings);
}
