import { hasRoom } from '../../backlog';
import type { Database } from '../../database';
import { Refusal } from '../../refusal';
import { nextTurn } from '../../turns';
import type { Documents, Query, StoredDocument } from '../model';
import { type IndexDefinitions, requireIndex } from '../queries/indexes';
import { matches, positionOf } from '../queries/matching';
import { splitPath } from '../values/names';
import type { Lists } from './lists';
import { collectResults } from './result-collector';
import { type DocumentRow, toDocument } from './rows';
import { chooseStretch, chooseStretches, restOf, type Stretch } from './stretch';

/** How long a read may run before others get a turn, in ms. */
const MAX_STEP_TIME = 5;

interface Settings {
  database: Database;
  lists: Lists;
  indexes: IndexDefinitions;
  collectionsOf(query: Query): number[];
  follow: Documents['follow'];
}

/** Answers queries. Long reads are split into steps, so that they do not block other requests. */
export function openResults({
  database,
  lists,
  indexes,
  collectionsOf,
  follow,
}: Settings): Pick<Documents, 'run' | 'count'> {
  const inStretch = 'list = ? AND places.collection = ? AND key >= ? AND key < ?';
  const documentsIn = (direction: 'ASC' | 'DESC') =>
    database.prepare<[number, number, Buffer, Buffer], DocumentRow & { key: Buffer }>(`
      SELECT documents.*, key FROM places CROSS JOIN documents ON documents.id = document
      WHERE ${inStretch} ORDER BY key ${direction}`);
  const forwards = documentsIn('ASC');
  const backwards = documentsIn('DESC');
  const placesIn = database
    .prepare<[number, number, Buffer, Buffer], number>(`SELECT count(*) FROM places WHERE ${inStretch}`)
    .pluck();

  const listsFor = (query: Query) => lists.listsOf(query.group ?? splitPath(query.path)[1]);

  async function run(query: Query, isWanted = () => true): Promise<StoredDocument[]> {
    requireIndex(indexes, query);
    const waitForTurn = () => nextTurn(query.isOfStranger);
    if (query.isOfStranger || !hasRoom()) await waitForTurn();
    const stretches = chooseStretches(query, listsFor(query));
    const parts = collectionsOf(query).flatMap((collection) =>
      stretches.map((stretch) => ({ collection, stretch })),
    );
    const results = collectResults(query);
    const isInOrder = parts.length < 2 && stretches.every(({ inOrder }) => inOrder);

    /** Reads a part of a list for a few milliseconds. Returns what is still to be read, if anything. */
    function read(collection: number, stretch: Stretch, maxCount: number): Stretch | undefined {
      const { list, from, to } = stretch;
      const ends = performance.now() + MAX_STEP_TIME;
      for (const row of (stretch.backwards ? backwards : forwards).iterate(list.id, collection, from, to)) {
        const document = toDocument(row);
        if (stretch.exact || matches(query, document)) {
          const position = isInOrder ? undefined : positionOf(query, document);
          results.add({ document: stretch.exact && isInOrder ? document : toDocument(row), position });
        }
        if (stretch.inOrder && results.count >= maxCount) return undefined;
        if (performance.now() > ends) return restOf(stretch, row.key);
      }
      return undefined;
    }

    const stopFollowing = follow(results.takeIn);
    try {
      for (const { collection, stretch } of parts) {
        const maxCount = results.count + (query.offset ?? 0) + (query.limit ?? Number.POSITIVE_INFINITY);
        let rest = read(collection, stretch, maxCount);
        while (rest) {
          await waitForTurn();
          if (!isWanted()) throw new Refusal('UNAVAILABLE', 'Nobody waits for the results any more.');
          rest = read(collection, rest, maxCount);
        }
      }
    } finally {
      stopFollowing();
      results.forget();
    }
    return results.finish(isInOrder);
  }

  return {
    run,

    async count(query, isWanted) {
      const stretch = chooseStretch(query, listsFor(query));
      if (!stretch.exact) return (await run(query, isWanted)).length;
      requireIndex(indexes, query);
      const found = collectionsOf(query)
        .map((collection) => placesIn.get(stretch.list.id, collection, stretch.from, stretch.to)!)
        .reduce((sum, count) => sum + count, 0);
      return Math.min(Math.max(found - (query.offset ?? 0), 0), query.limit ?? found);
    },
  };
}
