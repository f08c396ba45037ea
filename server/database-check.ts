import { workerData } from 'node:worker_threads';
import Database from 'better-sqlite3';

// Thread that reads the whole database once. For a large one this takes seconds; the server works meanwhile.

const found = new Database(workerData, { readonly: true }).pragma('quick_check(1)', { simple: true });
// A `SqliteError` would not reach the server as an `Error`.
if (found !== 'ok') throw Object.assign(new Error(String(found)), { code: 'SQLITE_CORRUPT' });
