import { type CollectionReference, serverTimestamp, type Timestamp } from 'firebase/firestore';
import { auth } from '../ground/cloud';
import { addNew } from '../ground/new-records';
import { readOnServer } from '../ground/reading';
import { select } from '../ground/selection';
import { openStore, state } from '../ground/state';
import { asLine, asStory, asTime, settled } from '../ground/stored';
import { storeCollection } from './store-record';

/** An entry in a store's audit log: who did what. Entries are never changed. */
export interface AuditEntry {
  timestamp?: Timestamp;
  user?: string;
  action?: string;
  details?: string;
  role?: string;
}

const MAX_ENTRIES = 50;

/** Returns the latest entries of a store's log, newest first. */
export async function readAuditLog(store: string): Promise<AuditEntry[]> {
  const log: CollectionReference<AuditEntry> = storeCollection(store, 'audit_log').withConverter(
    settled<AuditEntry>({ timestamp: asTime, user: asLine, action: asLine, details: asStory }),
  );
  const found = await readOnServer(
    select({ from: log, orderBy: [['timestamp', 'desc']], limit: MAX_ENTRIES }),
  );
  return found.docs.map((entry) => entry.data());
}

/** Records a user's action in the open store's log. */
export function logAction(action: string, details: string) {
  const store = openStore();
  const user = auth.currentUser?.email;
  if (!store || !user) return;
  addNew(storeCollection(store, 'audit_log'), {
    timestamp: serverTimestamp(),
    user,
    action,
    details,
    role: state.CURRENT_ROLE,
  }).catch((error) => console.warn('Audit log:', error));
}
