/*
 * Runs small queries through `parseQuery` and then through `matches` and `positionOf`, the same
 * path for each query, and compares the IDs of the sorted results with a short expected string.
 * Further tests check what `shapeOf` reports about a query, and that malformed queries and paths
 * end in a refusal of the kind `INVALID_ARGUMENT`. The tests share one constant list of documents
 * and no other state, so their order does not matter.
 */
import { describe, expect, test } from 'vitest';
import type { StoredDocument } from '../model';
import { and, by, document, is, or, reference, value, where } from '../samples';
import { nameOf, pathOf } from '../values/names';
import { matches, positionOf, shapeOf } from './matching';
import { parseQuery } from './parse-query';

/**
 * The last character is cut off because `parseQuery` and the path tests put their own slash
 * between this name and what follows.
 */
const ROOT = nameOf('').slice(0, -1);
const from = [{ collectionId: 'fridges' }];

/**
 * The values of `t` have different types, and document 7 lacks the field. In document 3, `tags` is
 * a text instead of a list, so a search for the member "a" must not find it. Each ID is a single
 * character, so joined results such as "4125" can be read only one way.
 */
const DOCUMENTS = [
  document('fridges/1', { t: 1, room: 'bar', tags: ['a', 'b'] }),
  document('fridges/2', { t: 2.5, room: 'kitchen', tags: ['b'] }),
  document('fridges/3', { t: 4, room: null, tags: 'a' }),
  document('fridges/4', { t: Number.NaN, room: 'bar' }),
  document('fridges/5', { t: '3', room: 'cellar' }),
  document('fridges/6', { t: null }),
  document('fridges/7', { other: { 'odd name': 1 } }),
  document('fridges/1/fridges/8', { t: 4 }),
];

/** IDs of the sorted results, ignoring the query's limit. */
function results(structuredQuery: object, parent = ROOT, documents: StoredDocument[] = DOCUMENTS): string {
  // A test can replace `from`, since its own properties are spread last.
  const query = parseQuery(parent, { from, ...structuredQuery });
  // `filter` returns a new array, so sorting it leaves the shared list in its order.
  return documents
    .filter((one) => matches(query, one))
    .sort((a, b) => Buffer.compare(positionOf(query, a), positionOf(query, b)))
    .map(({ path }) => path.split('/').at(-1))
    .join('');
}

// A filter that is not an equality also sorts by its field. So `NOT_EQUAL` 4 gives "4125": NaN, 1,
// 2.5, then the text "3", while null, the equal 4 and the document without `t` are left out. `IN`
// adds no such order, so its results are sorted by name. Null in a `NOT_IN` list leaves no results
// at all.
test.each([
  [where('t', 'EQUAL', 4), '3'],
  [where('t', 'NOT_EQUAL', 4), '4125'],
  [where('t', 'LESS_THAN', 4), '12'],
  [where('t', 'LESS_THAN_OR_EQUAL', 4), '123'],
  [where('t', 'GREATER_THAN', 1), '23'],
  [where('t', 'GREATER_THAN_OR_EQUAL', 1), '123'],
  [where('t', 'IN', [1, '3', 9, null]), '15'],
  [where('t', 'NOT_IN', [1, '3']), '423'],
  [where('t', 'NOT_IN', [1, null]), ''],
  [where('tags', 'ARRAY_CONTAINS', 'a'), '1'],
  [where('tags', 'ARRAY_CONTAINS_ANY', ['a', 'b']), '12'],
  [is('t', 'IS_NULL'), '6'],
  [is('t', 'IS_NOT_NULL'), '41235'],
  [is('t', 'IS_NAN'), '4'],
  [is('t', 'IS_NOT_NAN'), '1235'],
  [where('other.`odd name`', 'EQUAL', 1), '7'],
  [where('constructor', 'NOT_EQUAL', 1), ''],
  [and(where('room', 'EQUAL', 'bar'), where('t', 'GREATER_THAN', 0)), '1'],
  [or(where('room', 'EQUAL', 'bar'), where('t', 'EQUAL', 4)), '134'],
])('a query finds the right documents: %j', (filter, expected) => {
  expect(results({ where: filter })).toBe(expected);
});

/**
 * With `before`, a cursor stands ahead of the documents equal to it: `startAt` then includes them
 * and `endAt` excludes them. Without it, the reverse holds.
 */
const at = (before: boolean, ...values: unknown[]) => ({ before, values });

