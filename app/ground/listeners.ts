import {
  type DocumentReference,
  type DocumentSnapshot,
  type FirestoreError,
  getDocFromCache,
  onSnapshot,
  type Query,
  type QuerySnapshot,
  type SnapshotListenOptions,
} from 'firebase/firestore';
import { hasFound, isAnswer } from './reading';
import { forgetStore } from './state';

/** The functions that stop listeners, by the listener's name (`slot`). Two listeners never have the same name. */
const slots = new Map<string, () => void>();

export function release(slot: string) {
  const stop = slots.get(slot);
  slots.delete(slot);
  stop?.();
}

/**
 * Reserves the name `slot` for a listener that starts later. The name stays reserved as long as `stopOf` returns the
 * same function as this call.
 */
export function hold(slot: string): (() => void) | null {
  release(slot);
  const stop = () => {};
  slots.set(slot, stop);
  return stop;
}

/**
 * Returns the function that stops the listener named `slot`, if any. If the result has changed, the earlier listener
 * was stopped or replaced.
 */
export const stopOf = (slot: string) => slots.get(slot) ?? null;

type Failed = (error: FirestoreError) => void;

/**
 * Starts a listener with the name `slot`. It stops when another one gets this name, when the name is released, or when
 * `clearAllListeners` runs. After that, `show` is no longer called.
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

/** Listens to a document or a query until the page is closed, or until the returned function is called. */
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
  return followConfirmed(source, show as (found: Found<T>) => void, failed);
}

type Found<T> = DocumentSnapshot<T> | QuerySnapshot<T>;

const subscribe = onSnapshot as <T>(
  source: DocumentReference<T> | Query<T>,
  options: SnapshotListenOptions,
  show: (found: Found<T>) => void,
  failed: Failed,
) => () => void;

/** For each active listener, the function that moves it to another client of the database. */
const resubscribers = new Set<() => void>();

/**
 * Moves all listeners to the client without a cache that a full device uses. Screens keep the old results until that
 * client has an answer.
 */
export function moveListeners() {
  for (const move of resubscribers) move();
}

function listen<T>(
  source: DocumentReference<T> | Query<T>,
  options: SnapshotListenOptions,
  show: (found: Found<T>) => void,
  failed: Failed,
) {
  let stop = subscribe(source, options, show, failed);
  const move = () => {
    const stopBefore = stop;
    const hear = ({ metadata }: Found<T>) => {
      if (metadata.fromCache) return;
      const stopBoth = stop;
      stop = subscribe(source, options, show, failed);
      stopBoth();
    };
    const stopAsking = subscribe(source, { includeMetadataChanges: true }, hear, () => {});
    stop = () => {
      stopBefore();
      stopAsking();
    };
  };
  resubscribers.add(move);
  return () => {
    resubscribers.delete(move);
    stop();
  };
}

/** A document that the cache lacks may still exist. So it only counts as missing once the server has confirmed that. */
function followConfirmed<T>(
  source: DocumentReference<T> | Query<T>,
  show: (found: Found<T>) => void,
  failed: Failed,
) {
  let stopWaiting = () => {};
  const take = (found: Found<T>) => {
    stopWaiting();
    if (isAnswer(found)) return show(found);
    // When the server confirms that nothing exists, the package reports only a change of metadata.
    const confirm = (confirmed: Found<T>) => {
      if (confirmed.metadata.fromCache) return;
      stopWaiting();
      if (!hasFound(confirmed)) show(confirmed);
    };
    stopWaiting = listen(source, { includeMetadataChanges: true }, confirm, () => {});
    if (source.type === 'document') getDocFromCache(source).then(show, () => {});
    else show(found);
  };
  const stop = listen(source, {}, take, failed);
  return () => {
    stop();
    stopWaiting();
  };
}

/** Calls `tell` once the server has confirmed a query's result. `slot` names the listener: `release(slot)` stops it. */
export function whenConfirmed<T>(slot: string, source: Query<T>, tell: () => void) {
  release(slot);
  const hear = ({ metadata }: Found<T>) => {
    if (metadata.fromCache) return;
    release(slot);
    tell();
  };
  slots.set(
    slot,
    listen(source, { includeMetadataChanges: true }, hear, () => {}),
  );
}

/**
 * Listens to a document, but ignores values that the server has not confirmed. Some values make the page reload, which
 * needs a network.
 */
export function followServer<T>(source: DocumentReference<T>, show: (record: T) => void) {
  // Without metadata changes, the listener would not fire when the server confirms the cached value.
  listen(
    source,
    { includeMetadataChanges: true },
    (found) => {
      const snapshot = found as DocumentSnapshot<T>;
      const record = snapshot.data();
      const { fromCache, hasPendingWrites } = snapshot.metadata;
      if (record && !fromCache && !hasPendingWrites) show(record);
    },
    (error) => console.info(`${source.path}: ${error.message}`),
  );
}

/** Stops all listeners that `follow` has started, and resets the values of the open store. */
export function clearAllListeners() {
  for (const slot of [...slots.keys()]) release(slot);
  forgetStore();
}
