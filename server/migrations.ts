import type { Database } from 'better-sqlite3';

/**
 * Migrations from an empty database to the current tables. Databases in use have run the existing ones, so add new ones
 * only at the end.
 *
 * A new migration may only add a table, an index, or a column that may be empty or has a default. The previous release
 * must still work with the database.
 */
export const MIGRATIONS = [
  // Databases older than these migrations have the tables already.
  `
  CREATE TABLE IF NOT EXISTS installation (name TEXT PRIMARY KEY, value TEXT NOT NULL) STRICT, WITHOUT ROWID;

  CREATE TABLE IF NOT EXISTS accounts (
    uid TEXT PRIMARY KEY, email TEXT NOT NULL UNIQUE, password TEXT NOT NULL,
    name TEXT, photo TEXT, role TEXT,
    created INTEGER NOT NULL, lastLogin INTEGER NOT NULL, passwordSet INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE IF NOT EXISTS sessions (
    id TEXT PRIMARY KEY, uid TEXT NOT NULL, signedIn INTEGER NOT NULL, used INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS sessions_of_account ON sessions (uid);
  -- In one step with the account itself: not even a crash can leave a session that outlives its password.
  CREATE TRIGGER IF NOT EXISTS sessions_end_with_password AFTER UPDATE OF password ON accounts
  BEGIN DELETE FROM sessions WHERE uid = OLD.uid; END;
  CREATE TRIGGER IF NOT EXISTS sessions_end_with_account AFTER DELETE ON accounts
  BEGIN DELETE FROM sessions WHERE uid = OLD.uid; END;

  CREATE TABLE IF NOT EXISTS files (
    path TEXT PRIMARY KEY, content TEXT NOT NULL, token TEXT NOT NULL,
    size INTEGER NOT NULL, contentType TEXT NOT NULL, metadata TEXT NOT NULL,
    created INTEGER NOT NULL, updated INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE IF NOT EXISTS collections (
    id INTEGER PRIMARY KEY,
    path TEXT NOT NULL UNIQUE,
    name TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS collections_by_name ON collections (name);

  CREATE TABLE IF NOT EXISTS documents (
    id INTEGER PRIMARY KEY,
    collection INTEGER NOT NULL,
    path TEXT NOT NULL,
    fields TEXT NOT NULL,
    created INTEGER NOT NULL,
    updated INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS documents_by_update ON documents (collection, updated);

  CREATE TABLE IF NOT EXISTS lists (
    id INTEGER PRIMARY KEY,
    collection TEXT NOT NULL,
    fields TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS places (
    list INTEGER NOT NULL,
    collection INTEGER NOT NULL,
    key BLOB NOT NULL,
    document INTEGER NOT NULL,
    PRIMARY KEY (list, collection, key)
  ) WITHOUT ROWID;

  CREATE TABLE IF NOT EXISTS deletions (
    path TEXT PRIMARY KEY,
    collection INTEGER NOT NULL,
    time INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS deletions_by_collection ON deletions (collection, time);

  CREATE TABLE IF NOT EXISTS clock (time INTEGER NOT NULL);
  -- A page takes the time 0 for none at all.
  INSERT INTO clock SELECT 1 WHERE NOT EXISTS (SELECT * FROM clock);
  `,
];

/** Runs the missing migrations, each completely or not at all. */
export function migrate(database: Database, migrations: readonly string[] = MIGRATIONS): void {
  const completed = () => Number(database.pragma('user_version', { simple: true }));
  const runNext = database.transaction(() => {
    // Another process may have run this migration meanwhile.
    const next = migrations[completed()];
    if (next === undefined) return;
    database.exec(next);
    database.pragma(`user_version = ${completed() + 1}`);
  });
  while (completed() < migrations.length) runNext.immediate();
}
