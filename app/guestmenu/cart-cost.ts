import { accountOf, costOfLines, exact } from '../ordering/account';
import { checkoutOf } from '../ordering/checkout';
import { paidSoFar } from '../ordering/payments';
import { mergedFormulas } from '../ordering/sending';
import { coverCharge } from '../ordering/service-options';
import { SALA_QR } from './address';
import { calcolaCostoNuoveFormuleAyce, getStatoAyceTavolo, newSeats } from './formulas';
import { ownCheckouts } from './own-checkouts';
import { page } from './state';

/**
 * What the cart costs, row by row. Who pays online sees just what the checkout will ask for; at the till the covers are paid with
 * the first dishes of a table.
 */
export function cartCost() {
  const { SELF_CART: cart, COMANDA_TAVOLO_ESISTENTE: order, MD_PREFS } = page;
  const perCover = coverCharge(MD_PREFS);
  const sold = getStatoAyceTavolo().list.filter((formula) => newSeats(formula) > 0);
  const seats = sold.map((formula) => {
    const { nome, prezzo } = formula;
    const posti = newSeats(formula);
    return { nome, posti, prezzo, cost: exact(posti * prezzo) };
  });
  const before = order?.carrello ?? [];
  const after = {
    sala: SALA_QR,
    coperti: order?.coperti ?? page.COPERTI_TAVOLO,
    carrello: [...before, ...cart],
    formula_ayce: mergedFormulas(order?.formula_ayce, sold, []),
    ...paidSoFar(order, perCover),
  };
  if (page.METODO_PAGAMENTO_SCELTO === 'stripe') {
    const wish = {
      places: cart.map((_, place) => before.length + place),
      seats: Object.fromEntries(seats.map(({ nome, posti }) => [nome, posti])),
    };
    const { importo, coperti, credito } = checkoutOf(after, perCover, Date.now(), wish, ownCheckouts());
    return { seats, covers: coversAt(coperti, perCover), credit: credito, total: importo };
  }
  const { covers } = accountOf(after, perCover);
  const cost = before.length ? 0 : covers.owed;
  const total = exact(costOfLines(cart) + calcolaCostoNuoveFormuleAyce() + cost);
  return { seats, covers: coversAt(cost, perCover), credit: 0, total };
}

const coversAt = (cost: number, perCover: number) => ({
  cost,
  perCover,
  persons: cost > 0 ? Math.round(cost / perCover) : 0,
});
