import type {
  Bound,
  FieldFilter,
  Filter,
  Operator,
  Query,
  QueryShape,
  StoredDocument,
  Value,
} from '../model';
import { formatFieldPath, readField } from '../values/field-paths';
import { splitPath } from '../values/names';
import { descending, type Key, keyOf, pathKey, typeOf } from '../values/order';

type Test = (document: StoredDocument) => boolean;

const tests = new WeakMap<Query, Test>();

/** Whether a document matches a query, ignoring its limit and offset. */
export function matches(query: Query, document: StoredDocument): boolean {
  let test = tests.get(query);
  if (!test) {
    test = queryTest(query);
    tests.set(query, test);
  }
  return test(document);
}

/** Sort key of a result: these keys sort as the results do. */
export const positionOf = (query: Query, document: StoredDocument): Key =>
  position(
    query,
    query.orderBy.map(({ field }) => keyIn(document, field)!),
  );

/**
 * What is known about a query's results without running it, such as fields with a fixed value. The access rules check
 * this.
 */
export function shapeOf(query: Query): QueryShape {
  const equal = new Map<string, Value>();
  const contains = new Map<string, Value>();
  for (const { field, operator, value } of requiredFilters(query.filter)) {
    if (operator === 'EQUAL') equal.set(formatFieldPath(field), value);
    if (operator === 'ARRAY_CONTAINS') contains.set(formatFieldPath(field), value);
  }
  return { path: query.path, group: query.group, equal, contains, limit: query.limit };
}

/** Returns the filters that every result has to match. Those within an "or" are left out. */
export function requiredFilters(filter: Filter | undefined): FieldFilter[] {
  if (!filter || 'any' in filter) return [];
  return 'all' in filter ? filter.all.flatMap(requiredFilters) : [filter];
}

/** Whether a field path stands for the document's own name. */
export const isName = (field: readonly string[]): boolean => field.length === 1 && field[0] === '__name__';

/** Whether an operator of a query looks for certain values, and not for a range. */
export const isEquality = (operator: Operator): boolean =>
  ['EQUAL', 'IN', 'ARRAY_CONTAINS', 'ARRAY_CONTAINS_ANY'].includes(operator);

function queryTest(query: Query): Test {
  const passesFilter: Test = query.filter ? filterTest(query.filter) : () => true;
  const afterStart: Test = query.startAt ? afterTest(query, query.startAt) : () => true;
  const afterEnd: Test = query.endAt ? afterTest(query, query.endAt) : () => false;
  return (document) =>
    isBelow(query, document.path) &&
    passesFilter(document) &&
    query.orderBy.every(({ field }) => isName(field) || readField(document.fields, field)) &&
    afterStart(document) &&
    !afterEnd(document);
}

function isBelow({ path, group }: Query, documentPath: string): boolean {
  const [collection] = splitPath(documentPath);
  if (group === undefined) return collection === path;
  return splitPath(collection)[1] === group && (path === '' || collection.startsWith(`${path}/`));
}

function filterTest(filter: Filter): Test {
  if ('all' in filter) {
    const parts = filter.all.map(filterTest);
    return (document) => parts.every((test) => test(document));
  }
  if ('any' in filter) {
    const parts = filter.any.map(filterTest);
    return (document) => parts.some((test) => test(document));
  }
  const { field, operator, value } = filter;
  if (operator === 'ARRAY_CONTAINS') return memberTest(field, [textOf(value)]);
  if (operator === 'ARRAY_CONTAINS_ANY') return memberTest(field, [...membersOf(value)].filter(isValue));
  const test = comparison(operator, value);
  return (document) => {
    const key = keyIn(document, field);
    return key !== undefined && test(key);
  };
}

/** Tests whether a list has at least one of these members. */
function memberTest(field: string[], wanted: string[]): Test {
  return ({ fields }) => {
    const list = readField(fields, field);
    return list !== undefined && wanted.some((member) => membersOf(list).has(member));
  };
}

const members = new WeakMap<Value, Set<string>>();

/**
 * Returns the members of a list as texts. They are cached, since a query may search one long list for thirty values.
 */
function membersOf(list: Value): Set<string> {
  let found = members.get(list);
  if (!found) {
    found = new Set('arrayValue' in list ? list.arrayValue.values?.map(textOf) : []);
    members.set(list, found);
  }
  return found;
}

const textOf = (value: Value): string => keyOf(value).toString('latin1');

const NULL = keyOf({ nullValue: null });
const isValue = (text: string) => text !== NULL.toString('latin1');

/** The key of NaN. NaN sorts before all other numbers, but a filter for smaller numbers does not find it. */
export const NAN = keyOf({ doubleValue: 'NaN' });

/**
 * Returns a function that checks whether a field's value passes the filter. The function receives the value as a
 * sortable key, so the field must exist. Ranges such as `<` only match values of the same type.
 */
function comparison(
  operator: Exclude<Operator, 'ARRAY_CONTAINS' | 'ARRAY_CONTAINS_ANY'>,
  value: Value,
): (key: Key) => boolean {
  const given = keyOf(value);
  const listed = 'arrayValue' in value ? (value.arrayValue.values ?? []).map(keyOf) : [];
  const within = (test: (order: number) => boolean) => (key: Key) =>
    typeOf(key) === typeOf(given) && test(Buffer.compare(key, given));
  const below = (test: (order: number) => boolean) => (key: Key) => !key.equals(NAN) && within(test)(key);
  const isListed = (key: Key) => listed.some((one) => one.equals(key));

  switch (operator) {
    case 'EQUAL':
      return (key) => key.equals(given);
    case 'NOT_EQUAL':
      return (key) => !key.equals(given) && !key.equals(NULL);
    case 'LESS_THAN':
      return below((order) => order < 0);
    case 'LESS_THAN_OR_EQUAL':
      return below((order) => order <= 0);
    case 'GREATER_THAN':
      return within((order) => order > 0);
    case 'GREATER_THAN_OR_EQUAL':
      return within((order) => order >= 0);
    case 'IN':
      return (key) => isListed(key) && !key.equals(NULL);
    case 'NOT_IN':
      return (key) => !isListed(key) && !key.equals(NULL) && !isListed(NULL);
  }
}

/** Returns a function that tells whether a result is after a cursor. */
function afterTest(query: Query, { values, before }: Bound): Test {
  const cursor = position(query, values.map(keyOf));
  return (document) => {
    const side = Buffer.compare(positionOf(query, document).subarray(0, cursor.length), cursor);
    return side === 0 ? before : side > 0;
  };
}

/** Returns a field's value as a key for comparing and sorting, or undefined if the document lacks the field. */
export function keyIn(document: StoredDocument, field: readonly string[]): Key | undefined {
  if (isName(field)) return pathKey(document.path);
  const value = readField(document.fields, field);
  return value && keyOf(value);
}

const position = ({ orderBy }: Query, keys: Key[]): Key =>
  Buffer.concat(keys.map((key, index) => (orderBy[index]!.descending ? descending(key) : key)));