// Documents 1 and 4 both have the room "bar", so only the name separates them. Descending by room
// gives kitchen (2), cellar (5), bar (4, then 1) and null (3), because the name takes over the
// descending order.
test.each([
  ['only documents with the ordered field', { orderBy: [by('t')] }, '641235'],
  ['the name follows the last direction', { orderBy: [by('room', 'DESCENDING')] }, '25413'],
  ['from a value on', { orderBy: [by('t')], startAt: at(true, value(1)) }, '1235'],
  ['after a value', { orderBy: [by('t')], startAt: at(false, value(1)) }, '235'],
  ['up to a value', { orderBy: [by('t')], endAt: at(false, value(4)) }, '64123'],
  ['before a value, from the top', { orderBy: [by('t', 'DESCENDING')], endAt: at(true, value(1)) }, '532'],
  [
    'after one of several equals',
    { orderBy: [by('room')], startAt: at(false, value('bar'), reference('fridges/1')) },
    '452',
  ],
  [
    'by name',
    {
      where: {
        fieldFilter: { field: { fieldPath: '__name__' }, op: 'GREATER_THAN', value: reference('fridges/5') },
      },
    },
    '67',
  ],
])('a query returns the right documents in order: %s', (_, query, expected) => {
  expect(results(query)).toBe(expected);
});

test('a collection group includes subcollections, a collection does not', () => {
  const group = { from: [{ collectionId: 'fridges', allDescendants: true }], where: where('t', 'EQUAL', 4) };
  // Document 8 comes first because results sort by their whole path, and "fridges/1/fridges/8"
  // precedes "fridges/3".
  expect(results(group)).toBe('83');
  expect(results(group, nameOf('fridges/1'))).toBe('8');
  expect(results({}, nameOf('fridges/1'))).toBe('8');
});

test('the access rules receive the path, the limit and the required values of a query', () => {
  // The "or" has just one part, so `c` is in fact fixed, yet `requiredFilters` skips every "or"
  // and the shape does not mention `c`.
  const filter = and(
    where('a.b', 'EQUAL', 1),
    where('list', 'ARRAY_CONTAINS', 'x'),
    or(where('c', 'EQUAL', 1)),
  );
  const shape = shapeOf(parseQuery(nameOf('rooms/7'), { from, where: filter, limit: 5 }));
  expect(shape).toEqual({
    path: 'rooms/7/fridges',
    group: undefined,
    equal: new Map([['a.b', value(1)]]),
    contains: new Map([['list', value('x')]]),
    limit: 5,
  });
});

describe('invalid queries and paths are refused', () => {
  // Returns the numbers from 0 to `count` - 1. The cases below use it to go just past a limit,
  // such as 31 values where 30 are allowed.
  const many = (count: number) => Array.from({ length: count }, (_, index) => index);
  const nested = (depth: number): object => (depth ? and(nested(depth - 1)) : where('a', 'EQUAL', 1));
  test.each([
    ['nothing', null],
    ['no collection', {}],
    ['two collections', { from: [...from, ...from] }],
    ['a path for a collection', { from: [{ collectionId: 'a/b' }] }],
    ['an unknown operator', { from, where: where('a', 'LIKE', 'x') }],
    ['an inherited name for an operator', { from, where: is('a', 'constructor') }],
    ['31 values', { from, where: where('a', 'IN', many(31)) }],
    ['11 excluded values', { from, where: where('a', 'NOT_IN', many(11)) }],
    ['36 combinations', { from, where: and(where('a', 'IN', many(6)), where('b', 'IN', many(6))) }],
    ['101 filters', { from, where: and(...many(101).map((n) => where('a', 'EQUAL', n))) }],
    [
      'two members of lists at once',
      { from, where: and(where('a', 'ARRAY_CONTAINS', 1), or(where('b', 'ARRAY_CONTAINS_ANY', [1]))) },
    ],
    ['names before a range', { from, where: where('a', 'LESS_THAN', 1), orderBy: [by('__name__')] }],
    ['two orders by one field', { from, orderBy: [by('a'), by('a', 'DESCENDING')] }],
    ['endless nesting', { from, where: nested(50) }],
    ['a broken field path', { from, where: where('a..b', 'EQUAL', 1) }],
    ['a cursor without its order', { from, startAt: at(true, reference('fridges/1'), value(1)) }],
    ['a negative limit', { from, limit: -1 }],
  ])('a query is refused: %s', (_, query) => {
    // Checking the kind matters: a `TypeError` from careless parsing would also throw, but must
    // not pass as a refusal.
    expect(() => parseQuery(ROOT, query)).toThrow(expect.objectContaining({ kind: 'INVALID_ARGUMENT' }));
  });

  // The empty path leaves a name that ends with a slash, which is refused although `ROOT` itself
  // is a valid parent.
  test.each(['', 'x/..', 'x//y', '__x__/y', `x/${'y'.repeat(1501)}`])(
    'an invalid path is refused: "%s"',
    (path) => {
      expect(() => pathOf(`${ROOT}/${path}`)).toThrow(expect.objectContaining({ kind: 'INVALID_ARGUMENT' }));
    },
  );
});
