import { type CollectionReference, deleteDoc, doc, setDoc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { type Listed, readSoon } from '../ground/reading';
import { asMoment } from '../ground/stored';
import { followList } from '../ground/whole-list';
import { storeCollection } from '../stores/store-record';
import { type AllergenSheet, asSheet } from './sheet-record';

/** A store's own copy of a sheet of the group, under the same identifier. */
export interface LinkedSheet extends AllergenSheet {
  /** When the copy was taken, by the clock of that device. */
  aggiunto_il?: number;
}

const linkedSheetsOf = (store: string): CollectionReference<LinkedSheet> =>
  storeCollection<LinkedSheet>(store, 'allergeni_attivi').withConverter(
    asSheet<LinkedSheet>({ aggiunto_il: asMoment }),
  );

/** Follows the copies of a store for as long as it stays open. */
export const followLinkedSheets = (store: string, show: (copies: Listed<LinkedSheet>[]) => void) =>
  followList('unsubscribeLocalAlg', linkedSheetsOf(store), show);

export const readLinkedSheet = async (store: string, id: string) =>
  (await readSoon(doc(linkedSheetsOf(store), id))).data();

/** Gives a store a copy of a sheet as it stands now, in place of an older one. */
export const linkSheet = (store: string, id: string, sheet: AllergenSheet) =>
  setDoc(doc(linkedSheetsOf(store), id), { ...sheet, aggiunto_il: +storeNow() });

export const unlinkSheet = (store: string, id: string) => deleteDoc(doc(linkedSheetsOf(store), id));
