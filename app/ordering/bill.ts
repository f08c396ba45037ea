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

const seatsOn = (lines: OrderLine[]) => lines.reduce((sum, { posti_formula = 0 }) => sum + posti_formula, 0);

type Sold = Pick<Order, 'carrello' | 'formula_ayce'>;

const withSeats = (lines: OrderLine[], more: number, has: (line: OrderLine) => boolean) => {
  const last = lines.findLast(has);
  return lines.map((line) =>
    line === last ? { ...line, posti_formula: (line.posti_formula ?? 0) + more } : line,
  );
};

/**
 * Notes on a line of each formula the seats that nobody has paid for and no other line has, and on a paid one those that were
 * paid without a dish. Who pays at once pays for the new seats alone: those that a waiter has sold before stay owed.
 */
export const withSeatsNoted = (
  lines: OrderLine[],
  formulas: Sold['formula_ayce'],
  before: Sold = { carrello: [], formula_ayce: {} },
  isPaidAtOnce = false,
) =>
  Object.entries(formulas).reduce((noted, [name, { posti }]) => {
    const isOwing = (line: OrderLine) => line.ayce_formula === name && !line.pagato_online;
    const isPaid = (line: OrderLine) => line.ayce_formula === name && Boolean(line.pagato_online);
    const sold = before.formula_ayce[name];
    const known = before.carrello.filter(({ ayce_formula }) => ayce_formula === name);
    const more = isPaidAtOnce
      ? posti - (sold?.posti ?? 0)
      : unpaidSeats(name, posti, before) - seatsOn(known.filter(isOwing));
    const paid = sold?.pagato_online ? sold.posti - seatsOn(known) : 0;
    const owing = more > 0 || isPaidAtOnce ? withSeats(noted, more, isOwing) : noted;
    return paid > 0 ? withSeats(owing, paid, isPaid) : owing;
  }, lines);

/**
 * The seats of a formula that nobody has paid for online. A payment marks the formula, and the lines that it was for: who has
 * taken a seat with another line still owes it, and so does who has taken one without a dish since.
 */
export function unpaidSeats(name: string, seats: number, order?: Sold): number {
  const entry = order?.formula_ayce[name];
  const lines = order?.carrello.filter(({ ayce_formula }) => ayce_formula === name) ?? [];
  const paid = lines.filter(({ pagato_online }) => pagato_online);
  if (!paid.length && !entry?.pagato_online) return seats;
  const sold = entry?.posti ?? seats;
  const areNoted = paid.some(({ posti_formula }) => posti_formula !== undefined);
  const withoutDish = !entry?.pagato_online && areNoted ? Math.max(0, sold - seatsOn(lines)) : 0;
  const withDish = paid.length ? seatsOn(lines) - seatsOn(paid) : 0;
  return Math.min(seats, withDish + withoutDish + seats - sold);
}

/**
 * The formulas after a sending. One that was paid online is no longer marked as paid once it has a new seat without a dish,
 * as long as the lines tell who has paid: the next payment marks it again.
 */
export const withSeatsOwed = ({ carrello, formula_ayce }: Sold, before?: Sold): Sold['formula_ayce'] =>
  Object.fromEntries(
    Object.entries(formula_ayce).map(([name, entry]) => {
      const { pagato_online: _paid, ...unmarked } = entry;
      const owed = unpaidSeats(name, entry.posti, before);
      const owedWith = (formula: FormulaEntry) =>
        unpaidSeats(name, entry.posti, { carrello, formula_ayce: { [name]: formula } });
      return [name, owedWith(entry) < owed && owedWith(unmarked) === owed ? unmarked : entry];
    }),
  );

/** The cover charge, which nobody pays who takes the food along. */
export const costOfCovers = (order: Pick<Order, 'sala' | 'coperti'>, perCover: number) =>
  isTakeaway(order) ? 0 : order.coperti * perCover;
