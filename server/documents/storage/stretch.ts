import type { Bound, FieldFilter, Filter, Order, Query } from '../model';
import { isName, NAN, requiredFilters } from '../queries/matching';
import { formatFieldPath } from '../values/field-paths';
import { pathOf, splitPath } from '../values/names';
import { type Key, keyOf, typeOf } from '../values/order';
import { BY_ID, idKey, type List } from './lists';

/** A part of a list that a query has to read. Some of its documents may not be results. */
export interface Stretch {
  list: List;
  from: Key;
  /** The key at which this part of the index ends. A document with this key is not in it. */
  to: Key;
  backwards: boolean;
  /** Whether reading in this direction returns the documents in the order that the query asks for. */
  inOrder: boolean;
  /** Whether all documents in this part of the index match the query. */
  exact: boolean;
}

/** Returns the parts of an index that a query has to read: one, or one for each value of an `IN` filter. */
export function chooseStretches(query: Query, lists: readonly List[]): Stretch[] {
  const whole = chooseStretch(query, lists);
  const choice = requiredFilters(query.filter).find(
    ({ field, operator }) => operator === 'IN' && !isName(field),
  );
  if (!choice || !('arrayValue' in choice.value)) return [whole];
  const each = (choice.value.arrayValue.values ?? []).map((value) => {
    const chosen: FieldFilter = { ...choice, operator: 'EQUAL', value };
    return chooseStretch({ ...query, filter: { all: [query.filter!, chosen] } }, lists);
  });
  return each.every(({ list }) => list.fields.length > whole.list.fields.length) ? each : [whole];
}

export function chooseStretch(query: Query, lists: readonly List[]): Stretch {
  const filters = requiredFilters(query.filter);
  const equal = new Map(
    filters
      .filter(({ field, operator }) => operator === 'EQUAL' && !isName(field))
      .map((filter) => [formatFieldPath(filter.field), filter]),
  );
  const order = query.orderBy
    .slice(0, query.orderBy.findIndex(({ field }) => isName(field)) + 1)
    .filter(({ field }) => !equal.has(formatFieldPath(field)));
  const sorted = order.slice(0, -1).map(({ field }) => formatFieldPath(field));

  const list = longest(lists.filter((one) => isUsable(one, equal, sorted)));
  if (!list) {
    return { list: BY_ID, ...ALL, backwards: false, inOrder: false, exact: false };
  }

  const leading = list.fields
    .slice(0, list.fields.length - sorted.length)
    .map((field) => equal.get(formatFieldPath(field))!);
  const prefix = Buffer.concat(leading.map(({ value }) => keyOf(value)));
  const ranges = filters.filter(
    ({ field, operator }) => /^(LESS|GREATER)/.test(operator) && formatFieldPath(field) === sorted[0],
  );

  const backwards = order[0]!.descending;
  const inOrder = order.every(({ descending }) => descending === backwards);
  const limits = [
    { from: prefix, to: endOfPrefix(prefix) },
    ...ranges.map((filter) => rangeLimits(prefix, filter)),
    ...(inOrder ? cursorLimits(query, prefix, order, backwards) : []),
  ];
  return {
    list,
    from: limits.map(({ from }) => from).reduce((a, b) => (Buffer.compare(a, b) > 0 ? a : b)),
    to: limits.map(({ to }) => to).reduce((a, b) => (Buffer.compare(a, b) < 0 ? a : b)),
    backwards,
    inOrder,
    exact:
      !query.startAt &&
      !query.endAt &&
      !hasAlternatives(query.filter) &&
      isName(query.orderBy.at(-1)!.field) &&
      filters.every((filter) => leading.includes(filter) || ranges.includes(filter)),
  };
}

/**
 * Returns a key that sorts after all keys that start with this one. It adds the byte 255, with which no value and no ID
 * begins.
 */
const endOfPrefix = (key: Key): Key => Buffer.concat([key, Buffer.of(255)]);

const ALL = { from: Buffer.alloc(0), to: endOfPrefix(Buffer.alloc(0)) };

/** Returns the part of an index that a query still has to read after the document with this key. */
export const restOf = (stretch: Stretch, key: Key): Stretch =>
  stretch.backwards ? { ...stretch, to: key } : { ...stretch, from: Buffer.concat([key, Buffer.of(0)]) };

/**
 * Whether a query can use a list (an index). The list must end with the fields that sort the results, and the query
 * must compare all fields before them with a single value.
 */
function isUsable({ fields }: List, equal: ReadonlyMap<string, FieldFilter>, sorted: string[]): boolean {
  const names = fields.map(formatFieldPath);
  const leading = names.length - sorted.length;
  return (
    leading >= 0 &&
    names.slice(0, leading).every((name) => equal.has(name)) &&
    names.slice(leading).every((name, index) => name === sorted[index])
  );
}

const longest = (lists: List[]): List | undefined =>
  lists.toSorted((a, b) => b.fields.length - a.fields.length)[0];

function rangeLimits(prefix: Key, { operator, value }: FieldFilter) {
  const key = keyOf(value);
  const at = Buffer.concat([prefix, key]);
  const typeBegins =
    typeOf(key) === typeOf(NAN)
      ? endOfPrefix(Buffer.concat([prefix, NAN]))
      : Buffer.concat([prefix, Buffer.of(typeOf(key))]);
  const typeEnds = Buffer.concat([prefix, Buffer.of(typeOf(key) + 1)]);
  switch (operator) {
    case 'LESS_THAN':
      return { from: typeBegins, to: at };
    case 'LESS_THAN_OR_EQUAL':
      return { from: typeBegins, to: endOfPrefix(at) };
    case 'GREATER_THAN':
      return { from: endOfPrefix(at), to: typeEnds };
    default:
      return { from: at, to: typeEnds };
  }
}

/** Skips what lies before the query's start cursor or after its end cursor. */
function cursorLimits(query: Query, prefix: Key, order: Order[], backwards: boolean) {
  const at = ({ values }: Bound): Key => {
    const keys = [prefix];
    for (const [index, value] of values.entries()) {
      if (query.orderBy[index] !== order[index]) break;
      if (!isName(order[index]!.field)) keys.push(keyOf(value));
      else if ('referenceValue' in value && splitPath(pathOf(value.referenceValue))[0] === query.path) {
        keys.push(idKey(pathOf(value.referenceValue)));
      }
    }
    return Buffer.concat(keys);
  };
  const [low, high] = backwards ? [query.endAt, query.startAt] : [query.startAt, query.endAt];
  return [{ from: low ? at(low) : prefix, to: high ? endOfPrefix(at(high)) : endOfPrefix(prefix) }];
}

const hasAlternatives = (filter: Filter | undefined): boolean =>
  filter !== undefined && ('any' in filter || ('all' in filter && filter.all.some(hasAlternatives)));
