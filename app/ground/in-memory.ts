import { doc, type Firestore, getDocFromServer, terminate, waitForPendingWrites } from 'firebase/firestore';
import { isServerThere } from './connection';
import { db } from './database';
import { isInMemory, markInMemory } from './full-device';
import { moveListeners } from './listeners';
import { clearPendingMark } from './pending-writes';
import { auth } from './project';
import { separateClient } from './side-client';
import { inTime, pause } from './timeouts';

/** Firestore's database object does all its work through this private field. */
interface Client {
  _firestoreClient: object;
}

/**
 * How long the client with the cache stays open after the switch, in ms: late answers to its requests can still arrive.
 */
const CLOSE_DELAY = 12_000;

/**
 * Once the device's storage is full, switches the page to a client without a cache, so that users can save and see
 * changes. This waits for a network: without one, the new client would have no records.
 */
export async function switchToMemoryClient() {
  if (isInMemory()) return;
  let other: Firestore | undefined;
  while (!other || !(await isAnswering(other))) {
    while (!canSend()) await pause(500);
    await sendPendingWrites().catch(console.info);
    other ??= await separateClient();
  }
  // All document references contain the object `db`, so keep it and only swap the client inside.
  const [mine, its] = [db, other] as unknown as [Client, Client];
  [mine._firestoreClient, its._firestoreClient] = [its._firestoreClient, mine._firestoreClient];
  markInMemory();
  moveListeners();
  await pause(CLOSE_DELAY);
  // The old client would keep listening, and browsers allow only a few connections.
  await terminate(other).catch(console.info);
}

/** Rejects if the device is so full that the package cannot even read its queue. */
async function sendPendingWrites() {
  await waitForPendingWrites(db);
  clearPendingMark();
}

const canSend = () => auth.currentUser !== null && isServerThere();

const isAnswering = (client: Firestore) =>
  inTime(getDocFromServer(doc(client, 'system_control/config'))).then(canSend, () => false);
