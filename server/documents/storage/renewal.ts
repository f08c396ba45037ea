import type { Database } from '../../database';
import type { Micros } from '../model';
import { clockOf } from './clock';

/**
 * Dates every document later than anything a page can have seen. Pages keep the newest state of a document that they
 * know: with the dates of a restored backup, they would go on showing what it was meant to undo.
 */
export function renewDocuments(database: Database, latestSeen: Micros): void {
  const time = Math.max(latestSeen, clockOf(database), Date.now() * 1000) + 1;
  database.transaction(() => {
    database.prepare('UPDATE documents SET updated = ?').run(time);
    database.prepare('UPDATE clock SET time = ?').run(time);
  })();
}
