import type { CollectionReference, Timestamp } from 'firebase/firestore';
import { readMany } from './bulk';
import { follow, release, stopOf } from './listeners';
import { isAnswer, type Listed, withId } from './reading';
import { during, type Selection, select } from './selection';

interface Timed {
  timestamp: Timestamp;
}

/** More than most stores record in a week, and few enough for the caching client to bring in a moment. */
const FOLLOWED = 300;

/**
 * Shows a store's records of a period, newest first. The newest are followed live and kept on this device, for when the
 * network is gone. Where there are more, the quick client reads the rest once. It reads all for whoever calls the
 * returned function, because somebody waits.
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
    select({ ...until(to), orderBy: [['timestamp', 'desc']], limit: FOLLOWED }),
    (found) => {
      // That this device remembers nothing of these days does not mean that nothing was recorded.
      isHeard ||= isAnswer(found);
      if (!isHeard) return;
      const before = followed;
      followed = new Map(found.docs.map((document) => [document.id, withId(document)]));
      for (const [id, record] of followed) known.set(id, record);
      const oldest = found.size < FOLLOWED ? from : found.docs.at(-1)!.data().timestamp.toDate();
      for (const [id, { timestamp }] of before) {
        // Older ones have only made room for new ones. Others were refused by the server, or deleted.
        if (!followed.has(id) && timestamp.toDate() >= oldest) known.delete(id);
      }
      showKnown();
      // What this device remembers may have gaps. Times are finer than moments.
      if (found.size === FOLLOWED) readRest(found.metadata.fromCache ? to : new Date(+oldest + 1));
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
      // Without a network the quick client, too, has only what this device remembers.
      if (known.size || isHeard) showKnown();
    } catch (error) {
      if (mine === stopOf(slot)) stopWith(error as Error);
    }
  }
  return () => readRest();
}

const newestFirst = (one: Timed, other: Timed) => other.timestamp.toMillis() - one.timestamp.toMillis();
