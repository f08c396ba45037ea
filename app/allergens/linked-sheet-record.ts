import { type CollectionReference, deleteDoc, doc, setDoc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { type Listed, readSoon } from '../ground/reading';
import { asMoment } from '../ground/stored';
import { followList } from '../ground/whole-list';
import { storeCollection } from '../stores/store-record';
import { type AllergenSheet, asSheet } from './sheet-record';

/** A store's copy of one of the group's allergen sheets, with the same ID. */
export interface LinkedSheet extends AllergenSheet {
  /** When the copy was made, in epoch ms: the device's time or, if its clock is known to be wrong, the server's. */
  aggiunto_il?: number;
}

const linkedSheetsOf = (store: string): CollectionReference<LinkedSheet> =>
  storeCollection<LinkedSheet>(store, 'allergeni_attivi').withConverter(
    asSheet<LinkedSheet>({ aggiunto_il: asMoment }),
  );

/** Listens to a store's copies of allergen sheets until the user leaves the store. */
export const followLinkedSheets = (store: string, show: (copies: Listed<LinkedSheet>[]) => void) =>
  followList('unsubscribeLocalAlg', linkedSheetsOf(store), show);

export const readLinkedSheet = async (store: string, id: string) =>
  (await readSoon(doc(linkedSheetsOf(store), id))).data();

/** Saves a store's own copy of an allergen sheet. Replaces an older copy. */
export const linkSheet = (store: string, id: string, sheet: AllergenSheet) =>
  setDoc(doc(linkedSheetsOf(store), id), { ...sheet, aggiunto_il: +storeNow() });

export const unlinkSheet = (store: string, id: string) => deleteDoc(doc(linkedSheetsOf(store), id));
