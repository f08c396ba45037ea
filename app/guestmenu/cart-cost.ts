import { accountOf, costOfLines, exact, sumOf } from '../ordering/account';
import { checkoutOf } from '../ordering/checkout';
import type { FormulaState } from '../ordering/formulas';
import type { Order } from '../ordering/order';
import { paidSoFar } from '../ordering/payments';
import { mergedFormulas } from '../ordering/sending';
import type { GuestSending } from './guest-order';

/** What a guest is about to send, and what the table has ordered so far. */
interface Chosen extends Pick<GuestSending, 'sala' | 'cart' | 'covers' | 'perCover' | 'method'> {
  order: Order | null | undefined;
  /** The formulas of which this cart takes seats, and how many. */
  sold: { formula: FormulaState; posti: number }[];
  now: number;
  /** Checkouts of this phone. */
  own: number[];
}

/**
 * What a cart costs, row by row. Who pays online sees just what the checkout will ask for; at the till the covers are paid with
 * the first dishes of a table.
 */
export function costOfCart({ order, cart, sold, perCover, now, own, ...chosen }: Chosen) {
  const seats = sold.map(({ formula: { nome, prezzo }, posti }) => ({
    nome,
    posti,
    prezzo,
    cost: exact(posti * prezzo),
  }));
  const before = order?.carrello ?? [];
  const formulas = sold.map(({ formula }) => formula);
  const after = {
    sala: chosen.sala,
    coperti: order?.coperti ?? chosen.covers,
    carrello: [...before, ...cart],
    formula_ayce: mergedFormulas(order?.formula_ayce, formulas, []),
    ...paidSoFar(order, perCover),
  };
  if (chosen.method === 'stripe') {
    const wish = {
      places: cart.map((_, place) => before.length + place),
      seats: Object.fromEntries(seats.map(({ nome, posti }) => [nome, posti])),
    };
    const { importo, coperti, credito } = checkoutOf(after, perCover, now, wish, own);
    return { seats, covers: coversAt(coperti, perCover), credit: credito, total: importo };
  }
  const cost = before.length ? 0 : accountOf(after, perCover).covers.owed;
  const total = exact(costOfLines(cart) + sumOf(seats, (formula) => formula.cost) + cost);
  return { seats, covers: coversAt(cost, perCover), credit: 0, total };
}

const coversAt = (cost: number, perCover: number) => ({
  cost,
  perCover,
  persons: cost > 0 ? Math.round(cost / perCover) : 0,
});
