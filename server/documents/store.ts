import type { Database } from '../database';
import type { Documents, Guard } from './model';
import type { IndexDefinitions } from './queries/indexes';
import { openLists } from './storage/lists';
import { openReading } from './storage/reading';
import { TABLES } from './storage/rows';
import { openSaving } from './storage/saving';
import { openCommits } from './writes/commits';

interface Settings {
  database: Database;
  indexes: IndexDefinitions;
  guard: Guard;
}

/** Opens the document database in the server's one SQLite database. */
export function openDocuments({ database, indexes, guard }: Settings): Documents {
  database.exec(TABLES);
  const lists = openLists(database, indexes);
  const reading = openReading(database, lists, indexes);
  const commits = openCommits(database, guard, reading.find, openSaving(database, lists));
  return Object.assign(commits, reading);
}
