import type { Database } from '../../database';
import type { Micros } from '../model';
import { latestTimeIn } from './clock';

/**
 * Gives every document a later time than any page can have seen. Pages keep the newest version that they know: with the
 * old times of a restored backup, they would go on showing the changes that the restore was meant to undo.
 */
export function renewDocuments(database: Database, latestSeen: Micros): void {
  const time = Math.max(latestSeen, latestTimeIn(database), Date.now() * 1000) + 1;
  database.transaction(() => {
    database.prepare('UPDATE documents SET updated = ?').run(time);
    database.prepare('UPDATE clock SET time = ?').run(time);
  })();
}
