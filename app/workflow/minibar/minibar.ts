import type { RegisterRow } from '../../register/register-record';
import type { AskedProduct } from '../signing/phase-tasks';

/** What tells the pieces of a product apart when one has to be recalled. */
export interface Lot {
  lotto: string;
  /** Expiry day, YYYY-MM-DD. */
  scadenza: string;
}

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

/** The fridge of the open room, by the names of its products. */
export type Minibar = Record<string, MinibarProduct>;

/** The lots in a fridge, and what its guest has to pay for, as the record of the room keeps them. */
export type Inventory = Record<string, Lot[]>;
export type Bill = Record<string, { code: string; qty: number }>;

/**
 * The fridge as the record of the room and the draft of the phase have it: what somebody has begun to enter stays. Only
 * products of the room's list are shown, and so only they are signed.
 */
export const minibarOf = (products: readonly AskedProduct[], inventory: Inventory, draft: Minibar = {}) =>
  Object.fromEntries(
    products.map(({ name, code, qty }): [string, MinibarProduct] => {
      const begun = own(draft, name)?.lots;
      const stored = (own(inventory, name) ?? []).map(({ lotto, scadenza }) => ({ lotto, scadenza }));
      const lots = begun ?? stored.map((lot) => ({ ...lot, consumed: false, isNew: false }));
      return [name, { maxQty: qty, code, lots }];
    }),
  );

export const inFridge = ({ lots }: MinibarProduct) => lots.filter(({ consumed }) => !consumed);

export const isFull = (product: MinibarProduct) => inFridge(product).length >= product.maxQty;

/** Marks what lacks its lot or its expiry, and says whether anything does. */
export function markIncomplete(minibar: Minibar): boolean {
  const present = Object.values(minibar).flatMap(inFridge);
  for (const lot of present) lot.error = !lot.lotto || !lot.scadenza;
  return present.some(({ error }) => error);
}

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
 * same room since it was opened (`known` is what it held then): what they have put in stays, and a piece that they have
 * charged is not charged again.
 */
export const settle = (minibar: Minibar, known: Inventory, stored: Inventory): Settled[] =>
  Object.entries(minibar).map(([name, { code, maxQty, lots }]) => {
    const left = [...(own(stored, name) ?? [])];
    const before = own(known, name) ?? [];
    let taken = 0;
    for (const [place, lot] of lots.filter(({ isNew }) => !isNew).entries()) {
      const found = left.findIndex((other) => isSame(other, before[place] ?? lot));
      if (found < 0) continue;
      if (lot.consumed) taken++;
      left.splice(found, 1, ...(lot.consumed ? [] : [plain(lot)]));
    }
    const added = lots.filter(({ isNew, consumed }) => isNew && !consumed).map(plain);
    return { name, code, maxQty, left: [...left, ...added], taken, restocked: added.length };
  });

const plain = ({ lotto, scadenza }: Lot): Lot => ({ lotto, scadenza });
const isSame = (one: Lot, other: Lot) => one.lotto === other.lotto && one.scadenza === other.scadenza;
const own = <T>(map: Record<string, T>, name: string): T | undefined =>
  Object.hasOwn(map, name) ? map[name] : undefined;

export const inventoryOf = (settled: readonly Settled[]): Inventory =>
  Object.fromEntries(settled.map(({ name, left }) => [name, left]));

/** The guest's bill with what was taken now. The code of a product stays as it was first charged. */
export const chargedBill = (bill: Bill, settled: readonly Settled[]): Bill =>
  Object.fromEntries([
    ...Object.entries(bill),
    ...settled
      .filter(({ taken }) => taken)
      .map(({ name, code, taken }) => {
        const before = own(bill, name);
        return [name, { code: before?.code ?? code, qty: (before?.qty ?? 0) + taken }] as const;
      }),
  ]);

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
