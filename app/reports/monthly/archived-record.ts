import { collection, type DocumentReference, doc, setDoc } from 'firebase/firestore';
import { countOnServer, readManyOnServer } from '../../ground/bulk';
import { companyPeriod } from '../../ground/clock';
import { db } from '../../ground/database';
import { asMoment, asNumber } from '../../ground/stored';
import { registerRecords } from '../../register/register-record';
import { storeRecords } from '../../stores/store-record';
import { type ArchivedMonths, HAS_MORE } from './months';

const NAME = 'stato_report_mensili';
const place = () => doc(db, 'configurazione', NAME) as DocumentReference<ArchivedMonths>;

/** How many records each of them had in the register when it was archived. */
const COUNTS = 'registrazioni_archiviate';

/** A tablet that was without a network brings what it has signed within weeks, or never. */
const FOLLOWED = 2;

/**
 * Which months the company has archived; the first to ask begins the list. It is read past all that the page follows from
 * its start: with hundreds of stores that takes a while.
 */
export async function readArchivedMonths(): Promise<ArchivedMonths> {
  const settings = await readManyOnServer({ from: collection(db, 'configurazione') });
  const found = settings.find(({ id }) => id === NAME)?.data;
  // Merged, it takes nothing away that somebody else marks at this moment.
  if (!found) setDoc(place(), {}, { merge: true }).catch(console.warn);
  const counts = settings.find(({ id }) => id === COUNTS)?.data ?? {};
  const latest = Object.keys(counts).sort().slice(-FOLLOWED);
  const now = await Promise.all(latest.map((key) => countRecords(key).catch(() => 0)));
  const grown = latest.filter((key, place) => now[place]! > (asNumber(counts[key]) ?? 0));
  return { ...found, ...Object.fromEntries(grown.map((key) => [key, HAS_MORE])) };
}

/** How many records the register has of a month. */
export function countRecords(key: string): Promise<number> {
  const [from, to] = companyPeriod(key.replace('_', '-'));
  return countOnServer({
    from: registerRecords(),
    where: [
      ['timestamp', '>=', +from],
      ['timestamp', '<=', +to],
    ],
  });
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

/** Adds a month, and how many records it has where that is known. Nobody takes one away: two people may do this at once. */
export const markArchived = (key: string, records: number | undefined) =>
  Promise.all([
    setDoc(place(), { [key]: true }, { merge: true }),
    records !== undefined && setDoc(doc(db, 'configurazione', COUNTS), { [key]: records }, { merge: true }),
  ]);
