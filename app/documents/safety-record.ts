import { type CollectionReference, doc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { addNew } from '../ground/new-records';
import { asDay, asDeadline, asMoment, asWords, readAs } from '../ground/stored';
import { storeCollection } from '../stores/store-record';
import { removeWithFile } from './removal-record';

/** Safety equipment such as an extinguisher or a first-aid kit. */
export interface SafetyItem {
  nome: string;
  /** The equipment's place in the store. */
  ubicazione: string;
  /** The calendar day of the equipment's next inspection. */
  scadenza: string;
  timestamp: number;
}

/** Protective equipment given to an employee. */
export interface Delivery {
  dipendente: string;
  /** The calendar day of the delivery. */
  data_consegna: string;
  tipo_dpi: string;
  /** E-mail address of the user who recorded the delivery. */
  operatore: string;
  timestamp: number;
}

export const safetyItems = (store: string): CollectionReference<SafetyItem> =>
  storeCollection(store, 'sicurezza_presidi').withConverter(
    readAs((stored) => ({
      nome: asWords(stored.nome),
      ubicazione: asWords(stored.ubicazione),
      scadenza: asDeadline(stored.scadenza) ?? '',
      timestamp: asMoment(stored.timestamp) ?? 0,
    })),
  );

export const deliveries = (store: string): CollectionReference<Delivery> =>
  storeCollection(store, 'sicurezza_dpi').withConverter(
    readAs((stored) => ({
      dipendente: asWords(stored.dipendente),
      tipo_dpi: asWords(stored.tipo_dpi),
      data_consegna: asDay(stored.data_consegna) ?? '',
      operatore: asWords(stored.operatore),
      timestamp: asMoment(stored.timestamp) ?? 0,
    })),
  );

export const addSafetyItem = (store: string, item: Omit<SafetyItem, 'timestamp'>) =>
  addNew(safetyItems(store), { ...item, timestamp: +storeNow() });

export const addDelivery = (store: string, delivery: Omit<Delivery, 'timestamp' | 'operatore'>) =>
  addNew(deliveries(store), {
    ...delivery,
    operatore: auth.currentUser?.email ?? '',
    timestamp: +storeNow(),
  });

/** A store's collections on safety at work. */
export type SafetyList = 'sicurezza_presidi' | 'sicurezza_dpi' | 'sicurezza_docs';

export const removeFromList = (store: string, list: SafetyList, id: string, path?: string) =>
  removeWithFile(doc(storeCollection(store, list), id), path);
