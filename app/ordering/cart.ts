import { mayJoin, withoutMarks } from './lines';
import { ADDING_PRESSES, courseOf, type OrderLine } from './order';

/**
 * Adds a portion to an equal line, or else at the end. Lines in `closed` get no more portions. An included drink is
 * added as a line of its own.
 */
export function withPortion(cart: OrderLine[], portion: OrderLine, closed?: Set<OrderLine>): OrderLine[] {
  const same = portion.is_ayce_drink_inclusa
    ? undefined
    : cart.find((line) => !closed?.has(line) && canMerge(portion, line));
  return same ? cart.map((line) => (line === same ? withMore(line, portion) : line)) : [...cart, portion];
}

/** Adds the portions of `more` to an order line. */
export const withMore = (
  line: OrderLine,
  more: Pick<OrderLine, 'qty' | typeof ADDING_PRESSES>,
): OrderLine => ({
  ...line,
  qty: line.qty + more.qty,
  ...(more[ADDING_PRESSES] && {
    [ADDING_PRESSES]: [...(line[ADDING_PRESSES] ?? []), ...more[ADDING_PRESSES]],
  }),
});

/** Replaces a line by its changed version. If this equals another line, merges the two. */
function withChanged(cart: OrderLine[], line: OrderLine, changed: OrderLine): OrderLine[] {
  const same = cart.find((other) => other !== line && canMerge(changed, other));
  if (!same) return cart.map((other) => (other === line ? changed : other));
  return cart
    .filter((other) => other !== line)
    .map((other) => (other === same ? withMore(other, changed) : other));
}

/** Whether two lines can become one: they must be equal, and neither may be paid, ready or collected. */
const canMerge = (line: OrderLine, other: OrderLine) => mayJoin(line, other) && mayJoin(other, line);

export const movedTo = (cart: OrderLine[], line: OrderLine, course: number) =>
  courseOf(line) === course ? cart : withChanged(cart, line, { ...line, uscita: course });

export type Variation = Required<
  Pick<OrderLine, 'note' | 'noteLibere' | 'variazioniMap' | 'extra_aggiunti' | 'prezzo' | 'prezzo_base'>
>;

/** Applies a variation to one portion of a line. The other portions stay unchanged. */
export function varied(cart: OrderLine[], line: OrderLine, variation: Variation): OrderLine[] {
  if (line.qty <= 1) return withChanged(cart, line, { ...line, ...variation });
  const one = { ...withoutMarks(line), ...variation, qty: 1, uscita: courseOf(line) };
  const others = { ...line, qty: line.qty - 1 };
  const left = cart.map((other) => (other === line ? others : other));
  const same = left.find((other) => other !== others && canMerge(one, other));
  return left.flatMap((other) => {
    if (other === same) return [withMore(other, one)];
    return other === others && !same ? [others, one] : [other];
  });
}
