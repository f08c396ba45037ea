import { createHash } from 'node:crypto';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { MIGRATIONS, migrate } from './migrations';

/** Add the hash of each new migration at the end. Never change a hash: databases in use have run that migration. */
const RELEASED = ['2dcfdaac401d8175'];

test('migrations that databases in use have run are never changed', () => {
  const statements = MIGRATIONS.map((step) => step.replace(/--.*/g, '').replace(/\s+/g, ' ').trim());
  expect(statements.map((text) => createHash('sha256').update(text).digest('hex').slice(0, 16))).toEqual(
    RELEASED,
  );
});

test('each migration runs once, completely or not at all, and keeps the data', () => {
  const database = new Database(':memory:');
  const steps = ['CREATE TABLE notes (text TEXT NOT NULL)'];
  migrate(database, steps);
  database.exec("INSERT INTO notes VALUES ('old')");

  const added = "ALTER TABLE notes ADD COLUMN colour TEXT NOT NULL DEFAULT 'white'";
  expect(() => migrate(database, [...steps, `${added}; CREATE TABLE notes (text)`])).toThrow();
  migrate(database, [...steps, added]);
  migrate(database, [...steps, added]);
  // Go back to the previous release, which has only the first migration.
  migrate(database, steps);
  expect(database.prepare('SELECT * FROM notes').all()).toEqual([{ text: 'old', colour: 'white' }]);
});
