import { deleteApp, initializeApp } from 'firebase/app';
import {
  type Firestore,
  initializeFirestore,
  memoryLocalCache,
  runTransaction,
  type Transaction,
} from 'firebase/firestore';
import { ownPlace, type Settings } from './settings';
import { inTime, NoAnswer } from './timeouts';

/**
 * Maximum number of attempts for a transaction. In a full restaurant many guests order at once, and often change the
 * same stocks.
 */
const MAX_ATTEMPTS = 15;

/** How long a guest's page waits for the answer to an order or to a request to pay online, in ms. */
const TIMEOUT = 20_000;

let count = 0;

/**
 * Runs a transaction for a guest, who has no account. If an answer is lost, `change` may run again although the first
 * run was saved. Each transaction has its own client, so that one that hangs does not block the others.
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
    return await inTime(runTransaction(db, attempt, { maxAttempts: MAX_ATTEMPTS }), 'unknown', TIMEOUT);
  } finally {
    deleteApp(app).catch(console.info);
  }
}
