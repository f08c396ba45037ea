import { initializeApp } from 'firebase/app';
import { updateCurrentUser } from 'firebase/auth';
import { type Firestore, initializeFirestore, memoryLocalCache } from 'firebase/firestore';
import { auth, settings, signInService } from './project';
import { ownPlace } from './settings';
import { listening } from './webkit';

let opened: Promise<Firestore> | undefined;
let count = 0;

/**
 * A second client of the database, which keeps nothing on this device. A shared tablet remembers what it has read for
 * whoever signs in next, so secrets and personal papers are read here. And a client whose transaction hangs sends
 * nothing else meanwhile: no record has to wait behind one.
 */
export const sideClient = () => {
  opened ??= separateClient();
  return opened;
};

/** Leaves a client that hangs to itself; the next question gets a new one. */
export const leaveSideClient = () => {
  opened = undefined;
};

/** A client that stores nothing and keeps nobody waiting, signed in as this page is. */
export async function separateClient(): Promise<Firestore> {
  const app = initializeApp(settings.project, `side-${++count}`);
  await updateCurrentUser(signInService(app, false), auth.currentUser);
  return initializeFirestore(app, {
    localCache: memoryLocalCache(),
    ...listening,
    ...(settings.own && ownPlace()),
  });
}
