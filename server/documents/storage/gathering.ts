import { MAX_BUFFERED_SIZE } from '../../backlog';
import { Refusal } from '../../refusal';
import type { Commit, Query, StoredDocument } from '../model';
import { matches, positionOf } from '../queries/matching';
import type { Key } from '../values/order';

/** More, as stored text, is no answer that a page could use. */
const LARGEST_RESULT = 100 * 1024 * 1024;
const LARGEST_OF_STRANGERS = 10 * 1024 * 1024;

interface Result {
  /** With its fields as text alone: read, they take ten times the memory. */
  document: StoredDocument;
  /** Its place among the results, where they are not read in order. */
  position?: Key;
}

interface Gathering {
  /** What it holds, as stored text. */
  size: number;
  dropSurplus(): void;
}

const unfinished = new Set<Gathering>();
let heldByAll = 0;

const largest = () => [...unfinished].reduce((one, other) => (other.size > one.size ? other : one));

/**
 * The results of a query while they are being read. Others go on writing in the meantime: what they write counts as
 * well, so that the results are those of the moment in which the reading ends.
 */
export function gatherResults(query: Query) {
  const end = (query.offset ?? 0) + (query.limit ?? Number.POSITIVE_INFINITY);
  const read = new Map<string, Result>();
  /** Results that may have their place in a part that was read before they were written. */
  const written = new Map<string, StoredDocument>();
  const most = query.isOfStranger ? LARGEST_OF_STRANGERS : LARGEST_RESULT;
  let isTooLarge = false;

  const gathering: Gathering = { size: 0, dropSurplus };
  unfinished.add(gathering);

  function hold(size: number) {
    gathering.size += size;
    heldByAll += size;
  }

  function keepOnly(results: Result[]) {
    read.clear();
    hold(-gathering.size);
    for (const result of results) keep(result);
  }

  function keep(result: Result) {
    read.set(result.document.path, result);
    hold(result.document.text?.length ?? 0);
  }

  /** Where the query asks for most of what has been read, it is given up. */
  function dropSurplus() {
    const before = gathering.size;
    if (read.size > end) keepOnly(sorted(query, [...read.values()]).slice(0, end));
    if (gathering.size <= before / 2) return;
    isTooLarge = true;
    keepOnly([]);
  }

  function mustNotBeTooLarge() {
    if (isTooLarge) throw new Refusal('RESOURCE_EXHAUSTED', 'The result is too large: use a limit.');
  }

  return {
    /** How many have been read. */
    get count() {
      return read.size;
    },

    add(result: Result): void {
      written.delete(result.document.path);
      keep(result);
      if (gathering.size > most) dropSurplus();
      // Whoever asks for little is not refused because others ask for much.
      if (heldByAll > MAX_BUFFERED_SIZE) largest().dropSurplus();
      mustNotBeTooLarge();
    },

    takeIn({ changes }: Commit): void {
      for (const { path, after } of changes) {
        read.delete(path);
        written.delete(path);
        if (after && matches(query, after)) written.set(path, after);
      }
    },

    /** To be called when the reading has ended, in whatever way. */
    forget(): void {
      hold(-gathering.size);
      unfinished.delete(gathering);
    },

    /** All that the query asks for. What was read may be in its order already. */
    finish(inOrder: boolean): StoredDocument[] {
      mustNotBeTooLarge();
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
