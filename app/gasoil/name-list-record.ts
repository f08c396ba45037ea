import { doc } from 'firebase/firestore';
import { db } from '../ground/database';
import { follow } from '../ground/listeners';
import { asEntries, asLine, changeable } from '../ground/stored';
import { changeOnServer } from '../ground/writing';

/** Lists of names that a store keeps: where cylinders are connected, and who may collect its oil. */
export type NameList = 'gas_config/impianti' | 'olio_config/ditte';

const listOf = (store: string, list: NameList) => doc(db, 'anagrafica_locali', store, ...list.split('/'));

/** Listens to one of a store's lists, and shows its names sorted by character code. */
export const followNames = (slot: string, store: string, list: NameList, show: (names: string[]) => void) =>
  follow(slot, listOf(store, list), (found) => show(asEntries(found.data()?.lista, asLine).sort()));

/** Adds a name to the server's current list. Returns `false` if it already exists. */
export const addName = (store: string, list: NameList, name: string) =>
  changeNames(store, list, (names) => (names.includes(name) ? names : [...names, name]), [store, list, name]);

export const removeName = (store: string, list: NameList, gone: string) =>
  changeNames(store, list, (names) => names.filter((name) => name !== gone));

/** Changes a list of names, as the server has it now. Returns whether a name was added or removed. */
const changeNames = (
  store: string,
  list: NameList,
  change: (names: string[]) => string[],
  asked?: string[],
) =>
  changeOnServer(async (transaction) => {
    const place = listOf(store, list);
    const { entries, storedAs } = changeable((await transaction.get(place)).data()?.lista, asLine);
    const changed = change(entries);
    transaction.set(place, { lista: storedAs(changed) }, { merge: true });
    return changed.length !== entries.length;
  }, asked);
