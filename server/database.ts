import Database from 'better-sqlite3';

export type { Database } from 'better-sqlite3';

/** Opens the one database of the server. What a commit has answered is on the disk, also when the power fails. */
export function openDatabase(file: string): Database.Database {
  const database = new Database(file);
  database.pragma('journal_mode = WAL');
  database.pragma('synchronous = FULL');
  database.pragma('busy_timeout = 5000');
  return database;
}
