/*
 * Builds the parts of the document database on one SQLite database and merges them into a single
 * object. Later parts receive what earlier ones return, so the order of the calls matters.
 */
import type { Database } from '../database';
import type { Documents, Guard } from './model';
import type { IndexDefinitions } from './queries/indexes';
import { openLists } from './storage/lists';
import { openReading } from './storage/reading';
import { openResults } from './storage/results';
import { openSaving } from './storage/saving';
import { openCommits } from './writes/commits';

interface Settings {
  database: Database;
  indexes: IndexDefinitions;
  guard: Guard;
}

/** Opens the document database within the server's SQLite database. */
export function openDocuments({ database, indexes, guard }: Settings): Documents {
  const lists = openLists(database, indexes);
  // Keeps `collectionsOf` out of the returned object: it is only handed on to `openResults`.
  const { collectionsOf, ...reading } = openReading(database);
  const commits = openCommits(database, guard, reading.find, openSaving(database, lists));
  const results = openResults({ database, lists, indexes, collectionsOf, follow: commits.follow });
  return Object.assign(commits, reading, results);
}
