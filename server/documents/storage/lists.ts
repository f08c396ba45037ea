import type { Database } from '../../database';
import type { StoredDocument } from '../model';
import type { IndexDefinitions } from '../queries/indexes';
import { keyIn } from '../queries/matching';
import { parseFieldPath } from '../values/field-paths';
import { splitPath } from '../values/names';
import type { Key } from '../values/order';

/**
 * A list holds those documents of a collection that have certain fields, in the order of these fields and then of
 * their ids. It is what an index is elsewhere: a query reads one stretch of one list.
 */
export interface List {
  id: number;
  fields: string[][];
}

/** The list without fields, which every collection has: all its documents by their ids. */
export const BY_ID: List = { id: 0, fields: [] };

export const idKey = (path: string): Key => Buffer.from(splitPath(path)[1]);

/** Stands for all collections, whatever their names. */
const ANY = '*';

export type Lists = ReturnType<typeof openLists>;

export function openLists(database: Database, definitions: IndexDefinitions) {
  const put = database.prepare('INSERT INTO places (list, collection, key, document) VALUES (?, ?, ?, ?)');
  const take = database.prepare('DELETE FROM places WHERE list = ? AND collection = ? AND key = ?');
  const byCollection = new Map<string, readonly List[]>([[ANY, [BY_ID]]]);

  const listsOf = (collectionName: string): readonly List[] =>
    byCollection.get(collectionName) ?? byCollection.get(ANY)!;

  /** Moves a document that was created, changed or deleted to its new places. */
  function move(collection: number, document: number, before?: StoredDocument, after?: StoredDocument): void {
    const path = (before ?? after)!.path;
    for (const list of listsOf(splitPath(splitPath(path)[0])[1])) {
      const from = before && placeIn(list, before);
      const to = after && placeIn(list, after);
      if (from && to?.equals(from)) continue;
      if (from) take.run(list.id, collection, from);
      if (to) put.run(list.id, collection, to, document);
    }
  }

  /** Makes the lists that are wanted, and drops those that no longer are. */
  function followDefinitions(): void {
    const wanted = wantedLists(definitions);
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

  /** Places all documents of the collections with this name, sorted first: so the table is written once, end to end. */
  function fill(collectionName: string, list: List): void {
    database.function(
      'place_in_list',
      (path: string, fields: string) =>
        placeIn(list, { path, fields: JSON.parse(fields), createTime: 0, updateTime: 0 }) ?? null,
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

  database.transaction(followDefinitions)();
  return { listsOf, move };
}

interface WantedList {
  collection: string;
  /** Their paths, as JSON. */
  fields: string;
}

interface ListRow extends WantedList {
  id: number;
}

/** Where a document stands in a list, unless it lacks one of the fields. */
function placeIn({ fields }: List, document: StoredDocument): Key | undefined {
  const keys = fields.map((field) => keyIn(document, field));
  return keys.every((key) => key !== undefined) ? Buffer.concat([...keys, idKey(document.path)]) : undefined;
}

/**
 * Each composite index becomes a list, and so does each field that the definitions name. A list is read from either
 * end, so that one serves the indexes that differ only in direction. What all collections have comes first.
 */
function wantedLists({ indexes, fieldOverrides }: IndexDefinitions): WantedList[] {
  // Any register may be read day by day, which needs no definition.
  const wanted = new Map<string, Set<string>>([[ANY, new Set(['["timestamp"]'])]]);
  const want = (collection: string, paths: string[]) => {
    const fields = JSON.stringify(paths);
    if (wanted.get(ANY)!.has(fields)) return;
    wanted.set(collection, (wanted.get(collection) ?? new Set()).add(fields));
  };

  for (const { collectionGroup, fields } of indexes) {
    if (fields.some(({ arrayConfig }) => arrayConfig)) continue;
    const names = fields.map(({ fieldPath }) => fieldPath).filter((name) => name !== '__name__');
    for (const list of [names, ...names.map((name) => [name])]) want(collectionGroup, list);
  }
  for (const { collectionGroup, fieldPath, indexes } of fieldOverrides) {
    if (indexes.some(({ order }) => order)) want(collectionGroup, [fieldPath]);
  }
  return [...wanted].flatMap(([collection, lists]) => [...lists].map((fields) => ({ collection, fields })));
}
