import { type DocumentReference, doc } from 'firebase/firestore';
import { readOnServer } from '../ground/reading';
import { may } from '../ground/rights';
import { sideClient } from '../ground/side-client';

/**
 * Whether the typed text is the master PIN, which opens every store to its managers. The rules guard it, and no device
 * remembers it: without a network nobody can tell, which is another answer than no.
 */
export async function opensWithMasterPin(typed: string): Promise<boolean> {
  if (!typed || !may('useMasterPin')) return false;
  const secret = doc(await sideClient(), 'accesso_master', 'pin') as DocumentReference<{ pin: string }>;
  return (await readOnServer(secret)).data()?.pin === typed;
}
