import type { CollectionReference, Timestamp } from 'firebase/firestore';
import { readMany } from './bulk';
import { follow, release, stopOf } from './listeners';
import { isAnswer, type Listed, withId } from './reading';
import { during, type Selection, select } from './selection';

interface Timed {
  timestamp: Timestamp;
}

/**
 * Maximum number of records that a listener covers. Most stores create fewer in a week, and the caching client loads
 * this many quickly.
 */
const MAX_FOLLOWED = 300;

/**
 * Shows a store's records of a period, newest first. A listener follows the newest ones, and the lite client reads the
 * others once. If a user is waiting, call the returned function, which reads the whole period at once.
 */
export function followPeriod<T extends Timed>(
  slot: string,
  records: CollectionReference<T>,
  { from, to }: { from: Date; to: Date },
  show: (records: Listed<T>[]) => void,
  failed: (error: Error) => void,
): () => void {
  const until = (end: Date) => ({ from: records, where: during(from, end) }) as Selection<T>;
  const known = new Map<string, Listed<T>>();
  const showKnown = () => show([...known.values()].sort(newestFirst));
  const stopWith = (error: Error) => {
    release(slot);
    failed(error);
  };
  let isAllAskedFor = false;
  let isHeard = false;
  let followed = new Map<string, Listed<T>>();

  follow(
    slot,
    select({ ...until(to), orderBy: [['timestamp', 'desc']], limit: MAX_FOLLOWED }),
    (found) => {
      // An empty cache does not mean that there are no records of this period.
      isHeard ||= isAnswer(found);
      if (!isHeard) return;
      const before = followed;
      followed = new Map(found.docs.map((document) => [document.id, withId(document)]));
      for (const [id, record] of followed) known.set(id, record);
      const oldest = found.size < MAX_FOLLOWED ? from : found.docs.at(-1)!.data().timestamp.toDate();
      for (const [id, { timestamp }] of before) {
        // Remove records that no longer exist. Keep those older than `oldest`: they may only be missing because the
        // result has a maximum size.
        if (!followed.has(id) && timestamp.toDate() >= oldest) known.delete(id);
      }
      showKnown();
      // The listener returns only the newest records, so read the older ones here. If its result comes from the cache,
      // it may have gaps: then read all. The extra 1 ms covers the fraction that a `Date` cuts off.
      if (found.size === MAX_FOLLOWED) readRest(found.metadata.fromCache ? to : new Date(+oldest + 1));
    },
    stopWith,
  );

  const mine = stopOf(slot);
  async function readRest(end = to) {
    if (isAllAskedFor) return;
    isAllAskedFor = true;
    try {
      const rows = await readMany(until(end));
      if (mine !== stopOf(slot)) return;
      for (const { id, data } of rows) if (!known.has(id)) known.set(id, { ...data, id });
      // Do not show an empty list that only comes from the cache: the server may have records.
      if (known.size || isHeard) showKnown();
    } catch (error) {
      if (mine === stopOf(slot)) stopWith(error as Error);
    }
  }
  return () => readRest();
}

const newestFirst = (one: Timed, other: Timed) => other.timestamp.toMillis() - one.timestamp.toMillis();
