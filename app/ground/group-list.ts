import { type CollectionReference, getDocsFromCache } from 'firebase/firestore';
import { readManyOnServer } from './bulk';
import { inOrder } from './in-order';
import { followAlways } from './listeners';
import { isAnswer } from './reading';
import { select } from './selection';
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

/**
 * Follows a whole collection. A device needs seconds to store thousands of records before it can follow them: on its
 * first visit it reads them past that, and until they are stored it knows but a part.
 */
function followWhole<T>(
  source: CollectionReference<T>,
  take: (records: Listed<T>[], isWhole?: boolean) => void,
  failed: (error: Error) => void,
) {
  let isStored = false;
  let known = 0;
  followAlways(
    source,
    (found) => {
      isStored ||= !found.metadata.fromCache;
      if (isAnswer(found) && (isStored || found.size >= known))
        take(
          found.docs.map((record) => ({ ...record.data(), id: record.id })),
          // What was added here without a network is no list yet.
          isStored || found.docs.some(({ metadata }) => !metadata.hasPendingWrites),
        );
    },
    failed,
  );
  getDocsFromCache(select({ from: source, limit: 1 }))
    .then(({ empty }) => (empty ? readManyOnServer({ from: source }) : []))
    .then((read) => {
      if (isStored || !read.length) return;
      known = read.length;
      take(read.map(({ id, data }) => ({ ...data, id })));
    }, console.info);
}

export const byName = (one: { name: string }, other: { name: string }) => inOrder(one.name, other.name);
