import type { Database } from '../../database';
import { writeIfPossible } from '../../machine-faults';
import type { Micros } from '../model';

/**
 * How far ahead the logical clock reserves times on the disk, in µs. Within this period, answers to clients need no
 * write.
 */
const RESERVED_TIME = 60_000_000;
const MIN_RESERVED_TIME = 100_000;

/** Returns the time that the server's logical clock has stored in the database. It can be ahead of the real time. */
export const latestTimeIn = (database: Database): Micros =>
  database.prepare<[], Micros>('SELECT time FROM clock').pluck().get()!;

/**
 * The logical clock. Each of its times is later than all before it, even after a crash or if the machine's clock is set
 * back: otherwise, pages would miss changes.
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

    /** Returns the time for a commit. Store it with `keep` in the same transaction. */
    next,
    keep: () => void store.run(Math.max(latest, reserved)),

    /**
     * Returns a time of the logical clock for an answer to a client. Writes to the disk only if the reserved times are
     * used up.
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
