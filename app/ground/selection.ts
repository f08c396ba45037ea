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
 * Which records of a collection are wanted. A query for a misspelt field, or for a number where a time is stored,
 * finds nothing and says nothing: so the type of the record has a say here.
 */
export interface Selection<T> {
  from: CollectionReference<T>;
  /** All collections of this name are meant, such as those of all stores. Only who sees the whole company may ask. */
  everywhere?: true;
  /** The paths of those that are wanted there, where it is not all of them. */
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

/** A stored time is compared with a moment; a list with its members, and any value with a list of such values. */
type Comparable<Value> = [Value] extends [Timestamp]
  ? Date
  : [Value] extends [readonly (infer Member)[]]
    ? Member
    : Value | readonly Value[];

/**
 * The condition that a record's time lies in a period, ends included. The collections of a store hold times, the group
 * register epoch milliseconds.
 */
export const during = <Moment extends Date | number>(
  from: Moment,
  to: Moment,
): [field: 'timestamp', operator: WhereFilterOp, value: Moment][] => [
  ['timestamp', '>=', from],
  ['timestamp', '<=', to],
];

/** The selection as a query of the caching client, to follow it or to read it once. */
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

/** Those documents of a collection that have these names. */
export const named = <T>(from: CollectionReference<T>, names: string[]): Query<T> =>
  query(from, where(documentId(), 'in', names));
