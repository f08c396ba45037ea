import type { LinenItem, LinenRecord } from './linen-record';

/** A linen movement, normalised from its record. */
export interface Movement {
  kind: string;
  /** The trimmed names of both places; empty if the record has none. */
  from: string;
  to: string;
  pieces: number;
  items: LinenItem[];
  /** Whether discarded linen was taken from the dirty stock. */
  isDirty: boolean;
  timestamp: number;
}

/** Old records name both places in one text: "Da: Camera 101 ➡️ A: Lavanderia". */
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

/** Number of pieces by item name. */
export type ItemCounts = Map<string, number>;

/** The linen of one place. Counts never go below zero, so the items may not add up to the total. */
export interface PlaceStock {
  pulito: number;
  sporco: number;
  /** Pieces reported as discarded or damaged. */
  scarti: number;
  /** Clean pieces that this outside laundry has returned today. */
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

/** Removes linen from a stock, and returns how much the stock lacked. */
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

/** Tells from a place's name whether it is the company's own laundry, or an outside one. Case does not matter. */
interface Places {
  isHub(name: string): boolean;
  isOutside(name: string): boolean;
}

export const isSamePlace = (one: string, other: string) =>
  one.trim().toLowerCase() === other.trim().toLowerCase();

/** A place that is neither the company's own laundry nor a store is an outside laundry. */
export function placesOf(hub: string, stores: string[]): Places {
  const known = new Set([hub, ...stores].map((name) => name.trim().toLowerCase()));
  return {
    // If the company has no laundry of its own, `hub` is empty: a place without a name must not match it.
    isHub: (name) => hub.trim() !== '' && isSamePlace(name, hub),
    isOutside: (name) => !known.has(name.trim().toLowerCase()),
  };
}

/**
 * Computes the linen of every place from all movements, oldest first. To add only later movements, pass the `earlier`
 * stocks.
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
      // The hub (the company's own laundry) sends its dirty stock first. Missing pieces are taken from its clean stock.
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

/** The dirty linen that the company's own laundry still has to send on: what it has received minus what it has sent. */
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
