import { inTime } from './timeouts';
import { deleteDatabase, freeReserve, isWebKit } from './webkit';

/*
 * On a full device, Firestore cannot store new data from the server, but would mark it as received and never request it
 * again. This module prevents that. Pending writes are still sent. Import this module before the page stores anything.
 */

let cacheState: 'all' | 'what was there' | 'nothing' = 'all';

/**
 * Whether the cache stores no more changes, usually because the device is full. A later start without a network then
 * shows old records.
 */
export const isDeviceFull = () => cacheState !== 'all';

/** Whether the page works without a cache, so that pending writes are lost when it closes. */
export const isInMemory = () => cacheState === 'nothing';

export function markInMemory() {
  cacheState = 'nothing';
  resolveDeviceFull();
  resolveInMemory();
}

let resolveDeviceFull = () => {};
let resolveInMemory = () => {};

/**
 * Resolves once the page uses a client without a cache. Requests to the client with the cache may never be answered.
 */
export const untilInMemory = new Promise<void>((resolve) => {
  resolveInMemory = resolve;
});

/** Waits a few seconds at most for the client without a cache, which can save even on a full device. */
export const waitForMemoryClient = () => inTime(untilInMemory).catch(() => {});

export const untilDeviceIsFull = new Promise<void>((resolve) => {
  resolveDeviceFull = resolve;
});

// Unit tests have no browser.
if ('IDBDatabase' in globalThis) watchStorage();

function watchStorage() {
  const { abort } = IDBTransaction.prototype;
  const abortedByPackage = new WeakSet<IDBTransaction>();
  IDBTransaction.prototype.abort = function () {
    abortedByPackage.add(this);
    abort.call(this);
  };

  const begin = IDBDatabase.prototype.transaction;
  IDBDatabase.prototype.transaction = function (...args) {
    const transaction = begin.apply(this, args);
    transaction.addEventListener('abort', () => handleAbort(transaction));
    if (isFirestoreCache(this) && transaction.mode !== 'readonly') {
      transaction.addEventListener('complete', () => {
        failedAttempts = 0;
      });
      // WebKit refuses a record that does not fit, and Firestore aborts the transaction. `handleAbort` ignores that, so
      // count the failure here.
      transaction.addEventListener(
        'error',
        ({ target }) => {
          if (isWebKitRefusal((target as IDBRequest).error)) countFailedAttempt();
        },
        { capture: true },
      );
    }
    return transaction;
  };

  function handleAbort(transaction: IDBTransaction) {
    const hasError = Boolean(transaction.error);
    if (!hasError && abortedByPackage.has(transaction)) return;
    // When WebKit itself aborts a transaction, it sets no error, and Firestore would assume success.
    if (!hasError) Object.defineProperty(transaction, 'error', { value: storageError('QuotaExceededError') });
    if (!isQuotaError(transaction) || !isFirestoreCache(transaction.db)) return;
    // On a full device, Firestore only deletes sent writes from its queue. Even that needs space, so free the reserve.
    if (isDeviceFull()) freeReserve();
    else countFailedAttempt(hasError);
  }

  let failedAttempts = 0;

  /**
   * The second failure in a row means that the device is full. When an iPad falls asleep, a transaction fails only
   * once.
   */
  function countFailedAttempt(isCertain = false) {
    failedAttempts += 1;
    if (isDeviceFull() || !(isCertain || failedAttempts === 2)) return;
    cacheState = 'what was there';
    resolveDeviceFull();
  }

  const { add, delete: remove, get, put } = IDBObjectStore.prototype;

  /** Firestore calls `add` only for a user's writes. On a full device, they have to fail, so that the user notices. */
  IDBObjectStore.prototype.add = function (...args) {
    if (isDeviceFull() && isFirestoreCache(this.transaction.db))
      throw storageError('IndexedDbTransactionError');
    return add.apply(this, args);
  };

  /**
   * The object store in which Firestore keeps the ID of its latest listener. Even on a full device, each listener needs
   * a new ID, or two would receive each other's results.
   */
  const COUNTER = 'targetGlobal';
  let counter: unknown;
  IDBObjectStore.prototype.put = function (value, key) {
    const { db, mode } = this.transaction;
    if (!isDeviceFull() || !isFirestoreCache(db) || mode === 'versionchange')
      return put.call(this, value, key);
    if (this.name === COUNTER) counter = value;
    return this.getKey('') as IDBRequest<IDBValidKey>;
  };
  // Firestore updates a record by deleting it and storing it again. A full device cannot store it, so do not delete it
  // either.
  IDBObjectStore.prototype.delete = function (key) {
    const stays = isDeviceFull() && /^(remote|target)/.test(this.name);
    return stays ? (this.getKey('') as IDBRequest<undefined>) : remove.call(this, key);
  };
  IDBObjectStore.prototype.get = function (key) {
    const found = get.call(this, key);
    if (counter && this.name === COUNTER) Object.defineProperty(found, 'result', { value: counter });
    return found;
  };

  // On a full device, do not announce listeners to other tabs: the database cannot store the details that those tabs
  // need.
  const { setItem } = Storage.prototype;
  Storage.prototype.setItem = function (key, value) {
    if (!isDeviceFull() || !/^firestore_(clients|targets)/.test(key)) setItem.call(this, key, value);
  };
}

const storageError = (name: string) => new DOMException('QuotaExceededError: the device may be full.', name);

/**
 * Chromium may report a full disk as `UnknownError`. It also does so when the site's data is deleted, but then the
 * message says "delete origin".
 */
const isQuotaError = ({ error }: IDBTransaction) =>
  error?.name === 'QuotaExceededError' ||
  (error?.name === 'UnknownError' && !isWebKit && !error.message.includes('delete origin'));

const isWebKitRefusal = (error: DOMException | null) => isWebKit && /store record/.test(error?.message ?? '');

export const isFirestoreCache = ({ name }: IDBDatabaseInfo) => name!.startsWith('firestore/');

/** Frees the space that the offline cache takes. */
export async function deleteCache() {
  const cache = (await indexedDB.databases()).find(isFirestoreCache);
  if (cache) await deleteDatabase(cache.name!);
}
