import { initializeApp } from 'firebase/app';
import { memoryLocalCache } from 'firebase/firestore';
import { connectDatabase } from '../ground/database';
import { readSettings, type Settings } from '../ground/settings';

export let settings: Settings;

/** Opens the database for somebody without an account. Nothing of it is kept on the guest's phone. */
export async function connect() {
  settings = await readSettings();
  initializeApp(settings.project);
  connectDatabase(settings.own, { localCache: memoryLocalCache() });
}
