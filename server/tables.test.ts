import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { bringUpToDate } from './tables';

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
