import { accountOf, costOfLines, exact, sumOf } from '../ordering/account';
import { checkoutOf, placesOf } from '../ordering/checkout';
import type { FormulaState } from '../ordering/formulas';
import type { Order } from '../ordering/order';
import { paidSoFar } from '../ordering/payments';
import { mergedFormulas } from '../ordering/sending';
import type { GuestOrder, GuestSending } from './guest-order';

type Arrived = Pick<GuestOrder, 'added' | 'seats'>;

/** Counts the new seats of each formula in all these parts of an order. */
export function seatsOf(arrived: Pick<Arrived, 'seats'>[]): Record<string, number> {
  const seats: Record<string, number> = {};
  for (const one of arrived)
    for (const [nome, count] of Object.entries(one.seats)) seats[nome] = (seats[nome] ?? 0) + count;
  return seats;
}

/** What a guest is about to send, and what the table has ordered so far. */
interface Chosen extends Pick<GuestSending, 'sala' | 'cart' | 'covers' | 'perCover' | 'method'> {
  order: Order | null | undefined;
  /** New seats that this cart buys, by formula. */
  sold: { formula: FormulaState; posti: number }[];
  /** The parts of a large order that were already sent to the kitchen. They are not paid yet. */
  arrived?: Arrived[];
  now: number;
  /** IDs of the checkouts that were started in this tab. */
  own: number[];
}

/** Returns the cost of a cart, row by row. If the guest pays online, the total is the amount of the checkout. */
export function costOfCart({ order, cart, sold, perCover, now, own, arrived = [], ...chosen }: Chosen) {
  const seats = sold.map(({ formula: { nome, prezzo }, posti }) => ({
    nome,
    posti,
    prezzo,
    cost: exact(posti * prezzo),
  }));
  const paid = paidSoFar(order, perCover);
  const before = paid.carrello ?? [];
  const formulas = sold.map(({ formula }) => formula);
  const after = {
    ...paid,
    sala: chosen.sala,
    coperti: order?.coperti ?? chosen.covers,
    carrello: [...before, ...cart],
    formula_ayce: mergedFormulas(paid.formula_ayce, formulas, []),
  };
  if (chosen.method === 'stripe') {
    const newSeats = { seats: Object.fromEntries(seats.map(({ nome, posti }) => [nome, posti])) };
    const places = cart.map((_, place) => before.length + place);
    const ask = (arrived: Arrived[]) => {
      const lines = arrived.flatMap(({ added }) => added);
      const known = order ? placesOf(lines, order, now, own) : [];
      const wish = { places: [...known, ...places], seats: seatsOf([...arrived, newSeats]) };
      return checkoutOf(after, perCover, now, wish, own);
    };
    const { importo, coperti, credito } = ask(arrived);
    const sent = arrived.length
      ? exact(importo + credito - coperti - costOfLines(cart) - sumOf(seats, (formula) => formula.cost))
      : 0;
    return { seats, covers: coversAt(coperti, perCover), credit: credito, sent, total: importo };
  }
  const cost = before.length ? 0 : accountOf(after, perCover).covers.owed;
  const total = exact(costOfLines(cart) + sumOf(seats, (formula) => formula.cost) + cost);
  return { seats, covers: coversAt(cost, perCover), credit: 0, sent: 0, total };
}

const coversAt = (cost: number, perCover: number) => ({
  cost,
  perCover,
  persons: cost > 0 ? Math.round(cost / perCover) : 0,
});
