import { readMany } from '../../ground/bulk';
import { follow, release, stopOf } from '../../ground/listeners';
import { during, type Selection, select } from '../../ground/selection';
import { readingsOf, type StoredReading } from '../reading-record';

export type ListedReading = StoredReading & { docId: string };

const SLOT = 'unsubRegistro';

export const isFollowing = () => stopOf(SLOT) !== null;

/** More than most stores record in a week, and few enough for the caching client to bring in a moment. */
const FOLLOWED = 300;

/**
 * Shows a store's readings of a period, newest first. The newest are followed live and kept on this device, for when
 * the network is gone. Where there are more, the quick client reads them all once; it also does so for whoever calls
 * the returned function, because somebody waits.
 */
export function followReadings(
  store: string,
  from: Date,
  to: Date,
  show: (readings: ListedReading[]) => void,
  failed: (error: Error) => void,
): () => void {
  const wanted: Selection<StoredReading> = {
    from: readingsOf(store),
    where: during(from, to),
  };
  const known = new Map<string, ListedReading>();
  const showKnown = () => show([...known.values()].sort(newestFirst));
  const stopWith = (error: Error) => {
    release(SLOT);
    failed(error);
  };
  let isAllAskedFor = false;

  follow(
    SLOT,
    select({ ...wanted, orderBy: [['timestamp', 'desc']], limit: FOLLOWED }),
    (found) => {
      for (const document of found.docs) known.set(document.id, { ...document.data(), docId: document.id });
      const oldest = found.size < FOLLOWED ? from : found.docs.at(-1)!.data().timestamp.toDate();
      for (const { type, doc } of found.docChanges()) {
        // Older ones have only made room for new ones. Others were refused by the server, or deleted.
        if (type === 'removed' && doc.data().timestamp.toDate() >= oldest) known.delete(doc.id);
      }
      showKnown();
      if (found.size === FOLLOWED) readAll();
    },
    stopWith,
  );

  const mine = stopOf(SLOT);
  async function readAll() {
    if (isAllAskedFor) return;
    isAllAskedFor = true;
    try {
      const rows = await readMany(wanted);
      if (mine !== stopOf(SLOT)) return;
      for (const { id, data } of rows) if (!known.has(id)) known.set(id, { ...data, docId: id });
      showKnown();
    } catch (error) {
      if (mine === stopOf(SLOT)) stopWith(error as Error);
    }
  }
  return readAll;
}

const newestFirst = (one: StoredReading, other: StoredReading) =>
  other.timestamp.toMillis() - one.timestamp.toMillis();
