import { MOST_HELD } from '../../backlog';
import { Refusal } from '../../refusal';
import type { Commit, Query, StoredDocument } from '../model';
import { matches, positionOf } from '../queries/matching';

/** More than this, as stored text, is no answer that a page could use. */
const LARGEST_RESULT = 100 * 1024 * 1024;

/** What all unfinished readings hold together, as stored text. */
let heldByAll = 0;

/**
 * The results of a query while they are being read. Others go on writing in the meantime: what they write counts as
 * well, so that the results are those of the moment in which the reading ends.
 */
export function gatherResults(query: Query) {
  const end = (query.offset ?? 0) + (query.limit ?? Number.POSITIVE_INFINITY);
  const read = new Map<string, StoredDocument>();
  /** Results that may have their place in a part that was read before they were written. */
  const written = new Map<string, StoredDocument>();
  let size = 0;

  function dropSurplus() {
    if (read.size <= end) throw new Refusal('RESOURCE_EXHAUSTED', 'The result is too large: use a limit.');
    const wanted = sorted(query, read.values()).slice(0, end);
    read.clear();
    for (const document of wanted) read.set(document.path, document);
    forget();
  }

  function forget() {
    heldByAll -= size;
    size = 0;
  }

  return {
    /** How many have been read. */
    get count() {
      return read.size;
    },

    add(document: StoredDocument, itsSize: number): void {
      written.delete(document.path);
      read.set(document.path, document);
      size += itsSize;
      heldByAll += itsSize;
      if (size > LARGEST_RESULT || heldByAll > MOST_HELD) dropSurplus();
    },

    takeIn({ changes }: Commit): void {
      for (const { path, after } of changes) {
        read.delete(path);
        written.delete(path);
        if (after && matches(query, after)) written.set(path, after);
      }
    },

    /** To be called when the reading has ended, in whatever way. */
    forget,

    /** All that the query asks for. What was read may be in its order already. */
    finish(inOrder: boolean): StoredDocument[] {
      const all = [...read.values(), ...written.values()];
      return (inOrder && written.size === 0 ? all : sorted(query, all)).slice(query.offset, end);
    },
  };
}

function sorted(query: Query, documents: Iterable<StoredDocument>): StoredDocument[] {
  return Array.from(documents, (document) => ({ document, position: positionOf(query, document) }))
    .sort((a, b) => Buffer.compare(a.position, b.position))
    .map(({ document }) => document);
}
