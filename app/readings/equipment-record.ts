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

/** Fridge or freezer, thermal cycle, fryer, pool, ambient sensor. */
export type EquipmentType = (typeof TYPES)[number];
export type PhotoRule = (typeof PHOTO_RULES)[number];

/** What the readings of an appliance are held against. */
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

/** One appliance of a store. */
export interface Equipment {
  name: string;
  /** What it was called before: its older readings know it by these names. */
  nomi_precedenti?: string[];
  /** Its limits of before, each until a moment in epoch milliseconds: its older readings were judged by them. */
  limiti_precedenti?: (Limits & { fino_a: number })[];
  type: EquipmentType;
  /** Limits in °C; for a fryer the highest share of polar compounds, in %. One that cannot be read is unknown, as all here. */
  min: number | null;
  max: number | null;
  /** The value read from a photo may only be typed over after a confirmation. */
  locked: boolean;
  photoRule: PhotoRule;
  active: boolean;
  /** The sensor that feeds this equipment, and its channel. */
  iot_id: string | null;
  iot_probe: 'interna' | 'esterna';
  minCloro: number;
  maxCloro: number;
  minPh: number;
  maxPh: number;
  umidita_max: number | null;
  lux_max: number | null;
  /** In the trash, from where only the technician's console brings it back. */
  deleted: boolean;
}

/** Limits of a pool whose record lacks them. */
export const POOL_LIMITS = { minCloro: 0.7, maxCloro: 1.5, minPh: 6.5, maxPh: 7.5 };

/** Equipment as the screens use it. Older records lack fields that came later. */
export const fromRecord = (stored: DocumentData): Equipment => ({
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

/** The stored word, in whatever letters, where it is one of those that are known, or else the first of them. */
const oneOf = <Word extends string>(known: readonly Word[], stored: unknown): Word =>
  known.find((word) => word.toLowerCase() === asLine(stored)?.trim().toLowerCase()) ?? known[0]!;

const equipmentOf = (store: string): CollectionReference<Equipment> =>
  storeCollection(store, 'macchinari').withConverter(readAs(fromRecord));

/** The open store's equipment by name, switched off or not. */
export type EquipmentMap = Record<string, Equipment>;
export const CONFIG_MACCHINARI = perStore<EquipmentMap>(() => ({}));

/** The same as a list, in which two of one name both stand; `null` until it has been read. */
export type ListedEquipment = Equipment & { id: string };
export const equipmentRecords = perStore<ListedEquipment[] | null>(() => null);

/** Whether another machine in use has a name. Staff are offered one of the two, and nobody measures the other. */
export const isNameInUse = (name: string, id?: string) =>
  equipmentRecords.value?.some((one) => one.active && one.name === name && one.id !== id) === true;

/** Holds the listener until the store is left, or until it fails: then the next call opens it again. */
const SLOT = 'unsubMacchinariConfig';

/** Follows the equipment of the open store. */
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
    // Without a network a device that has never read the equipment must not say that there is none.
    (found) => isAnswer(found) && take(kept(found.docs)),
    () => release(SLOT),
  );
}

/** The equipment of any store, by name. */
export const readEquipment = async (store: string): Promise<EquipmentMap> =>
  byName(kept((await readSoon(equipmentOf(store))).docs));

/** The same with what is in the trash, which older records are about. */
export const readEquipmentEver = async (store: string): Promise<EquipmentMap> =>
  byName((await readMany({ from: equipmentOf(store) })).map(({ data }) => data));

/** The same of hundreds of stores at once, for who sees the whole company. */
export async function readAllEquipmentEver(stores: string[]): Promise<Map<string, EquipmentMap>> {
  const found = await readAllOfEach(stores.map(equipmentOf));
  return new Map(stores.map((store, place) => [store, byName(found[place]!.map(({ data }) => data))]));
}

function kept(found: { id: string; data(): Equipment }[]): ListedEquipment[] {
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  return found
    .map(withId)
    .filter(({ deleted }) => !deleted)
    .sort((one, other) => compare(one.name, other.name));
}

/**
 * Who replaces a fridge leaves the old one switched off, or in the trash: its name belongs to the new one. Without a name
 * there is nothing by which a reading could belong to it.
 */
