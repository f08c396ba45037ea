import { type CollectionReference, collection, deleteField, serverTimestamp } from 'firebase/firestore';
import { countOnServer, deleteManyOnServer } from '../ground/bulk';
import { db } from '../ground/database';
import type { Selection } from '../ground/selection';
import { changeOnServer } from '../ground/writing';
import { storeCollection, storeRecord } from '../stores/store-record';

/** What a store has recorded lies in its own collections, and in those of the whole company under its name. */
const OWN = ['registrazioni', 'merci', 'checklist', 'lavanderia', 'legionella_log', 'avvisi_pendenti'];
const OF_COMPANY = ['registri_haccp', 'ticket_nc'];

interface OfStore {
  locale: string;
}

const recordsOf = (store: string): Selection<OfStore>[] => [
  ...OWN.map((name) => ({ from: storeCollection<OfStore>(store, name) })),
  ...OF_COMPANY.map(
    (name): Selection<OfStore> => ({
      from: collection(db, name) as CollectionReference<OfStore>,
      where: [['locale', '==', store]],
    }),
  ),
];

/**
 * Deletes all that a store has recorded, and nothing of what it is set up with. Interrupted, it goes on where it was when
 * it is asked for again; until then the store's record says so. Hears how many records are gone, of how many.
 */
export async function deleteRecords(store: string, tell: (deleted: number, all: number) => void) {
  const records = recordsOf(store);
  const counts = await Promise.all(records.map(countOnServer));
  const all = counts.reduce((sum, count) => sum + count, 0);
  await mark(store, { azzerato_il: serverTimestamp(), in_azzeramento: true });
  let deleted = 0;
  tell(deleted, all);
  for (const selection of records)
    await deleteManyOnServer(selection, (more) => {
      deleted += more;
      tell(deleted, Math.max(deleted, all));
    });
  await mark(store, { in_azzeramento: deleteField() });
}

/** A store that somebody has deleted meanwhile does not come back by this: its reset fails. */
const mark = (store: string, fields: object) =>
  changeOnServer(async (transaction) => void transaction.update(storeRecord(store), fields));
