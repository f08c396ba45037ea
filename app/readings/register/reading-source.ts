import { orderBy, query, where } from 'firebase/firestore';
import { readManyAtOnce } from '../../ground/bulk';
import { follow, release, stopOf } from '../../ground/listeners';
import { startOfDay } from '../../shell/dates';
import { readingsOf, type StoredReading } from '../reading-record';
import { daysOf } from './period';

export type ListedReading = StoredReading & { docId: string };

const SLOT = 'unsubRegistro';

export const isFollowing = () => stopOf(SLOT) !== null;

/**
 * Shows a store's readings of a period, newest first. Those of the last week are followed live and kept on this
 * device, for when the network is gone. To keep a year would take a minute, so everything is read once as well, by
 * the quick client, which is also the first to answer where the device knows nothing yet.
 */
export function followReadings(
  store: string,
  from: Date,
  to: Date,
  show: (readings: ListedReading[]) => void,
  failed: (error: Error) => void,
) {
  const live = new Map<string, ListedReading>();
  let readOnce: ListedReading[] | null = null;
  const showAll = () => {
    const others = (readOnce ?? []).filter(({ docId }) => !live.has(docId));
    const all = [...live.values(), ...others];
    if (all.length || readOnce) show(all.sort(newestFirst));
  };
  const stopWith = (error: Error) => {
    release(SLOT);
    failed(error);
  };

  const weekAgo = startOfDay(daysOf('settimana')[0]);
  follow(
    SLOT,
    query(
      readingsOf(store),
      where('timestamp', '>=', from > weekAgo ? from : weekAgo),
      where('timestamp', '<=', to),
      orderBy('timestamp', 'desc'),
    ),
    (found) => {
      for (const document of found.docs) live.set(document.id, { ...document.data(), docId: document.id });
      showAll();
    },
    stopWith,
  );

  const mine = stopOf(SLOT);
  readManyAtOnce<StoredReading>({
    from: readingsOf(store).path,
    where: [
      ['timestamp', '>=', from],
      ['timestamp', '<=', to],
    ],
  }).then(
    (rows) => {
      if (mine !== stopOf(SLOT)) return;
      readOnce = rows.map(({ id, data }) => ({ ...data, docId: id }));
      showAll();
    },
    (error) => mine === stopOf(SLOT) && stopWith(error),
  );
}

const newestFirst = (one: StoredReading, other: StoredReading) =>
  other.timestamp.toMillis() - one.timestamp.toMillis();
