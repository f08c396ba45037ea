import {
  arrayUnion,
  type CollectionReference,
  type DocumentData,
  deleteField,
  doc,
  serverTimestamp,
  Timestamp,
  updateDoc,
} from 'firebase/firestore';
import { readAllOfEach } from '../ground/all-stores';
import { readMany } from '../ground/bulk';
import { storeNow } from '../ground/clock';
import { follow, release, stopOf } from '../ground/listeners';
import { addNew } from '../ground/new-records';
import { isAnswer, readOnServer, readSoon, withId } from '../ground/reading';
import { select } from '../ground/selection';
import { openStore, perStore } from '../ground/state';
import { asBoolean, asLine, asMeasure, asName, asRecords, asTexts, asWhen, readAs } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { storeCollection } from '../stores/store-record';
import { renameInChecklists } from '../workflow/checks-record';

const TYPES = ['freddo', 'caldo', 'olio', 'spa', 'ambiente'] as const;
const PHOTO_RULES = ['OPTIONAL', 'MANDATORY', 'NONE'] as const;

/** The equipment types: fridge or freezer, thermal cycle (cooking or blast chilling), fryer, pool, ambient sensor. */
export type EquipmentType = (typeof TYPES)[number];
export type PhotoRule = (typeof PHOTO_RULES)[number];

/** All limits of a machine. When one changes, the old ones are archived. */
const LIMITS = [
  'min',
  'max',
  'minCloro',
  'maxCloro',
  'minPh',
  'maxPh',
  'umidita_max',
  'lux_max',
] as const satisfies (keyof Equipment)[];
type Limits = Pick<Equipment, (typeof LIMITS)[number]>;

/** A machine, pool or ambient sensor of a store. */
export interface Equipment {
  name: string;
  /** Former names of the machine. Its older readings are stored under them. */
  nomi_precedenti?: string[];
  /** Former limits, each valid until `fino_a` (epoch ms). Older readings were judged by them. */
  limiti_precedenti?: (Limits & { fino_a: number })[];
  type: EquipmentType;
  /**
   * Limits in °C, or in % of polar compounds for a fryer. `null` means no limit. For unreadable limits, see
   * `isUnknown`.
   */
  min: number | null;
  max: number | null;
  /** Users must confirm before they overwrite a value read from a photo. */
  locked: boolean;
  photoRule: PhotoRule;
  active: boolean;
  /** The sensor of this equipment, and its channel. */
  iot_id: string | null;
  iot_probe: 'interna' | 'esterna';
  minCloro: number;
  maxCloro: number;
  minPh: number;
  maxPh: number;
  umidita_max: number | null;
  lux_max: number | null;
  /** The machine is in the trash. Only the technician's console can restore it. */
  deleted: boolean;
}

/** Default limits of a pool. */
export const POOL_LIMITS = { minCloro: 0.7, maxCloro: 1.5, minPh: 6.5, maxPh: 7.5 };

/** Converts a stored record for the screens. Older ones lack newer fields. */
export const equipmentFrom = (stored: DocumentData): Equipment => ({
  name: asName(stored.name),
  nomi_precedenti: asTexts(stored.nomi_precedenti),
  limiti_precedenti: asRecords<DocumentData>(stored.limiti_precedenti).map((limits) => ({
    ...limitsFrom(limits),
    fino_a: asWhen(limits.fino_a),
  })),
  ...limitsFrom(stored),
  type: oneOf(TYPES, stored.type || stored.tipo),
  locked: asBoolean(stored.locked) === true,
  photoRule: oneOf(PHOTO_RULES, stored.photoRule),
  active: asBoolean(stored.active) !== false,
  iot_id: asLine(stored.iot_id) || null,
  iot_probe: oneOf(['interna', 'esterna'], stored.iot_probe),
  deleted: stored.deleted === true,
});

