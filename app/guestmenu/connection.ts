import { initializeApp } from 'firebase/app';
import { setCompanyZone } from '../ground/clock';
import { pingServer } from '../ground/ping';
import { openQuickReader } from '../ground/quick-reader';
import { readSettings, type Settings } from '../ground/settings';
import { retryUntilSuccess } from './retry';

export let settings: Settings;
export let reader: ReturnType<typeof openQuickReader>;

/** Connects without an account, and without a cache on the guest's phone. */
export async function connect() {
  settings = await retryUntilSuccess(readSettings);
  setCompanyZone(settings.zone);
  // Finds out how wrong the phone's clock is: the kitchen cooks orders by their time.
  retryUntilSuccess(() => pingServer(settings.own), console.info);
  initializeApp(settings.project);
  reader = openQuickReader(settings);
}
