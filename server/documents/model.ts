import type { Caller } from '../caller';

/** A value as it travels on the wire and lies in the store: one key, which names the type. */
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

/** Paths start at the database's root and have no leading slash: `anagrafica_locali/Bar Centrale/macchinari/12`. */
export interface StoredDocument {
  path: string;
  fields: Fields;
  /** The fields as JSON, the form in which they are stored and sent, unless nobody has needed it yet. */
  text?: string;
  createTime: Micros;
  updateTime: Micros;
}

/**
 * What one commit did to one document; a created one has no `before`, a deleted one no `after`. The access rules are
 * also asked about the deletion of a missing document, which has neither.
 */
export interface Change {
  path: string;
  before?: StoredDocument;
  after?: StoredDocument;
}

export interface Commit {
  time: Micros;
  changes: Change[];
}

/** The answer of a rule, and what it took to find it. */
export interface Verdict {
  allowed: boolean;
  /** The documents that the rule looked up: when one of them changes, the answer may too. */
  lookedUp: readonly string[];
  /** How often it asked for a document. The same question asked again is free. */
  reads: number;
  /** How many expressions it worked out. */
  expressions: number;
}

/** Looks a document up for a rule, or for whoever needs just one. */
export type Lookup = (path: string) => StoredDocument | undefined;

/** What a query's rule may know about its results: the fields that the query itself fixes. */
export interface QueryShape {
  /** The collection's path, or the document above a collection group ('' for the root). */
  path: string;
  /** Set when all collections of this name below `path` are asked. */
  group?: string;
  /** Fields (dotted paths) that every result holds with exactly this value. */
  equal: ReadonlyMap<string, Value>;
  /** Fields (dotted paths) whose list holds this value in every result. */
  contains: ReadonlyMap<string, Value>;
  limit?: number;
}

/** The access rules, as the document service asks them. */
export interface Guard {
  read(caller: Caller | null, path: string, document: StoredDocument | undefined, lookup: Lookup): Verdict;
  query(caller: Caller | null, shape: QueryShape, lookup: Lookup): Verdict;
  /** `lookupAfter` finds documents as they will be when the whole commit has succeeded. */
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

/** The tests for null and for NaN are (in)equalities with these values. */
export interface FieldFilter {
  field: string[];
  operator: Operator;
  /** A list for the operators that take several values. */
  value: Value;
}

export type Filter = { all: Filter[] } | { any: Filter[] } | FieldFilter;

export interface Order {
  field: string[];
  descending: boolean;
}

export interface Bound {
  values: Value[];
  /** The results begin, or end, before the documents that hold exactly these values. */
  before: boolean;
}

/**
 * A query as the server works with it, checked and complete. A field is a list of names, from the top down;
 * the field `__name__` is the document's path.
 */
export interface Query {
  /** Path of the collection; for a collection group the document above it ('' for the root). */
  path: string;
  group?: string;
  filter?: Filter;
  /** Ends with `__name__`, so that no two documents share a place. */
  orderBy: Order[];
  startAt?: Bound;
  endAt?: Bound;
  offset?: number;
  limit?: number;
  /** Asked by somebody without a role, who gets less and waits longer. */
  isOfStranger: boolean;
}

/** The document database, as the streams, the access rules and the other services use it. */
export interface Documents {
  /** The latest time that was given to a commit or an answer; a document never carries a later one. */
  readonly time: Micros;
  /** A time later than all before it, for an answer that tells how things are now. Each later commit has a later one. */
  timeOfAnswer(): Micros;
  find: Lookup;
  /**
   * The results in order, as they are in the moment in which the promise settles. Refuses when a real project would
   * miss a composite index. A long reading ends early when nobody wants its results any more.
   */
  run(query: Query, isWanted?: () => boolean): Promise<StoredDocument[]>;
  /** How many results `run` would give, without reading them where that can be helped. */
  count(query: Query, isWanted?: () => boolean): Promise<number>;
  /**
   * Applies all writes (as they travel on the wire) or none, and settles once they are on the disk.
   * The access rules judge each write; a caller of `'server'` passes them by.
   */
  commit(caller: Caller | null | 'server', writes: unknown[]): Promise<CommitAnswer>;
  /** Tells of every commit, in order, after it is on the disk. Commits that got there together are told as one. */
  follow(listener: (commit: Commit) => void): () => void;
  /**
   * Documents of a query's collection (or collection group) that were written after a time, in any order, whether
   * or not they match its filter: what a page that was away may have to learn. Each is read when it is asked for.
   */
  changedSince(query: Query, time: Micros): Iterable<StoredDocument>;
  /** Paths below a collection (or collection group) that were deleted after a time, as far back as they are kept. */
  deletedSince(query: Query, time: Micros): Iterable<string>;
}

export interface CommitAnswer {
  time: Micros;
  /** One entry for each write, ready for the wire. */
  writeResults: { updateTime?: string; transformResults?: Value[] }[];
}
