import type { CollectionReference, QuerySnapshot } from 'firebase/firestore';
import { db } from './database';
import { isDeviceFull, isInMemory } from './full-device';
import { readAhead } from './hand-over';
import { follow, hold, stopOf } from './listeners';
import { isAnswer, type Listed, withId } from './reading';
import { whenAtRest } from './rest';
import { pause } from './silence';

/** How long a device's first visit to a list waits for its records, before it turns to what this device may know. */
const PATIENCE = 6000;

/** More than these keep a slow tablet from answering while the caching client stores them. */
const UNNOTICED = 300;

/**
 * Takes in the whole of a collection that may have hundreds of records. What a device follows, it stores, and a slow tablet
 * needs seconds for that: on its first visit to a list it reads them past the caching client, shows them, and gives them to
 * that client afterwards.
 */
export function wholeList<T>(
  source: CollectionReference<T>,
  take: (records: Listed<T>[], isWhole: boolean, isCurrent: boolean) => void,
) {
  /** Set on this device as soon as it has stored the whole list. */
  const mark = `stored ${source.path}`;
  const isStored = () => !isInMemory() && Boolean(localStorage.getItem(mark));
  let ahead: Awaited<ReturnType<typeof readAhead<T>>> | undefined;
  /** Whether the caching client has had the whole list: from the server, or from here. */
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
    /** Reads the list where this device has never stored it. */
    async readAhead() {
      if (!isStored()) await Promise.race([read(), pause(PATIENCE)]);
    },
    /**
     * Stores what was read ahead, hundreds of records when nobody is waiting. Whoever follows the list afterwards hears what
     * has changed since. Where another tab has stored it meanwhile, nothing is brought back that was deleted before that: this
     * device would show it for good.
     */
    async store() {
      if (!ahead) return;
      if (known > UNNOTICED) await whenAtRest();
      try {
        if (!isStored()) await ahead.handOver(db);
        isWhole = true;
      } catch (error) {
        console.info(error);
      }
    },
    /** Hears what the caching client finds. Until it has had the whole list, that may be a part of it. */
    hear(found: QuerySnapshot<T>) {
      isWhole ||= !found.metadata.fromCache;
      if (!isAnswer(found) || (!isWhole && found.size < known)) return;
      if ((isWhole || known) && !isDeviceFull()) localStorage.setItem(mark, 'true');
      take(
        found.docs.map(withId),
        // What was added here without a network, or read by itself, is no list yet.
        isWhole || known > 0 || isStored(),
        !found.metadata.fromCache,
      );
    },
    /** Whether this device knows the whole list by now. */
    isKnown: () => isWhole || isStored(),
  };
}

/** Follows such a list of the open store, in a slot. */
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
