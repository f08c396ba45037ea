import type { FirestoreSettings } from 'firebase/firestore';

/*
 * Workarounds for WebKit, the engine of the browsers on iPads and iPhones. Import this before the page stores
 * anything.
 */

/** Whether this is a WebKit browser, such as Safari: its vendor is Apple. Unit tests run without a browser. */
export const isWebKit = /^Apple/.test(globalThis.navigator?.vendor);

/**
 * WebKit holds back the end of a streamed response until more data arrives, so the package would receive each change 10
 * to 30 seconds late. With long polling, each response ends after its data.
 */
export const longPollingInWebKit: FirestoreSettings = isWebKit ? { experimentalForceLongPolling: true } : {};

/**
 * In WebKit, `window.print()` waits until no request is open. This page always has one, so the dialog would not appear.
 */
export const openPrintDialog = () => void (isWebKit ? document.execCommand('print') : window.print());

if (isWebKit) abortTransactionsOnLeave();

/**
 * After the user has left a page, WebKit keeps it in memory, with its unfinished transactions. All other pages of the
 * application would wait for these for ever.
 */
function abortTransactionsOnLeave() {
  const open = new Set<IDBTransaction>();
  const begin = IDBDatabase.prototype.transaction;
  let isLeft = false;
  IDBDatabase.prototype.transaction = function (...args) {
    if (isLeft) throw new DOMException('The page has been left.', 'InvalidStateError');
    const transaction = begin.apply(this, args);
    open.add(transaction);
    for (const end of ['complete', 'abort'])
      transaction.addEventListener(end, () => open.delete(transaction));
    return transaction;
  };
  addEventListener(
    'pagehide',
    () => {
      isLeft = true;
      for (const transaction of open) {
        try {
          transaction.abort();
        } catch {
          // The transaction has already ended.
        }
      }
    },
    { capture: true },
  );
}

/**
 * Resolves once WebKit has closed the database of this page, as it does in the background, and cannot open it again.
 * Until the page reloads, it can neither save nor receive anything.
 */
export const untilStorageIsLost = () =>
  new Promise<void>((lost) => {
    const openConnection = (failed: (() => void) | null) => {
      const request = indexedDB.open('zelu_sign_of_storage');
      request.onerror = failed;
      request.onsuccess = () => {
        // Keep a reference: a connection that is garbage-collected never fires `close`.
        Object.assign(globalThis, { signOfStorage: request.result });
        request.result.onclose = () => openConnection(lost);
      };
    };
    if (isWebKit) openConnection(null);
  });

const RESERVE_NAME = 'zelu_reserve';

/**
 * How much storage to reserve for when the device is full, in bytes. WebKit needs 80 KB to delete a record, so this is
 * enough for the pending writes of a long day without a network.
 */
const RESERVE_SIZE = 5 * 1024 ** 2;

/**
 * Reserves some space that can be freed when the device is full. WebKit needs space even to delete: without it, sent
 * writes would stay in the queue and be sent again.
 */
export function keepReserve() {
  if (!isWebKit) return;
  const request = indexedDB.open(RESERVE_NAME);
  request.onupgradeneeded = () =>
    request.result.createObjectStore('room').put(new Uint8Array(RESERVE_SIZE), 0);
  request.onsuccess = () => request.result.close();
}

export const freeReserve = () => deleteDatabase(RESERVE_NAME);

export const deleteDatabase = (name: string) =>
  new Promise((done) => {
    indexedDB.deleteDatabase(name).onsuccess = done;
  });
