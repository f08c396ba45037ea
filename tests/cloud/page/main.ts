import * as authentication from 'firebase/auth';
import * as firestore from 'firebase/firestore';
import * as remote from 'firebase/functions';
import * as files from 'firebase/storage';
import { auth, connectCloud, db, functions, storage } from '../../../app/ground/cloud';
import { watchServer } from '../../../app/ground/connection';
import { loadSettings } from '../../../app/ground/settings';

// A page without content: it holds the real client package, connected as the application connects it, for tests that
// run their own code in it.

/** What the page's listeners heard last, by the name that the test gave them. */
export type Heard =
  | { error: string }
  | { documents: Record<string, firestore.DocumentData>; pending: boolean; cached: boolean };

const heard: Record<string, Heard> = {};

/** Listens to a query until the page closes. */
function follow(name: string, query: firestore.Query) {
  return firestore.onSnapshot(
    query,
    { includeMetadataChanges: true },
    ({ docs, metadata }) => {
      heard[name] = {
        documents: Object.fromEntries(docs.map((document) => [document.id, document.data()])),
        pending: metadata.hasPendingWrites,
        cached: metadata.fromCache,
      };
    },
    ({ code }) => {
      heard[name] = { error: code };
    },
  );
}

connectCloud(await loadSettings());
watchServer();

const exposed = {
  ...authentication,
  ...firestore,
  ...remote,
  ...files,
  auth,
  db,
  functions,
  storage,
  follow,
  heard,
};
declare global {
  var cloud: typeof exposed;
}
globalThis.cloud = exposed;
