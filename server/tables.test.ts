import { createHash } from 'node:crypto';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { bringUpToDate, STEPS } from './tables';

/** A step that is added gets its line here, at the end. No line is ever changed: the step has been taken by then. */
const RELEASED = ['2dcfdaac401d8175'];

test('what databases in use have taken stays as it was: a change is a step of its own, at the end', () => {
  const statements = STEPS.map((step) => step.replace(/--.*/g, '').replace(/\s+/g, ' ').trim());
  expect(statements.map((text) => createHash('sha256').update(text).digest('hex').slice(0, 16))).toEqual(
    RELEASED,
  );
});

test('a database takes each step once, whole or not at all, and keeps what it holds', () => {
  const database = new Database(':memory:');
  const steps = ['CREATE TABLE notes (text TEXT NOT NULL)'];
  bringUpToDate(database, steps);
  database.exec("INSERT INTO notes VALUES ('old')");

  const added = "ALTER TABLE notes ADD COLUMN colour TEXT NOT NULL DEFAULT 'white'";
  expect(() => bringUpToDate(database, [...steps, `${added}; CREATE TABLE notes (text)`])).toThrow();
  bringUpToDate(database, [...steps, added]);
  bringUpToDate(database, [...steps, added]);
  // The release before, to which somebody had to go back.
  bringUpToDate(database, steps);
  expect(database.prepare('SELECT * FROM notes').all()).toEqual([{ text: 'old', colour: 'white' }]);
});
