import { joins, withoutMarks } from './lines';
import { ADDED, courseOf, type OrderLine } from './order';

/**
 * An order with one more dish: in the line that has it already, unless that one is closed, else at the end. An included drink
 * has its own line.
 */
export function withPortion(cart: OrderLine[], portion: OrderLine, closed?: Set<OrderLine>): OrderLine[] {
  const same = portion.is_ayce_drink_inclusa
    ? undefined
    : cart.find((line) => !closed?.has(line) && areOne(portion, line));
  return same ? cart.map((line) => (line === same ? withMore(line, portion) : line)) : [...cart, portion];
}

/** A line with the portions of another one. */
export const withMore = (line: OrderLine, more: Pick<OrderLine, 'qty' | typeof ADDED>): OrderLine => ({
  ...line,
  qty: line.qty + more.qty,
  ...(more[ADDED] && { [ADDED]: [...(line[ADDED] ?? []), ...more[ADDED]] }),
});

/** An order in which a line has become another one, or part of the line that it now equals. */
function withChanged(cart: OrderLine[], line: OrderLine, changed: OrderLine): OrderLine[] {
  const same = cart.find((other) => other !== line && areOne(changed, other));
  if (!same) return cart.map((other) => (other === line ? changed : other));
  return cart
    .filter((other) => other !== line)
    .map((other) => (other === same ? withMore(other, changed) : other));
}

/** Whether two lines may become one: neither is paid, ready or collected while the other is not. */
const areOne = (line: OrderLine, other: OrderLine) => joins(line, other) && joins(other, line);

/** An order in which a line comes with another course. */
export const movedTo = (cart: OrderLine[], line: OrderLine, course: number) =>
  courseOf(line) === course ? cart : withChanged(cart, line, { ...line, uscita: course });

export type Variation = Required<
  Pick<OrderLine, 'note' | 'noteLibere' | 'variazioniMap' | 'extra_aggiunti' | 'prezzo' | 'prezzo_base'>
>;

/** An order in which one portion of a line is prepared otherwise. Of several portions it leaves the others as they are. */
export function varied(cart: OrderLine[], line: OrderLine, variation: Variation): OrderLine[] {
  if (line.qty <= 1) return withChanged(cart, line, { ...line, ...variation });
  const one = { ...withoutMarks(line), ...variation, qty: 1, uscita: courseOf(line) };
  const others = { ...line, qty: line.qty - 1 };
  const left = cart.map((other) => (other === line ? others : other));
  const same = left.find((other) => other !== others && areOne(one, other));
  return left.flatMap((other) => {
    if (other === same) return [withMore(other, one)];
    return other === others && !same ? [others, one] : [other];
  });
}
