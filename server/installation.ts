import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { CannotStart, RESTORE } from './cannot-start';
import { DATABASE_FILE } from './database';
import { FILES_FOLDER } from './files/store';
import { writeIfPossible } from './machine-faults';

export const LOCK_FILE = 'lock';

/**
 * Locks a folder, so that no other process can lock it. The operating system releases the lock when this process ends.
 * If the folder is new, only the owner of the process may read it, since it will hold keys and guests' data.
 */
export function reserveFolder(
  folder: string,
  messageIfLocked = `Another server is running with the data folder ${folder}.`,
  timeout = 0,
): void {
  const lock = openLock(folder, timeout);
  try {
    lock.pragma('locking_mode = EXCLUSIVE');
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    if ((error as { code?: string }).code?.startsWith('SQLITE_BUSY')) throw new CannotStart(messageIfLocked);
    throw unusableFolder(folder, error);
  }
  // Without this reference, the lock would be collected as garbage.
  heldLocks.push(lock);
}

function openLock(folder: string, timeout: number) {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    return new Database(join(folder, LOCK_FILE), { timeout });
  } catch (error) {
    throw unusableFolder(folder, error);
  }
}

const unusableFolder = (folder: string, error: unknown) =>
  new CannotStart(`The folder ${folder} cannot be used: ${(error as Error).message}`);

const heldLocks: Database.Database[] = [];

/** File that marks the data folder as used, even if its database is lost. */
const IN_USE = 'in-use.txt';

export const isInUse = (folder: string) => existsSync(join(folder, IN_USE));

export function markInUse(folder: string): void {
  if (isInUse(folder)) return;
  const text = `This folder holds the data of an installation. If ${DATABASE_FILE} is lost: ${RESTORE}\n`;
  writeIfPossible(() => writeFileSync(join(folder, IN_USE), text));
}

/**
 * Throws if the folder was in use, but its database is missing or empty. Call this before opening the database, which
 * would create a new one.
 */
export function refuseLostDatabase(folder: string): void {
  const contents = join(folder, FILES_FOLDER);
  const found = existsSync(contents) ? readdirSync(contents).length : 0;
  if (found === 0 && !isInUse(folder)) return;
  if (hasTables(join(folder, DATABASE_FILE))) return;
  throw new CannotStart(
    `The database is missing or empty, but ${folder} was in use: there are ${found} uploaded files. Nothing has been ` +
      `changed. Put the latest backup in its place: ${RESTORE}. To begin anew, move this folder away.`,
  );
}

/** Whether a file is the database of an installation. An empty database is not. */
export function hasTables(file: string): boolean {
  if (!existsSync(file)) return false;
  const database = new Database(file, { readonly: true });
  const table = database.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'files'").get();
  database.close();
  return table !== undefined;
}

export type Installation = ReturnType<typeof openInstallation>;

/** Values that this installation stores about itself, by name. */
export function openInstallation(database: Database.Database) {
  const read = database.prepare<[string], string>('SELECT value FROM installation WHERE name = ?').pluck();
  const write = database.prepare('INSERT OR REPLACE INTO installation (name, value) VALUES (?, ?)');

  const set = (name: string, value: string) => void write.run(name, value);
  return {
    get: (name: string) => read.get(name),
    set,
    /** The key that signs the accounts' tokens and the cookies of known devices, made at the first start. */
    secret(): Uint8Array {
      if (!read.get('secret')) set('secret', randomBytes(32).toString('base64'));
      return Buffer.from(read.get('secret')!, 'base64');
    },
  };
}
