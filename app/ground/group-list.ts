import type { CollectionReference } from 'firebase/firestore';
import { followAlways } from './listeners';
import { isAnswer } from './reading';
import { soon } from './silence';

export type Listed<T> = T & { id: string };

/** A list that the whole group shares, such as its products: every screen and every store has the same copy of it. */
export interface GroupList<T> {
  /** As it was last read, in the order of the names. */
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

export function groupList<T extends { name: string }>(source: () => CollectionReference<T>): GroupList<T> {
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
        followAlways(
          source(),
          (found) => {
            list.records = found.docs.map((record) => ({ ...record.data(), id: record.id })).sort(byName);
            list.isRead ||= isAnswer(found);
            for (const show of readers) show();
            arrived();
          },
          (error) => {
            firstAnswer = undefined;
            list.hasFailed = true;
            for (const show of readers) show();
            refused(error);
          },
        );
      });
      return soon(firstAnswer, async () => {});
    },
  };
  return list;
}

const byName = (one: { name: string }, other: { name: string }) =>
  one.name < other.name ? -1 : Number(one.name > other.name);
