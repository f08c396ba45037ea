import { Refusal } from '../../refusal';
import type { FieldFilter, Filter, Order, Query } from '../model';
import { formatFieldPath } from '../values/field-paths';
import { splitPath } from '../values/names';
import { isEquality, isName } from './matching';

/** The index definitions that a real project is given, as `firestore.indexes.json` holds them. */
export interface IndexDefinitions {
  indexes: { collectionGroup: string; queryScope: Scope; fields: (IndexedBy & { fieldPath: string })[] }[];
  /** Replace the automatic indexes of single fields. */
  fieldOverrides: {
    collectionGroup: string;
    fieldPath: string;
    indexes: (IndexedBy & { queryScope: Scope })[];
  }[];
}

type Scope = 'COLLECTION' | 'COLLECTION_GROUP';
type Direction = 'ASCENDING' | 'DESCENDING';
type IndexedBy = { order?: Direction; arrayConfig?: 'CONTAINS' };

interface Column {
  field: string;
  by: Direction | 'CONTAINS';
}

const AUTOMATIC: IndexedBy[] = [{ order: 'ASCENDING' }, { order: 'DESCENDING' }, { arrayConfig: 'CONTAINS' }];

/** All documents of a collection lie by their names, but a real project reads them in this direction alone. */
const BY_NAME: Column[] = [{ field: '__name__', by: 'ASCENDING' }];

/** Refuses a query that a real project would refuse for want of an index. */
export function requireIndex({ indexes, fieldOverrides }: IndexDefinitions, query: Query): void {
  const scope: Scope = query.group === undefined ? 'COLLECTION' : 'COLLECTION_GROUP';
  const collection = query.group ?? splitPath(query.path)[1];

  const composites = indexes
    .filter((index) => index.collectionGroup === collection && index.queryScope === scope)
    .map(({ fields }) => withName(fields.map((field) => column(field.fieldPath, field))));

  const singles = (field: string): Column[][] => {
    const override = fieldOverrides.find(
      (one) => one.collectionGroup === collection && one.fieldPath === field,
    );
    const own = override?.indexes.filter((index) => index.queryScope === scope);
    return (own ?? (scope === 'COLLECTION' ? AUTOMATIC : [])).map((index) =>
      withName([column(field, index)]),
    );
  };

  for (const filters of alternatives(query.filter)) {
    const need = needOf(filters, query.orderBy);
    const columns = [...need.fixed, ...need.order];
    const automatic = columns.slice(0, -1).flatMap(({ field }) => singles(field));
    if (isMet(need, [BY_NAME, ...automatic, ...composites])) continue;
    const missing = [collection, scope, ...columns.map(({ field, by }) => `${field} ${by}`)].join(', ');
    throw new Refusal(
      'FAILED_PRECONDITION',
      `The query requires an index. Add it to firestore.indexes.json: ${missing}`,
    );
  }
}

/** What a query without alternatives asks of an index. */
interface Need {
  /** Fields with one value, or one list member, in all results. It does not matter in which order an index has them. */
  fixed: Column[];
  /** What the results are sorted by, as far as it makes a difference. It ends with their names. */
  order: Column[];
}

function needOf(filters: FieldFilter[], orderBy: Order[]): Need {
  const fixed = filters
    .filter(({ field, operator }) => isEquality(operator) && !isName(field))
    .map(({ field, operator }) =>
      column(formatFieldPath(field), operator.startsWith('ARRAY') ? { arrayConfig: 'CONTAINS' } : {}),
    );
  const order = orderBy
    .slice(0, orderBy.findIndex(({ field }) => isName(field)) + 1)
    .map(({ field, descending }) =>
      column(formatFieldPath(field), { order: descending ? 'DESCENDING' : 'ASCENDING' }),
    )
    .filter(({ field }) => !fixed.some((one) => one.field === field && one.by !== 'CONTAINS'));
  return { fixed, order };
}

/**
 * An index serves a query when it begins with fields that the query fixes and goes on with exactly its order. Several
 * such indexes can be merged: then each fixed field must stand in one of them.
 */
function isMet({ fixed, order }: Need, indexes: Column[][]): boolean {
  const beginnings = indexes
    .filter((columns) => JSON.stringify(columns.slice(-order.length)) === JSON.stringify(order))
    .map((columns) => columns.slice(0, -order.length))
    .filter((columns) => columns.every((one) => fixed.some(isLike(one))));
  const merged = beginnings.flat();
  return beginnings.length > 0 && fixed.every((one) => merged.some(isLike(one)));
}

/** A field is found by its value in either direction, but by a member of its list only where those are indexed. */
const isLike = (one: Column) => (other: Column) =>
  one.field === other.field && (one.by === 'CONTAINS') === (other.by === 'CONTAINS');

/** A filter as a choice between lists of comparisons that all have to hold. */
function alternatives(filter: Filter | undefined): FieldFilter[][] {
  if (!filter) return [[]];
  if ('any' in filter) return filter.any.flatMap(alternatives);
  if ('field' in filter) return [[filter]];
  return filter.all
    .map(alternatives)
    .reduce((lists, more) => lists.flatMap((list) => more.map((one) => [...list, ...one])), [[]]);
}

const column = (field: string, { order, arrayConfig }: IndexedBy): Column => ({
  field,
  by: order ?? arrayConfig ?? 'ASCENDING',
});

/** The document's name is the last column even where it is not written, in the direction of the one before it. */
function withName(columns: Column[]): Column[] {
  const last = columns.at(-1)!;
  if (last.field === '__name__') return columns;
  return [...columns, { field: '__name__', by: last.by === 'DESCENDING' ? 'DESCENDING' : 'ASCENDING' }];
}
