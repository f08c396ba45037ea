import type { Database } from '../../database';
import { Refusal } from '../../refusal';
import type { Documents, Lookup, Query, StoredDocument } from '../model';
import { type IndexDefinitions, requireIndex } from '../queries/indexes';
import { matches, positionOf } from '../queries/matching';
import { splitPath } from '../values/names';
import { BY_ID, idKey, type Lists } from './lists';
import { type DocumentRow, toDocument } from './rows';
import { chooseStretch, type Stretch } from './stretch';

/** More than this, as stored text, is no answer that a page could use, and would take the server's memory. */
const LARGEST_RESULT = 100 * 1024 * 1024;

type Reading = Pick<Documents, 'find' | 'run' | 'count' | 'changedSince' | 'deletedSince'>;

export function openReading(database: Database, lists: Lists, indexes: IndexDefinitions): Reading {
  const collection = database.prepare<[string], Collection>(
    'SELECT id, path FROM collections WHERE path = ?',
  );
  const collectionsNamed = database.prepare<[string], Collection>(
    'SELECT id, path FROM collections WHERE name = ?',
  );
  const documentAt = database.prepare<[number, string, Buffer], DocumentRow>(`
    SELECT documents.* FROM places JOIN documents ON documents.id = document
    WHERE list = ? AND places.collection = (SELECT id FROM collections WHERE path = ?) AND key = ?`);

  const inStretch = 'list = ? AND places.collection = ? AND key >= ? AND key < ?';
  const documentsIn = (direction: 'ASC' | 'DESC') =>
    database.prepare<[number, number, Buffer, Buffer], DocumentRow>(`
      SELECT documents.* FROM places CROSS JOIN documents ON documents.id = document
      WHERE ${inStretch} ORDER BY key ${direction}`);
  const forwards = documentsIn('ASC');
  const backwards = documentsIn('DESC');
  const placesIn = database
    .prepare<[number, number, Buffer, Buffer], number>(`SELECT count(*) FROM places WHERE ${inStretch}`)
    .pluck();

  const changed = database.prepare<[number, number, number], DocumentRow>(
    'SELECT * FROM documents WHERE collection = ? AND updated > ? LIMIT ?',
  );
  const deleted = database
    .prepare<[number, number, number], string>(
      'SELECT path FROM deletions WHERE collection = ? AND time > ? LIMIT ?',
    )
    .pluck();

  const find: Lookup = (path) => {
    const row = documentAt.get(BY_ID.id, splitPath(path)[0], idKey(path));
    return row && toDocument(row);
  };

  function collectionsOf({ path, group }: Query): number[] {
    const found = group === undefined ? collection.all(path) : collectionsNamed.all(group);
    return found
      .filter((one) => group === undefined || one.path.startsWith(path && `${path}/`))
      .map(({ id }) => id);
  }

  const stretchOf = (query: Query) =>
    chooseStretch(query, lists.listsOf(query.group ?? splitPath(query.path)[1]));

  function* resultsIn(
    collection: number,
    query: Query,
    stretch: Stretch,
  ): Generator<{ document: StoredDocument; size: number }> {
    const { list, from, to, exact } = stretch;
    for (const row of (stretch.backwards ? backwards : forwards).iterate(list.id, collection, from, to)) {
      const document = toDocument(row);
      if (exact || matches(query, document)) yield { document, size: row.fields.length };
    }
  }

  function run(query: Query): StoredDocument[] {
    requireIndex(indexes, query);
    const stretch = stretchOf(query);
    const collections = collectionsOf(query);
    const end = (query.offset ?? 0) + (query.limit ?? Number.POSITIVE_INFINITY);

    let results: StoredDocument[] = [];
    let held = 0;
    for (const collection of collections) {
      let found = 0;
      for (const { document, size } of resultsIn(collection, query, stretch)) {
        results.push(document);
        held += size;
        if (held > LARGEST_RESULT) {
          if (results.length <= end)
            throw new Refusal('RESOURCE_EXHAUSTED', 'The result is too large: use a limit.');
          results = sorted(query, results).slice(0, end);
          held = 0;
        }
        if (stretch.inOrder && ++found >= end) break;
      }
    }
    const inOrder = stretch.inOrder && collections.length < 2;
    return (inOrder ? results : sorted(query, results)).slice(query.offset, end);
  }

  function count(query: Query): number {
    requireIndex(indexes, query);
    const stretch = stretchOf(query);
    let found = 0;
    for (const collection of collectionsOf(query)) {
      if (stretch.exact) found += placesIn.get(stretch.list.id, collection, stretch.from, stretch.to)!;
      else for (const _ of resultsIn(collection, query, stretch)) found++;
    }
    return Math.min(Math.max(found - (query.offset ?? 0), 0), query.limit ?? found);
  }

  return {
    find,
    run,
    count,
    changedSince: (query, time, most) =>
      upTo(most, collectionsOf(query), (collection, more) => changed.all(collection, time, more)).map(
        toDocument,
      ),
    deletedSince: (query, time, most) =>
      upTo(most, collectionsOf(query), (collection, more) => deleted.all(collection, time, more)),
  };
}

/** Reads one collection after the other until there is enough. */
function upTo<Row>(
  most: number,
  collections: number[],
  read: (collection: number, more: number) => Row[],
): Row[] {
  const rows: Row[] = [];
  for (const collection of collections) {
    if (rows.length >= most) break;
    rows.push(...read(collection, most - rows.length));
  }
  return rows;
}

interface Collection {
  id: number;
  path: string;
}

function sorted(query: Query, documents: StoredDocument[]): StoredDocument[] {
  return documents
    .map((document) => ({ document, position: positionOf(query, document) }))
    .sort((a, b) => Buffer.compare(a.position, b.position))
    .map(({ document }) => document);
}
