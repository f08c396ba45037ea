import { rmSync } from 'node:fs';
import Database from 'better-sqlite3';
import { migrate } from './migrations';

export type { Database } from 'better-sqlite3';

/** Name of the database file, in the data folder and in backups. */
export const DATABASE_FILE = 'database.sqlite';

/** Opens the server's database. Once a commit has returned, its data survives a power cut. */
export function openDatabase(file: string): Database.Database {
  process.umask(0o077); // Only the server's own user may read guests' data and the keys of the accounts.
  const database = new Database(file);
  database.pragma('journal_mode = WAL');
  database.pragma('synchronous = FULL');
  database.pragma('busy_timeout = 5000');
  migrate(database);
  return database;
}

/** Suffixes of the files that SQLite keeps beside a database. */
export const COMPANION_SUFFIXES = ['-wal', '-shm', '-journal'];

/**
 * Deletes SQLite's files beside a database. After a crash, SQLite would apply them to the next database of this name.
 */
export function deleteCompanions(file: string): void {
  for (const ending of COMPANION_SUFFIXES) rmSync(file + ending, { force: true });
}
