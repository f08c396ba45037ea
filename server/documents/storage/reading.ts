import type { Database } from '../../database';
import type { Documents, Lookup, Query } from '../model';
import { isName, requiredFilters } from '../queries/matching';
import { pathOf, splitPath } from '../values/names';
import { BY_ID, idKey } from './lists';
import { type DocumentRow, toDocument } from './rows';

/** Finds single documents, changes of a collection since a time, and the collections that a query reads. */
export function openReading(
  database: Database,
): Pick<Documents, 'find' | 'changedSince' | 'deletedSince'> & { collectionsOf(query: Query): number[] } {
  const collection = database.prepare<[string], Collection>(
    'SELECT id, path FROM collections WHERE path = ?',
  );
  const collectionsNamed = database.prepare<[string], Collection>(
    'SELECT id, path FROM collections WHERE name = ?',
  );
  const documentAt = database.prepare<[number, string, Buffer], DocumentRow>(`
    SELECT documents.* FROM places JOIN documents ON documents.id = document
    WHERE list = ? AND places.collection = (SELECT id FROM collections WHERE path = ?) AND key = ?`);
  const changed = database.prepare<[number, number], DocumentRow>(
    'SELECT * FROM documents WHERE collection = ? AND updated > ?',
  );
  const deleted = database
    .prepare<[number, number], string>('SELECT path FROM deletions WHERE collection = ? AND time > ?')
    .pluck();

  const find: Lookup = (path) => {
    const row = documentAt.get(BY_ID.id, splitPath(path)[0], idKey(path));
    return row && toDocument(row);
  };

  /** IDs of the collections that a query reads. */
  function collectionsOf({ path, group, filter }: Query): number[] {
    if (group === undefined) return collection.all(path).map(({ id }) => id);
    const named = collectionsWithNamed(filter);
    return collectionsNamed
      .all(group)
      .filter((one) => one.path.startsWith(path && `${path}/`) && (named?.has(one.path) ?? true))
      .map(({ id }) => id);
  }

  return {
    find,
    collectionsOf,
    *changedSince(query, time) {
      for (const collection of collectionsOf(query)) {
        for (const row of changed.iterate(collection, time)) yield toDocument(row);
      }
    },
    *deletedSince(query, time) {
      for (const collection of collectionsOf(query)) yield* deleted.iterate(collection, time);
    },
  };
}

/** An `IN` query for documents by name only needs the collections that contain them: a few out of hundreds. */
function collectionsWithNamed(filter: Query['filter']): Set<string> | undefined {
  const named = requiredFilters(filter).find(({ field, operator }) => isName(field) && operator === 'IN');
  if (!named || !('arrayValue' in named.value)) return undefined;
  const names = named.value.arrayValue.values ?? [];
  return new Set(
    names.flatMap((name) => ('referenceValue' in name ? splitPath(pathOf(name.referenceValue))[0] : [])),
  );
}

interface Collection {
  id: number;
  path: string;
}
