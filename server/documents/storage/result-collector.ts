import { MAX_BUFFERED_SIZE } from '../../backlog';
import { Refusal } from '../../refusal';
import type { Commit, Query, StoredDocument } from '../model';
import { matches, positionOf } from '../queries/matching';
import type { Key } from '../values/order';

/** Limit for the results of one query, in characters of stored JSON. */
const MAX_RESULT_SIZE = 100 * 1024 * 1024;
const MAX_STRANGER_RESULT_SIZE = 10 * 1024 * 1024;

interface Result {
  /** Do not read the document's fields yet: once parsed, they stay in memory as well. */
  document: StoredDocument;
  /** The document's sort key. Missing if the results are already read in the right order. */
  position?: Key;
}

interface Gathering {
  /** Length of the documents' stored text. */
  size: number;
  dropSurplus(): void;
}

const unfinished = new Set<Gathering>();
let totalSize = 0;

const largest = () => [...unfinished].reduce((one, other) => (other.size > one.size ? other : one));

/** Collects the results of a query, which may be read in several steps. Changes between the steps are included. */
export function collectResults(query: Query) {
  const end = (query.offset ?? 0) + (query.limit ?? Number.POSITIVE_INFINITY);
  const read = new Map<string, Result>();
  /**
   * Documents that match the query and were written while it was running. They are collected separately, since the
   * query may already have read past their place.
   */
  const written = new Map<string, StoredDocument>();
  const maxSize = query.isOfStranger ? MAX_STRANGER_RESULT_SIZE : MAX_RESULT_SIZE;
  let isTooLarge = false;

  const gathering: Gathering = { size: 0, dropSurplus };
  unfinished.add(gathering);

  function addSize(size: number) {
    gathering.size += size;
    totalSize += size;
  }

  function keepOnly(results: Result[]) {
    read.clear();
    addSize(-gathering.size);
    for (const result of results) keep(result);
  }

  function keep(result: Result) {
    read.set(result.document.path, result);
    addSize(result.document.text?.length ?? 0);
  }

  /** Drops the results beyond the query's limit. If this does not free half of its memory, the query fails. */
  function dropSurplus() {
    const before = gathering.size;
    if (read.size > end) keepOnly(sorted(query, [...read.values()]).slice(0, end));
    if (gathering.size <= before / 2) return;
    isTooLarge = true;
    keepOnly([]);
  }

  function throwIfTooLarge() {
    if (isTooLarge) throw new Refusal('RESOURCE_EXHAUSTED', 'The result is too large: use a limit.');
  }

  return {
    /** Number of results that were read and have not changed since. */
    get count() {
      return read.size;
    },

    add(result: Result): void {
      written.delete(result.document.path);
      keep(result);
      if (gathering.size > maxSize) dropSurplus();
      // If all queries together need too much memory, reduce the largest: a small one must not fail because of others.
      if (totalSize > MAX_BUFFERED_SIZE) largest().dropSurplus();
      throwIfTooLarge();
    },

    takeIn({ changes }: Commit): void {
      for (const { path, after } of changes) {
        read.delete(path);
        written.delete(path);
        if (after && matches(query, after)) written.set(path, after);
      }
    },

    /** Must be called when reading ends, even after an error. */
    forget(): void {
      addSize(-gathering.size);
      unfinished.delete(gathering);
    },

    /** Returns the sorted results. `inOrder`: they were already read in the right order. */
    finish(inOrder: boolean): StoredDocument[] {
      throwIfTooLarge();
      const all = [...read.values(), ...Array.from(written.values(), (document) => ({ document }))];
      const results = inOrder && written.size === 0 ? all : sorted(query, all);
      return results.slice(query.offset, end).map(({ document }) => document);
    },
  };
}

const sorted = (query: Query, results: Result[]): Result[] =>
  results
    .map(({ document, position = positionOf(query, document) }) => ({ document, position }))
    .sort((a, b) => Buffer.compare(a.position, b.position));
