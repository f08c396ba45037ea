import { courseOf, type Extra, LINE_IDENTITY, type OrderLine } from './order';

/**
 * Whether an order line equals a stored one. Lines of different stations are not equal: if a dish moves to another
 * station, the old station still makes the earlier orders.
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
 * Whether a new portion can be added to this order line. Otherwise it gets a line of its own: in a paid or ready line,
 * it would count as paid or ready, too. Portions with another price also get their own line.
 */
export const mayJoin = (portion: OrderLine, line: OrderLine) =>
  !line.pagato_online &&
  !line.stato_kds &&
  portion.prezzo === line.prezzo &&
  (portion.ayce_formula ?? null) === (line.ayce_formula ?? null) &&
  isSameLine(portion, line);

/** Copies a line for new portions, which are neither ready nor paid, and take no formula seats. */
export function withoutMarks({
  stato_kds: _r,
  pagato_online: _p,
  posti_formula: _s,
  [LINE_IDENTITY]: _i,
  ...dish
}: OrderLine): OrderLine {
  return dish;
}

/** Compares the extras field by field, since the database changes the order of fields. */
export const sameExtras = (extras: Extra[] = [], others: Extra[] = []) =>
  extras.length === others.length && extras.every((extra, position) => isSameExtra(extra, others[position]!));

function isSameExtra(extra: Extra, other: Extra) {
  const fields = new Set([...Object.keys(extra), ...Object.keys(other)]) as Set<keyof Extra>;
  return [...fields].every((field) => comparable(extra[field]) === comparable(other[field]));
}

/** A guest's phone may have written an object, for which `String` can throw. So all objects count as equal. */
const comparable = (value: unknown) => (typeof value === 'object' ? '' : String(value ?? ''));

/**
 * Returns the stored version of each line, if there is one. Unchanged lines are matched first, so that no changed line
 * takes their stored version.
 */
export function counterparts(lines: OrderLine[], stored: OrderLine[]): (OrderLine | undefined)[] {
  const left = [...stored];
  const take = (line: OrderLine, isIt: typeof isSameLine) => {
    const found = left.findIndex((candidate) => isSameLine(line, candidate) && isIt(line, candidate));
    return found < 0 ? undefined : left.splice(found, 1)[0];
  };
  let found = lines.map((line) => take(line, isUnchanged));
  for (const isIt of [hasSamePriceAndMarks, isSameLine])
    found = lines.map((line, position) => found[position] ?? take(line, isIt));
  return found;
}

const isUnchanged = (line: OrderLine, other: OrderLine) =>
  hasSamePriceAndMarks(line, other) && line.qty === other.qty && line.posti_formula === other.posti_formula;

const hasSamePriceAndMarks = (line: OrderLine, other: OrderLine) =>
  line.prezzo === other.prezzo &&
  (line.stato_kds ?? null) === (other.stato_kds ?? null) &&
  Boolean(line.pagato_online) === Boolean(other.pagato_online);

/** The ID of an extra that is a variant, such as another dough, begins with this. */
export const VARIANT = 'custom_';

export const isVariant = ({ id_catalogo }: Extra) => id_catalogo.startsWith(VARIANT);

export const portionsOf = (lines: OrderLine[], counts: (line: OrderLine) => boolean = () => true) =>
  lines.reduce((sum, line) => (counts(line) ? sum + line.qty : sum), 0);
