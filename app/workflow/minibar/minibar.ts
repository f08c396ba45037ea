import type { Product } from '../../goods/product-record';
import { OLDEST_DAY } from '../../register/period';
import type { RegisterRow } from '../../register/register-record';
import type { AskedProduct } from '../signing/phase-tasks';

/** What tells the pieces of a product apart when one has to be recalled. */
export interface Lot {
  lotto: string;
  /** Expiry day, YYYY-MM-DD. */
  scadenza: string;
}

/** Nothing in a kitchen expires in the year 527: somebody has not typed to the end. */
export const hasExpiry = ({ scadenza }: Pick<Lot, 'scadenza'>) => scadenza >= OLDEST_DAY;

export const hasLot = (piece: Lot) => piece.lotto.trim() !== '' && hasExpiry(piece);

/** One piece, as it stands while somebody sees to the fridge. */
export interface MinibarLot extends Lot {
  /** The guest has taken it. */
  consumed: boolean;
  /** It has been put in just now. */
  isNew: boolean;
  /** Its lot or expiry was missing when somebody tried to sign. */
  error?: boolean;
}

export interface MinibarProduct {
  /** How many pieces the full fridge holds. */
  maxQty: number;
  code: string;
  lots: MinibarLot[];
}

/** A product, and what it was called before. */
export type Named = Pick<Product, 'name' | 'nomi_precedenti'>;

/** The fridge of the open room, by the names of its products. */
export type Minibar = Record<string, MinibarProduct>;

/** The lots in a fridge, and what its guest has to pay for, as the record of the room keeps them. */
export type Inventory = Record<string, Lot[]>;
export type Bill = Record<string, Charge>;

export interface Charge {
  code: string;
  qty: number;
  /** What somebody has written in place of a number. It is owed beside the pieces that can be counted. */
  unread?: string;
}

/** A room's minibar at one moment, and whose it was. */
export interface Fridge {
  inventory: Inventory;
  bill: Bill;
  /** When somebody looks at it, in epoch milliseconds; not said by what was begun long ago. */
  seenAt?: number;
  /** Who pays for what is missing, if he has left. Else it is the guest who stays, and has the current bill. */
  departedPayer?: string;
  /** When a guest left last, in epoch milliseconds. */
  leftAt?: number;
  /** What was found after a guest had left. */
  departed?: Departed[];
}

export interface Departed {
  ospite: string;
  consumo: Bill;
}

/** Whether nobody has left since: whoever leaves takes the bill along. */
export const isSameGuest = (before: Fridge, now: Fridge) =>
  before.leftAt === now.leftAt &&
  Object.keys(before.bill).every((name) => charged(before.bill, name) <= charged(now.bill, name));

/** Whether nobody has entered anything of a fridge since somebody has seen it. Refilled from the same lot, it looks the same. */
export const isAsSeen = (before: Fridge, now: Fridge) =>
  Object.keys({ ...before.inventory, ...now.inventory }).every(
    (name) =>
      areSame(own(before.inventory, name), own(now.inventory, name)) &&
      owed(before, name) === owed(now, name),
  );

/** How many pieces of a product are charged in a room, to whomever. */
const owed = ({ bill, departed = [] }: Fridge, name: string) =>
  [bill, ...departed.map(({ consumo }) => consumo)].reduce((sum, one) => sum + charged(one, name), 0);

const charged = (bill: Bill, name: string) => own(bill, name)?.qty ?? 0;

/** What is kept by the names of products, by those that they have now. */
export const byNamesOfNow = <T>(kept: Record<string, T>, products: readonly Named[]): Record<string, T> =>
  Object.fromEntries(
    Object.entries(kept).map(([name, one]) => {
      const isOfNow = products.some((product) => product.name === name);
      const renamed = products.find(
        (product) => product.nomi_precedenti?.includes(name) && !Object.hasOwn(kept, product.name),
      );
      return [(!isOfNow && renamed?.name) || name, one];
    }),
  );

/**
 * The fridge as the record of the room and the draft of the phase have it: what somebody has begun to enter stays. Only
 * products of the room's list are shown, and so only they are signed.
 */
export function minibarOf(products: readonly AskedProduct[], inventory: Inventory, draft: Minibar = {}) {
  const [stored, begun] = [byNamesOfNow(inventory, products), byNamesOfNow(draft, products)];
  return Object.fromEntries(
    products.map(({ name, code, qty }): [string, MinibarProduct] => {
      const known = (own(stored, name) ?? []).map((lot) => ({
        ...plain(lot),
        consumed: false,
        isNew: false,
      }));
      return [name, { maxQty: qty, code, lots: own(begun, name)?.lots ?? known }];
    }),
  );
}

export const inFridge = ({ lots }: MinibarProduct) => lots.filter(({ consumed }) => !consumed);

export const isFull = (product: MinibarProduct) => inFridge(product).length >= product.maxQty;

/** Marks what lacks its lot or its expiry, and says whether anything does. */
export function markIncomplete(minibar: Minibar): boolean {
  const present = Object.values(minibar).flatMap(inFridge);
  for (const lot of present) lot.error = !hasLot(lot);
  return present.some(({ error }) => error);
}

/**
 * What somebody has entered, for the pieces that lay in the fridge. Without a network a phone remembers those from before a
 * colleague saw to it. As many are missing as were marked, less those that the colleague has charged and not refilled.
 */
