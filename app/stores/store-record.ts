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
import { completed } from './modules';

/** One place where the company works: a fixed site, a vehicle or a hotel room. Its name is its identifier. */
export interface StoreRecord {
  type?: StoreType;
  features?: ModuleMap;
  attivo?: boolean;
  creato_il?: Timestamp;
  /** When all that it had recorded was deleted, and whether that has begun and not come to its end. */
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

/** A kind that nobody knows is none: the store counts as a fixed site. */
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

/** The stores that somebody may enter. Who has a few of hundreds reads no others; who has none yet learns whether there are any. */
export function storesOf(assigned: readonly string[]): Query<StoreRecord> {
  const names = assigned.filter((name) => name && !name.includes('/'));
  const areFew = names.length > 0 && names.length <= MAX_IDS_PER_QUERY && !names.includes('ALL');
  return areFew ? named(storeRecords(), names) : storeRecords();
}

/** Since when a store has its work to do: of what should have been done before, nothing was missed. */
export const beganAt = ({ creato_il, azzerato_il }: StoreRecord = {}): number =>
  Math.max(0, ...[creato_il, azzerato_il].map((time) => time?.toMillis() ?? 0).filter(isPast));

/** A day to come says only that the server's clock was wrong: nothing would ever be missed until then. */
const isPast = (moment: number) => !isInFuture(moment);

/** The same of the open store. */
export const openStoreBegan = perStore(() => 0);

export const storeRecord = (store: string) => doc(storeRecords(), store);

/** One of the documents that say how a store works. */
export const storeConfig = <T>(store: string, name: string) =>
  doc(db, 'anagrafica_locali', store, 'config', name) as DocumentReference<T>;

/** What lies beneath a store's record: its equipment, its registers, its daily work. */
export const storeCollection = <T>(store: string, name: string) =>
  collection(db, 'anagrafica_locali', store, name) as CollectionReference<T>;

/** Changes some fields of a store's record and leaves the others to whoever else is at work. */
export const changeStore = (store: string, change: Pick<StoreRecord, 'security_pin' | 'indirizzo'>) =>
  updateDoc(storeRecord(store), change);

/** Changes some of a store's modules, each for itself. */
export const changeModules = (store: string, change: Partial<ModuleMap>) =>
  updateDoc(storeRecord(store), eachOf(change));

const eachOf = (modules: Partial<ModuleMap>) =>
  Object.fromEntries(Object.entries(modules).map(([key, value]) => [`features.${key}`, value]));

/** Lets a store's record say something about every module, also about those that nobody has switched yet. */
export const completeModules = (store: string) =>
  changeOnServer(async (transaction) => {
    const record = (await transaction.get(storeRecord(store))).data();
    const { features = {}, type = 'fisso' } = record ?? {};
    const missing = changesOf(completed(features, type), features);
    if (record && Object.keys(missing).length) transaction.update(storeRecord(store), eachOf(missing));
  });

/**
 * Deletes a store's record and what configures it. Its registers stay: they are legal records. The record goes last:
 * until then the store stands in the list, and whoever was interrupted deletes what is left. A transaction works now or
 * fails, while a plain write could lie in the queue of a device without network.
 */
export async function deleteStore(store: string) {
  const configuration = await Promise.all(
    // The hours go with the record: a tablet that stands open there would take the usual ones for its own.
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
