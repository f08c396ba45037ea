import type { CollectionReference } from 'firebase/firestore';
import { inOrder } from './in-order';
import { followAlways } from './listeners';
import { confirmed, type Listed } from './reading';
import { soon } from './silence';
import { wholeList } from './whole-list';

/** A list that the whole group shares, such as its products: every screen and every store has the same copy of it. */
export interface GroupList<T> {
  /** As it was last read, in its order. */
  readonly records: readonly Listed<T>[];
  /** Whether it has been read: before that an empty list says nothing. */
  readonly isRead: boolean;
  /** Whether the server has said since the page began that this is all: what a device remembers may have changed. */
  readonly isCurrent: boolean;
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

/** Where something else lets the caching client read the same, such as the sign-in the stores, the list is not read ahead. */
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
      return soon(firstAnswer, async () => {});
    },
  };
  return list;
}

/** Follows a whole collection. */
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
  // Where a device happens to know all, those who follow it do not hear that this is all.
  confirmed(source).then(
    (found) => {
      if (!list.isKnown()) list.hear(found);
      confirm();
    },
    () => {},
  );
}

export const byName = (one: { name: string }, other: { name: string }) => inOrder(one.name, other.name);
