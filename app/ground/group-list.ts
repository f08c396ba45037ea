import type { CollectionReference } from 'firebase/firestore';
import { followAlways } from './listeners';
import { confirmed, type Listed } from './reading';
import { inOrder } from './text-order';
import { withLocalFallback } from './timeouts';
import { wholeList } from './whole-list';

/** A list of records that the whole group shares, such as its products. All screens use the same `GroupList` object. */
export interface GroupList<T> {
  /** The records of the list as last received, sorted. */
  readonly records: readonly Listed<T>[];
  /**
   * Whether the whole list has been read, from the server or the cache. Until then, an empty list does not mean that
   * there are no records.
   */
  readonly isRead: boolean;
  /** Whether the server has confirmed the list since the page was opened. Until then it may be outdated. */
  readonly isCurrent: boolean;
  /** Whether the listener has failed. Calling `follow` again may help. */
  readonly hasFailed: boolean;
  /** Calls `show` after each change of the list, and when its listener fails. */
  whenChanged(show: () => void): void;
  /**
   * Starts a listener that runs for as long as the page is open. Resolves once the list is current, or after at most a
   * second if the server is silent: `records` may then be outdated, or still empty.
   */
  follow(): Promise<void>;
}

/**
 * Creates a list that all screens share. Set `isStored` if another listener of the page already loads the same
 * collection: then it is not read in advance.
 */
export function groupList<T>(
  source: () => CollectionReference<T>,
  order: (one: Listed<T>, other: Listed<T>) => number,
  { isStored = false } = {},
): GroupList<T> {
  const readers: (() => void)[] = [];
  let firstAnswer: Promise<void> | undefined;
  const list = {
    records: [] as Listed<T>[],
    isRead: false,
    isCurrent: false,
    hasFailed: false,
    whenChanged: (show: () => void) => void readers.push(show),
    follow() {
      firstAnswer ??= new Promise((arrived, refused) => {
        list.hasFailed = false;
        const take = (records: Listed<T>[], isWhole: boolean, isCurrent: boolean) => {
          list.records = records.sort(order);
          list.isRead ||= isWhole;
          list.isCurrent ||= isCurrent;
          for (const show of readers) show();
          if (list.isCurrent) arrived();
        };
        const confirm = () => {
          if (list.isCurrent) return;
          list.isCurrent = true;
          for (const show of readers) show();
          arrived();
        };
        followWhole(source(), isStored, take, confirm, (error) => {
          firstAnswer = undefined;
          list.hasFailed = true;
          for (const show of readers) show();
          refused(error);
        });
      });
      return withLocalFallback(firstAnswer, async () => {});
    },
  };
  return list;
}

async function followWhole<T>(
  source: CollectionReference<T>,
  isStored: boolean,
  take: (records: Listed<T>[], isWhole: boolean, isCurrent: boolean) => void,
  confirm: () => void,
  failed: (error: Error) => void,
) {
  const list = wholeList(source, take);
  if (!isStored) {
    await list.readAhead();
    await list.store();
  }
  followAlways(source, list.hear, failed);
  // If the cache already has the whole list, the listener does not fire again when the server confirms it.
  confirmed(source).then(
    (found) => {
      if (!list.isKnown()) list.hear(found);
      confirm();
    },
    () => {},
  );
}

export const byName = (one: { name: string }, other: { name: string }) => inOrder(one.name, other.name);
