import type { LinenItem, LinenRecord } from './linen-record';

/** One movement of linen, as its record tells it. */
export interface Movement {
  kind: string;
  /** Places, trimmed; empty where the record names none. */
  from: string;
  to: string;
  pieces: number;
  items: LinenItem[];
  /** What is thrown away was dirty. */
  isDirty: boolean;
  timestamp: number;
}

/** Old records tell the way in one text: "Da: Camera 101 ➡️ A: Lavanderia". */
const ARROWS = /➡\uFE0F?|->/g;

export function movementOf(record: LinenRecord): Movement {
  let [from = '', to = ''] = [record.mittente?.trim(), record.destinatario?.trim()];
  const way = record.macchinario ?? '';
  if ((!from || !to) && /➡|A:/.test(way)) {
    const [first = '', second = ''] = way.replace(ARROWS, '').split('A:');
    [from, to] = [first.replace(/da:/gi, '').trim(), second.trim()];
  }
  return {
    kind: record.esito,
    from,
    to,
    pieces: record.valore ?? 0,
    items: record.dettaglio_capi ?? [],
    isDirty: record.origine_scarto === 'SPORCO',
    timestamp: record.timestamp,
  };
}

/** Pieces by the names of the items. */
export type ItemCounts = Map<string, number>;

/** The linen of one place. No count falls below zero, so the items need not add up to the pieces. */
export interface PlaceStock {
  pulito: number;
  sporco: number;
  /** What it has declared thrown away or damaged. */
  scarti: number;
  /** Clean pieces that this outside laundry has given back today. */
  entratoEsterno: number;
  dettaglioPulito: ItemCounts;
  dettaglioSporco: ItemCounts;
  dettaglioScarti: ItemCounts;
}

const emptyPlace = (): PlaceStock => ({
  pulito: 0,
  sporco: 0,
  scarti: 0,
  entratoEsterno: 0,
  dettaglioPulito: new Map(),
  dettaglioSporco: new Map(),
  dettaglioScarti: new Map(),
});

const ITEMS_OF = {
  pulito: 'dettaglioPulito',
  sporco: 'dettaglioSporco',
  scarti: 'dettaglioScarti',
} as const;

type Load = Pick<Movement, 'pieces' | 'items'>;

function add(stock: PlaceStock, pile: keyof typeof ITEMS_OF, { pieces, items }: Load) {
  stock[pile] += pieces;
  const counts = stock[ITEMS_OF[pile]];
  for (const { nome, quantita } of items) counts.set(nome, (counts.get(nome) ?? 0) + quantita);
}

/** Takes a load off a pile, and gives what the pile lacked. */
function take(stock: PlaceStock, pile: keyof typeof ITEMS_OF, { pieces, items }: Load): Load {
  const counts = stock[ITEMS_OF[pile]];
  const lacking = {
    pieces: Math.max(0, pieces - stock[pile]),
    items: items.map(({ nome, quantita }) => ({
      nome,
      quantita: Math.max(0, quantita - (counts.get(nome) ?? 0)),
    })),
  };
  stock[pile] = Math.max(0, stock[pile] - pieces);
  for (const { nome, quantita } of items) counts.set(nome, Math.max(0, (counts.get(nome) ?? 0) - quantita));
  return lacking;
}

/** What the places of the records are. Names are compared without regard to case. */
export interface Places {
  isHub(name: string): boolean;
  isOutside(name: string): boolean;
}

export const isSamePlace = (one: string, other: string) =>
  one.trim().toLowerCase() === other.trim().toLowerCase();

/** Whoever washes linen and is neither the company's own laundry nor a store is an outside laundry. */
export function placesOf(hub: string, stores: string[]): Places {
  const known = new Set([hub, ...stores].map((name) => name.trim().toLowerCase()));
  return {
    // Where there is none, a record without a place is not its.
    isHub: (name) => hub.trim() !== '' && isSamePlace(name, hub),
    isOutside: (name) => !known.has(name.trim().toLowerCase()),
  };
}

/**
 * The linen of every place. All movements ever made, the oldest first, tell it, or the later ones with what the earlier ones
 * had come to. A store sends its used linen out of what it had received clean.
 */
export function linenStock(
  movements: Movement[],
  { isHub, isOutside }: Places,
  { today, unknown }: { today: Date; unknown: string },
  earlier: ReadonlyMap<string, PlaceStock> = new Map(),
): Map<string, PlaceStock> {
  const stocks = structuredClone(earlier) as Map<string, PlaceStock>;
  const stockOf = (name: string) => {
    const stock = stocks.get(name || unknown) ?? emptyPlace();
    stocks.set(name || unknown, stock);
    return stock;
  };
  for (const movement of movements) {
    const { kind, from, to, pieces, isDirty, timestamp } = movement;
    if (kind === 'SCARTO/DANNI') {
      take(stockOf(from), isDirty ? 'sporco' : 'pulito', movement);
      add(stockOf(from), 'scarti', movement);
    } else if (kind === 'SPORCO INVIATO') {
      // A hotel that is the company's laundry, too, has linen of its own, and sends more than had come to it.
      const own = isHub(from) ? take(stockOf(from), 'sporco', movement) : movement;
      take(stockOf(from), 'pulito', own);
      add(stockOf(to), 'sporco', movement);
    } else if (kind === 'PULITO RICEVUTO') {
      add(stockOf(to), 'pulito', movement);
      take(stockOf(from), isOutside(from) ? 'sporco' : 'pulito', movement);
      if (isOutside(from) && timestamp >= today.getTime()) stockOf(from).entratoEsterno += pieces;
    }
  }
  return stocks;
}

/** What the company's laundry has to send on: the dirty linen that has come, less what has gone. */
export function dirtyAtHub(movements: Movement[], hub: string): ItemCounts {
  const counts: ItemCounts = new Map();
  const add = (items: LinenItem[], sign: 1 | -1) => {
    for (const { nome, quantita } of items) counts.set(nome, (counts.get(nome) ?? 0) + sign * quantita);
  };
  for (const { kind, from, to, items } of movements) {
    if (kind !== 'SPORCO INVIATO') continue;
    if (isSamePlace(to, hub)) add(items, 1);
    if (isSamePlace(from, hub)) add(items, -1);
  }
  return counts;
}