export const asFound = (minibar: Minibar, before: Fridge, now: Fridge): Minibar =>
  Object.fromEntries(
    Object.entries(minibar).map(([name, product]) => {
      const [known = [], there = []] = [before, now].map(({ inventory }) => own(inventory, name));
      if (areSame(known, there)) return [name, product];
      const added = product.lots.filter(({ isNew }) => isNew);
      const missing = product.lots.filter(({ isNew, consumed }) => consumed && !isNew).length;
      const taken = missing - Math.max(0, known.length - there.length);
      const found = there.map((lot, place) => ({ ...lot, consumed: place < taken, isNew: false }));
      return [name, { ...product, lots: [...found, ...added] }];
    }),
  );

/** What seeing to one product came to. */
export interface Settled {
  name: string;
  code: string;
  maxQty: number;
  left: Lot[];
  taken: number;
  restocked: number;
}

/**
 * What is in the fridge once this phase is signed, and what the guest has taken. Somebody else may have signed for the
 * same room since it was opened: what they have put in stays, and a piece that they have charged is not charged again.
 * Pieces of one lot are all alike, so those are counted.
 */
export const settle = (minibar: Minibar, before: Fridge, now: Fridge): Settled[] =>
  Object.entries(minibar).map(([name, { code, maxQty, lots }]) => {
    const known = own(before.inventory, name) ?? [];
    const pieces = lots
      .filter(({ isNew }) => !isNew)
      .map((lot, place) => ({ lot, was: known[place] ?? lot }));
    const there = (own(now.inventory, name) ?? []).map((stored) => ({
      stored,
      seen: undefined as MinibarLot | undefined,
    }));
    // The missing ones are looked for last: of pieces alike, those that are left are there.
    for (const { lot, was } of [...pieces.filter(isThere), ...pieces.filter((piece) => !isThere(piece))]) {
      const found = there.find(({ stored, seen }) => !seen && isSame(stored, was));
      if (found) found.seen = lot;
    }
    const gone = pieces.length - there.filter(({ seen }) => seen).length;
    const chargedSince = Math.max(0, owed(now, name) - owed(before, name));
    // What somebody has charged without its being gone was refilled from the same lot.
    const taken = there.filter(({ seen }) => seen?.consumed).slice(Math.max(0, chargedSince - gone));
    const left = there
      .filter((piece) => !taken.includes(piece))
      .map(({ stored, seen }) => (seen && !seen.consumed ? plain(seen) : stored));
    const added = lots.filter(({ isNew, consumed }) => isNew && !consumed).map(plain);
    return {
      name,
      code,
      maxQty,
      left: [...left, ...added],
      taken: taken.length,
      restocked: added.length,
    };
  });

const isThere = ({ lot }: { lot: MinibarLot }) => !lot.consumed;
const plain = ({ lotto, scadenza }: Lot): Lot => ({ lotto, scadenza });
const isSame = (one: Lot, other: Lot) => one.lotto === other.lotto && one.scadenza === other.scadenza;
const areSame = (some: readonly Lot[] = [], others: readonly Lot[] = []) =>
  some.length === others.length && some.every((lot, place) => isSame(lot, others[place]!));
const own = <T>(map: Record<string, T>, name: string): T | undefined =>
  Object.hasOwn(map, name) ? map[name] : undefined;

export const inventoryOf = (settled: readonly Settled[]): Inventory =>
  Object.fromEntries(settled.map(({ name, left }) => [name, left]));

/** What is in the fridge although nobody may have seen to it: what belongs there, and what was put in since the beginning. */
export const besides = (before: Fridge, now: Fridge, products: readonly Named[]): Inventory =>
  Object.fromEntries(
    Object.entries(now.inventory).filter(
      ([name]) => !Object.hasOwn(before.inventory, name) || products.some((product) => product.name === name),
    ),
  );

/**
 * The bills of a room with what was taken now. The code of a product stays as it was first charged. Nobody pays for what the
 * guest before has taken.
 */
export function chargedBills(
  settled: readonly Settled[],
  now: Fridge,
): Required<Pick<Fridge, 'bill' | 'departed'>> {
  const { bill, departed = [], departedPayer: payer } = now;
  const found = departed.find(({ ospite }) => ospite === payer);
  const known = payer === undefined ? bill : (found?.consumo ?? {});
  const taken = settled.filter((product) => product.taken);
  const charged = {
    ...known,
    ...Object.fromEntries(
      taken.map(({ name, code, taken: qty }) => {
        const entry = own(known, name);
        return [name, { ...entry, code: entry?.code || code, qty: (entry?.qty ?? 0) + qty }];
      }),
    ),
  };
  if (payer === undefined) return { bill: charged, departed };
  if (!taken.length) return { bill, departed };
  // Somebody whose booking was cancelled may have two: that of the stay, and what was found afterwards.
  const others = departed.filter((one) => one !== found);
  return { bill, departed: [...others, { ospite: payer, consumo: charged }] };
}

/** The products of a room in the records of the signed phase. */
export const minibarRows = (settled: readonly Settled[]): RegisterRow[] =>
  settled.map(({ name, left, maxQty, taken, restocked }) => ({
    task: name,
    esito: 1,
    valore: [
      `Rimanenti: ${left.length}/${maxQty}`,
      ...(taken ? [`Consumati: ${taken}`] : []),
      ...(restocked ? [`Ricaricati: ${restocked}`] : []),
    ].join(' | '),
    tipo: 'prodotto',
    lotti: left,
  }));

export const minibarLines = (settled: readonly Settled[]) =>
  settled.map(({ name, left, taken, restocked }) =>
    [
      `📦 ${name} (Rimasti: ${left.length}pz)`,
      ...(taken ? [`[Scarico: ${taken}pz]`] : []),
      ...(restocked ? [`[Carico: ${restocked}pz]`] : []),
      ...left.map(({ lotto, scadenza }) => `[L: ${lotto} S: ${scadenza}]`),
    ].join(' '),
  );
