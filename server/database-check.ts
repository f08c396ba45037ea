import { workerData } from 'node:worker_threads';
import Database from 'better-sqlite3';

// Checks the database for damage, in a thread of its own: this can take seconds, while the server works.

const found = new Database(workerData, { readonly: true }).pragma('quick_check(1)', { simple: true });
// Throw a plain `Error`: the server's thread would not receive a `SqliteError` as an `Error`.
if (found !== 'ok') throw Object.assign(new Error(String(found)), { code: 'SQLITE_CORRUPT' });
