import type { LinenRecord } from '../../hotel/laundry/linen-record';
import {
  type ItemCounts,
  linenStock,
  type Movement,
  movementOf,
  type PlaceStock,
  placesOf,
} from '../../hotel/laundry/linen-stock';

type ListedPlace = PlaceStock & { name: string };

/** The linen stocks after all movements up to a moment. */
export interface LinenBook {
  stocks: ReadonlyMap<string, PlaceStock>;
  /** How many dirty pieces each sender has sent to the company's laundry. */
  senders: ItemCounts;
  /**
   * The last dirty linen sent to the company's laundry, and the last clean linen from outside laundries; newest first.
   */
  toHub: Movement[];
  fromOutside: Movement[];
}

export const EMPTY_BOOK: LinenBook = { stocks: new Map(), senders: new Map(), toHub: [], fromOutside: [] };

/** The company's own laundry (`hub`), the company's stores, and the start of today. */
export interface LinenContext {
  hub: string;
  stores: string[];
  today: Date;
  /** The name to show for a place without a name. */
  unknown: string;
}

const MAX_LOADS = 4;

/** Adds linen movements to the stocks. They must be sorted, oldest first. */
export function addMovements(
  before: LinenBook,
  records: LinenRecord[],
  { hub, stores, ...circumstances }: LinenContext,
): LinenBook {
  const kinds = placesOf(hub, stores);
  const movements = records.map(movementOf);
  const toHub = movements.filter(({ kind, to }) => kind === 'SPORCO INVIATO' && kinds.isHub(to));
  const fromOutside = movements.filter(
    ({ kind, from }) => kind === 'PULITO RICEVUTO' && kinds.isOutside(from),
  );
  const senders = new Map(before.senders);
  for (const { from, pieces } of toHub) senders.set(from, (senders.get(from) ?? 0) + pieces);
  const latest = (loads: Movement[], earlier: Movement[]) =>
    [...loads.slice(-MAX_LOADS).reverse(), ...earlier].slice(0, MAX_LOADS);
  return {
    stocks: linenStock(movements, kinds, circumstances, before.stocks),
    senders,
    toHub: latest(toHub, before.toHub),
    fromOutside: latest(fromOutside, before.fromOutside),
  };
}

export interface CompanyLinen extends Pick<LinenBook, 'toHub' | 'fromOutside'> {
  /** The company's own laundry. It has several entries if old records spell its name differently. */
  hub: ListedPlace[];
  /** All places with linen except laundries, sorted by name. */
  stores: ListedPlace[];
  outside: ListedPlace[];
  /** All places that have linen: stores and laundries. */
  places: ListedPlace[];
  senders: [name: string, pieces: number][];
}

export function companyLinen(
  book: LinenBook,
  { hub, stores }: Pick<LinenContext, 'hub' | 'stores'>,
): CompanyLinen {
  const kinds = placesOf(hub, stores);
  const places = inOrder(book.stocks).map(([name, stock]) => ({ name, ...stock }));
  return {
    hub: places.filter(({ name }) => kinds.isHub(name)),
    stores: places.filter(({ name }) => !kinds.isHub(name) && !kinds.isOutside(name)),
    outside: places.filter(({ name }) => !kinds.isHub(name) && kinds.isOutside(name)),
    places,
    senders: inOrder(book.senders).filter(([, pieces]) => pieces > 0),
    toHub: book.toHub,
    fromOutside: book.fromOutside,
  };
}

const inOrder = <T>(named: ReadonlyMap<string, T>) =>
  [...named].sort(([one], [other]) => (one < other ? -1 : 1));

/** Returns which places are laundries. If that changes, saved stocks are no longer valid. */
export function kindsIn({ stocks }: LinenBook, { hub, stores }: Pick<LinenContext, 'hub' | 'stores'>) {
  const { isHub, isOutside } = placesOf(hub, stores);
  return JSON.stringify([...stocks.keys()].map((name) => [name, isHub(name), isOutside(name)]));
}

type Pile = 'pulito' | 'sporco' | 'scarti' | 'entratoEsterno';
export const sumOf = (places: PlaceStock[], pile: Pile) =>
  places.reduce((sum, place) => sum + place[pile], 0);
