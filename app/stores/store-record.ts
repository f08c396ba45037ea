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
  /** `azzerato_il`: when the technician last reset the store. `in_azzeramento`: whether that reset is unfinished. */
  azzerato_il?: Timestamp;
  in_azzeramento?: boolean;
  /** The PIN that users need to enter the store, as text. Empty or missing if they need none. */
  security_pin?: string;
  indirizzo?: string;
  /** The booking of a hotel room. Dates are YYYY-MM-DD. */
  guest?: string;
  checkIn?: string;
  checkOut?: string;
  isCheckedIn?: boolean;
  /** When a guest last arrived, and when one last left, in epoch ms. */
  arrivato_il?: number;
  partito_il?: number;
}

/**
 * The central warehouse. The workspace for full management opens this store first. Unlike other stores, it receives
 * goods by default.
 */
export const CENTRAL_WAREHOUSE = 'Magazzino Ristorazione';

const TYPES: StoreType[] = ['fisso', 'mobile', 'rooms'];

/** Returns `undefined` for an unknown type: the store then counts as a fixed location. */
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
 * Returns a query that finds all stores of a user. It may find others, too: keep only those that `mayEnter` accepts.
 */
export function storesOf(assigned: readonly string[]): Query<StoreRecord> {
  const names = assigned.filter((name) => name && !name.includes('/'));
  const areFew = names.length > 0 && names.length <= MAX_IDS_PER_QUERY && !names.includes('ALL');
  return areFew ? named(storeRecords(), names) : storeRecords();
}

/** Returns when a store was created or last reset: a phase that began before that does not count as missed. */
export const beganAt = ({ creato_il, azzerato_il }: StoreRecord = {}): number =>
  Math.max(0, ...[creato_il, azzerato_il].map((time) => time?.toMillis() ?? 0).filter(isPast));

/** A time in the future comes from a wrong server clock. Ignore it: until then, no phase would count as missed. */
const isPast = (moment: number) => !isInFuture(moment);

/** When the open store was created or last reset, in epoch ms. */
export const openStoreBegan = perStore(() => 0);

export const storeRecord = (store: string) => doc(storeRecords(), store);

/** A document of a store's configuration. */
export const storeConfig = <T>(store: string, name: string) =>
  doc(db, 'anagrafica_locali', store, 'config', name) as DocumentReference<T>;

/** A collection of a store, such as its equipment or its safety records. */
export const storeCollection = <T>(store: string, name: string) =>
  collection(db, 'anagrafica_locali', store, name) as CollectionReference<T>;

/** Changes only these fields of a store's record: a colleague may be changing others. */
export const changeStore = (store: string, change: Pick<StoreRecord, 'security_pin' | 'indirizzo'>) =>
  updateDoc(storeRecord(store), change);

/** Changes only these modules of a store. */
export const changeModules = (store: string, change: Partial<ModuleMap>) =>
  updateDoc(storeRecord(store), asFieldPaths(change));

const asFieldPaths = (modules: Partial<ModuleMap>) =>
  Object.fromEntries(Object.entries(modules).map(([key, value]) => [`features.${key}`, value]));

/**
 * Adds the modules that a store's record lacks, with their defaults. Housekeeping, spa and minibar, which have no
 * switch, are set to off.
 */
export const completeModules = (store: string) =>
  changeOnServer(async (transaction) => {
    const record = (await transaction.get(storeRecord(store))).data();
    const { features = {}, type = 'fisso' } = record ?? {};
    const missing = changesOf(withDefaults(features, type), features);
    if (record && Object.keys(missing).length) transaction.update(storeRecord(store), asFieldPaths(missing));
  });

/**
 * Deletes a store, its equipment and its configuration, but not its safety records, which the law requires. The store's
 * record is deleted last, so that an interrupted deletion can be repeated.
 */
export async function deleteStore(store: string) {
  const configuration = await Promise.all(
    // Delete the equipment first, and then `config`, which contains the store's hours: without them, a tablet that is
    // still in the store would use the default hours.
    ['macchinari', 'config'].map((name) => readOnServer(storeCollection(store, name))),
  );
  const records = configuration.flatMap((found) => found.docs.map(({ ref }) => ref));
  // Without a network, a transaction fails, while a plain write would delete the store much later.
  for (const portion of inBatches<DocumentReference<unknown>>([...records, storeRecord(store)]))
    await changeOnServer(async (transaction) => {
      for (const record of portion) transaction.delete(record);
    });
}

export const storeIcon = (type: string | null | undefined) =>
  type === 'mobile' ? '🚚' : type === 'rooms' ? '🛏️' : '🏢';

/** Returns the modules of a store whose record has none yet. */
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
