import { type FormulaEntry, isTakeaway, type Order, type OrderLine } from './order';

/** Amounts are compared as whole cents: sums of decimals leave a residue that nobody owes. */
export const inCents = (euros: number) => Math.round(euros * 100);

/** What the lines cost. A line without a price is free. */
export const costOfLines = (lines: OrderLine[]) =>
  lines.reduce((sum, { prezzo, qty }) => (prezzo > 0 ? sum + prezzo * qty : sum), 0);

export const costOfFormula = ({ posti, prezzo_unitario }: FormulaEntry) =>
  posti > 0 && prezzo_unitario > 0 ? posti * prezzo_unitario : 0;

export const costOfFormulas = (formulas: Record<string, FormulaEntry>) =>
  Object.values(formulas).reduce((sum, formula) => sum + costOfFormula(formula), 0);

/** Notes on a line of each formula how many seats came with it. */
export const withSeatsNoted = (
  lines: OrderLine[],
  formulas: Order['formula_ayce'],
  before: Order['formula_ayce'] = {},
): OrderLine[] =>
  Object.entries(formulas).reduce((noted, [name, { posti }]) => {
    const more = posti - (before[name]?.posti ?? 0);
    const last = noted.findLast((line) => line.ayce_formula === name && !line.pagato_online);
    return more > 0
      ? noted.map((line) =>
          line === last ? { ...line, posti_formula: (line.posti_formula ?? 0) + more } : line,
        )
      : noted;
  }, lines);

/**
 * The seats of a formula that nobody has paid for online. A payment marks the formula, and the lines that it was for: who has
 * taken a seat with another line still owes it.
 */
export function unpaidSeats(
  name: string,
  seats: number,
  order?: Pick<Order, 'carrello' | 'formula_ayce'>,
): number {
  const entry = order?.formula_ayce[name];
  const lines = order?.carrello.filter(({ ayce_formula }) => ayce_formula === name) ?? [];
  const unpaid = lines.filter(({ pagato_online }) => !pagato_online);
  const isPaidByLine = unpaid.length < lines.length;
  if (!isPaidByLine && !entry?.pagato_online) return seats;
  const owed = isPaidByLine ? unpaid.reduce((sum, { posti_formula = 0 }) => sum + posti_formula, 0) : 0;
  const notSent = seats - (entry?.posti ?? seats);
  return Math.min(seats, owed + notSent);
}

/** The cover charge, which nobody pays who takes the food along. */
export const costOfCovers = (order: Pick<Order, 'sala' | 'coperti'>, perCover: number) =>
  isTakeaway(order) ? 0 : order.coperti * perCover;
