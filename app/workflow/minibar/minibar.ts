import type { Product } from '../../goods/product-record';
import { OLDEST_DAY } from '../../register/period';
import type { RegisterRow } from '../../register/register-record';
import type { AskedProduct } from '../signing/phase-tasks';

/** The lot number and expiry day by which pieces of a product are found in a recall. */
export interface Lot {
  lotto: string;
  /** Expiry day, YYYY-MM-DD. */
  scadenza: string;
}

/** Whether the expiry is complete: a year such as 527 means that the user has not finished typing. */
export const hasExpiry = ({ scadenza }: Pick<Lot, 'scadenza'>) => scadenza >= OLDEST_DAY;

export const hasLot = (piece: Lot) => piece.lotto.trim() !== '' && hasExpiry(piece);

/** A piece of a product in the minibar that the user is checking. */
export interface MinibarLot extends Lot {
  /** The guest has taken this piece. */
  consumed: boolean;
  /** Whether the user has added this piece as a refill in the current check. */
  isNew: boolean;
  /** The lot number or expiry date of this piece was missing when the user tried to sign. */
  error?: boolean;
}

export interface MinibarProduct {
  /** How many pieces the full fridge holds. */
  maxQty: number;
  code: string;
  lots: MinibarLot[];
}

/** A product with its former names. */
export type Named = Pick<Product, 'name' | 'nomi_precedenti'>;

/** The open room's minibar by product name. */
export type Minibar = Record<string, MinibarProduct>;

/** The pieces in a hotel room's minibar, by product name, each with its lot number and expiry day. */
export type Inventory = Record<string, Lot[]>;
/** What a guest has taken, by product name. */
export type Bill = Record<string, Charge>;

export interface Charge {
  code: string;
  qty: number;
  /**
   * The text of a stored quantity that is not a number, such as "two". In this case, `qty` only counts the pieces that
   * were added to the bill later.
   */
  unread?: string;
}

/** A room's minibar at one moment, with the bills and the guest who pays for missing pieces. */
export interface Fridge {
  inventory: Inventory;
  bill: Bill;
  /** When the user looked at the minibar, in epoch ms; missing in drafts of earlier releases. */
  seenAt?: number;
  /** The departed guest who pays for what is missing. Without one, the current guest pays. */
  departedPayer?: string;
  /** When a guest left last, in epoch milliseconds. */
  leftAt?: number;
  /** The bills of guests who have left. */
  departed?: DepartedGuest[];
}

export interface DepartedGuest {
  ospite: string;
  consumo: Bill;
}

/**
 * Whether the room still has the same guest. A check-out would have changed the time of departure and cleared the bill.
 */
export const isSameGuest = (before: Fridge, now: Fridge) =>
  before.leftAt === now.leftAt &&
  Object.keys(before.bill).every((name) => charged(before.bill, name) <= charged(now.bill, name));

/**
 * Whether a minibar is unchanged. Also compares the charges: a refill can have the same batch number as the piece that
 * it replaces.
 */
export const isUnchanged = (before: Fridge, now: Fridge) =>
  Object.keys({ ...before.inventory, ...now.inventory }).every(
    (name) =>
      areSameLots(own(before.inventory, name), own(now.inventory, name)) &&
      chargedToAll(before, name) === chargedToAll(now, name),
  );

/** How many pieces of a product are charged in a room, to all guests. */
const chargedToAll = ({ bill, departed = [] }: Fridge, name: string) =>
  [bill, ...departed.map(({ consumo }) => consumo)].reduce((sum, one) => sum + charged(one, name), 0);

const charged = (bill: Bill, name: string) => own(bill, name)?.qty ?? 0;

/**
 * Replaces keys that are former names of products by the current names. Leaves a key as it is if this would be
 * ambiguous.
 */
export const withCurrentNames = <T>(kept: Record<string, T>, products: readonly Named[]): Record<string, T> =>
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
 * Builds the open room's minibar for the products on the room's list. Entries in the user's draft replace the stored
 * ones.
 */
