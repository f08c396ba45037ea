import { initializeApp } from 'firebase/app';
import { setCompanyZone } from '../ground/clock';
import { pingServer } from '../ground/ping';
import { openQuickReader } from '../ground/quick-reader';
import { readSettings, type Settings } from '../ground/settings';
import { untilItWorks } from './perseverance';

export let settings: Settings;
export let reader: ReturnType<typeof openQuickReader>;

/** Opens the project for somebody without an account. Nothing of it is kept on the guest's phone. */
export async function connect() {
  settings = await untilItWorks(readSettings);
  setCompanyZone(settings.zone);
  // Phones are wrong about the hour more often than tablets, and the kitchen cooks first what was ordered first.
  untilItWorks(() => pingServer(settings.own), console.info);
  initializeApp(settings.project);
  reader = openQuickReader(settings);
}
