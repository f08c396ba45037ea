import { type CollectionReference, deleteDoc, doc, setDoc, updateDoc } from 'firebase/firestore';
import { follow } from '../ground/listeners';
import { readSoon } from '../ground/reading';
import { perStore } from '../ground/state';
import { asName, asWords, settled } from '../ground/stored';
import { NoAnswer, pause } from '../ground/timeouts';
import { followList } from '../ground/whole-list';
import { storeCollection, storeConfig } from '../stores/store-record';
import { AS_HOURS, type MasterLabel } from './label-record';
import type { Hours } from './phases';

/** A label that a store uses, with the store's own shelf lives. It has the same code as the group's label. */
interface StoreLabel extends Hours {
  codice: string;
  nome: string;
  attiva: true;
}

const storeLabelsOf = (store: string): CollectionReference<StoreLabel> =>
  storeCollection<StoreLabel>(store, 'etichette_attive').withConverter(
    settled<StoreLabel>(AS_HOURS, { codice: asWords, nome: asWords, attiva: () => true }),
  );

/**
 * The labels that the open store uses, by label code, with the shelf lives that the store has set for them itself.
 * `null` until they are loaded.
 */
export const usedLabels = perStore<ReadonlyMap<string, Hours> | null>(() => null);

export const followStoreLabels = (store: string) =>
  followList('unsubEtichetteAttive', storeLabelsOf(store), (used) => {
    usedLabels.value = new Map(used.map((label) => [label.id, label]));
  });

/** Adds a label to a store. The group's shelf lives apply until the store sets its own. */
export const useLabel = (store: string, { codice, nome }: Pick<MasterLabel, 'codice' | 'nome'>) =>
  setDoc(doc(storeLabelsOf(store), codice), { codice, nome, attiva: true });

/** Removes a label from a store, together with the store's own shelf lives for it. */
export const dropLabel = (store: string, code: string) => deleteDoc(doc(storeLabelsOf(store), code));

export const changeOwnHours = (store: string, code: string, hours: Hours) =>
  updateDoc(doc(storeLabelsOf(store), code), { ...hours });

interface LabelPrinter {
  /** The printer's address in the store's network. */
  ip: string;
}

const labelPrinterOf = (store: string) =>
  storeConfig<LabelPrinter>(store, 'label_printer').withConverter(
    settled<LabelPrinter>({}, { ip: (stored) => asName(stored) }),
  );

/** Address of the open store's label printer. Empty if there is none or it is not loaded yet. */
export const LABEL_PRINTER_IP = perStore(() => '');

export const followLabelPrinter = (store: string) =>
  follow('unsubLabelPrinter', labelPrinterOf(store), (printer) => {
    LABEL_PRINTER_IP.value = printer.data()?.ip ?? '';
  });

const READ_TIMEOUT = 6000;

/** Reads a store's printer address: the user may print before the labels screen has loaded it. */
export const readLabelPrinter = async (store: string) => {
  const silence = pause(READ_TIMEOUT).then(() => {
    throw new NoAnswer('nothing changed');
  });
  return (await Promise.race([readSoon(labelPrinterOf(store)), silence])).data()?.ip ?? '';
};

export const saveLabelPrinter = (store: string, ip: string) => setDoc(labelPrinterOf(store), { ip });
