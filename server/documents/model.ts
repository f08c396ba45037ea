import type { Caller } from '../caller';

/** A value as it is sent and stored: an object with one key, which names the value's type. */
export type Value =
  | { nullValue: null | 'NULL_VALUE' }
  | { booleanValue: boolean }
  | { integerValue: string | number }
  | { doubleValue: number | 'NaN' | 'Infinity' | '-Infinity' }
  | { timestampValue: string }
  | { stringValue: string }
  | { bytesValue: string }
  | { referenceValue: string }
  | { geoPointValue: { latitude?: number; longitude?: number } }
  | { arrayValue: { values?: Value[] } }
  | { mapValue: { fields?: Fields } };

export type Fields = { [name: string]: Value };

/** Microseconds since 1970, as a safe integer. */
export type Micros = number;

/** Paths start at the database's root, without a leading slash: `anagrafica_locali/Bar Centrale/macchinari/12`. */
export interface StoredDocument {
  path: string;
  fields: Fields;
  /** The fields as JSON, as they are stored and sent. Missing until first needed. */
  text?: string;
  createTime: Micros;
  updateTime: Micros;
}

/** What one commit did to one document. A created document has no `before`, a deleted one has no `after`. */
export interface Change {
  path: string;
  before?: StoredDocument;
  after?: StoredDocument;
}

export interface Commit {
  time: Micros;
  changes: Change[];
}

/** The decision of the access rules, and its cost. */
export interface Verdict {
  allowed: boolean;
  /** Documents that the rules looked up: if one of them changes, the decision may change, too. */
  lookedUp: readonly string[];
  /** How many documents the rules read. A document that they read with both `get` and `exists` counts twice. */
  reads: number;
  /** How many expressions the rules evaluated. */
  expressions: number;
}

/** Finds a single document. */
export type Lookup = (path: string) => StoredDocument | undefined;

/**
 * What the access rules know about a query: where it searches, its limit, and the fields that have the same value in
 * all results.
 */
export interface QueryShape {
  /** The collection's path, or the document above a collection group ('' for the root). */
  path: string;
  /** Name of the collection group that is searched below `path`. */
  group?: string;
  /** Values that a field must have in every result, by the field's dotted path. */
  equal: ReadonlyMap<string, Value>;
  /** For fields that contain a list (dotted paths): a value that this list contains in every result. */
  contains: ReadonlyMap<string, Value>;
  limit?: number;
}

/** Evaluates the access rules. */
export interface Guard {
  read(caller: Caller | null, path: string, document: StoredDocument | undefined, lookup: Lookup): Verdict;
  query(caller: Caller | null, shape: QueryShape, lookup: Lookup): Verdict;
  /** `lookupAfter` finds documents in their state after the whole commit. */
  write(caller: Caller | null, change: Change, lookup: Lookup, lookupAfter?: Lookup): Verdict;
}

export type Operator =
  | 'EQUAL'
  | 'NOT_EQUAL'
  | 'LESS_THAN'
  | 'LESS_THAN_OR_EQUAL'
  | 'GREATER_THAN'
  | 'GREATER_THAN_OR_EQUAL'
  | 'IN'
  | 'NOT_IN'
  | 'ARRAY_CONTAINS'
  | 'ARRAY_CONTAINS_ANY';

/** A comparison with a field. A check for null or NaN becomes EQUAL or NOT_EQUAL with that value. */
export interface FieldFilter {
  field: string[];
  operator: Operator;
  /** The value to compare with. For operators that take several values, a list. */
  value: Value;
}

export type Filter = { all: Filter[] } | { any: Filter[] } | FieldFilter;

export interface Order {
  field: string[];
  descending: boolean;
}

export interface Bound {
  values: Value[];
  /** True if the bound lies before the documents with these values, false if it lies after them. */
  before: boolean;
}

/**
 * A parsed and complete query. A field is the list of names that lead to it. The field `__name__` is the document's
 * path.
 */
export interface Query {
  /**
   * Path of the collection. For a collection group: path of the document below which the query searches, or '' for the
   * whole database.
   */
  path: string;
  group?: string;
  filter?: Filter;
  /**
   * The fields that sort the results. `__name__` is always one of them, so that no two results have the same position.
   */
  orderBy: Order[];
  startAt?: Bound;
  endAt?: Bound;
  offset?: number;
  limit?: number;
  /** The caller has no role: the query gets less memory, and waits while staff are served. */
  isOfStranger: boolean;
}

/** The document database, as other parts of the server use it. */
export interface Documents {
  /** The latest time of the logical clock: no commit, answer or document has a later one. */
  readonly time: Micros;
  /** Advances the logical clock and returns its time, for an answer that contains the current state. */
  timeOfAnswer(): Micros;
  find: Lookup;
  /**
   * Resolves to the query's sorted results, including changes made meanwhile. Rejects if the results are too large, or
   * if a cloud project would need a composite index that is not defined. To stop a long read, let `isWanted` return
   * false: the promise then rejects, too.
   */
  run(query: Query, isWanted?: () => boolean): Promise<StoredDocument[]>;
  /** Returns the number of results that `run` would return, if possible without reading the documents. */
  count(query: Query, isWanted?: () => boolean): Promise<number>;
  /**
   * Applies all writes (as clients send them) or none, and resolves once they are on the disk. The access rules check
   * each write, unless the caller is `'server'`.
   */
  commit(caller: Caller | null | 'server', writes: unknown[]): Promise<CommitAnswer>;
  /**
   * Calls the listener after each commit with changes, once it is on the disk. Commits saved together count as one.
   * Returns a function that removes the listener.
   */
  follow(listener: (commit: Commit) => void): () => void;
  /**
   * Returns the documents that were written after `time`, in all collections that the query reads. They come in any
   * order, and need not match the query's filter.
   */
  changedSince(query: Query, time: Micros): Iterable<StoredDocument>;
  /**
   * Returns the paths of documents that were deleted after `time`, in all collections that the query reads. Old
   * deletions may be missing.
   */
  deletedSince(query: Query, time: Micros): Iterable<string>;
}

export interface CommitAnswer {
  time: Micros;
  /** The result of each write, in the form that the client expects. */
  writeResults: { updateTime?: string; transformResults?: Value[] }[];
}