export function byName(equipment: Equipment[]): EquipmentMap {
  const named = new Map<string, Equipment>();
  for (const one of equipment.filter(({ name }) => name.trim())) {
    const other = named.get(one.name);
    if (!other || useOf(one) >= useOf(other)) named.set(one.name, one);
  }
  const isFree = (name: string) => !named.has(name);
  return Object.fromEntries(
    [...named].map(([name, one]) => [
      name,
      one.nomi_precedenti?.length ? { ...one, nomi_precedenti: one.nomi_precedenti.filter(isFree) } : one,
    ]),
  );
}

/** The machine that has this name, or had it when its older readings were taken. */
export const machineCalled = (name: string, equipment: EquipmentMap = {}): Equipment | undefined =>
  equipment[name] ?? Object.values(equipment).find(({ nomi_precedenti }) => nomi_precedenti?.includes(name));

/** What a machine is called now of which something was recorded under this name. */
export const nameNow = (name: string, equipment: EquipmentMap) =>
  machineCalled(name, equipment)?.name ?? name;

/** A machine with the limits that it had at a moment, in epoch milliseconds: on paper they explain its outcome. */
export function withLimitsAt(machine: Equipment, moment: number): Equipment {
  const before = machine.limiti_precedenti?.find(({ fino_a }) => moment < fino_a);
  return before ? { ...machine, ...before } : machine;
}

/** Whether a machine is a fryer. Its name decides only where it no longer exists. */
export const isFryer = (name: string, machine?: EquipmentType) =>
  machine ? machine === 'olio' : /friggi|fryer|olio/i.test(name);

const useOf = ({ deleted, active }: Equipment) => (deleted ? 0 : active ? 2 : 1);

/** The equipment that readings are taken of, by name. */
export const inUse = (equipment: EquipmentMap) =>
  Object.entries(equipment).filter(([, { active }]) => active);

export const addEquipment = (store: string, equipment: Partial<Equipment>) =>
  addNew(storeCollection(store, 'macchinari'), { ...equipment, creato_il: serverTimestamp() });

export const changeEquipment = (
  store: string,
  id: string,
  change: Partial<Equipment>,
  before?: ListedEquipment,
) => updateDoc(doc(equipmentOf(store), id), { ...change, ...limitsKept(change, before) });

/** The limits of before, where a change brings others. */
function limitsKept(change: Partial<Equipment>, before?: ListedEquipment) {
  if (!before || !LIMITS.some((limit) => Object.hasOwn(change, limit))) return {};
  const limits = Object.fromEntries(LIMITS.map((limit) => [limit, before[limit]]));
  return { limiti_precedenti: arrayUnion({ ...limits, fino_a: +storeNow() }) };
}

/**
 * Changes equipment that gets another name by it: the phases that ask for it go on asking, under that name, and its readings
 * stay those of a fryer.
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
      ...limitsKept(change, before),
      nomi_precedenti: arrayUnion(before.name),
    });
  });

export const moveEquipmentToTrash = (store: string, id: string) =>
  updateDoc(doc(storeCollection(store, 'macchinari'), id), { deleted: true, deletedAt: Timestamp.now() });

/** The equipment that was deleted in a store, as the server has it now. */
export async function readTrash(store: string): Promise<ListedEquipment[]> {
  const found = await readOnServer(select({ from: equipmentOf(store), where: [['deleted', '==', true]] }));
  return found.docs.map(withId);
}

/** What the machines in use of a store are called, as the server has them now; all of them, or those besides one. */
export async function readNamesInUse(store: string, besides?: string): Promise<Set<string>> {
  const found = await readOnServer(equipmentOf(store));
  const inUse = found.docs
    .map(withId)
    .filter(({ id, active, deleted }) => active && !deleted && id !== besides);
  return new Set(inUse.map(({ name }) => name));
}

/**
 * Brings deleted equipment back, and says whether it is in use again. Where another machine has its name by now it comes
 * back switched off: the staff are offered one of the two, and its limits would judge the other.
 */
export async function takeOutOfTrash(store: string, id: string, name: string): Promise<boolean> {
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