const limitsFrom = (stored: DocumentData): Limits => ({
  min: asMeasure(stored.min) ?? null,
  max: asMeasure(stored.max) ?? null,
  minCloro: asMeasure(stored.minCloro) ?? POOL_LIMITS.minCloro,
  maxCloro: asMeasure(stored.maxCloro) ?? POOL_LIMITS.maxCloro,
  minPh: asMeasure(stored.minPh) ?? POOL_LIMITS.minPh,
  maxPh: asMeasure(stored.maxPh) ?? POOL_LIMITS.maxPh,
  umidita_max: asMeasure(stored.umidita_max) ?? null,
  lux_max: asMeasure(stored.lux_max) ?? null,
});

/**
 * Returns the valid value that equals the stored one, ignoring case and outer spaces. If there is none, returns the
 * first valid value.
 */
const oneOf = <Word extends string>(known: readonly Word[], stored: unknown): Word =>
  known.find((word) => word.toLowerCase() === asLine(stored)?.trim().toLowerCase()) ?? known[0]!;

const equipmentOf = (store: string): CollectionReference<Equipment> =>
  storeCollection(store, 'macchinari').withConverter(readAs(equipmentFrom));

/** Equipment by name, whether switched on or off. `CONFIG_MACCHINARI` holds the open store's equipment. */
export type EquipmentMap = Record<string, Equipment>;
export const CONFIG_MACCHINARI = perStore<EquipmentMap>(() => ({}));

/** A machine with the ID of its record. */
export type ListedEquipment = Equipment & { id: string };
/** The open store's equipment as a list, which can hold two machines of the same name; `null` until it has loaded. */
export const equipmentRecords = perStore<ListedEquipment[] | null>(() => null);

/** Whether another machine in use has this name. Staff would see only one of the two, and not measure the other. */
export const isNameInUse = (name: string, id?: string) =>
  equipmentRecords.value?.some((one) => one.active && one.name === name && one.id !== id) === true;

/** The equipment listener is registered under this key. */
const SLOT = 'unsubMacchinariConfig';

/** Listens to the open store's equipment. */
export function loadMacchinariConfig() {
  const store = openStore();
  if (!store || stopOf(SLOT)) return;
  const take = (equipment: ListedEquipment[]) => {
    equipmentRecords.value = equipment;
    CONFIG_MACCHINARI.value = byName(equipment);
  };
  follow(
    SLOT,
    equipmentOf(store),
    // An empty cache does not mean that there is no equipment.
    (found) => isAnswer(found) && take(withoutDeleted(found.docs)),
    () => release(SLOT),
  );
}

/** The equipment of a store by name, without deleted machines. */
export const readEquipment = async (store: string): Promise<EquipmentMap> =>
  byName(withoutDeleted((await readSoon(equipmentOf(store))).docs));

/** A store's equipment by name, including deleted machines, to which older records refer. */
export const readEquipmentWithDeleted = async (store: string): Promise<EquipmentMap> =>
  byName((await readMany({ from: equipmentOf(store) })).map(({ data }) => data));

/** The equipment of many stores by name, including deleted machines, for users who see the whole company. */
export async function readAllEquipmentWithDeleted(stores: string[]): Promise<Map<string, EquipmentMap>> {
  const found = await readAllOfEach(stores.map(equipmentOf));
  return new Map(stores.map((store, place) => [store, byName(found[place]!.map(({ data }) => data))]));
}

function withoutDeleted(found: { id: string; data(): Equipment }[]): ListedEquipment[] {
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  return found
    .map(withId)
    .filter(({ deleted }) => !deleted)
    .sort((one, other) => compare(one.name, other.name));
}

/**
 * Maps equipment by name. Of two with the same name, the one in use wins. Equipment without a name is left out, as
 * readings refer to it by name.
 */
export function byName(equipment: Equipment[]): EquipmentMap {
  const named = new Map<string, Equipment>();
  for (const one of equipment.filter(({ name }) => name.trim())) {
    const other = named.get(one.name);
    if (!other || usageRank(one) >= usageRank(other)) named.set(one.name, one);
  }
  const isFree = (name: string) => !named.has(name);
  return Object.fromEntries(
    [...named].map(([name, one]) => [
      name,
      one.nomi_precedenti?.length ? { ...one, nomi_precedenti: one.nomi_precedenti.filter(isFree) } : one,
    ]),
  );
}

