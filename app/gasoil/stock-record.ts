import { type DocumentData, type DocumentReference, doc, type Transaction } from 'firebase/firestore';
import { readAllOfEach } from '../ground/all-stores';
import { type Row, readManyOnServer } from '../ground/bulk';
import { follow } from '../ground/listeners';
import {
  asEntries,
  asEntry,
  asLine,
  asMap,
  asMapOf,
  asMeasure,
  asMoment,
  changeableRecord,
  filled,
  type Kinds,
  readAs,
  settle,
} from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { spoken } from '../shell/dictionary';
import { storeCollection, storeRecord } from '../stores/store-record';
import { type GasStore, gasStoreFrom } from './gas-store';
import {
  type Cylinder,
  type EmptyCylinder,
  isTank,
  type Stock,
  type StockEntry,
  tanksOf,
  withoutFull,
} from './stock';

/*
 * Only this module reads and changes the stored stock of gases. Several users may take cylinders from one warehouse at
 * the same time, so each change is a transaction.
 */

const MAX_UNKNOWN_EMPTIES = 1000;

const cylinderFrom = (stored: unknown) =>
  asEntry<EmptyCylinder>(stored, {
    lotto: asLine,
    scadenza: asLine,
    matricola: asLine,
    data_consegna: asMoment,
    locale_origine: asLine,
  });

const LISTS = { pieni: cylinderFrom, vuoti_list: cylinderFrom };

const entryFrom = (stored: object): StockEntry =>
  settle<StockEntry>(filled(stored), {
    pieni: (cylinders) => asEntries(cylinders, cylinderFrom),
    vuoti_list: (cylinders) => asEntries(cylinders, cylinderFrom),
    vuoti: (count) => Math.min(Math.trunc(asMeasure(count) ?? 0), MAX_UNKNOWN_EMPTIES),
    max_kg: asMeasure,
    current_kg: asMeasure,
  });

const gasConfig = (store: string, name: string) => doc(gasConfigs(store), name);

const stockFrom = (stored: DocumentData): Stock =>
  asMapOf(stored, (entry) => asMap(entry) && entryFrom(entry as object));

const stockOf = (store: string): DocumentReference<Stock> =>
  gasConfig(store, 'giacenze').withConverter(readAs(stockFrom));

export const followStock = (slot: string, store: string, show: (stock: Stock) => void) =>
  follow(slot, stockOf(store), (found) => show(found.data() ?? {}));

/** A cylinder that is connected to a dispensing point. */
export interface ConnectedCylinder extends Cylinder {
  tipo_gas: string;
  timestamp: number;
  operatore: string;
}

export const connectedOf = (store: string): DocumentReference<Record<string, ConnectedCylinder>> =>
  gasConfig(store, 'in_uso').withConverter(readAs(connectedFrom));

const CONNECTED = {
  tipo_gas: asLine,
  lotto: asLine,
  scadenza: asLine,
  matricola: asLine,
  operatore: asLine,
  timestamp: asMoment,
  data_consegna: asMoment,
} as Kinds<ConnectedCylinder>;

const connectedFrom = (stored: DocumentData) =>
  asMapOf(stored, (cylinder) => asEntry<ConnectedCylinder>(cylinder, CONNECTED));

export const followConnected = (
  store: string,
  show: (connected: Record<string, ConnectedCylinder>) => void,
) => follow('unsubGasInUso', connectedOf(store), (found) => show(found.data() ?? {}));

const gasConfigs = (store: string) => storeCollection<DocumentData>(store, 'gas_config');

/** Reads a store's stock of gases, and its connected cylinders. */
export const readGas = async (store: string) => gasFrom(await readManyOnServer({ from: gasConfigs(store) }));

/** Reads the gases of all stores. Only for users who may see the whole company. */
export const readAllGas = async (stores: string[]) =>
  (await readAllOfEach(stores.map(gasConfigs))).map(gasFrom);

