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

/** The cover charge, which nobody pays who takes the food along. */
export const costOfCovers = (order: Pick<Order, 'sala' | 'coperti'>, perCover: number) =>
  isTakeaway(order) ? 0 : order.coperti * perCover;
