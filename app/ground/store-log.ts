import { type CollectionReference, orderBy, query, where } from 'firebase/firestore';
import { readMany } from './bulk';
import { follow, stopOf } from './listeners';
import { type Listed, onceAnswered, withId } from './reading';
import type { Selection } from './selection';
import { perStore } from './state';
import { NoAnswer } from './timeouts';

/**
 * A log that grows for years: listening to all of it would block the device for seconds at each new entry. So the
 * listener covers the latest entries, and older ones are read once the user looks back that far.
 */
export function storeLog<T extends { timestamp: number }>(slot: string) {
  /** Newest first. */
  const entries = perStore<Listed<T>[]>(() => []);
  /** All log entries since this time are loaded, in epoch ms. `Infinity` until any are loaded. */
  const knownSince = perStore(() => Number.POSITIVE_INFINITY);
  let readOlder = () => {};

  function followSince(from: CollectionReference<T>, since: number) {
    let recent: Listed<T>[] = [];
    let older: Listed<T>[] | undefined;
    let isAskedFor = false;
    const tell = () => {
      knownSince.value = older ? 0 : since;
      entries.value = [...recent, ...(older ?? [])];
    };

    follow(
      slot,
      query(from, where('timestamp', '>=', since), orderBy('timestamp', 'desc')),
      onceAnswered((found) => {
        recent = found.docs.map(withId);
        // Without recent entries, read the older ones before showing that the log is empty.
        if (found.empty && !older) readOlder();
        else tell();
      }),
    );

    const mine = stopOf(slot);
    readOlder = async () => {
      if (isAskedFor) return;
      isAskedFor = true;
      try {
        const past = [['timestamp', '<', since]] as unknown as Selection<T>['where'];
        const rows = await readMany({ from, where: past });
        if (mine !== stopOf(slot)) return;
        // Without a network, an empty result does not mean that there are no older entries: the cache may lack them.
        if (!rows.length && !navigator.onLine) throw new NoAnswer('nothing changed');
        older = rows
          .map(({ id, data }) => ({ ...data, id }))
          .sort((one, other) => other.timestamp - one.timestamp);
        tell();
      } catch (error) {
        isAskedFor = false;
        console.warn(`${slot}:`, error);
      }
    };
  }

  return {
    entries,
    followSince,
    /**
     * Returns whether all entries since `moment` are loaded, or the whole log if it is `null`. Once the latest entries
     * have arrived, also loads the older ones if they are missing.
     */
    reachesBackTo(moment: Date | null) {
      const isKnown = (moment?.getTime() ?? 0) >= knownSince.value;
      if (!isKnown && Number.isFinite(knownSince.value)) readOlder();
      return isKnown;
    },
  };
}
