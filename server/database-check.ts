import { workerData } from 'node:worker_threads';
import Database from 'better-sqlite3';

// A thread that reads through the whole database once. Of a large one this takes seconds, in which the server works.

const found = new Database(workerData, { readonly: true }).pragma('quick_check(1)', { simple: true });
// An error of the database's own kind would not reach the server as one.
if (found !== 'ok') throw Object.assign(new Error(String(found)), { code: 'SQLITE_CORRUPT' });
