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
 * Reads the archived months, and creates their record if it is missing. Bypasses the caching client, which may be busy
 * after the start.
 */
export async function readArchivedMonths(): Promise<ArchivedMonths> {
  const settings = await readManyOnServer({ from: collection(db, 'configurazione') });
  const found = settings.find(({ id }) => id === NAME)?.data;
  // Use `merge`: if another user marks a month as archived at the same moment, that mark must stay.
  if (!found) setDoc(place(), {}, { merge: true }).catch(console.warn);
  return found ?? {};
}

/**
 * Returns the time of the company's first store or record, in epoch ms; 0 if an old store has no date. Reads both,
 * since the store of the first record may have been deleted.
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

/** Marks a month as archived, and keeps those that other users mark at the same time. */
export const markArchived = (key: string) => setDoc(place(), { [key]: true }, { merge: true });
