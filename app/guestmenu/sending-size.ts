import { type Category, NO_STATION, stockOf, storedStationOf } from '../ordering/menu';
import type { OrderLine } from '../ordering/order';

// The cloud rejects a request if its access rules evaluate more than 1000 expressions. The rules check each order line,
// formula and ticket, and each dish whose stock changes. The numbers below say how many expressions each check needs. A
// test compares them with the rules.

const MAX_EXPRESSIONS = 980;

/**
 * Limits of the access rules for one request. `MAX_LINES`: order lines. `MAX_SOLD`: categories with changed stocks, and
 * dishes with changed stocks in each category.
 */
const MAX_LINES = 20;
const MAX_SOLD = 6;

/** The parts of an order that the access rules check in one request. */
interface SendingSize {
  lines: number;
  /** Number of dishes whose stock changes, for each category with such dishes. */
  sold: number[];
  /** How many formulas the menu has (`formulas`), and how many of them the order uses (`ordered`). */
  formulas: number;
  ordered: number;
  tickets: number;
}

/** How many expressions the access rules evaluate for a request, at most. */
function expressionsFor({ lines, sold, formulas, ordered, tickets }: SendingSize): number {
  const beyondFour = Math.ceil(lines / 4) - 1;
  const order = 209 + (beyondFour > 0 ? 22 + 36 * beyondFour : 0);
  const beyondSix = Math.max(0, Math.ceil(formulas / 6) - 1);
  const seats =
    formulas > 0 ? 36 + 5 * formulas + 40 * ordered + (beyondSix > 0 ? 15 + 42 * beyondSix : 0) : 0;
  const dishes = sold.reduce((sum, count) => sum + 81 + (count > 1 ? 28 + 34 * (count - 1) : 0), 0);
  const stock = sold.length > 0 ? 85 + (sold.length > 1 ? 28 : 0) + dishes : 0;
  return order + seats + stock + 36 + 30 * tickets;
}

function sizeOf(lines: OrderLine[], menu: Category[]): SendingSize {
  const ids = new Set(lines.map(({ id }) => id));
  const stations = new Set(lines.map((line) => storedStationOf(menu, line.id, line)));
  stations.delete(NO_STATION);
  return {
    lines: lines.length,
    sold: menu
      .map(
        ({ prodotti }) =>
          prodotti.filter((dish) => ids.has(dish.id_catalogo) && stockOf(dish) !== null).length,
      )
      .filter((count) => count > 0),
    formulas: menu.filter(({ is_ayce }) => is_ayce === true).length,
    ordered: new Set(lines.flatMap(({ ayce_formula }) => ayce_formula ?? [])).size,
    // Count one printed ticket for each station, and one for the customer.
    tickets: stations.size + 1,
  };
}

function fits(lines: OrderLine[], menu: Category[]): boolean {
  const size = sizeOf(lines, menu);
  return (
    size.lines <= MAX_LINES &&
    size.sold.length <= MAX_SOLD &&
    size.sold.every((count) => count <= MAX_SOLD) &&
    expressionsFor(size) <= MAX_EXPRESSIONS
  );
}

/** Divides a cart that is too large for one request. */
export function inSendings(cart: OrderLine[], menu: Category[]): OrderLine[][] {
  const sendings: OrderLine[][] = [];
  for (const line of cart) {
    const last = sendings.at(-1);
    if (last && fits([...last, line], menu)) last.push(line);
    else sendings.push([line]);
  }
  return sendings;
}
