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

/** What movements have come to, up to some moment: the later ones go on from there. */
export interface LinenBook {
  stocks: ReadonlyMap<string, PlaceStock>;
  /** How many dirty pieces each sender has sent to the company's laundry. */
  senders: ItemCounts;
  /** The last loads that came there, and the last clean ones that came back from outside; the latest first. */
  toHub: Movement[];
  fromOutside: Movement[];
}

export const EMPTY_BOOK: LinenBook = { stocks: new Map(), senders: new Map(), toHub: [], fromOutside: [] };

/** The places of the company, and when its day began. */
export interface Circumstances {
  hub: string;
  stores: string[];
  today: Date;
  /** What a place without a name is called. */
  unknown: string;
}

const MOST_LOADS = 4;

/** Books movements, the oldest first. */
export function booked(
  before: LinenBook,
  records: LinenRecord[],
  { hub, stores, ...circumstances }: Circumstances,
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
    [...loads.slice(-MOST_LOADS).reverse(), ...earlier].slice(0, MOST_LOADS);
  return {
    stocks: linenStock(movements, kinds, circumstances, before.stocks),
    senders,
    toHub: latest(toHub, before.toHub),
    fromOutside: latest(fromOutside, before.fromOutside),
  };
}

/** The linen of the company. */
export interface CompanyLinen extends Pick<LinenBook, 'toHub' | 'fromOutside'> {
  /** The company's own laundry: more than one where old records write its name in another way. */
  hub: ListedPlace[];
  /** In the order of their names: who is neither the company's own laundry nor an outside one. */
  stores: ListedPlace[];
  outside: ListedPlace[];
  /** All of them. */
  places: ListedPlace[];
  senders: [name: string, pieces: number][];
}

export function companyLinen(
  book: LinenBook,
  { hub, stores }: Pick<Circumstances, 'hub' | 'stores'>,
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

/** What the places of a book are taken for. Booked as something else, the same movements come to another stock. */
export function kindsIn({ stocks }: LinenBook, { hub, stores }: Pick<Circumstances, 'hub' | 'stores'>) {
  const { isHub, isOutside } = placesOf(hub, stores);
  return JSON.stringify([...stocks.keys()].map((name) => [name, isHub(name), isOutside(name)]));
}

type Pile = 'pulito' | 'sporco' | 'scarti' | 'entratoEsterno';
export const sumOf = (places: PlaceStock[], pile: Pile) =>
  places.reduce((sum, place) => sum + place[pile], 0);
