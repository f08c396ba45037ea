import { without } from '../ground/list-changes';
import { asStartTime, isUnknown } from '../ground/stored';

/** The data that identify a cylinder. Cylinders that were entered together have the same data. */
export interface Cylinder {
  lotto?: string;
  /** A calendar day, YYYY-MM-DD. */
  scadenza?: string | null;
  matricola?: string | null;
  /** Noon of the delivery day, in epoch ms. */
  data_consegna?: number | null;
}

/** An empty cylinder that waits to go back to its supplier. */
export interface EmptyCylinder extends Cylinder {
  /** The store that has used the cylinder up. */
  locale_origine?: string;
  data_scarico?: number;
}

/** The stock of one gas: returnable cylinders, or the level of a fixed tank. */
export interface StockEntry {
  pieni?: Cylinder[];
  vuoti_list?: EmptyCylinder[];
  /** Number of older empty cylinders, of which no details were recorded. */
  vuoti?: number;
  is_bulk?: boolean;
  max_kg?: number;
  current_kg?: number;
}

/** A store's stock of gases. The keys are the names that users have typed for the gases. */
export type Stock = Record<string, StockEntry>;

/** Whether a gas of this name comes in a fixed tank. */
export const checkIsBulk = (name: string) => /bulk|fisso|cisterna|serbatoio/i.test(name);

export const isTank = (name: string, entry: StockEntry) => entry.is_bulk === true || checkIsBulk(name);

const only = (stock: Stock, wanted: (name: string, entry: StockEntry) => boolean): Stock =>
  Object.fromEntries(Object.entries(stock).filter(([name, entry]) => wanted(name, entry)));

export const tanksOf = (stock: Stock) => only(stock, isTank);

/** What a store sees if another one supplies its cylinders: the other store's cylinders, and its own tanks. */
export const visibleStock = (own: Stock, serving: Stock): Stock => ({
  ...only(serving, (name, entry) => !isTank(name, entry)),
  ...tanksOf(own),
});

/** The entries of a map sorted by name, in the order of character codes: capitals first. */
export const inOrder = <T>(map: Record<string, T>): [name: string, T][] =>
  Object.entries(map).sort(([one], [other]) => (one < other ? -1 : 1));

// Cylinders

/** An empty cylinder without details: older stocks contain only the number of empty cylinders. */
export const UNKNOWN_EMPTY: EmptyCylinder = { lotto: 'N/D', locale_origine: 'Storico', data_consegna: null };

/** Returns the empty cylinders of a gas. If only their number is known, the list contains `unknown` for each. */
export const emptiesOf = (
  { vuoti_list = [], vuoti = 0 }: StockEntry,
  unknown: EmptyCylinder = UNKNOWN_EMPTY,
): EmptyCylinder[] =>
  vuoti_list.length || isUnknown(vuoti) || vuoti < 1 ? vuoti_list : Array(vuoti).fill(unknown);

/**
 * Returns the stock of a gas with a new list of empty cylinders. The list replaces the older count `vuoti`, which
 * becomes 0, or stays `NaN` if it was unreadable.
 */
const withEmpties = (entry: StockEntry, empties: EmptyCylinder[]): StockEntry => ({
  ...entry,
  vuoti_list: empties,
  vuoti: isUnknown(entry.vuoti) ? Number.NaN : 0,
});

/** Returns a gas's stock with these full cylinders added at the end. */
export const withFull = (entry: StockEntry = { vuoti: 0 }, cylinders: Cylinder[]): StockEntry => ({
  ...entry,
  pieni: [...(entry.pieni ?? []), ...cylinders],
});

/** Returns a gas's stock without one full cylinder that equals `cylinder`, or `null` if there is none. */
export function withoutFull(entry: StockEntry | undefined, cylinder: Cylinder): StockEntry | null {
  const full = entry?.pieni ?? [];
  const rest = without(full, cylinder, -1);
  return rest.length < full.length ? { ...entry, pieni: rest } : null;
}

/** Returns the record of a cylinder that is now empty. */
export const emptied = (
  { lotto = '', scadenza = null, matricola = null, data_consegna = null }: Cylinder,
  locale_origine: string,
  data_scarico: number,
): EmptyCylinder => ({ lotto, scadenza, matricola, data_consegna, locale_origine, data_scarico });

/** Stored in place of an empty cylinder's lot number if that is unknown. */
export const UNKNOWN_LOT = 'N/D (Storico)';

/**
 * Adds an empty cylinder to a gas's stock, and returns the new stock. If only the number of earlier ones was stored,
 * they are now listed one by one.
 */
export const withEmpty = (entry: StockEntry, empty: EmptyCylinder, store: string): StockEntry =>
  withEmpties(entry, [
    ...emptiesOf(entry, { lotto: UNKNOWN_LOT, locale_origine: store, data_consegna: null }),
    empty,
  ]);

/**
 * Removes the empty cylinder that the replacement at `moment` has left in the store. If the supplier has already
 * collected it, removes the last empty cylinder of the gas `changed` instead.
 */
export function withoutEmptyOf(stock: Stock, changed: string, moment: number): Stock {
  const isOwn = ({ data_scarico }: EmptyCylinder) => data_scarico === moment;
  const gas = Object.keys(stock).find((name) => stock[name]!.vuoti_list?.some(isOwn)) ?? changed;
  const entry = stock[gas];
  if (!entry) return stock;
  const empties = emptiesOf(entry);
  const rest = empties.length ? empties.toSpliced(empties.findLastIndex(isOwn), 1) : empties;
  return { ...stock, [gas]: withEmpties(entry, rest) };
}

/** Returns a gas's stock without these empty cylinders, or `null` if one of them is already gone. */
export function withoutEmpties(entry: StockEntry | undefined, gone: EmptyCylinder[]): StockEntry | null {
  const empties = emptiesOf(entry ?? {});
  const rest = gone.reduce((left, empty) => without(left, empty, -1), empties);
  return rest.length === empties.length - gone.length ? withEmpties(entry ?? {}, rest) : null;
}

const DAY = 24 * 60 * 60 * 1000;

/** Whole days for which a cylinder has been held; `null` if unknown. */
export function daysHeld({ data_consegna }: Cylinder, now: number): number | null {
  const since = asStartTime(data_consegna);
  return since === undefined ? null : Math.floor(Math.abs(now - since) / DAY);
}

// Tanks

const wholeOr = (number: number | undefined, other: number) => Math.trunc(number ?? 0) || other;

/** A tank's capacity in kg: 100 by default, `NaN` if it cannot be read. */
export const capacityOf = ({ max_kg }: StockEntry) =>
  isUnknown(max_kg) ? Number.NaN : Math.max(0, wholeOr(max_kg, 0)) || 100;

/** A tank's level in kg; `NaN` if it cannot be read. The next gauge reading corrects it. */
export const levelOf = ({ current_kg }: StockEntry) =>
  isUnknown(current_kg) ? Number.NaN : wholeOr(current_kg, 0);

/** The free space in a tank, in kg; `NaN` if the capacity or the level cannot be read. */
export const roomIn = (tank: StockEntry) => Math.max(0, capacityOf(tank) - levelOf(tank));

/** A level in whole percent of the capacity. */
export const percentFull = (level: number, capacity: number) =>
  capacity > 0 ? Math.min(100, Math.round((level / capacity) * 100)) : 0;
