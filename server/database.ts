import { rmSync } from 'node:fs';
import Database from 'better-sqlite3';
import { bringUpToDate } from './tables';

export type { Database } from 'better-sqlite3';

/** Its name in the data folder, and in a backup. */
export const DATABASE_FILE = 'database.sqlite';

/** Opens the one database of the server. What a commit has answered is on the disk, also when the power fails. */
export function openDatabase(file: string): Database.Database {
  process.umask(0o077); // Guests' data and the keys of the accounts: nobody but the server's own user reads them.
  const database = new Database(file);
  database.pragma('journal_mode = WAL');
  database.pragma('synchronous = FULL');
  database.pragma('busy_timeout = 5000');
  bringUpToDate(database);
  return database;
}

/** How the names of the files end that SQLite keeps beside a database. */
export const BESIDE = ['-wal', '-shm', '-journal'];

/** Removes what a crash has left beside a database: it would get into the next one that comes under the same name. */
export function clearBeside(file: string): void {
  for (const ending of BESIDE) rmSync(file + ending, { force: true });
}
