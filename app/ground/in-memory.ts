import { doc, type Firestore, getDocFromServer, terminate, waitForPendingWrites } from 'firebase/firestore';
import { isServerThere } from './connection';
import { db } from './database';
import { isInMemory, noteMemory } from './full-device';
import { forgetKept } from './kept-here';
import { moveListeners } from './listeners';
import { auth } from './project';
import { separateClient } from './side-client';
import { inTime, pause } from './silence';

/** What the package's database object does everything with. */
interface Client {
  _firestoreClient: object;
}

/** So long somebody may wait for an answer to what was asked before. */
const LAST_ANSWERS = 12_000;

/**
 * Lets the page of a full device go on with a client that keeps nothing: what is entered reaches the server, and what colleagues do is
 * seen. What waits here leaves first. Without a network that client would know nothing, so the page stays as it is until then.
 */
export async function goOnInMemory() {
  if (isInMemory()) return;
  let other: Firestore | undefined;
  while (!other || !(await answers(other))) {
    while (!isWayFree()) await pause(500);
    await leave().catch(console.info);
    other ??= await separateClient();
  }
  // All records refer to this object, and stay valid.
  const [mine, its] = [db, other] as unknown as [Client, Client];
  [mine._firestoreClient, its._firestoreClient] = [its._firestoreClient, mine._firestoreClient];
  noteMemory();
  moveListeners();
  await pause(LAST_ANSWERS);
  // It would go on listening, and a browser has few connections.
  await terminate(other).catch(console.info);
}

/** Fails where a device without a single byte left cannot even read what waits. */
async function leave() {
  await waitForPendingWrites(db);
  forgetKept();
}

const isWayFree = () => auth.currentUser !== null && isServerThere();

const answers = (client: Firestore) =>
  inTime(getDocFromServer(doc(client, 'system_control/config'))).then(isWayFree, () => false);
