import {
  type DocumentReference,
  type DocumentSnapshot,
  type FirestoreError,
  onSnapshot,
  type Query,
  type QuerySnapshot,
} from 'firebase/firestore';
import { forgetStore } from './state';

/**
 * What stops the live listeners of the open store, each in a slot of its own. A slot holds one at most, so a loader
 * may run again at any time without leaving its earlier listener behind.
 */
const slots = new Map<string, () => void>();

export function release(slot: string) {
  const stop = slots.get(slot);
  slots.delete(slot);
  stop?.();
}

/** The function that stops what a slot holds, or none. */
export const stopOf = (slot: string) => slots.get(slot) ?? null;

type Failed = (error: FirestoreError) => void;

/**
 * Follows a document or a query for as long as the store stays open, or until its slot is taken again.
 * An answer counts only while its own listener holds the slot.
 */
export function follow<T>(
  slot: string,
  source: DocumentReference<T>,
  show: (document: DocumentSnapshot<T>) => void,
  failed?: Failed,
): void;
export function follow<T>(
  slot: string,
  source: Query<T>,
  show: (results: QuerySnapshot<T>) => void,
  failed?: Failed,
): void;
export function follow<T>(
  slot: string,
  source: DocumentReference<T> | Query<T>,
  show: (answer: never) => void,
  failed?: Failed,
) {
  release(slot);
  const holds = (): boolean => slots.get(slot) === stop;
  const stop: () => void = followAlways(
    source as Query<T>,
    (answer) => holds() && show(answer as never),
    (error) => {
      if (!holds()) return;
      console.warn(`${slot}: ${error.message}`);
      failed?.(error);
    },
  );
  slots.set(slot, stop);
}

/** Follows a document or a query for as long as the page lives, or until the returned function is called. */
export function followAlways<T>(
  source: DocumentReference<T>,
  show: (document: DocumentSnapshot<T>) => void,
  failed?: Failed,
): () => void;
export function followAlways<T>(
  source: Query<T>,
  show: (results: QuerySnapshot<T>) => void,
  failed?: Failed,
): () => void;
export function followAlways<T>(
  source: DocumentReference<T> | Query<T>,
  show: (answer: never) => void,
  failed: Failed = (error) => console.warn(error.message),
) {
  // The package tells documents and queries apart by itself; only its types ask for two calls.
  return onSnapshot(source as Query<T>, show as (results: QuerySnapshot<T>) => void, failed);
}

/** Leaves the open store behind: stops all that runs for it and forgets what was loaded. */
export function clearAllListeners() {
  for (const slot of [...slots.keys()]) release(slot);
  forgetStore();
}
