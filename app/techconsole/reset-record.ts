import { type CollectionReference, collection, deleteField, serverTimestamp } from 'firebase/firestore';
import { countOnServer, deleteManyOnServer } from '../ground/bulk';
import { db } from '../ground/database';
import type { Selection } from '../ground/selection';
import { changeOnServer } from '../ground/writing';
import { storeCollection, storeRecord } from '../stores/store-record';

/**
 * A reset empties these collections of the store. In the company's collections, it deletes only the records of this
 * store.
 */
const STORE_COLLECTIONS = [
  'registrazioni',
  'merci',
  'checklist',
  'lavanderia',
  'legionella_log',
  'avvisi_pendenti',
];
const COMPANY_COLLECTIONS = ['registri_haccp', 'ticket_nc'];

interface OfStore {
  locale: string;
}

const recordsOf = (store: string): Selection<OfStore>[] => [
  ...STORE_COLLECTIONS.map((name) => ({ from: storeCollection<OfStore>(store, name) })),
  ...COMPANY_COLLECTIONS.map(
    (name): Selection<OfStore> => ({
      from: collection(db, name) as CollectionReference<OfStore>,
      where: [['locale', '==', store]],
    }),
  ),
];

/**
 * Deletes a store's records in the collections above, but not its configuration. Until it has finished,
 * `in_azzeramento` is set in the store's record. After an interruption, the next call continues. `tell` receives the
 * progress.
 */
export async function deleteRecords(store: string, tell: (deleted: number, all: number) => void) {
  const records = recordsOf(store);
  const counts = await Promise.all(records.map(countOnServer));
  const all = counts.reduce((sum, count) => sum + count, 0);
  await updateStore(store, { azzerato_il: serverTimestamp(), in_azzeramento: true });
  let deleted = 0;
  tell(deleted, all);
  for (const selection of records)
    await deleteManyOnServer(selection, (more) => {
      deleted += more;
      tell(deleted, Math.max(deleted, all));
    });
  await updateStore(store, { in_azzeramento: deleteField() });
}

/** Changes a store's record. Fails if the store was deleted meanwhile, so that it is not created again. */
const updateStore = (store: string, fields: object) =>
  changeOnServer(async (transaction) => void transaction.update(storeRecord(store), fields));
