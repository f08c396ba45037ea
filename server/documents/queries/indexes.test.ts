/*
 * Checks which queries `requireIndex` accepts, mostly with the project's own
 * `firestore.indexes.json`. `ask` parses a query and passes it on: if it returns, the indexes
 * suffice, and if it throws, one is missing. `SERVED` is matched with the definitions by position,
 * so adding, removing or moving an index in the JSON file needs the same change there. The tests
 * after that cover accepted and refused queries, the error text, merged indexes and collection
 * groups.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { and, by, or, where } from '../samples';
import { nameOf } from '../values/names';
import { type IndexDefinitions, requireIndex } from './indexes';
import { parseQuery } from './parse-query';

const definitions: IndexDefinitions = JSON.parse(readFileSync('firestore.indexes.json', 'utf8'));
const register = 'registri_haccp';
/**
 * This is a range, while the next two filters are equalities. Firestore needs a composite index,
 * or several that it can merge, once an equality on one field meets a range on another.
 */
const since = where('timestamp', 'GREATER_THAN', 1);
const oneStore = where('locale', 'EQUAL', 'Bar');
const oneKind = where('type', 'EQUAL', 'pulizie');

const ask = (collectionId: string, query: object, indexes = definitions, allDescendants = false) =>
  requireIndex(indexes, parseQuery(nameOf('a/b'), { from: [{ collectionId, allDescendants }], ...query }));

/** One query for each composite index, in the order of the indexes. */
const SERVED: [collection: string, query: object, ofAllStores?: boolean][] = [
  ['chat_messages', { where: where('channel', 'EQUAL', 'bar'), orderBy: [by('timestamp', 'DESCENDING')] }],
  ['checklist', { where: and(where('fase', 'EQUAL', 'x'), where('is_lost', 'EQUAL', true), since) }],
  ['checklist', { where: and(where('fase', 'EQUAL', 'x'), since) }],
  ['checklist', { where: and(where('fase', 'IN', ['x', 'y']), since) }, true],
  [
    'legionella_log',
    { where: and(where('tipo', 'EQUAL', 'x'), since), orderBy: [by('timestamp', 'DESCENDING')] },
  ],
  ['oggetti_smarriti', { where: where('stato', 'EQUAL', 'x'), orderBy: [by('timestamp', 'DESCENDING')] }],
  ['registrazioni', { where: and(where('macchinario', 'EQUAL', 'x'), since) }],
  [register, { where: and(oneStore, where('fase', 'IN', ['x', 'y']), since) }],
  [register, { where: and(oneStore, since) }],
  [register, { where: and(oneStore, since), orderBy: [by('timestamp', 'DESCENDING')] }],
  [register, { where: and(oneStore, oneKind, since) }],
  [register, { where: and(oneStore, oneKind, since), orderBy: [by('timestamp', 'DESCENDING')] }],
  [register, { where: and(where('taskId', 'IN', ['x', 'y']), since) }],
  [register, { where: and(oneKind, since) }],
  [
    'storico_comande',
    { where: where('tipo_ordine', 'EQUAL', 'x'), orderBy: [by('timestamp_chiusura', 'DESCENDING')] },
  ],
  [
    'ticket_nc',
    { where: and(where('stato_ticket', 'EQUAL', 'x'), where('timestamp_ultimo_agg', 'GREATER_THAN', 1)) },
  ],
];

/**
 * Position in `SERVED` of the only query that also works without its own index: the server can merge two others
 * instead.
 */
const REPLACEABLE = 10;

test('each composite index is needed by a query, except one that two others can replace', () => {
  // Without this check, an index added at the end of the file without a query in `SERVED` would go
  // unnoticed.
  expect(definitions.indexes).toHaveLength(SERVED.length);
  const failing = SERVED.filter(([collection, query, ofAllStores], index) => {
    // This call stays outside the `try`: the query must work with all indexes, so that a failure
    // below can only come from the removed one.
    ask(collection, query, definitions, ofAllStores);
    const others = { ...definitions, indexes: definitions.indexes.toSpliced(index, 1) };
    try {
      ask(collection, query, others, ofAllStores);
      return false;
    } catch {
      return true;
    }
  });
  // Entry 10 filters by `locale`, `type` and a range of `timestamp`. Entries 8 and 13 each cover
  // one of the equalities with ascending `timestamp`, so they can stand in for it. Entry 11 has
  // the same filters but sorts descending, and `type` has no such index to merge.
  expect(failing).toEqual(SERVED.toSpliced(REPLACEABLE, 1));
});

