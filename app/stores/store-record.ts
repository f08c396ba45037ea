import {
  type CollectionReference,
  collection,
  type DocumentReference,
  doc,
  type Timestamp,
} from 'firebase/firestore';
import { db } from '../ground/database';
import type { ModuleMap, StoreType } from '../ground/state';

/** One place where the company works: a fixed site, a vehicle or a hotel room. Its name is its identifier. */
export interface StoreRecord {
  type?: StoreType;
  features?: ModuleMap;
  attivo?: boolean;
  creato_il?: Timestamp;
  /** The PIN that opens the store, as text; empty or absent for free entry. */
  security_pin?: string;
  indirizzo?: string;
  /** Booking of a room: local dates, YYYY-MM-DD. */
  guest?: string;
  checkIn?: string;
  checkOut?: string;
  isCheckedIn?: boolean;
}

/** The store that total management opens first. */
export const CENTRAL_WAREHOUSE = 'Magazzino Ristorazione';

export const storeRecords = () => collection(db, 'anagrafica_locali') as CollectionReference<StoreRecord>;

export const storeRecord = (store: string) =>
  doc(db, 'anagrafica_locali', store) as DocumentReference<StoreRecord>;

/** One of the documents that say how a store works. */
export const storeConfig = <T>(store: string, name: string) =>
  doc(db, 'anagrafica_locali', store, 'config', name) as DocumentReference<T>;

/** What lies beneath a store's record: its equipment, its registers, its daily work. */
export const storeCollection = <T>(store: string, name: string) =>
  collection(db, 'anagrafica_locali', store, name) as CollectionReference<T>;

export const storeIcon = (type: string | null | undefined) =>
  type === 'mobile' ? '🚚' : type === 'rooms' ? '🛏️' : '🏢';

/** The modules of a store whose record says nothing about them. */
export function defaultModules(store: string, type: StoreType): ModuleMap {
  if (type === 'rooms')
    return {
      merci: false,
      macchinari: false,
      prodotti: true,
      hotel_housekeeping: true,
      hotel_laundry: false,
    };
  return { merci: store === CENTRAL_WAREHOUSE, macchinari: true, prodotti: true, hotel_laundry: false };
}
