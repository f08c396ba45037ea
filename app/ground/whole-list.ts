import type { CollectionReference, QuerySnapshot } from 'firebase/firestore';
import { readManyOnServer } from './bulk';
import type { Listed } from './group-list';
import { follow, stopOf } from './listeners';
import { isAnswer } from './reading';

/**
 * Takes in the whole of a collection that may have hundreds of records. What a device follows, it stores, and a slow tablet
 * needs seconds for that: on its first visit to a list it reads them past the caching client.
 */
export function wholeList<T>(
  source: CollectionReference<T>,
  take: (records: Listed<T>[], isWhole: boolean) => void,
) {
  /** Set on this device as soon as it has stored the whole list. */
  const mark = `stored ${source.path}`;
  let isConfirmed = false;
  let known = 0;
  return {
    /** Reads the list where this device has never stored it, and says how long it is. */
    async readAhead(): Promise<number> {
      if (localStorage.getItem(mark)) return 0;
      try {
        const rows = await readManyOnServer({ from: source });
        if (isConfirmed) return 0;
        known = rows.length;
        take(
          rows.map(({ id, data }) => ({ ...data, id })),
          true,
        );
      } catch (error) {
        console.info(error);
      }
      return known;
    },
    /** Hears what the caching client finds. Until the server has confirmed it, that may be a part of the list. */
    hear(found: QuerySnapshot<T>) {
      isConfirmed ||= !found.metadata.fromCache;
      if (!isAnswer(found) || (!isConfirmed && found.size < known)) return;
      if (isConfirmed || known) localStorage.setItem(mark, 'true');
      take(
        found.docs.map((record) => ({ ...record.data(), id: record.id })),
        // What was added here without a network is no list yet.
        isConfirmed || found.docs.some(({ metadata }) => !metadata.hasPendingWrites),
      );
    },
  };
}

/** Follows such a list of the open store, in a slot. */
export function followList<T>(
  slot: string,
  source: CollectionReference<T>,
  show: (records: Listed<T>[]) => void,
) {
  const list = wholeList(source, (records) => mine === stopOf(slot) && show(records));
  follow(slot, source, list.hear);
  const mine = stopOf(slot);
  list.readAhead();
}
