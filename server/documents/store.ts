import type { Database } from '../database';
import { openCommits } from './commits';
import type { IndexDefinitions } from './indexes';
import { openLists } from './lists';
import type { Documents, Guard } from './model';
import { openReading } from './reading';
import { TABLES } from './rows';
import { openSaving } from './saving';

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
