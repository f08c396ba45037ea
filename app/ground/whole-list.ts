import type { CollectionReference, QuerySnapshot } from 'firebase/firestore';
import { db } from './database';
import { isDeviceFull, isInMemory } from './full-device';
import { whenIdle } from './idle';
import { follow, hold, stopOf } from './listeners';
import { readAhead } from './read-ahead';
import { isAnswer, type Listed, withId } from './reading';
import { pause } from './timeouts';

/** Timeout for reading a list with the lite client, in ms. After that, the caching client loads the list. */
const FIRST_READ_TIMEOUT = 6000;

/** How many records a slow tablet can store at once without becoming unresponsive. */
const MAX_STORED_UNNOTICED = 300;

/**
 * Loads a collection with hundreds of records, which a slow tablet needs seconds to store. On a device's first visit
 * the lite client reads them, the screen shows them, and the caching client gets them afterwards.
 */
export function wholeList<T>(
  source: CollectionReference<T>,
  take: (records: Listed<T>[], isWhole: boolean, isCurrent: boolean) => void,
) {
  /** Key in `localStorage`, set once this device's cache has the whole collection. */
  const mark = `stored ${source.path}`;
  const isStored = () => !isInMemory() && Boolean(localStorage.getItem(mark));
  let ahead: Awaited<ReturnType<typeof readAhead<T>>> | undefined;
  /**
   * Whether the client with the cache has received the whole list, from the server or from the function `store` below.
   */
  let isWhole = false;
  let known = 0;

  async function read() {
    try {
      const found = await readAhead(source);
      if (isWhole) return;
      ahead = found;
      known = found.rows.length;
      take(
        found.rows.map(({ id, data }) => ({ ...data, id })),
        true,
        true,
      );
    } catch (error) {
      console.info(error);
    }
  }

  return {
    /** Reads the whole collection with the lite client, unless the cache already has it. */
    async readAhead() {
      if (!isStored()) await Promise.race([read(), pause(FIRST_READ_TIMEOUT)]);
    },
    /**
     * Gives the records to the caching client, unless another tab has already done so: the cache is then newer, and
     * deleted records would come back.
     */
    async store() {
      if (!ahead) return;
      if (known > MAX_STORED_UNNOTICED) await whenIdle();
      try {
        if (!isStored()) await ahead.handOver(db);
        isWhole = true;
      } catch (error) {
        console.info(error);
      }
    },
    /** Handles a result of the caching client, which may be incomplete at first. */
    hear(found: QuerySnapshot<T>) {
      isWhole ||= !found.metadata.fromCache;
      if (!isAnswer(found) || (!isWhole && found.size < known)) return;
      if ((isWhole || known) && !isDeviceFull()) localStorage.setItem(mark, 'true');
      take(
        found.docs.map(withId),
        // Records that were added offline or read one by one are not the whole list.
        isWhole || known > 0 || isStored(),
        !found.metadata.fromCache,
      );
    },
    /** Whether this device has the whole collection. */
    isKnown: () => isWhole || isStored(),
  };
}

/**
 * Loads a long list of the open store, and then listens to it. A later listener with the same `slot` replaces this one.
 */
export async function followList<T>(
  slot: string,
  source: CollectionReference<T>,
  show: (records: Listed<T>[]) => void,
) {
  let mine = hold(slot);
  const list = wholeList(source, (records) => mine === stopOf(slot) && show(records));
  await list.readAhead();
  await list.store();
  if (mine !== stopOf(slot)) return;
  follow(slot, source, list.hear);
  mine = stopOf(slot);
}
