import { type CollectionReference, orderBy, query, where } from 'firebase/firestore';
import { readMany } from './bulk';
import { follow, stopOf } from './listeners';
import { type Listed, onceAnswered, withId } from './reading';
import type { Selection } from './selection';
import { NoAnswer } from './silence';
import { perStore } from './state';

/**
 * A log of the open store that grows for years, and of which its screen says more than one period tells. All of it would
 * keep this device busy for seconds at every new entry: so the latest entries are followed, in a slot, and what is older is
 * read once somebody looks back so far.
 */
export function storeLog<T extends { timestamp: number }>(slot: string) {
  /** The latest first. */
  const entries = perStore<Listed<T>[]>(() => []);
  /** Before the log has been read, nothing is known. */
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
        // There may have been nothing lately, or nothing ever.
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
        // Without a network there is only what this device remembers.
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
    /** Whether the log is known from a moment on, or from its beginning. What is missing is read. */
    reachesBackTo(moment: Date | null) {
      const isKnown = (moment?.getTime() ?? 0) >= knownSince.value;
      if (!isKnown && Number.isFinite(knownSince.value)) readOlder();
      return isKnown;
    },
  };
}
