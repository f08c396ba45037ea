import type { FirestoreSettings } from 'firebase/firestore';

/*
 * What WebKit needs otherwise: the engine of Safari, and of every browser on an iPad or iPhone, whatever it is called. Has to be
 * there before a page stores anything.
 */

/** No other engine says so. Unit tests have no browser at all. */
export const isWebKit = /^Apple/.test(globalThis.navigator?.vendor);

/**
 * How a client listens to its server there. The engine keeps the end of what arrives to itself until more comes, as long as the answer
 * stays open: the package would hear of everything 10 to 30 seconds late. So each answer ends with what it has to say.
 */
export const listening: FirestoreSettings = isWebKit ? { experimentalForceLongPolling: true } : {};

/**
 * Opens the print dialog for this page. Asked for in the usual way, the engine waits until nothing is being loaded, and a page always
 * listens to its server.
 */
export const openPrintDialog = () => void (isWebKit ? document.execCommand('print') : window.print());

if (isWebKit) endStoringWithThePage();

/**
 * A page that is left stays in memory for the way back, and with it what it was just storing, unfinished: every other page of the
 * application, the next one in the same tab included, would wait for that for good.
 */
function endStoringWithThePage() {
  const open = new Set<IDBTransaction>();
  const begin = IDBDatabase.prototype.transaction;
  let isLeft = false;
  IDBDatabase.prototype.transaction = function (...what) {
    if (isLeft) throw new DOMException('The page has been left.', 'InvalidStateError');
    const begun = begin.apply(this, what);
    open.add(begun);
    for (const end of ['complete', 'abort']) begun.addEventListener(end, () => open.delete(begun));
    return begun;
  };
  addEventListener(
    'pagehide',
    () => {
      isLeft = true;
      for (const transaction of open) {
        try {
          transaction.abort();
        } catch {
          // It was about to end by itself.
        }
      }
    },
    { capture: true },
  );
}

/**
 * Ends once this page has lost what it keeps on the device: the engine takes it from pages in the background. No record can be saved
 * then, and nothing new arrives, for as long as the page is open.
 */
export const untilStorageIsLost = () =>
  new Promise<void>((lost) => {
    const hold = (failed: (() => void) | null) => {
      const asked = indexedDB.open('zelu_sign_of_storage');
      asked.onerror = failed;
      asked.onsuccess = () => {
        // A connection that nothing holds is thrown away, and tells of nothing.
        Object.assign(globalThis, { signOfStorage: asked.result });
        asked.result.onclose = () => hold(lost);
      };
    };
    if (isWebKit) hold(null);
  });

const RESERVE = 'zelu_reserve';

/** To delete a record takes 80 KB: enough for a long day without a network. */
const ENOUGH = 5 * 1024 ** 2;

/**
 * Keeps some room for a device that becomes full. There the engine has none even to delete something, and what has arrived at the
 * server would be sent again and again, over what colleagues have changed since.
 */
export function keepReserve() {
  if (!isWebKit) return;
  const asked = indexedDB.open(RESERVE);
  asked.onupgradeneeded = () => asked.result.createObjectStore('room').put(new Uint8Array(ENOUGH), 0);
  asked.onsuccess = () => asked.result.close();
}

export const giveReserveUp = () => deleteDatabase(RESERVE);

export const deleteDatabase = (name: string) =>
  new Promise((done) => {
    indexedDB.deleteDatabase(name).onsuccess = done;
  });
