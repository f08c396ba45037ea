import { collection, type DocumentReference, doc, setDoc } from 'firebase/firestore';
import { readManyOnServer } from '../../ground/bulk';
import { db } from '../../ground/database';
import { asMoment } from '../../ground/stored';
import { registerRecords } from '../../register/register-record';
import { storeRecords } from '../../stores/store-record';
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

/**
 * When the company had its first store or record, in epoch milliseconds: 0 where nobody can tell, since old stores have no
 * date. The registers of a store outlive it.
 */
export async function readBeginning(): Promise<number> {
  const [stores, records] = await Promise.all([
    readManyOnServer({ from: storeRecords() }),
    readManyOnServer({ from: registerRecords(), orderBy: [['timestamp', 'asc']], limit: 1 }),
  ]);
  return Math.min(
    ...stores.map(({ data }) => data.creato_il?.toMillis() ?? 0),
    ...records.map(({ data }) => asMoment(data.timestamp) ?? 0),
  );
}

/** Adds a month. Nobody ever takes one away, so two people may do this at once. */
export const markArchived = (key: string) => setDoc(place(), { [key]: true }, { merge: true });
