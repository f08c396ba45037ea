import type { Fields, StoredDocument } from '../model';

/** The tables of the document database. */
export const TABLES = `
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
`;

export interface DocumentRow {
  id: number;
  collection: number;
  path: string;
  fields: string;
  created: number;
  updated: number;
}

/** Many documents only travel on as the text that they are: the fields are read when somebody asks for them. */
export function toDocument({ path, fields: text, created, updated }: DocumentRow): StoredDocument {
  let fields: Fields | undefined;
  return {
    path,
    text,
    createTime: created,
    updateTime: updated,
    get fields() {
      fields ??= JSON.parse(text) as Fields;
      return fields;
    },
  };
}
