import type { DocumentReference } from 'firebase/firestore';
import { follow } from '../../ground/listeners';
import { asEntries, asLine, changeable } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { storeConfig } from '../../stores/store-record';

/** The names of the linen items that a store uses. They stay when the company deletes an item from its catalogue. */
export interface StoreLinen {
  items: string[];
}

const linenOf = (store: string): DocumentReference<StoreLinen> => storeConfig(store, 'lavanderia');

const linenFrom = (stored: StoreLinen | undefined): StoreLinen => ({
  items: asEntries(stored?.items, asLine),
});

export const followStoreLinen = (slot: string, store: string, show: (linen: StoreLinen) => void) =>
  follow(slot, linenOf(store), (found) => show(linenFrom(found.data())));

/** Changes the server's current list, so that simultaneous changes of two users are kept. */
export const changeStoreLinen = (store: string, change: (items: string[]) => string[]) =>
  changeOnServer(async (transaction) => {
    const { entries, storedAs } = changeable((await transaction.get(linenOf(store))).data()?.items, asLine);
    transaction.set(linenOf(store), { items: storedAs(change(entries)) }, { merge: true });
  });
