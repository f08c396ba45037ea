import type { Database } from '../../database';
import type { StoredDocument } from '../model';
import type { IndexDefinitions } from '../queries/indexes';
import { keyIn } from '../queries/matching';
import { parseFieldPath } from '../values/field-paths';
import { splitPath } from '../values/names';
import type { Key } from '../values/order';

/**
 * A list holds the documents of a collection that have certain fields, ordered by these fields and then by ID. Other
 * databases call it an index. A query reads one or more parts of a list, called stretches.
 */
export interface List {
  id: number;
  fields: string[][];
}

/** The list (index) of all documents of a collection, sorted by ID. Every collection has it. */
export const BY_ID: List = { id: 0, fields: [] };

export const idKey = (path: string): Key => Buffer.from(splitPath(path)[1]);

/** In place of a collection's name, this stands for all collections. */
const ANY = '*';

export type Lists = ReturnType<typeof openLists>;

export function openLists(database: Database, definitions: IndexDefinitions) {
  const insertPlace = database.prepare(
    'INSERT INTO places (list, collection, key, document) VALUES (?, ?, ?, ?)',
  );
  const deletePlace = database.prepare('DELETE FROM places WHERE list = ? AND collection = ? AND key = ?');
  const byCollection = new Map<string, readonly List[]>([[ANY, [BY_ID]]]);

  const listsOf = (collectionName: string): readonly List[] =>
    byCollection.get(collectionName) ?? byCollection.get(ANY)!;

  /** Updates the lists (indexes) that contain a document, after it was created, changed or deleted. */
  function move(collection: number, document: number, before?: StoredDocument, after?: StoredDocument): void {
    const path = (before ?? after)!.path;
    for (const list of listsOf(splitPath(splitPath(path)[0])[1])) {
      const from = before && keyInList(list, before);
      const to = after && keyInList(list, after);
      if (from && to?.equals(from)) continue;
      if (from) deletePlace.run(list.id, collection, from);
      if (to) insertPlace.run(list.id, collection, to, document);
    }
  }

  /** Creates missing lists, and deletes those no longer defined. */
  function syncWithDefinitions(): void {
    const wanted = definedLists(definitions);
    const present = database.prepare<[], ListRow>('SELECT id, collection, fields FROM lists').all();
    const isSame = (one: WantedList) => (other: WantedList) =>
      one.collection === other.collection && one.fields === other.fields;

    for (const row of present) {
      if (wanted.some(isSame(row))) continue;
      database.prepare('DELETE FROM places WHERE list = ?').run(row.id);
      database.prepare('DELETE FROM lists WHERE id = ?').run(row.id);
    }
    const create = database.prepare('INSERT INTO lists (collection, fields) VALUES (?, ?)');
    for (const { collection, fields } of wanted) {
      const known = present.find(isSame({ collection, fields }));
      const id = known?.id ?? Number(create.run(collection, fields).lastInsertRowid);
      const list = { id, fields: JSON.parse(fields).map(parseFieldPath) };
      byCollection.set(collection, [...listsOf(collection), list]);
      if (!known) fill(collection, list);
    }
  }

  /**
   * Fills a new list (an index) from the collections with this name. The documents are sorted first, so that the table
   * is written sequentially.
   */
  function fill(collectionName: string, list: List): void {
    database.function(
      'place_in_list',
      (path: string, fields: string) =>
        keyInList(list, { path, fields: JSON.parse(fields), createTime: 0, updateTime: 0 }) ?? null,
    );
    database
      .prepare(`
        WITH placed AS MATERIALIZED (
          SELECT collection, place_in_list(documents.path, fields) AS place, documents.id AS document
          FROM documents JOIN collections ON collections.id = collection WHERE ? IN (name, '${ANY}')
        )
        INSERT INTO places (list, collection, key, document)
        SELECT ?, collection, place, document FROM placed WHERE place IS NOT NULL ORDER BY collection, place`)
      .run(collectionName, list.id);
  }

  database.transaction(syncWithDefinitions)();
  return { listsOf, move };
}

interface WantedList {
  collection: string;
  /** Paths of the fields by which the list is sorted, as JSON. */
  fields: string;
}

interface ListRow extends WantedList {
  id: number;
}

/**
 * Returns the key of a document in an index (a `List`), or undefined if the document lacks one of the index's fields.
 */
function keyInList({ fields }: List, document: StoredDocument): Key | undefined {
  const keys = fields.map((field) => keyIn(document, field));
  return keys.every((key) => key !== undefined) ? Buffer.concat([...keys, idKey(document.path)]) : undefined;
}

/**
 * Returns the lists for the defined indexes, after those that every collection has. Indexes that differ only in
 * direction share one list, since results can be sorted later.
 */
function definedLists({ indexes, fieldOverrides }: IndexDefinitions): WantedList[] {
  // Every collection has an index by `timestamp`, so that all kinds of records can be read by day.
  const wanted = new Map<string, Set<string>>([[ANY, new Set(['["timestamp"]'])]]);
  const addList = (collection: string, paths: string[]) => {
    const fields = JSON.stringify(paths);
    if (wanted.get(ANY)!.has(fields)) return;
    wanted.set(collection, (wanted.get(collection) ?? new Set()).add(fields));
  };

  for (const { collectionGroup, fields } of indexes) {
    if (fields.some(({ arrayConfig }) => arrayConfig)) continue;
    const names = fields.map(({ fieldPath }) => fieldPath).filter((name) => name !== '__name__');
    for (const list of [names, ...names.map((name) => [name])]) addList(collectionGroup, list);
  }
  for (const { collectionGroup, fieldPath, indexes } of fieldOverrides) {
    if (indexes.some(({ order }) => order)) addList(collectionGroup, [fieldPath]);
  }
  return [...wanted].flatMap(([collection, lists]) => [...lists].map((fields) => ({ collection, fields })));
}