function gasFrom(found: Row<DocumentData>[]) {
  const named = (name: string) => found.find(({ id }) => id === name)?.data ?? {};
  return {
    stock: stockFrom(named('giacenze')),
    connected: connectedFrom(named('in_uso')),
  };
}

/**
 * Changes a store's stock within a transaction. Call it after all other reads: a transaction cannot read after a write.
 */
export async function changeStock(transaction: Transaction, store: string, change: (stock: Stock) => Stock) {
  const record = gasConfig(store, 'giacenze');
  const stored = (await transaction.get(record)).data() ?? {};
  const gases = Object.entries(stored).map(([name, gas]) => ({
    name,
    gas,
    read: asMap(gas) && changeableRecord(gas, entryFrom(gas), LISTS),
  }));
  const before = Object.fromEntries(gases.flatMap(({ name, read }) => (read ? [[name, read.record]] : [])));
  const after = change(before);
  const unreadable = gases.filter(({ read }) => !read).map(({ name, gas }) => [name, gas]);
  const changed = Object.entries(after).map(([name, entry]) => {
    const read = gases.find((one) => one.name === name)?.read;
    return [name, read ? read.storedAs(entry) : entry];
  });
  transaction.set(record, Object.fromEntries([...unreadable, ...changed]));
}

/** Reads a store's current record: an open screen may not know which store supplies the cylinders now. */
export const currentStore = async (transaction: Transaction, name: string): Promise<GasStore> =>
  gasStoreFrom(name, (await transaction.get(storeRecord(name))).data()?.features ?? {});

/** The error for an outdated screen: the store no longer uses the stock that the screen shows. */
export const warehouseChangedError = () =>
  new Error(
    spoken(
      'nel frattempo è cambiato il magazzino da cui arrivano le bombole. Aggiorna la schermata e riprova.',
      'the warehouse that the cylinders come from has changed meanwhile. Refresh the screen and try again.',
    ),
  );

/** Changes a store's own stock of one gas. If another store supplies cylinders, only tanks are kept in this stock. */
export async function changeOwnGas(
  transaction: Transaction,
  name: string,
  gas: string,
  change: (entry: StockEntry | undefined) => StockEntry,
) {
  const { isServed } = await currentStore(transaction, name);
  await changeStock(transaction, name, (stock) => {
    const own = isServed ? tanksOf(stock) : stock;
    const entry = change(own[gas]);
    if (isServed && !isTank(gas, entry)) throw warehouseChangedError();
    return { ...own, [gas]: entry };
  });
}

/** Returns the gas's stock. If it is `null`, throws an error saying that the stock has changed meanwhile. */
export function requireEntry(entry: StockEntry | null): StockEntry {
  if (entry) return entry;
  throw new Error(
    spoken(
      'nel frattempo la giacenza è cambiata. Controlla le bombole e riprova.',
      'the stock has changed meanwhile. Check the cylinders and try again.',
    ),
  );
}

/** Adds a gas or a tank. Returns `false` if the name already exists. */
export const addGas = (store: string, gas: string, entry: StockEntry) =>
  changeOnServer(
    async (transaction) => {
      let isNew = true;
      await changeOwnGas(transaction, store, gas, (present) => {
        isNew = !present;
        return present ?? entry;
      });
      return isNew;
    },
    ['new gas', store, gas, entry],
  );

/** Removes a gas and all its cylinders from the stock. */
export const removeGas = (store: string, gas: string) =>
  changeOnServer((transaction) => changeStock(transaction, store, ({ [gas]: _, ...rest }) => rest));

/** Removes a full cylinder that was entered by mistake. */
export const removeFull = (store: string, gas: string, cylinder: Cylinder) =>
  changeOnServer(
    (transaction) =>
      changeOwnGas(transaction, store, gas, (entry) => requireEntry(withoutFull(entry, cylinder))),
    ['no cylinder', store, gas, cylinder],
  );