export function minibarOf(products: readonly AskedProduct[], inventory: Inventory, draft: Minibar = {}) {
  const [stored, begun] = [withCurrentNames(inventory, products), withCurrentNames(draft, products)];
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

/** Sets `error` on pieces in the fridge without a batch number or expiry date, and returns whether there are any. */
export function markIncomplete(minibar: Minibar): boolean {
  const present = Object.values(minibar).flatMap(inFridge);
  for (const lot of present) lot.error = !hasLot(lot);
  return present.some(({ error }) => error);
}

/**
 * Corrects a minibar check that was made on outdated data, such as offline. Pieces that a colleague has already charged
 * must not be charged again.
 */
export const correctStaleEntries = (minibar: Minibar, before: Fridge, now: Fridge): Minibar =>
  Object.fromEntries(
    Object.entries(minibar).map(([name, product]) => {
      const [known = [], there = []] = [before, now].map(({ inventory }) => own(inventory, name));
      if (areSameLots(known, there)) return [name, product];
      const added = product.lots.filter(({ isNew }) => isNew);
      const missing = product.lots.filter(({ isNew, consumed }) => consumed && !isNew).length;
      const taken = missing - Math.max(0, known.length - there.length);
      const found = there.map((lot, place) => ({ ...lot, consumed: place < taken, isNew: false }));
      return [name, { ...product, lots: [...found, ...added] }];
    }),
  );

/** The result of checking one product. */
export interface Settled {
  name: string;
  code: string;
  maxQty: number;
  left: Lot[];
  taken: number;
  restocked: number;
}

/**
 * Works out what is left in the fridge after signing, and what the guest has taken. If a colleague has signed
 * meanwhile, their refills stay, and their charges are not repeated.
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
    // Match the pieces that the user saw with those stored now. Begin with the pieces that the guest has not taken:
    // otherwise, a piece that a colleague has already charged could be charged twice.
    for (const { lot, was } of [...pieces.filter(isThere), ...pieces.filter((piece) => !isThere(piece))]) {
      const found = there.find(({ stored, seen }) => !seen && isSame(stored, was));
      if (found) found.seen = lot;
    }
    const gone = pieces.length - there.filter(({ seen }) => seen).length;
    const chargedSince = Math.max(0, chargedToAll(now, name) - chargedToAll(before, name));
    // Do not charge a piece again that a colleague has already charged. If its replacement has the same lot number, it
    // looks untouched.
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
const areSameLots = (some: readonly Lot[] = [], others: readonly Lot[] = []) =>
  some.length === others.length && some.every((lot, place) => isSame(lot, others[place]!));
const own = <T>(map: Record<string, T>, name: string): T | undefined =>
  Object.hasOwn(map, name) ? map[name] : undefined;

export const inventoryOf = (settled: readonly Settled[]): Inventory =>
  Object.fromEntries(settled.map(({ name, left }) => [name, left]));

/**
 * The stored minibar without products that were removed from the room's list. Products that a colleague has added
 * meanwhile stay.
 */
export const uncheckedInventory = (before: Fridge, now: Fridge, products: readonly Named[]): Inventory =>
  Object.fromEntries(
    Object.entries(now.inventory).filter(
      ([name]) => !Object.hasOwn(before.inventory, name) || products.some((product) => product.name === name),
    ),
  );

/**
 * Adds the minibar pieces that a guest has taken to that guest's bill, even if the guest has already left. A product
 * that is already on the bill keeps its code there.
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
  // A guest whose booking was cancelled may have two bills: one from the stay, and one for pieces found missing later.
  const others = departed.filter((one) => one !== found);
  return { bill, departed: [...others, { ospite: payer, consumo: charged }] };
}

/** Returns a room's minibar products as rows for the record of the signed phase in the company's register. */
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
