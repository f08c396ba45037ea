import { without } from '../ground/list-changes';
import { asStartTime, isUnknown } from '../ground/stored';

/** A cylinder with all that tells it from others. Two of one delivery without serial numbers are the same. */
export interface Cylinder {
  lotto?: string;
  /** A calendar day, YYYY-MM-DD. */
  scadenza?: string | null;
  matricola?: string | null;
  /** Noon of the day on which it was delivered, in epoch milliseconds. */
  data_consegna?: number | null;
}

/** A cylinder that waits to go back to its supplier. */
export interface EmptyCylinder extends Cylinder {
  /** The store that has used it up. */
  locale_origine?: string;
  data_scarico?: number;
}

/** What there is of one gas: returnable cylinders, or the level of a fixed tank. */
export interface StockEntry {
  pieni?: Cylinder[];
  vuoti_list?: EmptyCylinder[];
  /** How many empties there are of which nothing else is known, from earlier years. */
  vuoti?: number;
  is_bulk?: boolean;
  max_kg?: number;
  current_kg?: number;
}

/** The gases of a store by their names, as somebody has typed them. */
export type Stock = Record<string, StockEntry>;

/** Whether a gas of this name comes in a fixed tank. */
export const checkIsBulk = (name: string) => /bulk|fisso|cisterna|serbatoio/i.test(name);

export const isTank = (name: string, entry: StockEntry) => entry.is_bulk === true || checkIsBulk(name);

const only = (stock: Stock, wanted: (name: string, entry: StockEntry) => boolean): Stock =>
  Object.fromEntries(Object.entries(stock).filter(([name, entry]) => wanted(name, entry)));

export const tanksOf = (stock: Stock) => only(stock, isTank);

/** What a served store sees: the cylinders of the store that serves it, and its own tanks. */
export const seenFrom = (own: Stock, serving: Stock): Stock => ({
  ...only(serving, (name, entry) => !isTank(name, entry)),
  ...tanksOf(own),
});

/** In the order of their character codes: capitals come first. */
export const inOrder = <T>(map: Record<string, T>): [name: string, T][] =>
  Object.entries(map).sort(([one], [other]) => (one < other ? -1 : 1));

// Cylinders

/** An empty of which only the number was kept. */
export const UNKNOWN_EMPTY: EmptyCylinder = { lotto: 'N/D', locale_origine: 'Storico', data_consegna: null };

/** The empties one by one. */
export const emptiesOf = (
  { vuoti_list = [], vuoti = 0 }: StockEntry,
  unknown: EmptyCylinder = UNKNOWN_EMPTY,
): EmptyCylinder[] =>
  vuoti_list.length || isUnknown(vuoti) || vuoti < 1 ? vuoti_list : Array(vuoti).fill(unknown);

/** Those of earlier years are listed now; a number that nobody can read stays beside the list. */
const withEmpties = (entry: StockEntry, empties: EmptyCylinder[]): StockEntry => ({
  ...entry,
  vuoti_list: empties,
  vuoti: isUnknown(entry.vuoti) ? Number.NaN : 0,
});

/** The entry with more full cylinders, the latest at the end. */
export const withFull = (entry: StockEntry = { vuoti: 0 }, cylinders: Cylinder[]): StockEntry => ({
  ...entry,
  pieni: [...(entry.pieni ?? []), ...cylinders],
});

/** The entry without a full cylinder; `null` where there is none like it any more. */
export function withoutFull(entry: StockEntry | undefined, cylinder: Cylinder): StockEntry | null {
  const full = entry?.pieni ?? [];
  const rest = without(full, cylinder, -1);
  return rest.length < full.length ? { ...entry, pieni: rest } : null;
}

/** What is left of a cylinder that a store has used up. */
export const emptied = (
  { lotto = '', scadenza = null, matricola = null, data_consegna = null }: Cylinder,
  locale_origine: string,
  data_scarico: number,
): EmptyCylinder => ({ lotto, scadenza, matricola, data_consegna, locale_origine, data_scarico });

/** The lot of an empty of which nobody knows anything. */
export const UNKNOWN_LOT = 'N/D (Storico)';

/** The entry with one more empty at the end. Those from earlier years are listed with it, under the store they lie in. */
export const withEmpty = (entry: StockEntry, empty: EmptyCylinder, store: string): StockEntry =>
  withEmpties(entry, [
    ...emptiesOf(entry, { lotto: UNKNOWN_LOT, locale_origine: store, data_consegna: null }),
    empty,
  ]);

/**
 * The stock without the empty that a change has left at some moment, of whatever gas it was. Where that one has gone back to
 * its supplier already, the last one of the changed gas stands for it.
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

/** The entry without the given empties, whatever has come since; `null` where one of them is gone already. */
export function withoutEmpties(entry: StockEntry | undefined, gone: EmptyCylinder[]): StockEntry | null {
  const empties = emptiesOf(entry ?? {});
  const rest = gone.reduce((left, empty) => without(left, empty, -1), empties);
  return rest.length === empties.length - gone.length ? withEmpties(entry ?? {}, rest) : null;
}

const DAY = 24 * 60 * 60 * 1000;

/** For how many whole days a cylinder has been held, for which its supplier takes rent; `null` where nobody knows. */
export function daysHeld({ data_consegna }: Cylinder, now: number): number | null {
  const since = asStartTime(data_consegna);
  return since === undefined ? null : Math.floor(Math.abs(now - since) / DAY);
}

// Tanks

const wholeOr = (number: number | undefined, other: number) => Math.trunc(number ?? 0) || other;

/** How many kilograms a tank takes; unknown where that cannot be read. */
export const capacityOf = ({ max_kg }: StockEntry) =>
  isUnknown(max_kg) ? Number.NaN : Math.max(0, wholeOr(max_kg, 0)) || 100;

/** Unknown where it cannot be read: the next look at the gauge tells. */
export const levelOf = ({ current_kg }: StockEntry) =>
  isUnknown(current_kg) ? Number.NaN : wholeOr(current_kg, 0);

/** Unknown as well where one of the two is. */
export const roomIn = (tank: StockEntry) => Math.max(0, capacityOf(tank) - levelOf(tank));

/** How full something is, in whole percent. */
export const share = (level: number, capacity: number) =>
  capacity > 0 ? Math.min(100, Math.round((level / capacity) * 100)) : 0;
