import {
  type CollectionReference,
  collectionGroup,
  documentId,
  limit,
  orderBy,
  type Query,
  query,
  type Timestamp,
  type WhereFilterOp,
  where,
} from 'firebase/firestore';

/**
 * Which records of a collection to read. A query with a misspelt field, or with a number instead of a timestamp, finds
 * nothing and reports no error: so the record's type limits the conditions.
 */
export interface Selection<T> {
  from: CollectionReference<T>;
  /** All collections with this name (collection group). The access rules let only some roles read them. */
  everywhere?: true;
  /** Only together with `everywhere`: reads just the documents with these paths. */
  places?: string[];
  where?: Condition<NoInfer<T>>[];
  orderBy?: [field: keyof NoInfer<T> & string, direction: 'asc' | 'desc'][];
  limit?: number;
}

type Condition<T> = {
  [Field in keyof T & string]-?: [
    field: Field,
    operator: WhereFilterOp,
    value: Comparable<NonNullable<T[Field]>>,
  ];
}[keyof T & string];

/**
 * What a field is compared with: a timestamp with a `Date`, a list with one of its entries, and any other field with
 * one value or a list of values.
 */
type Comparable<Value> = [Value] extends [Timestamp]
  ? Date
  : [Value] extends [readonly (infer Member)[]]
    ? Member
    : Value | readonly Value[];

/**
 * Returns the conditions for records between two moments, both included. The moments are `Date`s for a store's
 * collections, and epoch ms for the register.
 */
export const during = <Moment extends Date | number>(
  from: Moment,
  to: Moment,
): [field: 'timestamp', operator: WhereFilterOp, value: Moment][] => [
  ['timestamp', '>=', from],
  ['timestamp', '<=', to],
];

/**
 * Returns the Firestore query for a `Selection`. It belongs to the Firestore client with a cache, and callers can
 * listen to it or read it once.
 */
export const select = <T>({
  from,
  everywhere,
  places,
  where: conditions = [],
  orderBy: orders = [],
  limit: most,
}: Selection<T>): Query<T> =>
  query(
    everywhere ? allLike(from) : from,
    ...conditions.map(([field, operator, value]) => where(field, operator, value)),
    ...(places ? [where(documentId(), 'in', places)] : []),
    ...orders.map((order) => orderBy(...order)),
    ...(most ? [limit(most)] : []),
  );

function allLike<T>({ firestore, id, converter }: CollectionReference<T>): Query<T> {
  const all = collectionGroup(firestore, id) as Query<T>;
  return converter ? all.withConverter(converter) : all;
}

/** The documents of a collection that have these IDs. */
export const named = <T>(from: CollectionReference<T>, names: string[]): Query<T> =>
  query(from, where(documentId(), 'in', names));
