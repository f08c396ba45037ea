import { getApp } from 'firebase/app';
import * as authentication from 'firebase/auth';
import * as firestore from 'firebase/firestore';
import * as firestoreLite from 'firebase/firestore/lite';
import * as remote from 'firebase/functions';
import * as files from 'firebase/storage';
import { auth, connectCloud, functions, storage, withSecondSignIn } from '../../../app/ground/cloud';
import { watchServer } from '../../../app/ground/connection';
import { db } from '../../../app/ground/database';
import { openProject } from '../../../app/ground/project';
import { loadSettings } from '../../../app/ground/settings';
import { PASSWORD } from '../../accounts';

// A page without content, for tests that run their own code in it. It has the real client package, connected as in the
// application.

/** The latest result of a listener. */
export type Heard =
  { error: string } | { documents: Record<string, unknown>; pending: boolean; cached: boolean };

const heard: Record<string, Heard> = {};

/** Listens to a query, and keeps the latest result under this name in `heard`. */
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

/** A collection of the store that the tests use. */
const records = (name: string) => firestore.collection(db, 'anagrafica_locali', 'Bar Centrale', name);

const signIn = (email: string) => authentication.signInWithEmailAndPassword(auth, email, PASSWORD);

/** Creates an account with a role, as a manager does. */
async function hire(email: string, role: string) {
  await withSecondSignIn((second) => authentication.createUserWithEmailAndPassword(second, email, PASSWORD));
  await firestore.setDoc(firestore.doc(db, 'ruoli_utenti', email), { role });
}

openProject(await loadSettings());
connectCloud();
watchServer(() => {});

// The package's lite client has no cache: its results always come from the server.
const lite = firestoreLite as unknown as typeof firestore;
const liteDb = lite.initializeFirestore(getApp(), {
  host: location.host,
  ssl: location.protocol === 'https:',
});

const exposed = {
  ...authentication,
  ...firestore,
  ...remote,
  ...files,
  auth,
  db,
  functions,
  storage,
  records,
  lite,
  liteDb,
  follow,
  signIn,
  hire,
  heard,
};
declare global {
  var cloud: typeof exposed;
}
globalThis.cloud = exposed;
