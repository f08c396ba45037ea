import { isUnknown } from '../ground/stored';
import { exact, inCents } from './account';
import { calcolaPrezzoComponibile } from './composed';
import { menuAtTable } from './formulas';
import { type Category, type Dish, isCalled, isFormula } from './menu';
import { type FormulaEntry, isGuestOrder, type Order, type OrderLine } from './order';

// Guests' phones write the prices of their orders, and anybody can manipulate them. So the till compares these prices
// with the menu.

/** An item that is cheaper than on the menu. Without `menuPrice`, the menu has no such item, or no readable price. */
export interface Doubt {
  menuPrice?: number;
}

interface Doubts {
  /** For each order line, in the order of `carrello`: the doubt about its price, or `undefined` if there is none. */
  lines: (Doubt | undefined)[];
  formulas: Record<string, Doubt>;
  covers?: Doubt;
}

type Checked = Pick<Order, 'carrello' | 'formula_ayce' | 'coperti' | 'operatore'>;

/** Items that the staff should check before a guest's order is paid. */
export function doubtsAbout(order: Checked, offered: Category[], perCover: number): Doubts {
  if (!isGuestOrder(order)) return { lines: [], formulas: {} };
  const menu = menuAtTable(offered, order);
  const seated = linesPaidBySeats(order);
  return {
    lines: order.carrello.map((line) => doubtAbout(line, menu, seated.has(line))),
    formulas: Object.fromEntries(
      Object.entries(order.formula_ayce).flatMap(([name, entry]) => {
        const doubt = doubtAboutSeats(name, entry, menu);
        return doubt ? [[name, doubt]] : [];
      }),
    ),
    covers: perCover > 0 && order.coperti < 1 ? { menuPrice: perCover } : undefined,
  };
}

function doubtIfCheaper(price: number, menuPrice: number): Doubt | undefined {
  if (isUnknown(menuPrice)) return {};
  // An unreadable price in an order counts as too low.
  return inCents(price) >= inCents(menuPrice) ? undefined : { menuPrice: exact(menuPrice) };
}

function doubtAboutSeats(name: string, { posti, prezzo_unitario }: FormulaEntry, menu: Category[]) {
  if (posti < 1) return;
  const prices = menu
    .filter((category) => category.is_ayce === true && isCalled(category, name))
    .map(({ prezzo_formula = 0 }) => prezzo_formula);
  return prices.length ? doubtIfCheaper(prezzo_unitario, Math.min(...prices)) : {};
}

/** Lines that are included in the price of formula seats. Each seat includes one drink, whatever the phone claims. */
function linesPaidBySeats({ carrello, formula_ayce }: Checked): Set<OrderLine> {
  const drinks = new Map<string, number>();
  return new Set(
    carrello.filter(({ ayce_formula, is_ayce_drink_inclusa, qty }) => {
      const name = ayce_formula ?? '';
      const seats = formula_ayce[name]?.posti ?? 0;
      if (!is_ayce_drink_inclusa) return seats > 0;
      const taken = (drinks.get(name) ?? 0) + qty;
      drinks.set(name, taken);
      return taken <= seats;
    }),
  );
}

/**
 * Compares a line with the menu. If several categories sell the dish, the lowest price counts. Both ID and name must
 * match: otherwise a guest could get the lobster for the price of the bread.
 */
function doubtAbout(line: OrderLine, menu: Category[], hasSeat: boolean): Doubt | undefined {
  const named = menu.flatMap((category) =>
    category.prodotti.filter(({ nome }) => nome === line.nome).map((dish) => ({ category, dish })),
  );
  const known = named.filter(({ dish }) => dish.id_catalogo === line.id);
  const extras = known.flatMap(({ category }) => category.extra ?? []);
  const prices = known.flatMap(({ category, dish }) => {
    const isPaidBySeats =
      isFormula(category) &&
      isCalled(category, line.ayce_formula) &&
      hasSeat &&
      (dish.tipo_ayce === 'bibita' ? line.is_ayce_drink_inclusa : line.is_ayce_item);
    // A dish that costs € 0 as part of a formula is not free for guests who have not ordered the formula.
    if (isFormula(category) && !isPaidBySeats && dish.prezzo <= 0) return [];
    return priceOf(line, isPaidBySeats ? 0 : dish.prezzo, dish, extras) ?? [];
  });
  if (prices.length && line.qty > 0) return doubtIfCheaper(line.prezzo, Math.min(...prices));
  const price = line.qty > 0 ? line.prezzo : 0;
  return (named.length && doubtIfCheaper(price, Math.min(...named.map(({ dish }) => dish.prezzo)))) || {};
}

/** The menu price of a portion with its extras, or `undefined` if the menu lacks one of them. */
function priceOf(
  { extra_aggiunti = [] }: OrderLine,
  base: number,
  { componibile }: Dish,
  extras: NonNullable<Category['extra']>,
): number | undefined {
  const options = componibile?.attivo ? componibile.gruppi.flatMap(({ opzioni }) => opzioni) : [];
  const choices: { supplemento: number }[] = [];
  let added = 0;
  for (const { id_catalogo, nome, is_componibile_opt } of extra_aggiunti) {
    const isIt = (one: { id_catalogo: string; nome: string }) =>
      one.id_catalogo === id_catalogo && (one.nome === nome || `${one.nome} (Extra)` === nome);
    const prices = is_componibile_opt
      ? options.filter(isIt).map(({ supplemento }) => supplemento)
      : extras.filter(isIt).map(({ prezzo }) => prezzo);
    if (!prices.length) return;
    if (is_componibile_opt) choices.push({ supplemento: Math.min(...prices) });
    else added += Math.min(...prices);
  }
  return calcolaPrezzoComponibile(base, componibile, choices).totale + added;
}
