import { type DocumentReference, doc, setDoc } from 'firebase/firestore';
import { db } from '../../ground/database';
import { readSoon } from '../../ground/reading';
import type { ArchivedMonths } from './months';

const place = () => doc(db, 'configurazione', 'stato_report_mensili') as DocumentReference<ArchivedMonths>;

/** Which months the company has archived. The first to ask begins the list. */
export async function readArchivedMonths(): Promise<ArchivedMonths> {
  const found = await readSoon(place());
  // Merged, it takes nothing away that somebody else marks at this moment.
  if (!found.exists()) await setDoc(place(), {}, { merge: true });
  return found.data() ?? {};
}

/** Adds a month. Nobody ever takes one away, so two people may do this at once. */
export const markArchived = (key: string) => setDoc(place(), { [key]: true }, { merge: true });
