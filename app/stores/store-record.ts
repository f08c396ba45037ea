import {
  type CollectionReference,
  collection,
  type DocumentReference,
  doc,
  type Query,
  type Timestamp,
  updateDoc,
} from 'firebase/firestore';
import { MAX_IDS_PER_QUERY } from '../ground/chunks';
import { isInFuture } from '../ground/clock';
import { db } from '../ground/database';
import { readOnServer } from '../ground/reading';
import { named } from '../ground/selection';
import { type ModuleMap, perStore, type StoreType } from '../ground/state';
import {
  asBoolean,
  asDeadline,
  asLine,
  asMap,
  asMoment,
  asText,
  asTime,
  changesOf,
  settled,
} from '../ground/stored';
import { changeOnServer, inBatches } from '../ground/writing';
import { withDefaults } from './modules';

/** A store: a fixed site, a vehicle or a hotel room. Its name is its ID. */
export interface StoreRecord {
  type?: StoreType;
  features?: ModuleMap;
  attivo?: boolean;
  creato_il?: Timestamp;
  /** When all its records were last deleted, and whether such a deletion is unfinished. */
  azzerato_il?: Timestamp;
  in_azzeramento?: boolean;
  /** The PIN that opens the store, as text; empty or absent for free entry. */
  security_pin?: string;
  indirizzo?: string;
  /** Booking of a room: local dates, YYYY-MM-DD. */
  guest?: string;
  checkIn?: string;
  checkOut?: string;
  isCheckedIn?: boolean;
  /** When the last guest came and when the last one left, in epoch milliseconds. */
  arrivato_il?: number;
  partito_il?: number;
}

/** The store that total management opens first. */
export const CENTRAL_WAREHOUSE = 'Magazzino Ristorazione';

const TYPES: StoreType[] = ['fisso', 'mobile', 'rooms'];

/** Drops an unknown type: the store then counts as a fixed site. */
const asStoreType = (stored: unknown) => TYPES.find((type) => type === stored);

export const storeRecords = (): CollectionReference<StoreRecord> =>
  collection(db, 'anagrafica_locali').withConverter(
    settled<StoreRecord>({
      type: asStoreType,
      features: asMap,
      creato_il: asTime,
      azzerato_il: asTime,
      security_pin: asText,
      indirizzo: asText,
      guest: asLine,
      checkIn: asDeadline,
      checkOut: asDeadline,
      arrivato_il: asMoment,
      partito_il: asMoment,
      isCheckedIn: asBoolean,
    }),
  );

/**
 * The query for a user's stores. If these are few, it reads only them. Without any, it finds out whether stores exist.
 */
export function storesOf(assigned: readonly string[]): Query<StoreRecord> {
  const names = assigned.filter((name) => name && !name.includes('/'));
  const areFew = names.length > 0 && names.length <= MAX_IDS_PER_QUERY && !names.includes('ALL');
  return areFew ? named(storeRecords(), names) : storeRecords();
}

/** When a store was created or last reset: checks due before that do not count as missed. */
export const beganAt = ({ creato_il, azzerato_il }: StoreRecord = {}): number =>
  Math.max(0, ...[creato_il, azzerato_il].map((time) => time?.toMillis() ?? 0).filter(isPast));

/** A time in the future comes from a wrong server clock: until then, no check would count as missed. */
const isPast = (moment: number) => !isInFuture(moment);

/** The same for the open store. */
export const openStoreBegan = perStore(() => 0);

export const storeRecord = (store: string) => doc(storeRecords(), store);

/** A document of a store's configuration. */
export const storeConfig = <T>(store: string, name: string) =>
  doc(db, 'anagrafica_locali', store, 'config', name) as DocumentReference<T>;

/** A collection of a store, such as its equipment or a register. */
export const storeCollection = <T>(store: string, name: string) =>
  collection(db, 'anagrafica_locali', store, name) as CollectionReference<T>;

/** Changes only these fields of a store's record: colleagues may be changing others. */
export const changeStore = (store: string, change: Pick<StoreRecord, 'security_pin' | 'indirizzo'>) =>
  updateDoc(storeRecord(store), change);

/** Changes only these modules of a store. */
export const changeModules = (store: string, change: Partial<ModuleMap>) =>
  updateDoc(storeRecord(store), asFieldPaths(change));

const asFieldPaths = (modules: Partial<ModuleMap>) =>
  Object.fromEntries(Object.entries(modules).map(([key, value]) => [`features.${key}`, value]));

/** Adds the modules that a store's record lacks, with their default values. */
export const completeModules = (store: string) =>
  changeOnServer(async (transaction) => {
    const record = (await transaction.get(storeRecord(store))).data();
    const { features = {}, type = 'fisso' } = record ?? {};
    const missing = changesOf(withDefaults(features, type), features);
    if (record && Object.keys(missing).length) transaction.update(storeRecord(store), asFieldPaths(missing));
  });

/**
 * Deletes a store's record and its configuration, but not its registers, which are legal records. The record goes last:
 * after an interruption the store is still listed, and can be deleted again. Transactions either work now or fail,
 * while a plain write could wait on a device without a network.
 */
export async function deleteStore(store: string) {
  const configuration = await Promise.all(
    // `config` comes last, with the record: without it, a tablet in the store would use the default hours.
    ['macchinari', 'config'].map((name) => readOnServer(storeCollection(store, name))),
  );
  const records = configuration.flatMap((found) => found.docs.map(({ ref }) => ref));
  for (const portion of inBatches<DocumentReference<unknown>>([...records, storeRecord(store)]))
    await changeOnServer(async (transaction) => {
      for (const record of portion) transaction.delete(record);
    });
}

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
