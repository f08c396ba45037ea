import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { DATABASE_FILE, openDatabase } from '../../server/database';
import { openToAll } from '../../server/documents/samples';
import { openDocuments } from '../../server/documents/store';

const BATCH = 500;

/** Writes documents directly into the database of a stopped server: a million requests would take too long. */
export async function fillDatabase(folder: string, documents: number, write: (number: number) => object) {
  const database = openDatabase(join(folder, DATABASE_FILE));
  // One transaction and a cache of 1 GB save time: the tables are not written to disk for each batch.
  database.pragma('cache_size = -1000000');
  database.exec('BEGIN');
  const store = openDocuments({
    database,
    indexes: JSON.parse(readFileSync('firestore.indexes.json', 'utf8')),
    guard: openToAll,
  });
  for (let first = 0; first < documents; first += BATCH) {
    const portion = Array.from({ length: Math.min(BATCH, documents - first) }, (_, index) =>
      write(first + index),
    );
    await store.commit('server', portion);
  }
  database.exec('COMMIT');
  database.close();
}
