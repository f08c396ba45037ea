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

/** Keeps a slot for what will be followed there in a moment. */
export function hold(slot: string): (() => void) | null {
  release(slot);
  const stop = () => {};
  slots.set(slot, stop);
  return stop;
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
  return followWithDoubt(source, show as (found: Found<T>) => void, failed);
}

type Found<T> = DocumentSnapshot<T> | QuerySnapshot<T>;

const listenOnce = onSnapshot as <T>(
  source: DocumentReference<T> | Query<T>,
  options: SnapshotListenOptions,
  show: (found: Found<T>) => void,
  failed: Failed,
) => () => void;

/** How each live listener takes up its question with another client. */
const moves = new Set<() => void>();

/** Lets all listeners go on with the database's present client. What they show stays until that one has the server's answer. */
export function moveListeners() {
  for (const move of moves) move();
}

function listen<T>(
  source: DocumentReference<T> | Query<T>,
  options: SnapshotListenOptions,
  show: (found: Found<T>) => void,
  failed: Failed,
) {
  let stop = listenOnce(source, options, show, failed);
  const move = () => {
    const stopBefore = stop;
    const hear = ({ metadata }: Found<T>) => {
      if (metadata.fromCache) return;
      const stopBoth = stop;
      stop = listenOnce(source, options, show, failed);
      stopBoth();
    };
    const stopAsking = listenOnce(source, { includeMetadataChanges: true }, hear, () => {});
    stop = () => {
      stopBefore();
      stopAsking();
    };
  };
  moves.add(move);
  return () => {
    moves.delete(move);
    stop();
  };
}

/**
 * That this device has never read a document does not mean that there is none: defaults would take the place of what
 * a colleague has configured. So a missing document counts once the server has said, now or earlier, that it is. A
 * query cannot tell the two apart: what it does not find is shown with `metadata.fromCache`, and again once the server
 * has confirmed it.
 */
function followWithDoubt<T>(
  source: DocumentReference<T> | Query<T>,
  show: (found: Found<T>) => void,
  failed: Failed,
) {
  let stopWaiting = () => {};
  const take = (found: Found<T>) => {
    stopWaiting();
    if (isAnswer(found)) return show(found);
    // To the package, the server's word on what is missing is a mere change of metadata.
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

/** Tells once the server has answered for a query, unless the slot is released before. */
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
 * Follows a document as the server has it, for as long as the page lives. What this device remembers from
 * earlier or has yet to send does not count: a page that starts again on its word, without a network, is lost.
 */
export function followServer<T>(source: DocumentReference<T>, show: (record: T) => void) {
  // Without the metadata, the server's word would go unheard wherever it confirms what the device remembers.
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

/** Leaves the open store behind: stops all that runs for it and forgets what was loaded. */
export function clearAllListeners() {
  for (const slot of [...slots.keys()]) release(slot);
  forgetStore();
}
