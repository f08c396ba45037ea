import { getApp } from 'firebase/app';
import { type Firestore, type FirestoreSettings, initializeFirestore } from 'firebase/firestore';
import { ownPlace } from './settings';
import { listening } from './webkit';

/** The database that holds the records, there from `connectDatabase` on. What only needs records imports nothing else. */
export let db: Firestore;

/** Connects the database of the cloud project, or our own server, which answers on the page's own origin. */
export function connectDatabase(ownServer: boolean | undefined, options: FirestoreSettings) {
  db = initializeFirestore(getApp(), {
    ...options,
    ...listening,
    ...(ownServer && ownPlace()),
  });
}
