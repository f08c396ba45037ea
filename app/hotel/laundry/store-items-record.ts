import type { DocumentReference } from 'firebase/firestore';
import { follow } from '../../ground/listeners';
import { asEntries, asLine, changeable } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { storeConfig } from '../../stores/store-record';

/** Which linen of the company's catalogue a store uses. The names are copies: they outlive the catalogue's. */
export interface StoreLinen {
  items: string[];
}

const linenOf = (store: string): DocumentReference<StoreLinen> => storeConfig(store, 'lavanderia');

const linenFrom = (stored: StoreLinen | undefined): StoreLinen => ({
  items: asEntries(stored?.items, asLine),
});

export const followStoreLinen = (slot: string, store: string, show: (linen: StoreLinen) => void) =>
  follow(slot, linenOf(store), (found) => show(linenFrom(found.data())));

/** Changes the list as the server has it now, so that what two people do at once is kept. */
export const changeStoreLinen = (store: string, change: (items: string[]) => string[]) =>
  changeOnServer(async (transaction) => {
    const { entries, storedAs } = changeable((await transaction.get(linenOf(store))).data()?.items, asLine);
    transaction.set(linenOf(store), { items: storedAs(change(entries)) }, { merge: true });
  });
