import type { CollectionReference } from 'firebase/firestore';
import { isStored, listedOf, noteStored, readPastCache } from './first-visit';
import { inOrder } from './in-order';
import { followAlways } from './listeners';
import { isAnswer } from './reading';
import { whenAtRest } from './rest';
import { soon } from './silence';

export type Listed<T> = T & { id: string };

/** A list that the whole group shares, such as its products: every screen and every store has the same copy of it. */
export interface GroupList<T> {
  /** As it was last read, in its order. */
  readonly records: readonly Listed<T>[];
  /** Whether it has been read: before that an empty list says nothing. */
  readonly isRead: boolean;
  /** Whether it can no longer be followed. Following it again may help. */
  readonly hasFailed: boolean;
  /** Lets a screen show it each time it has changed, and when it has failed. */
  whenChanged(show: () => void): void;
  /**
   * Reads it, and keeps it up to date from then on for as long as the page is open. Who waits has it, or what this
   * device knows of it while the server is silent.
   */
  follow(): Promise<void>;
}

export function groupList<T>(
  source: () => CollectionReference<T>,
  order: (one: Listed<T>, other: Listed<T>) => number,
): GroupList<T> {
  const readers: (() => void)[] = [];
  let firstAnswer: Promise<void> | undefined;
  const list = {
    records: [] as Listed<T>[],
    isRead: false,
    hasFailed: false,
    whenChanged: (show: () => void) => void readers.push(show),
    follow() {
      firstAnswer ??= new Promise((arrived, refused) => {
        list.hasFailed = false;
        const take = (records: Listed<T>[], isWhole = true) => {
          list.records = records.sort(order);
          list.isRead ||= isWhole;
          for (const show of readers) show();
          if (isWhole) arrived();
        };
        followWhole(source(), take, (error) => {
          firstAnswer = undefined;
          list.hasFailed = true;
          for (const show of readers) show();
          refused(error);
        });
      });
      return soon(firstAnswer, async () => {});
    },
  };
  return list;
}

/** More than these keep a slow tablet from answering while the caching client stores them. */
const UNNOTICED = 300;

/**
 * Follows a whole collection. A device needs seconds to store thousands of records before it can follow them: on its
 * first visit it reads them past that, and stores them when nobody is waiting for anything.
 */
async function followWhole<T>(
  source: CollectionReference<T>,
  take: (records: Listed<T>[], isWhole?: boolean) => void,
  failed: (error: Error) => void,
) {
  let isWhole = false;
  let known = 0;
  if (!isStored(source)) {
    const read = readPastCache(source).then((records) => {
      if (isWhole || !records.length) return;
      known = records.length;
      take(records);
    }, console.info);
    await soon(read, async () => {});
    if (known > UNNOTICED) await whenAtRest();
  }
  followAlways(
    source,
    (found) => {
      isWhole = noteStored(source, found) || isWhole;
      if (isAnswer(found) && (isWhole || found.size >= known))
        // What was added here without a network is no list yet.
        take(listedOf(found), isWhole || found.docs.some(({ metadata }) => !metadata.hasPendingWrites));
    },
    failed,
  );
}

export const byName = (one: { name: string }, other: { name: string }) => inOrder(one.name, other.name);
