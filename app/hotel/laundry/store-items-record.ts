import type { DocumentReference } from 'firebase/firestore';
import { follow } from '../../ground/listeners';
import { asTexts } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { storeConfig } from '../../stores/store-record';

/** Which linen of the company's catalogue a store uses. The names are copies: they outlive the catalogue's. */
export interface StoreLinen {
  items: string[];
}

const linenOf = (store: string): DocumentReference<StoreLinen> => storeConfig(store, 'lavanderia');

const linenFrom = (stored: StoreLinen | undefined): StoreLinen => ({ items: asTexts(stored?.items ?? []) });

export const followStoreLinen = (slot: string, store: string, show: (linen: StoreLinen) => void) =>
  follow(slot, linenOf(store), (found) => show(linenFrom(found.data())));

/** Changes the list as the server has it now, so that what two people do at once is kept. */
export const changeStoreLinen = (store: string, change: (items: string[]) => string[]) =>
  changeOnServer(async (transaction) => {
    const { items } = linenFrom((await transaction.get(linenOf(store))).data());
    transaction.set(linenOf(store), { items: change(items) }, { merge: true });
  });
