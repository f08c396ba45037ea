import { type DocumentReference, doc } from 'firebase/firestore';
import { readOnServer } from '../ground/reading';
import { may } from '../ground/rights';
import { sideClient } from '../ground/side-client';

/**
 * Whether a text is the master PIN, with which managers open every store. Needs a network, since no device stores the
 * PIN.
 */
export async function opensWithMasterPin(typed: string): Promise<boolean> {
  if (!typed || !may('useMasterPin')) return false;
  const secret = doc(await sideClient(), 'accesso_master', 'pin') as DocumentReference<{ pin: string }>;
  return (await readOnServer(secret)).data()?.pin === typed;
}
