import { initializeApp } from 'firebase/app';
import { updateCurrentUser } from 'firebase/auth';
import { type Firestore, initializeFirestore, memoryLocalCache } from 'firebase/firestore';
import { auth, settings, signInService } from './project';
import { ownPlace } from './settings';
import { longPollingInWebKit } from './webkit';

let opened: Promise<Firestore> | undefined;
let count = 0;

/**
 * A second database client, without a cache: in a cache, the next user of a shared tablet could find secrets and
 * personal documents. Transactions run here, too, since one that hangs blocks all other writes of its client.
 */
export const sideClient = () => {
  opened ??= separateClient();
  return opened;
};

/** Abandons a client that hangs. The next call of `sideClient` opens a new one. */
export const leaveSideClient = () => {
  opened = undefined;
};

/** Opens another database client for the page's user. It has no cache. */
export async function separateClient(): Promise<Firestore> {
  const app = initializeApp(settings.project, `side-${++count}`);
  await updateCurrentUser(signInService(app, false), auth.currentUser);
  return initializeFirestore(app, {
    localCache: memoryLocalCache(),
    ...longPollingInWebKit,
    ...(settings.own && ownPlace()),
  });
}