test.each([
  ['everything', {}],
  ['one field, by range and order', { where: since, orderBy: [by('timestamp', 'DESCENDING')] }],
  [
    'equalities only',
    { where: and(where('a', 'EQUAL', 1), where('b', 'IN', [1, 2]), where('c', 'ARRAY_CONTAINS', 1)) },
  ],
  ['an equality, with the last names first', { where: oneStore, orderBy: [by('__name__', 'DESCENDING')] }],
  ['an order by a fixed field', { where: oneStore, orderBy: [by('locale')] }],
  [
    'alternatives with an index each',
    { where: or(and(oneStore, since), and(oneKind, since)), orderBy: [by('timestamp')] },
  ],
])('the present indexes serve a query: %s', (_, query) => {
  expect(() => ask(register, query)).not.toThrow();
});

// Some cases differ from an accepted one in a single point. Descending names work above because
// `locale` is fixed, but not here without a filter. `type` with `timestamp` is indexed only in
// ascending order. One alternative without an index is enough to refuse the whole query.
test.each([
  ['an equality and an order', { where: where('utente', 'EQUAL', 'x'), orderBy: [by('timestamp')] }],
  ['two orders', { orderBy: [by('timestamp'), by('locale')] }],
  ['the last names first', { orderBy: [by('__name__', 'DESCENDING')] }],
  ['an order against the index', { where: oneKind, orderBy: [by('timestamp', 'DESCENDING')] }],
  ['a list and an order', { where: where('locale', 'ARRAY_CONTAINS', 'x'), orderBy: [by('timestamp')] }],
  [
    'two alternatives, one without an index',
    { where: or(and(oneStore, since), where('utente', 'EQUAL', 1)), orderBy: [by('timestamp')] },
  ],
])('a query is refused without its index: %s', (_, query) => {
  expect(() => ask(register, query)).toThrow(expect.objectContaining({ kind: 'FAILED_PRECONDITION' }));
});

test('if a query is refused because an index is missing, the error names the index', () => {
  const query = { where: and(where('a', 'ARRAY_CONTAINS', 1), oneStore), orderBy: [by('b', 'DESCENDING')] };
  // A string given to `toThrow` only has to occur in the message. The filtered fields come first,
  // then the sort order, and `__name__` takes the direction of the last sorted field, here `b`.
  expect(() => ask(register, query)).toThrow(
    'registri_haccp, COLLECTION, a CONTAINS, locale ASCENDING, b DESCENDING, __name__ DESCENDING',
  );
});

test('a query with two filters can use two indexes together if both have its sort order', () => {
  // Each index fixes one field and then sorts by `t`, so the entries found in both arrive in the
  // same order and can be merged. With the index for `a` alone, nothing covers the filter on `b`.
  const index = (field: string) => ({
    collectionGroup: 'log',
    queryScope: 'COLLECTION' as const,
    fields: [
      { fieldPath: field, order: 'ASCENDING' as const },
      { fieldPath: 't', order: 'DESCENDING' as const },
    ],
  });
  const query = {
    where: and(where('a', 'EQUAL', 1), where('b', 'EQUAL', 1)),
    orderBy: [by('t', 'DESCENDING')],
  };
  expect(() => ask('log', query, { indexes: [index('a'), index('b')], fieldOverrides: [] })).not.toThrow();
  expect(() => ask('log', query, { indexes: [index('a')], fieldOverrides: [] })).toThrow();
});

test('a query of a collection group needs an index for each filtered field', () => {
  // Firestore's automatic indexes for single fields cover one collection, not a collection group.
  // There, a filter works only on a field that the definitions enable, such as `iot_id` but not
  // `nome`.
  expect(() => ask('macchinari', {}, definitions, true)).not.toThrow();
  expect(() => ask('macchinari', { where: where('iot_id', 'EQUAL', 'x') }, definitions, true)).not.toThrow();
  expect(() => ask('macchinari', { where: where('nome', 'EQUAL', 'x') }, definitions, true)).toThrow();
});
