import { storeNow } from '../ground/clock';
import {
  byNames,
  type FormulaState,
  formulasAt,
  isDrinkOf,
  isFoodOf,
  menuAtTable,
  mostSeats,
} from '../ordering/formulas';
import { portionsOf } from '../ordering/lines';
import { stationOf } from '../ordering/menu';
import type { OpenOrder, OrderLine } from '../ordering/order';
import { asServed, coverCharge } from '../ordering/service-options';
import { SALA_QR } from './address';
import { costOfCart } from './cart-cost';
import { canOrder } from './offer';
import { ownCheckouts } from './own-checkouts';
import { page } from './state';

/** The number of guests in the table's order or, if it has none yet, the number that the guest entered. */
export const tableCovers = () =>
  page.COMANDA_TAVOLO_ESISTENTE ? page.COMANDA_TAVOLO_ESISTENTE.coperti || 1 : page.COPERTI_TAVOLO;

/** The station that makes a dish. */
export const getPartitaDaMenu = (id: string, line?: OrderLine) => stationOf(page.MD_MENU, id, line);

export const menuOfTable = () => menuAtTable(page.MD_MENU, page.COMANDA_TAVOLO_ESISTENTE, page.SELF_CART);

/** Returns the formulas at the table. Limits the seats chosen on this phone to the number of guests at the table. */
export function getStatoAyceTavolo() {
  const coperti = tableCovers();
  const order = page.COMANDA_TAVOLO_ESISTENTE;
  const list = formulasAt({
    menu: page.MD_MENU,
    order: order && asServed(order, page.MD_PREFS, +storeNow()),
    cart: page.SELF_CART,
    covers: coperti,
    chosen: page.AYCE_POSTI_SCELTI,
    holdsUp: (line, { nome, partita }) =>
      !line.is_ayce_drink_inclusa &&
      (line.ayce_formula ? line.ayce_formula === nome : getPartitaDaMenu(line.id, line) === partita),
  });
  const byNome = new Map(Object.entries(byNames(list, menuOfTable())));
  for (const { nome, postiEffettivi } of list) page.AYCE_POSTI_SCELTI[nome] = postiEffettivi;
  return { coperti, list, byNome };
}

export const foodInCart = (formula: string) => portionsOf(page.SELF_CART, (line) => isFoodOf(line, formula));

const drinksInCart = (formula: string) => portionsOf(page.SELF_CART, (line) => isDrinkOf(line, formula));

/** Returns how many of a formula's included drinks were chosen, including those in the cart. */
export const drinksTaken = ({ nome, bevandeUsate }: FormulaState) => bevandeUsate + drinksInCart(nome);

/** Seats that this cart adds to a formula. They cost nothing until the cart has a dish or drink of the formula. */
const newSeats = ({ nome, postiEffettivi, postiDb }: FormulaState) =>
  foodInCart(nome) + drinksInCart(nome) > 0 ? Math.max(0, postiEffettivi - postiDb) : 0;

/**
 * Stores the table's current order. If the previous order was closed or lost formula seats, this phone keeps only the
 * seats that its cart needs.
 */
export function knowOrder(order: OpenOrder | null) {
  const before = page.COMANDA_TAVOLO_ESISTENTE;
  page.COMANDA_TAVOLO_ESISTENTE = order;
  if (!before) return;
  const seats = ({ formula_ayce }: OpenOrder, name: string) => formula_ayce[name]?.posti ?? 0;
  for (const nome of Object.keys(page.AYCE_POSTI_SCELTI))
    if (before.id !== order?.id || seats(order, nome) < seats(before, nome))
      page.AYCE_POSTI_SCELTI[nome] = Math.max(foodInCart(nome), drinksInCart(nome));
}

/** The cost of the cart with the chosen payment method. */
export const cartCost = () =>
  costOfCart({
    sala: SALA_QR,
    order: page.COMANDA_TAVOLO_ESISTENTE,
    cart: page.SELF_CART,
    covers: page.COPERTI_TAVOLO,
    perCover: coverCharge(page.MD_PREFS, page.COMANDA_TAVOLO_ESISTENTE),
    method: page.METODO_PAGAMENTO_SCELTO,
    sold: getStatoAyceTavolo()
      .list.map((formula) => ({ formula, posti: newSeats(formula) }))
      .filter(({ posti }) => posti > 0),
    arrived: page.ARRIVED,
    now: +storeNow(),
    own: ownCheckouts(),
  });

/** Adds a seat to a formula, or removes one. Returns `false` if that is not possible. */
export function chooseSeats(name: string, change: 1 | -1): boolean {
  const { coperti, list, byNome } = getStatoAyceTavolo();
  const formula = byNome.get(name);
  if (!formula || !canOrder()) return false;
  const lowest = Math.max(formula.postiDb, foodInCart(name), drinksTaken(formula));
  const highest = mostSeats(formula, list, coperti, lowest);
  const seats = Math.min(highest, Math.max(lowest, formula.postiEffettivi + change));
  if (seats === formula.postiEffettivi) return false;
  page.AYCE_POSTI_SCELTI[name] = seats;
  return true;
}
