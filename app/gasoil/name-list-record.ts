import { type DocumentReference, doc } from 'firebase/firestore';
import { db } from '../ground/database';
import { follow } from '../ground/listeners';
import { asTexts, readAs } from '../ground/stored';
import { changeOnServer } from '../ground/writing';

/** Lists of names that a store keeps: where cylinders are connected, and who may collect its oil. */
export type NameList = 'gas_config/impianti' | 'olio_config/ditte';

const listOf = (store: string, list: NameList): DocumentReference<{ lista: string[] }> =>
  doc(db, 'anagrafica_locali', store, ...list.split('/')).withConverter(
    readAs((stored) => ({ lista: asTexts(stored.lista).sort() })),
  );

/** Follows the names of a list in the order of their character codes. */
export const followNames = (slot: string, store: string, list: NameList, show: (names: string[]) => void) =>
  follow(slot, listOf(store, list), (found) => show(found.data()?.lista ?? []));

/** Changes a list as the server has it now. */
export const changeNames = (store: string, list: NameList, change: (names: string[]) => string[]) =>
  changeOnServer(async (transaction) => {
    const place = listOf(store, list);
    const names = (await transaction.get(place)).data()?.lista ?? [];
    transaction.set(place, { lista: change(names) });
  });
