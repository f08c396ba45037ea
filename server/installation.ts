import { randomBytes } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { CannotStart } from './cannot-start';

/**
 * Takes the data folder for this process, until it ends in whatever way: the lock is one of the operating system.
 * Only the owner of the process may look inside, since passwords and guests' data lie there.
 */
export function takeFolder(folder: string): void {
  const lock = openLock(folder);
  try {
    lock.pragma('locking_mode = EXCLUSIVE');
    lock.exec('BEGIN EXCLUSIVE');
  } catch {
    throw new CannotStart(`Another server is running with the data folder ${folder}.`);
  }
  // A lock that is no longer referred to would be collected and so released.
  held.push(lock);
}

function openLock(folder: string) {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    return new Database(join(folder, 'lock'), { timeout: 0 });
  } catch (error) {
    throw new CannotStart(`The data folder ${folder} cannot be used: ${(error as Error).message}`);
  }
}

const held: Database.Database[] = [];

export type Installation = ReturnType<typeof openInstallation>;

/** The few values that this installation has made up for itself, by name. */
export function openInstallation(database: Database.Database) {
  database.exec(
    'CREATE TABLE IF NOT EXISTS installation (name TEXT PRIMARY KEY, value TEXT NOT NULL) STRICT, WITHOUT ROWID',
  );
  const read = database.prepare<[string], string>('SELECT value FROM installation WHERE name = ?').pluck();
  const write = database.prepare('INSERT OR REPLACE INTO installation VALUES (?, ?)');

  const set = (name: string, value: string) => void write.run(name, value);
  return {
    get: (name: string) => read.get(name),
    set,
    /** The key that signs the accounts' tokens, made at the first start. */
    secret(): Uint8Array {
      if (!read.get('secret')) set('secret', randomBytes(32).toString('base64'));
      return Buffer.from(read.get('secret')!, 'base64');
    },
  };
}
