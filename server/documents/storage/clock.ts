import type { Database } from '../../database';
import { writeIfPossible } from '../../machine-faults';
import type { Micros } from '../model';

/** The clock reserves times on the disk this far ahead, in µs, so that most answers need no write. */
const RESERVED_TIME = 60_000_000;
const MIN_RESERVED_TIME = 100_000;

/** The latest time reserved on the disk. Commits and answers have no later one, unless the disk was full. */
export const latestTimeIn = (database: Database): Micros =>
  database.prepare<[], Micros>('SELECT time FROM clock').pluck().get()!;

/**
 * The logical clock by which pages tell new from old: each time is later than all before it, even after a crash or if
 * the machine's clock is set back. Otherwise pages would miss changes: a page's other tabs ignore what is not newer
 * than all they know, and a returning page asks only for newer documents. This clock does not tell when something
 * happened.
 */
export function openClock(database: Database) {
  const store = database.prepare('UPDATE clock SET time = ?');
  let latest = latestTimeIn(database);
  let reserved = latest;

  function next(): Micros {
    latest = Math.max(latest + 1, Date.now() * 1000);
    return latest;
  }

  return {
    get latest() {
      return latest;
    },

    /** Returns the time for a commit, whose transaction has to store it with `keep`. */
    next,
    keep: () => void store.run(Math.max(latest, reserved)),

    /**
     * Returns the time for an answer. If this time is not reserved yet, first reserves more time on the disk, unless
     * the disk is full.
     */
    nextForAnswer(): Micros {
      const time = next();
      if (time <= reserved) return time;
      const ahead = Math.max(Date.now() * 1000 + RESERVED_TIME, time + MIN_RESERVED_TIME);
      if (writeIfPossible(() => store.run(ahead))) reserved = ahead;
      return time;
    },
  };
}
