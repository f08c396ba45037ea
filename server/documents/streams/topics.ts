import type { Change, Documents, Query, StoredDocument } from '../model';
import { matches } from '../queries/matching';
import { splitPath } from '../values/names';

/**
 * How a commit affects one document that pages follow: it adds the document to their results, changes it there, or
 * removes it.
 */
export interface Outcome {
  path: string;
  /** Whether the document is now in the results that pages follow. */
  belongs: boolean;
  /** The document now: null if it is deleted, undefined if it left the results without being changed. */
  document: StoredDocument | null | undefined;
}

/** Something that pages follow: a single document, or the results of a query. */
export interface Topic {
  /** Identifies the document or the query. All listeners to the same one have the same key. */
  key: string;
  /**
   * The document, collection or collection group whose changes can affect these results, in the form that `placesOf`
   * returns.
   */
  place: string;
  /**
   * Returns how changes in the database affect this document or these query results. Returns a promise if the query may
   * have to run again.
   */
  update(changes: Change[]): Outcome[] | Promise<Outcome[]>;
}

/** Returns the places at which listeners can follow a document: its path, its collection and its collection group. */
export function placesOf(path: string): string[] {
  const [collection] = splitPath(path);
  return [path, collection, groupPlace(splitPath(collection)[1])];
}

/**
 * The text under which changes to a collection group are found. It begins with a slash, unlike the path of a document
 * or collection.
 */
const groupPlace = (name: string) => `/${name}`;

export const documentTopic = (path: string): Topic => ({
  key: path,
  place: path,
  update: (changes) => changes.map(({ after }) => ({ path, belongs: !!after, document: after ?? null })),
});

/** Returns the topic that pages follow when they listen to a query. `results` are the query's latest results. */
export const queryTopic = (query: Query, results: StoredDocument[], documents: Documents): Topic => ({
  key: JSON.stringify(query),
  place: query.group === undefined ? query.path : groupPlace(query.group),
  update: query.limit === undefined ? unlimitedResults(query) : limitedResults(query, results, documents),
});

/** Results of a query without a limit: a change of one document never brings in another, or pushes it out. */
const unlimitedResults =
  (query: Query): Topic['update'] =>
  (changes) =>
    changes.flatMap(({ path, before, after }) => {
      const belongs = !!after && matches(query, after);
      const belonged = !!before && matches(query, before);
      return belongs || belonged ? { path, belongs, document: after ?? null } : [];
    });

/**
 * Results of a query with a limit: one document can push another out or let it in, so the query may have to run again.
 */
function limitedResults(query: Query, results: StoredDocument[], documents: Documents): Topic['update'] {
  let members = new Set(results.map(({ path }) => path));
  let latest = Promise.resolve<Outcome[]>([]);

  async function renew(changes: Change[]): Promise<Outcome[]> {
    const relevant = changes.some(({ path, after }) => members.has(path) || (after && matches(query, after)));
    if (!relevant) return [];
    const changed = new Map(changes.map((change) => [change.path, change]));
    const before = members;
    const resultsNow = await documents.run(query);
    members = new Set(resultsNow.map(({ path }) => path));
    const arrived = resultsNow.filter(({ path }) => !before.has(path) || changed.has(path));
    const left = [...before].filter((path) => !members.has(path));
    return [
      ...arrived.map((document) => ({ path: document.path, belongs: true, document })),
      ...left.map((path) => {
        const change = changed.get(path);
        return { path, belongs: false, document: change && (change.after ?? null) };
      }),
    ];
  }

  return (changes) => {
    latest = latest.then(() => renew(changes));
    return latest;
  };
}
