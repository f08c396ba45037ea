/*
 * Turns the untyped JSON of a structured query into a checked `Query`, or throws a refusal. The
 * filter is parsed first into a tree of `all`, `any` and single comparisons, and recursive counts
 * over that tree then enforce the limits on its size. The order of the results is completed from
 * the given orders and the filter, and the cursors are parsed last because they are checked
 * against that completed order. Matching relies on this order, which always contains the
 * document's name.
 */
import { Refusal } from '../../refusal';
import type { Bound, Filter, Operator, Order, Query, Value } from '../model';
import { formatFieldPath, parseFieldPath } from '../values/field-paths';
import { isDocumentPath, pathOf } from '../values/names';
import { asArray, asObject, readList, readValue } from '../values/parse-value';
import { isEquality } from './matching';

const MAX_COMPARISONS = 100;
const MAX_ALTERNATIVES = 30;
const MAX_EXCLUDED_VALUES = 10;
const MAX_FILTER_DEPTH = 20;

/** The field that stands for a document's name. */
const NAME = ['__name__'];

/** Parses a query from a page, below the document (or root) called `parentName`. */
export function parseQuery(parentName: unknown, structuredQuery: unknown, isOfStranger = false): Query {
  const parent = pathOf(parentName);
  // An empty path is the root, which is allowed although it is not a document.
  if (parent && !isDocumentPath(parent)) throw malformed('A query starts at a document or at the root.');

  const input = asObject(structuredQuery);
  const [source, ...otherSources] = asArray(input.from);
  const { collectionId, allDescendants } = asObject(source);
  if (otherSources.length > 0) throw malformed('A query reads one collection.');
  if (typeof collectionId !== 'string' || collectionId.includes('/')) throw malformed('Not a collection.');
  // This also runs for a collection group, whose result does not use the path, so that `pathOf`
  // checks the collection's ID in both cases.
  const collection = pathOf(`${parentName}/${collectionId}`);

  const filter = input.where === undefined ? undefined : parseFilter(input.where);
  const orders = asArray(input.orderBy).map(parseOrder);
  if (comparisonsIn(filter) + orders.length > MAX_COMPARISONS) {
    throw malformed(`A query can have ${MAX_COMPARISONS} filters and orders at most.`);
  }
  if (filter && alternativesIn(filter) > MAX_ALTERNATIVES) {
    throw malformed(`A query can have ${MAX_ALTERNATIVES} alternatives at most.`);
  }
  if (filter && membersIn(filter) > 1) {
    throw malformed('A query can look for one member of a list at most, in each of its alternatives.');
  }
  const orderBy = completeOrder(orders, filter);

  // `path` has two meanings: with a `group` it is the parent below which collections of that ID
  // are searched, and otherwise it is the collection itself.
  return {
    ...(allDescendants ? { path: parent, group: collectionId } : { path: collection }),
    filter,
    orderBy,
    startAt: parseBound(input.startAt, orderBy),
    endAt: parseBound(input.endAt, orderBy),
    offset: parseNumber(input.offset),
    limit: parseNumber(input.limit),
    isOfStranger,
  };
}

/**
 * Unary filters become ordinary comparisons here, so the code that counts, sorts and matches needs
 * no case for them.
 */
const UNARY: Record<string, [Operator, Value]> = {
  IS_NULL: ['EQUAL', { nullValue: null }],
  IS_NOT_NULL: ['NOT_EQUAL', { nullValue: null }],
  IS_NAN: ['EQUAL', { doubleValue: 'NaN' }],
  IS_NOT_NAN: ['NOT_EQUAL', { doubleValue: 'NaN' }],
};

/**
 * Typed as `unknown[]` so that `includes` accepts an unchecked operator, while `satisfies` still
 * makes the compiler check each name in the list.
 */
const SINGLE: readonly unknown[] = [
  'EQUAL',
  'NOT_EQUAL',
  'LESS_THAN',
  'LESS_THAN_OR_EQUAL',
  'GREATER_THAN',
  'GREATER_THAN_OR_EQUAL',
  'ARRAY_CONTAINS',
] satisfies Operator[];

const LISTS: readonly unknown[] = ['IN', 'NOT_IN', 'ARRAY_CONTAINS_ANY'] satisfies Operator[];

function parseFilter(input: unknown, depth = 0): Filter {
  const { compositeFilter, fieldFilter, unaryFilter } = asObject(input);
  if (compositeFilter) {
    const { op, filters } = asObject(compositeFilter);
    // The outermost composite filter has depth 0, so 21 nested levels pass and the next one is
    // refused. The check comes before the recursive call, which keeps deep input from exhausting
    // the stack.
    if (depth > MAX_FILTER_DEPTH) throw malformed('The filter is nested too deeply.');
    const parts = asArray(filters).map((part) => parseFilter(part, depth + 1));
    // Later code relies on this: `membersIn` would get negative infinity from `Math.max` for an
    // empty "or".
    if (parts.length === 0) throw malformed('A filter has parts.');
    if (op === 'AND') return { all: parts };
    if (op === 'OR') return { any: parts };
  } else if (unaryFilter) {
    const { op, field } = asObject(unaryFilter);
    // `hasOwn` keeps inherited names such as "constructor" from being taken for operators.
    const meaning = typeof op === 'string' && Object.hasOwn(UNARY, op) && UNARY[op];
    if (meaning) return { field: parseField(field), operator: meaning[0], value: meaning[1] };
  } else {
    const { op, field, value } = asObject(fieldFilter);
    if (SINGLE.includes(op)) {
      return { field: parseField(field), operator: op as Operator, value: readValue(value) };
    }
    if (LISTS.includes(op)) {
      // The value is rebuilt from the parsed members, so nothing else from the input gets into the
      // query.
      const values = readList(asObject(asObject(value).arrayValue).values);
      const maxValues = op === 'NOT_IN' ? MAX_EXCLUDED_VALUES : MAX_ALTERNATIVES;
      if (values.length === 0 || values.length > maxValues) {
        throw malformed(`${op} takes one to ${maxValues} values.`);
      }
      return { field: parseField(field), operator: op as Operator, value: { arrayValue: { values } } };
    }
  }
  // An unknown operator in any of the three kinds of filter falls through to here.
  throw malformed('Not a valid filter.');
}

