import type { Database } from '../../database';
import { writeIfPossible } from '../../machine-faults';
import type { Micros } from '../model';

/** For so long the times of answers need no disk. Where the clock is ahead of the real time, a bit more has to do. */
const RESERVED = 60_000_000;
const RESERVED_AHEAD = 100_000;

/** A time before which all others lie that were ever given out. */
export const clockOf = (database: Database): Micros =>
  database.prepare<[], Micros>('SELECT time FROM clock').pluck().get()!;

/**
 * The logical clock by which pages tell new from old: each time is later than all before it, also after the server was
 * killed or its machine's clock set back. A page's other tabs take only what is newer than all they know, and a page that
 * returns asks for what is newer than the last that it heard. When something happened is another question.
 */
export function openClock(database: Database) {
  const store = database.prepare('UPDATE clock SET time = ?');
  let latest = clockOf(database);
  let reserved = latest;

  function next(): Micros {
    latest = Math.max(latest + 1, Date.now() * 1000);
    return latest;
  }

  return {
    get latest() {
      return latest;
    },

    /** The time of a commit, whose transaction has to `keep` it. */
    next,
    keep: () => void store.run(Math.max(latest, reserved)),

    /** The time of an answer. It is not given out before the disk knows of a later one. */
    nextForAnswer(): Micros {
      const time = next();
      if (time <= reserved) return time;
      const ahead = Math.max(Date.now() * 1000 + RESERVED, time + RESERVED_AHEAD);
      if (writeIfPossible(() => store.run(ahead))) reserved = ahead;
      return time;
    },
  };
}
