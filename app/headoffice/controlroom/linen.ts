import type { LinenRecord } from '../../hotel/laundry/linen-record';
import {
  type ItemCounts,
  linenStock,
  type Movement,
  movementOf,
  type PlaceStock,
  type Places,
  placesOf,
} from '../../hotel/laundry/linen-stock';

type ListedPlace = PlaceStock & { name: string };

/** The linen of the company, as all movements tell it. */
export interface CompanyLinen {
  /** The company's own laundry: more than one where old records write its name in another way. */
  hub: ListedPlace[];
  /** In the order of their names: who is neither the company's own laundry nor an outside one. */
  stores: ListedPlace[];
  outside: ListedPlace[];
  /** All of them. */
  places: ListedPlace[];
  /** Dirty linen that came to the company's laundry, and clean linen that came back from outside; the latest first. */
  toHub: Movement[];
  fromOutside: Movement[];
}

export function companyLinen(
  records: LinenRecord[],
  { hub, stores, today, unknown }: { hub: string; stores: string[]; today: Date; unknown: string },
): CompanyLinen {
  const kinds: Places = placesOf(hub, stores);
  const movements = records.map(movementOf);
  const places = [...linenStock(movements, kinds, { today, unknown })]
    .map(([name, stock]) => ({ name, ...stock }))
    .sort((one, other) => (one.name < other.name ? -1 : 1));
  const latest = (belongs: (movement: Movement) => boolean) => movements.filter(belongs).reverse();
  return {
    hub: places.filter(({ name }) => kinds.isHub(name)),
    stores: places.filter(({ name }) => !kinds.isHub(name) && !kinds.isOutside(name)),
    outside: places.filter(({ name }) => !kinds.isHub(name) && kinds.isOutside(name)),
    places,
    toHub: latest(({ kind, to }) => kind === 'SPORCO INVIATO' && kinds.isHub(to)),
    fromOutside: latest(({ kind, from }) => kind === 'PULITO RICEVUTO' && kinds.isOutside(from)),
  };
}

type Pile = 'pulito' | 'sporco' | 'scarti' | 'entratoEsterno';
export const sumOf = (places: PlaceStock[], pile: Pile) =>
  places.reduce((sum, place) => sum + place[pile], 0);

/** How many pieces each sender has sent, by name. */
export function piecesBySender(movements: Movement[]): [sender: string, pieces: number][] {
  const senders: ItemCounts = new Map();
  for (const { from, pieces } of movements) senders.set(from, (senders.get(from) ?? 0) + pieces);
  return [...senders].filter(([, pieces]) => pieces > 0).sort(([one], [other]) => (one < other ? -1 : 1));
}