function comparisonsIn(filter: Filter | undefined): number {
  if (!filter) return 0;
  const parts = 'all' in filter ? filter.all : 'any' in filter ? filter.any : [];
  // Only single comparisons count, not the "and" or "or" around them. An `IN` with 30 values
  // counts once here; `alternativesIn` deals with its values.
  return parts.reduce((sum, part) => sum + comparisonsIn(part), 'field' in filter ? 1 : 0);
}

/** How many simple queries would replace this filter, if each "or" and each list of wanted values were split up. */
function alternativesIn(filter: Filter): number {
  // Parts of an "and" multiply and those of an "or" add up. Two `IN` filters with six values each
  // make 36 alternatives within an "and", which is too many, but 12 within an "or". `NOT_IN`
  // counts as one, whatever its length.
  if ('all' in filter) return filter.all.reduce((product, part) => product * alternativesIn(part), 1);
  if ('any' in filter) return filter.any.reduce((sum, part) => sum + alternativesIn(part), 0);
  if (filter.operator !== 'IN' && filter.operator !== 'ARRAY_CONTAINS_ANY') return 1;
  return 'arrayValue' in filter.value ? (filter.value.arrayValue.values?.length ?? 0) : 1;
}

/**
 * How many filters on list members (`ARRAY_CONTAINS`) apply at the same time. Of several alternatives ("or"), the one
 * with the most such filters counts.
 */
function membersIn(filter: Filter): number {
  // For `ARRAY_CONTAINS` next to an "or" that holds one `ARRAY_CONTAINS_ANY`, this gives 1 + 1 =
  // 2, and the query is refused.
  if ('all' in filter) return filter.all.reduce((sum, part) => sum + membersIn(part), 0);
  if ('any' in filter) return Math.max(...filter.any.map(membersIn));
  return filter.operator.startsWith('ARRAY_CONTAINS') ? 1 : 0;
}

function parseOrder(input: unknown): Order {
  const { field, direction } = asObject(input);
  // Any other direction, or none, means ascending.
  return { field: parseField(field), descending: direction === 'DESCENDING' };
}

/**
 * Adds the fields by which Firestore also sorts the results: first those of range filters, then the document's name.
 */
function completeOrder(given: Order[], filter: Filter | undefined): Order[] {
  // Added fields take the direction of the last given order, or ascending if there is none.
  const descending = given.at(-1)?.descending ?? false;
  // A map keeps its insertion order, which is the sort order here. Two orders by one field share a
  // key, so the map ends up smaller than the list.
  const orders = new Map(given.map((order) => [formatFieldPath(order.field), order]));
  if (orders.size < given.length) throw malformed('A query is ordered by a field once.');
  // For `b` > 1 and `a` < 5 without given orders, the result is `a`, `b`, `__name__`. A field
  // compared twice is added once, because of the check in the loop.
  const compared = rangeFields(filter).sort((a, b) => (formatFieldPath(a) < formatFieldPath(b) ? -1 : 1));
  for (const field of [...compared, NAME]) {
    const text = formatFieldPath(field);
    if (!orders.has(text)) orders.set(text, { field, descending });
  }
  const fields = [...orders.keys()];
  // Names are unique within the results, so orders after the name have no effect. If a page orders
  // by `__name__` and filters by `a` < 1, `a` is appended behind the name and the query is
  // refused.
  const afterName = fields.slice(fields.indexOf('__name__') + 1);
  if (compared.some((field) => afterName.includes(formatFieldPath(field))))
    throw malformed('A query is ordered by the fields of its ranges before the names.');
  return [...orders.values()];
}

function rangeFields(filter: Filter | undefined): string[][] {
  if (!filter) return [];
  if ('all' in filter) return filter.all.flatMap(rangeFields);
  if ('any' in filter) return filter.any.flatMap(rangeFields);
  // `NOT_EQUAL` and `NOT_IN` count as ranges too, since `isEquality` does not include them.
  return isEquality(filter.operator) ? [] : [filter.field];
}

function parseBound(input: unknown, orderBy: Order[]): Bound | undefined {
  if (input === undefined) return undefined;
  const { values, before } = asObject(input);
  const bound = { values: readList(values), before: before === true };
  // Fewer values are fine: the cursor is then compared with only the beginning of each result's
  // key. One value too many would have no order to take its direction from.
  if (bound.values.length > orderBy.length)
    throw malformed('A cursor has more values than the query has orders.');
  return bound;
}

function parseField(input: unknown): string[] {
  const { fieldPath } = asObject(input);
  return fieldPath === '__name__' ? NAME : parseFieldPath(fieldPath);
}

function parseNumber(input: unknown): number | undefined {
  // A missing number stays undefined, which differs from an explicit 0.
  if (input === undefined || (Number.isSafeInteger(input) && Number(input) >= 0)) return input as number;
  throw malformed('A limit is a whole number.');
}

const malformed = (message: string) => new Refusal('INVALID_ARGUMENT', message);
