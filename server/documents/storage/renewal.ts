import type { Database } from '../../database';
import type { Micros } from '../model';
import { latestTimeIn } from './clock';

/**
 * Gives every document a later time than any page can have seen. Otherwise, after a restore, the pages would keep the
 * newer versions that they know.
 */
export function renewDocuments(database: Database, latestSeen: Micros): void {
  const time = Math.max(latestSeen, latestTimeIn(database), Date.now() * 1000) + 1;
  database.transaction(() => {
    database.prepare('UPDATE documents SET updated = ?').run(time);
    database.prepare('UPDATE clock SET time = ?').run(time);
  })();
}
