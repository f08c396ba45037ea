import type { Database } from 'better-sqlite3';

/**
 * The steps that lead from an empty database to today's tables (schema migrations). The database notes how many of them
 * it has taken. To change a table, add a step at the end: what stands here has been taken by databases in use.
 *
 * A step only adds, be it a table, an index or a column that may be empty or has a default. So the release before can still
 * work with the database, should somebody have to go back to it.
 */
export const STEPS = [
  // Databases from before there were steps have these tables already.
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

/** Takes the steps that a database has not taken yet, each whole or not at all. */
export function bringUpToDate(database: Database, steps: readonly string[] = STEPS): void {
  const taken = () => Number(database.pragma('user_version', { simple: true }));
  const takeNext = database.transaction(() => {
    // Another command may have been quicker.
    const next = steps[taken()];
    if (next === undefined) return;
    database.exec(next);
    database.pragma(`user_version = ${taken() + 1}`);
  });
  while (taken() < steps.length) takeNext.immediate();
}
