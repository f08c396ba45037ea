import { type DocumentReference, doc } from 'firebase/firestore';
import { db } from '../ground/database';
import { readSoon } from '../ground/reading';
import { isManager } from '../ground/state';

/** Whether the typed text is the master PIN, which opens every store to its managers. The rules guard it. */
export async function opensWithMasterPin(typed: string): Promise<boolean> {
  if (!typed || !isManager()) return false;
  const secret = doc(db, 'accesso_master', 'pin') as DocumentReference<{ pin: string }>;
  const kept = await readSoon(secret).catch(() => null);
  return kept?.data()?.pin === typed;
}
