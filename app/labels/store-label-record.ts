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

/** That a store uses a label of the group, under the same code, and where its hours differ. */
interface StoreLabel extends Hours {
  codice: string;
  nome: string;
  attiva: true;
}

const storeLabelsOf = (store: string): CollectionReference<StoreLabel> =>
  storeCollection<StoreLabel>(store, 'etichette_attive').withConverter(
    settled<StoreLabel>(AS_HOURS, { codice: asWords, nome: asWords, attiva: () => true }),
  );

/** The hours of its own that the open store has for each label it uses, by code; `null` until they are known. */
export const usedLabels = perStore<ReadonlyMap<string, Hours> | null>(() => null);

export const followStoreLabels = (store: string) =>
  followList('unsubEtichetteAttive', storeLabelsOf(store), (used) => {
    usedLabels.value = new Map(used.map((label) => [label.id, label]));
  });

/** Lets a store use a label, with the hours of the group. */
export const useLabel = (store: string, { codice, nome }: Pick<MasterLabel, 'codice' | 'nome'>) =>
  setDoc(doc(storeLabelsOf(store), codice), { codice, nome, attiva: true });

/** Takes a label out of a store's use, and its own hours with it. */
export const dropLabel = (store: string, code: string) => deleteDoc(doc(storeLabelsOf(store), code));

export const changeOwnHours = (store: string, code: string, hours: Hours) =>
  updateDoc(doc(storeLabelsOf(store), code), { ...hours });

interface LabelPrinter {
  /** Its address in the store's network. */
  ip: string;
}

const labelPrinterOf = (store: string) =>
  storeConfig<LabelPrinter>(store, 'label_printer').withConverter(
    settled<LabelPrinter>({}, { ip: (stored) => asName(stored) }),
  );

/** The address of the open store's label printer; empty when it has none, or nobody has asked yet. */
export const LABEL_PRINTER_IP = perStore(() => '');

export const followLabelPrinter = (store: string) =>
  follow('unsubLabelPrinter', labelPrinterOf(store), (printer) => {
    LABEL_PRINTER_IP.value = printer.data()?.ip ?? '';
  });

const LONGEST_SEARCH = 6000;

/** The same for whoever prints before anybody has opened the labels of the store. */
export const readLabelPrinter = async (store: string) => {
  const silence = pause(LONGEST_SEARCH).then(() => {
    throw new NoAnswer('nothing changed');
  });
  return (await Promise.race([readSoon(labelPrinterOf(store)), silence])).data()?.ip ?? '';
};

export const saveLabelPrinter = (store: string, ip: string) => setDoc(labelPrinterOf(store), { ip });
