import type { Stock } from '../gasoil/stock';
import { type ConnectedCylinder, readAllGas, readGas } from '../gasoil/stock-record';
import { readMany } from '../ground/bulk';
import { type GroupRecord, readGroupRegister } from '../headoffice/register/group-record';
import {
  type Equipment,
  type EquipmentMap,
  readAllEquipmentWithDeleted,
  readEquipmentWithDeleted,
  withLimitsAt,
} from '../readings/equipment-record';
import { findConfigInMap } from '../register/register-record';
import { type StoreRecord, storeRecords } from '../stores/store-record';
import { type ListedTicket, readChangedTickets } from '../tickets/ticket-record';
import type { Choice } from './choices';

/** What the user wants to print: a kind of report, for one store or all, and its period. */
export interface ReportRequest {
  choice: Choice;
  /** A store, or "ALL". */
  store: string;
  from: Date;
  to: Date;
}

/** A record of the group register, with details of its store and its machine. */
export interface ReportedRecord extends GroupRecord {
  isRoom: boolean;
  /** The machine that was measured, even if it has been deleted. */
  machine?: Equipment;
}

export interface ReportedStore {
  name: string;
  record: StoreRecord;
  /** The store's equipment, including what has been deleted. */
  equipment: EquipmentMap;
  stock: Stock;
  connected: Record<string, ConnectedCylinder>;
}

export interface ReportData {
  isOfGroup: boolean;
  /** The records of the period, oldest first. */
  records: ReportedRecord[];
  /** Tickets whose last change was in the period; latest first. */
  tickets: ListedTicket[];
  /** The stores in the report, sorted by name. */
  stores: ReportedStore[];
}

/** Reports the progress, from 0 to 1. */
export type Progress = (share: number) => void;

const MEASURED: Choice[] = ['all', 'temperature', 'spa'];
const WITH_GAS: Choice[] = ['all', 'gas'];
const WITH_TICKETS: Choice[] = ['all', 'ticket'];

/** Reads the data for a report. The records come from the server, since the cache has only some of them. */
export async function readReportData(wanted: ReportRequest, progress: Progress): Promise<ReportData> {
  const { choice, store, from, to } = wanted;
  const isOfGroup = store === 'ALL';
  const [records, tickets, stores] = await Promise.all([
    choice === 'ticket' ? [] : readRecords(wanted, progress),
    WITH_TICKETS.includes(choice) ? readChangedTickets(from.getTime(), to.getTime()) : [],
    readStores(wanted),
  ]);
  const storesWithRecords = new Set(records.map(({ locale }) => locale));
  return {
    isOfGroup,
    records: withOrigin(records, new Map(stores.map((one) => [one.name, one]))),
    tickets: tickets.filter(({ locale }) => isOfGroup || locale === store),
    stores: stores.filter(({ name }) => !isOfGroup || choice === 'gas' || storesWithRecords.has(name)),
  };
}

async function readStores({ choice, store }: ReportRequest): Promise<ReportedStore[]> {
  const found = await readMany({ from: storeRecords() });
  const records = found
    .filter(({ id }) => store === 'ALL' || id === store)
    .sort((one, other) => one.id.localeCompare(other.id));
  const names = records.map(({ id }) => id);
  const read = store === 'ALL' ? ofGroup : ofStore;
  const [equipment, gas] = await Promise.all([
    MEASURED.includes(choice) ? read.equipment(names) : undefined,
    WITH_GAS.includes(choice) ? read.gas(names) : undefined,
  ]);
  return records.map(({ id: name, data: record }, place) => ({
    name,
    record,
    equipment: equipment?.[place] ?? {},
    ...(gas?.[place] ?? { stock: {}, connected: {} }),
  }));
}

/** Reads all stores with a few queries. The access rules refuse these queries to users who may see only some stores. */
const ofGroup = {
  equipment: async (names: string[]) => [...(await readAllEquipmentWithDeleted(names)).values()],
  gas: readAllGas,
};

const ofStore = {
  equipment: (names: string[]) =>
    Promise.all(names.map((name) => orUndefined(name, readEquipmentWithDeleted(name)))),
  gas: (names: string[]) => Promise.all(names.map((name) => orUndefined(name, readGas(name)))),
};

/** Resolves to `undefined` if a store's equipment or gas cannot be read, so that its records are still printed. */
const orUndefined = <Found>(store: string, reading: Promise<Found>) =>
  reading.catch((error) => void console.warn('No config for', store, error));

/**
 * The period is divided into this many parts, which are read in parallel: the server reads one while the device loads
 * another.
 */
const PARALLEL_READS = 4;

async function readRecords({ store, from, to }: ReportRequest, progress: Progress): Promise<GroupRecord[]> {
  const only = store === 'ALL' ? undefined : store;
  const length = Math.ceil((to.getTime() + 1 - from.getTime()) / PARALLEL_READS);
  const done: number[] = Array(PARALLEL_READS).fill(0);
  const readPart = async (part: number) => {
    const records: GroupRecord[] = [];
    const first = from.getTime() + part * length;
    const last = Math.min(to.getTime(), first + length - 1);
    for await (const portion of readGroupRegister(new Date(first), new Date(last), only)) {
      for (const record of portion) records.push(withoutPhoto(record));
      done[part] = (last - (portion.at(-1)?.timestamp ?? last)) / length;
      progress(done.reduce((sum, share) => sum + share, 0) / PARALLEL_READS);
    }
    return records.sort((one, other) => one.timestamp - other.timestamp);
  };
  const parts = await Promise.all(done.map((_, part) => readPart(part)));
  progress(1);
  return parts.flat();
}

/** Replaces a photo by "SI", which is all that is printed: thousands of photos would fill the memory. */
const withoutPhoto = (record: GroupRecord) => (record.foto ? Object.assign(record, { foto: 'SI' }) : record);

function withOrigin(
  records: GroupRecord[],
  stores: ReadonlyMap<string, Pick<ReportedStore, 'record' | 'equipment'>>,
): ReportedRecord[] {
  const machines = new Map<string, Equipment | undefined>();
  return records.map((record) => {
    const { locale, macchinario, operatore, esecutore = '' } = record;
    const store = stores.get(locale);
    const key = `${locale}\n${macchinario}`;
    if (!machines.has(key)) machines.set(key, findConfigInMap(macchinario, store?.equipment));
    const machine = machines.get(key);
    return Object.assign(record, {
      isRoom: store?.record.type === 'rooms',
      machine: machine && withLimitsAt(machine, record.timestamp),
      // Some older records have the operator in `esecutore`.
      operatore: operatore || esecutore,
    });
  });
}