/** Finds a machine by its current name or a former one. */
export const findMachine = (name: string, equipment: EquipmentMap = {}): Equipment | undefined =>
  equipment[name] ?? Object.values(equipment).find(({ nomi_precedenti }) => nomi_precedenti?.includes(name));

/** The current name of a machine that was recorded under `name`. */
export const currentName = (name: string, equipment: EquipmentMap) =>
  findMachine(name, equipment)?.name ?? name;

/**
 * A machine with the limits that it had at a moment (epoch ms). These limits are printed beside the reading, to explain
 * its outcome.
 */
export function withLimitsAt(machine: Equipment, moment: number): Equipment {
  const before = machine.limiti_precedenti?.find(({ fino_a }) => moment < fino_a);
  return before ? { ...machine, ...before } : machine;
}

/** Whether a machine is a fryer. If its type is unknown, its name decides. */
export const isFryer = (name: string, machine?: EquipmentType) =>
  machine ? machine === 'olio' : /friggi|fryer|olio/i.test(name);

const usageRank = ({ deleted, active }: Equipment) => (deleted ? 0 : active ? 2 : 1);

/** The equipment that is switched on, by name. */
export const inUse = (equipment: EquipmentMap) =>
  Object.entries(equipment).filter(([, { active }]) => active);

export const addEquipment = (store: string, equipment: Partial<Equipment>) =>
  addNew(storeCollection(store, 'macchinari'), { ...equipment, creato_il: serverTimestamp() });

export const changeEquipment = (
  store: string,
  id: string,
  change: Partial<Equipment>,
  before?: ListedEquipment,
) => updateDoc(doc(equipmentOf(store), id), { ...change, ...archivedLimits(change, before) });

/** Returns the change that archives a machine's old limits, if `change` sets new ones. */
function archivedLimits(change: Partial<Equipment>, before?: ListedEquipment) {
  if (!before || !LIMITS.some((limit) => Object.hasOwn(change, limit))) return {};
  const limits = Object.fromEntries(LIMITS.map((limit) => [limit, before[limit]]));
  return { limiti_precedenti: arrayUnion({ ...limits, fino_a: +storeNow() }) };
}

/**
 * Changes a machine and its name. Checklists get the new name too, and the machine keeps the old one, so that its older
 * readings still belong to it.
 */
export const renameEquipment = (
  store: string,
  before: ListedEquipment,
  change: Partial<Equipment> & { name: string },
) =>
  changeOnServer(async (transaction) => {
    await renameInChecklists(transaction, store, before.name, change.name);
    transaction.update(doc(equipmentOf(store), before.id), {
      ...change,
      ...archivedLimits(change, before),
      nomi_precedenti: arrayUnion(before.name),
    });
  });

export const moveEquipmentToTrash = (store: string, id: string) =>
  updateDoc(doc(storeCollection(store, 'macchinari'), id), { deleted: true, deletedAt: Timestamp.now() });

/** Reads a store's deleted equipment from the server. */
export async function readTrash(store: string): Promise<ListedEquipment[]> {
  const found = await readOnServer(select({ from: equipmentOf(store), where: [['deleted', '==', true]] }));
  return found.docs.map(withId);
}

/** Reads the names of a store's machines in use from the server. Leaves out the machine with the ID `besides`. */
export async function readNamesInUse(store: string, besides?: string): Promise<Set<string>> {
  const found = await readOnServer(equipmentOf(store));
  const inUse = found.docs
    .map(withId)
    .filter(({ id, active, deleted }) => active && !deleted && id !== besides);
  return new Set(inUse.map(({ name }) => name));
}

/**
 * Restores deleted equipment. If its name is in use by now, the restored machine is switched off, and the result is
 * `false`.
 */
export async function restoreFromTrash(store: string, id: string, name: string): Promise<boolean> {
  const isReplaced = (await readNamesInUse(store, id)).has(name);
  await changeOnServer(async (transaction) => {
    transaction.update(doc(storeCollection(store, 'macchinari'), id), {
      deleted: false,
      deletedAt: deleteField(),
      ...(isReplaced && { active: false }),
    });
  });
  return !isReplaced;
}
