import { type DocumentReference, doc, type Transaction } from 'firebase/firestore';
import { follow } from '../ground/listeners';
import { asLine, asMap, asNumber, readAs, settle } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { spoken } from '../shell/dictionary';
import { storeCollection } from '../stores/store-record';
import {
  type Cylinder,
  type EmptyCylinder,
  type Stock,
  type StockEntry,
  tanksOf,
  withoutFull,
} from './stock';

/*
 * The stock of gases, and the one way to change it. Several people take cylinders from one warehouse at once: so every
 * operation reads the stock afresh on the server, changes it, and writes with it all that tells of it. Either all of
 * that is stored, or nothing, and whoever asked for it hears why.
 */

const MOST_UNKNOWN_EMPTIES = 1000;

const cylindersFrom = (stored: unknown): EmptyCylinder[] =>
  (Array.isArray(stored) ? stored : []).filter(asMap).map((cylinder) =>
    settle<EmptyCylinder>(cylinder, {
      lotto: asLine,
      scadenza: asLine,
      matricola: asLine,
      data_consegna: asNumber,
      locale_origine: asLine,
    }),
  );

const entryFrom = (stored: object): StockEntry =>
  settle<StockEntry>(stored, {
    pieni: cylindersFrom,
    vuoti_list: cylindersFrom,
    vuoti: (count) => Math.min(Math.trunc(asNumber(count) ?? 0), MOST_UNKNOWN_EMPTIES),
    max_kg: asNumber,
    current_kg: asNumber,
  });

const gasConfig = (store: string, name: string) => doc(storeCollection(store, 'gas_config'), name);

const stockOf = (store: string): DocumentReference<Stock> =>
  gasConfig(store, 'giacenze').withConverter(
    readAs<Stock>((stored) =>
      Object.fromEntries(
        Object.entries(stored)
          .filter(([, entry]) => asMap(entry))
          .map(([name, entry]) => [name, entryFrom(entry)]),
      ),
    ),
  );

/** Follows the stock of a store, in a slot. */
export const followStock = (slot: string, store: string, show: (stock: Stock) => void) =>
  follow(slot, stockOf(store), (found) => show(found.data() ?? {}));

/** The cylinder that each dispensing point is connected to, by the point's name. */
export interface ConnectedCylinder extends Pick<Cylinder, 'lotto' | 'matricola' | 'data_consegna'> {
  tipo_gas: string;
  timestamp: number;
  operatore: string;
}

export const connectedOf = (store: string): DocumentReference<Record<string, ConnectedCylinder>> =>
  gasConfig(store, 'in_uso').withConverter(readAs((stored) => stored));

export const followConnected = (
  store: string,
  show: (connected: Record<string, ConnectedCylinder>) => void,
) => follow('unsubGasInUso', connectedOf(store), (found) => show(found.data() ?? {}));

/**
 * Changes the stock of a store as one step of a transaction, which has read all else that it needs before. Of a served
 * store only the tanks are kept: what is left there of earlier cylinders goes.
 */
export async function changeStock(
  transaction: Transaction,
  store: string,
  change: (stock: Stock) => Stock,
  tanksOnly = false,
) {
  const stock = change((await transaction.get(stockOf(store))).data() ?? {});
  transaction.set(stockOf(store), tanksOnly ? tanksOf(stock) : stock);
}

/** Changes what there is of one gas. */
export const changeEntry = (
  transaction: Transaction,
  store: string,
  gas: string,
  change: (entry: StockEntry | undefined) => StockEntry,
  tanksOnly = false,
) => changeStock(transaction, store, (stock) => ({ ...stock, [gas]: change(stock[gas]) }), tanksOnly);

/** The entry as a change has left it, or a clear word that it cannot be done any more. */
export function orChanged(entry: StockEntry | null): StockEntry {
  if (entry) return entry;
  throw new Error(
    spoken(
      'nel frattempo la giacenza è cambiata. Controlla le bombole e riprova.',
      'the stock has changed meanwhile. Check the cylinders and try again.',
    ),
  );
}

/** Adds a gas, or a tank; `false` where there is one of that name already. */
export const addGas = (store: string, gas: string, entry: StockEntry, tanksOnly: boolean) =>
  changeOnServer(async (transaction) => {
    let isNew = true;
    const add = (stock: Stock) => {
      isNew = !Object.hasOwn(stock, gas);
      return isNew ? { ...stock, [gas]: entry } : stock;
    };
    await changeStock(transaction, store, add, tanksOnly);
    return isNew;
  });

/** Takes a gas with all that there is of it out of the stock. */
export const removeGas = (store: string, gas: string) =>
  changeOnServer((transaction) => changeStock(transaction, store, ({ [gas]: _, ...rest }) => rest));

/** Takes out a full cylinder that was entered by mistake. */
export const removeFull = (store: string, gas: string, cylinder: Cylinder) =>
  changeOnServer((transaction) =>
    changeEntry(transaction, store, gas, (entry) => orChanged(withoutFull(entry, cylinder))),
  );
