import { addDoc, serverTimestamp } from 'firebase/firestore';
import { auth } from '../ground/cloud';
import { openStore, state } from '../ground/state';
import { storeCollection } from './store-record';

/** Notes in the open store's log who did something that others may have to answer for. */
export function logAction(action: string, details: string) {
  const store = openStore();
  const user = auth.currentUser?.email;
  if (!store || !user) return;
  addDoc(storeCollection(store, 'audit_log'), {
    timestamp: serverTimestamp(),
    user,
    action,
    details,
    role: state.CURRENT_ROLE,
  }).catch((error) => console.warn('Audit log:', error));
}
