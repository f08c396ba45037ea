import { Refusal } from '../../refusal';
import type { FieldFilter, Filter, Order, Query } from '../model';
import { formatFieldPath } from '../values/field-paths';
import { splitPath } from '../values/names';
import { isEquality, isName } from './matching';

/** Definitions of database indexes, in the format of `firestore.indexes.json`. */
export interface IndexDefinitions {
  indexes: { collectionGroup: string; queryScope: Scope; fields: (IndexedBy & { fieldPath: string })[] }[];
  /** Indexes of single fields, if they differ from those that Firestore creates automatically. */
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

/** Every collection has an index by document name. The cloud service can read it only in ascending order. */
const BY_NAME: Column[] = [{ field: '__name__', by: 'ASCENDING' }];

/** Throws if the cloud service would refuse the query because an index is missing. */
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
    if (isServed(need, [BY_NAME, ...automatic, ...composites])) continue;
    const missing = [collection, scope, ...columns.map(({ field, by }) => `${field} ${by}`)].join(', ');
    throw new Refusal(
      'FAILED_PRECONDITION',
      `The query requires an index. Add it to firestore.indexes.json: ${missing}`,
    );
  }
}

/** What an index must offer to serve a query without "or". */
interface Need {
  /** Fields that are compared with exact values or list members. Their order in the index does not matter. */
  fixed: Column[];
  /** The fields that sort the results, except those compared with exact values. The document's name comes last. */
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
 * Whether these indexes can serve the query, alone or together. A useful index ends with the fields in `order`, and has
 * only fields in `fixed` before them.
 */
function isServed({ fixed, order }: Need, indexes: Column[][]): boolean {
  const beginnings = indexes
    .filter((columns) => JSON.stringify(columns.slice(-order.length)) === JSON.stringify(order))
    .map((columns) => columns.slice(0, -order.length))
    .filter((columns) => columns.every((one) => fixed.some(isSameColumn(one))));
  const merged = beginnings.flat();
  return beginnings.length > 0 && fixed.every((one) => merged.some(isSameColumn(one)));
}

/**
 * For an equality filter, the direction of an index column does not matter. A filter on a list member needs a
 * `CONTAINS` column.
 */
const isSameColumn = (one: Column) => (other: Column) =>
  one.field === other.field && (one.by === 'CONTAINS') === (other.by === 'CONTAINS');

/** Splits a filter at each "or". Returns the alternatives: lists of comparisons that must all hold. */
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

/**
 * Completes the columns of an index with the document's name. It is always the last column, and sorted in the direction
 * of the column before it.
 */
function withName(columns: Column[]): Column[] {
  const last = columns.at(-1)!;
  if (last.field === '__name__') return columns;
  return [...columns, { field: '__name__', by: last.by === 'DESCENDING' ? 'DESCENDING' : 'ASCENDING' }];
}
