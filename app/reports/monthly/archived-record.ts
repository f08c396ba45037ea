import { collection, type DocumentReference, doc, setDoc } from 'firebase/firestore';
import { readManyOnServer } from '../../ground/bulk';
import { db } from '../../ground/database';

import type { ArchivedMonths } from './months';

const NAME = 'stato_report_mensili';
const place = () => doc(db, 'configurazione', NAME) as DocumentReference<ArchivedMonths>;

/**
 * Which months the company has archived; the first to ask begins the list. It is read past all that the page follows from
 * its start: with hundreds of stores that takes a while.
 */
export async function readArchivedMonths(): Promise<ArchivedMonths> {
  const settings = await readManyOnServer({ from: collection(db, 'configurazione') });
  const found = settings.find(({ id }) => id === NAME)?.data;
  // Merged, it takes nothing away that somebody else marks at this moment.
  if (!found) setDoc(place(), {}, { merge: true }).catch(console.warn);
  return found ?? {};
}

/** Adds a month. Nobody ever takes one away, so two people may do this at once. */
export const markArchived = (key: string) => setDoc(place(), { [key]: true }, { merge: true });
