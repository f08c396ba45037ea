import { getApp } from 'firebase/app';
import { type Firestore, type FirestoreSettings, initializeFirestore } from 'firebase/firestore';
import { ownPlace } from './settings';
import { longPollingInWebKit } from './webkit';

/**
 * The database client, set by `connectDatabase`. It is not in `cloud.ts`, so that the guests' page does not load the
 * other services.
 */
export let db: Firestore;

/** Connects to the cloud project, or to our own server on the page's own origin. */
export function connectDatabase(ownServer: boolean | undefined, options: FirestoreSettings) {
  db = initializeFirestore(getApp(), {
    ...options,
    ...longPollingInWebKit,
    ...(ownServer && ownPlace()),
  });
}
