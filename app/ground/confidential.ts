import { initializeApp } from 'firebase/app';
import { updateCurrentUser } from 'firebase/auth';
import { type Firestore, initializeFirestore, memoryLocalCache } from 'firebase/firestore';
import { ownPlace } from './database';
import { auth, settings, signInService } from './project';

let opened: Promise<Firestore> | undefined;

/**
 * The database past this device's memory. A shared tablet remembers what it has read for whoever signs in next, so
 * secrets and personal papers are read through a client of their own, which keeps nothing.
 */
export const confidential = () => {
  opened ??= open();
  return opened;
};

async function open() {
  const app = initializeApp(settings.project, 'confidential');
  await updateCurrentUser(signInService(app, false), auth.currentUser);
  return initializeFirestore(app, { localCache: memoryLocalCache(), ...(settings.own && ownPlace()) });
}
