import { isUnknown } from '../ground/stored';
import { exact, inCents } from './account';
import { calcolaPrezzoComponibile } from './composed';
import { menuAtTable } from './formulas';
import { type Category, type Dish, isCalled, isFormula } from './menu';
import { type FormulaEntry, isGuestOrder, type Order, type OrderLine } from './order';

// What an order costs is what the guests' phones have written there, and anybody can let them write something else. So the
// till holds all of it against the menu.

/** Something that costs less than on the menu; without a price, what the menu does not have. */
export interface Doubt {
  menuPrice?: number;
}

interface Doubts {
  /** By the place of the line in the order. */
  lines: (Doubt | undefined)[];
  formulas: Record<string, Doubt>;
  covers?: Doubt;
}

type Checked = Pick<Order, 'carrello' | 'formula_ayce' | 'coperti' | 'operatore'>;

/** What the staff should look at before they take money for an order that guests have written to. */
export function doubtsAbout(order: Checked, offered: Category[], perCover: number): Doubts {
  if (!isGuestOrder(order)) return { lines: [], formulas: {} };
  const menu = menuAtTable(offered, order);
  const seated = linesWithSeats(order);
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

function cheaper(price: number, menuPrice: number): Doubt | undefined {
  if (isUnknown(menuPrice)) return {};
  // A price that cannot be read is none.
  return inCents(price) >= inCents(menuPrice) ? undefined : { menuPrice: exact(menuPrice) };
}

function doubtAboutSeats(name: string, { posti, prezzo_unitario }: FormulaEntry, menu: Category[]) {
  if (posti < 1) return;
  const prices = menu
    .filter((category) => category.is_ayce === true && isCalled(category, name))
    .map(({ prezzo_formula = 0 }) => prezzo_formula);
  return prices.length ? cheaper(prezzo_unitario, Math.min(...prices)) : {};
}

/** What the seats of a formula have paid for. Each has one drink, whatever a phone calls included. */
function linesWithSeats({ carrello, formula_ayce }: Checked): Set<OrderLine> {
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
 * A dish may have several prices, in several categories: the lowest counts. It is known by its identifier and its name
 * together, or somebody would have the lobster for the price of the bread.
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
    // Nobody has a dish of a formula for nothing who has no seat in it.
    if (isFormula(category) && !isPaidBySeats && dish.prezzo <= 0) return [];
    return priceOf(line, isPaidBySeats ? 0 : dish.prezzo, dish, extras) ?? [];
  });
  if (prices.length && line.qty > 0) return cheaper(line.prezzo, Math.min(...prices));
  const price = line.qty > 0 ? line.prezzo : 0;
  return (named.length && cheaper(price, Math.min(...named.map(({ dish }) => dish.prezzo)))) || {};
}

/** What a portion costs by the menu as it was ordered. None where the menu lacks something that was chosen for it. */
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
