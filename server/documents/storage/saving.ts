/*
 * Writes one change through to the database: the document's row, the record of its deletion and
 * its places in the lists. The statements are prepared once and shared by all calls. A call first
 * finds the collection's number and the row's number, and from these it follows whether to delete,
 * update or insert. The lists are moved last, because a new row has no number before its insert.
 * No transaction is opened here, so the caller decides what is saved together.
 */
import type { Database } from '../../database';
import type { Change, Micros } from '../model';
import { splitPath } from '../values/names';
import { BY_ID, idKey, type Lists } from './lists';

/**
 * How long the server remembers deletions at least, in µs. Pages that reconnect within this time can receive them.
 * After a longer absence, a page notices from the number of results that some were deleted.
 */
const DELETIONS_KEPT = 30 * 24 * 60 * 60 * 1_000_000;

/** Returns a function that saves one changed document in the database tables. */
export function openSaving(database: Database, lists: Lists): (change: Change, time: Micros) => void {
  const collection = database.prepare<[string], number>('SELECT id FROM collections WHERE path = ?').pluck();
  const addCollection = database.prepare('INSERT INTO collections (path, name) VALUES (?, ?)');
  const document = database
    .prepare<[number, number, Buffer], number>(
      'SELECT document FROM places WHERE list = ? AND collection = ? AND key = ?',
    )
    .pluck();
  const create = database.prepare(
    'INSERT INTO documents (collection, path, fields, created, updated) VALUES (?, ?, ?, ?, ?)',
  );
  const update = database.prepare('UPDATE documents SET fields = ?, created = ?, updated = ? WHERE id = ?');
  const remove = database.prepare('DELETE FROM documents WHERE id = ?');
  const noteDeletion = database.prepare('INSERT INTO deletions (path, collection, time) VALUES (?, ?, ?)');
  const dropDeletion = database.prepare('DELETE FROM deletions WHERE path = ?');
  const dropOldDeletions = database.prepare('DELETE FROM deletions WHERE collection = ? AND time < ?');

  // A collection gets its number when its first document is saved. The row stays when the
  // documents are gone, so the number remains valid for later ones.
  const collectionAt = (path: string): number =>
    collection.get(path) ?? Number(addCollection.run(path, splitPath(path)[1]).lastInsertRowid);

  return ({ path, before, after }, time) => {
    if (after) after.text ??= JSON.stringify(after.fields);
    const collection = collectionAt(splitPath(path)[0]);
    // Without a state before, this is undefined and leads to the insert below. Otherwise the row
    // is found through its place in the list of IDs, so that list must be kept up to date by each
    // change.
    const present = before && document.get(BY_ID.id, collection, idKey(path))!;
    if (!after) {
      remove.run(present);
      noteDeletion.run(path, collection, time);
      dropOldDeletions.run(collection, time - DELETIONS_KEPT);
      lists.move(collection, present!, before);
    } else if (present) {
      update.run(after.text, after.createTime, after.updateTime, present);
      lists.move(collection, present, before, after);
    } else {
      // A document that comes back loses its record of deletion. Otherwise it would count as
      // present and as deleted at the same time.
      const { createTime, updateTime } = after;
      const created = create.run(collection, path, after.text, createTime, updateTime);
      dropDeletion.run(path);
      lists.move(collection, Number(created.lastInsertRowid), undefined, after);
    }
  };
}
