import { deleteApp, initializeApp } from 'firebase/app';
import {
  type Firestore,
  initializeFirestore,
  memoryLocalCache,
  runTransaction,
  type Transaction,
} from 'firebase/firestore';
import { ownPlace, type Settings } from './settings';
import { inTime, NoAnswer } from './silence';

/** A full restaurant sends at once, and each sending changes the same menu. */
const MANY_AT_ONCE = 15;

/** Somebody who has ordered looks at the button for as long as that. */
const LONGEST = 20_000;

let count = 0;

/**
 * Changes records as the server has them at this moment, for somebody without an account. `change` may run several times,
 * also after it has arrived: then its answer was lost. Each change has a client of its own, since one that hangs would
 * keep the others waiting; left behind, it tries no more.
 */
export async function changeAsVisitor<T>(
  { project, own }: Settings,
  change: (transaction: Transaction, db: Firestore) => Promise<T>,
): Promise<T> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  const app = initializeApp(project, `visitor-${++count}`);
  const db = initializeFirestore(app, { localCache: memoryLocalCache(), ...(own && ownPlace()) });
  const attempt = (transaction: Transaction) => change(transaction, db);
  try {
    return await inTime(runTransaction(db, attempt, { maxAttempts: MANY_AT_ONCE }), 'unknown', LONGEST);
  } finally {
    deleteApp(app).catch(console.info);
  }
}
