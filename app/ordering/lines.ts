import { courseOf, type Extra, ITSELF, type OrderLine } from './order';

/**
 * Whether a line is the one that was stored: what has been sent already is neither printed nor deducted again. One that another
 * station has is not: the menu has changed since, and each of them makes its own.
 */
export const isSameLine = (line: OrderLine, stored: OrderLine) =>
  line.id === stored.id &&
  (!line.partita || !stored.partita || line.partita === stored.partita) &&
  (line.note || '') === (stored.note || '') &&
  courseOf(line) === courseOf(stored) &&
  Boolean(line.is_ayce_item) === Boolean(stored.is_ayce_item) &&
  Boolean(line.is_ayce_drink_inclusa) === Boolean(stored.is_ayce_drink_inclusa) &&
  sameExtras(line.extra_aggiunti, stored.extra_aggiunti);

/**
 * Whether a portion is added to a line. One that is paid, ready or collected has ended: it would be paid or ready too. And
 * what was ordered before a new price keeps the old one alone.
 */
export const joins = (portion: OrderLine, line: OrderLine) =>
  !line.pagato_online &&
  !line.stato_kds &&
  portion.prezzo === line.prezzo &&
  (portion.ayce_formula ?? null) === (line.ayce_formula ?? null) &&
  isSameLine(portion, line);

/** The dish of a line for a line of its own. What has been sold, cooked or paid stays with the first. */
export function withoutMarks({
  stato_kds: _r,
  pagato_online: _p,
  posti_formula: _s,
  [ITSELF]: _i,
  ...dish
}: OrderLine): OrderLine {
  return dish;
}

/** By value: the database returns the fields of a map in an order of its own. */
export const sameExtras = (extras: Extra[] = [], others: Extra[] = []) =>
  extras.length === others.length && extras.every((extra, position) => isSameExtra(extra, others[position]!));

function isSameExtra(extra: Extra, other: Extra) {
  const fields = new Set([...Object.keys(extra), ...Object.keys(other)]) as Set<keyof Extra>;
  return [...fields].every((field) => comparable(extra[field]) === comparable(other[field]));
}

/** A guest's phone may have written an object: it is never the same as its copy, and need not even be able to become a text. */
const comparable = (value: unknown) => (typeof value === 'object' ? '' : String(value ?? ''));

/**
 * For each line the stored one that it is, or none. Each stored line is the counterpart of one line at most: of two that
 * differ in their marks or prices alone, one being ready for instance, the one with the same. What nobody has changed finds
 * its own first: the same dish, moved to its course, would take it away.
 */
export function counterparts(lines: OrderLine[], stored: OrderLine[]): (OrderLine | undefined)[] {
  const left = [...stored];
  const take = (line: OrderLine, isIt: typeof isSameLine) => {
    const found = left.findIndex((candidate) => isSameLine(line, candidate) && isIt(line, candidate));
    return found < 0 ? undefined : left.splice(found, 1)[0];
  };
  let found = lines.map((line) => take(line, isUnchanged));
  for (const isIt of [isEqual, isSameLine])
    found = lines.map((line, position) => found[position] ?? take(line, isIt));
  return found;
}

const isUnchanged = (line: OrderLine, other: OrderLine) =>
  isEqual(line, other) && line.qty === other.qty && line.posti_formula === other.posti_formula;

const isEqual = (line: OrderLine, other: OrderLine) =>
  line.prezzo === other.prezzo &&
  (line.stato_kds ?? null) === (other.stato_kds ?? null) &&
  Boolean(line.pagato_online) === Boolean(other.pagato_online);

/** By this every reader tells a way to make the dish, another dough for one, from a raw material that is added. */
export const VARIANT = 'custom_';

export const isVariant = ({ id_catalogo }: Extra) => id_catalogo.startsWith(VARIANT);

export const portionsOf = (lines: OrderLine[], counts: (line: OrderLine) => boolean = () => true) =>
  lines.reduce((sum, line) => (counts(line) ? sum + line.qty : sum), 0);
