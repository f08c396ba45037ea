import { inTime } from './silence';
import { deleteDatabase, giveReserveUp, isWebKit } from './webkit';

/*
 * A full device. The package goes on with a cache that keeps nothing more, and then notes as known what it lacks: changes would stay
 * hidden for good. So from the first break on the cache stays as it is. What was entered still leaves the device, and leaves its queue.
 * Has to be there before a page stores anything.
 */

let kept: 'all' | 'what was there' | 'nothing' = 'all';

/** Whether what this page reads is missing on the device at its next start. */
export const isDeviceFull = () => kept !== 'all';

/** Whether also what somebody enters is lost with the page, until the server has it. */
export const isInMemory = () => kept === 'nothing';

export function noteMemory() {
  kept = 'nothing';
  tellOfBreak();
  tellOfMemory();
}

let tellOfBreak = () => {};
let tellOfMemory = () => {};

/** Ends once the page goes past the device. What was asked before may have no answer. */
export const untilInMemory = new Promise<void>((begun) => {
  tellOfMemory = begun;
});

/** Lets whoever saves something on a device that has just become full wait until it goes past the device. */
export const untilRecordsLeave = () => inTime(untilInMemory).catch(() => {});

/** Ends once the device has no room for the database. */
export const untilDeviceIsFull = new Promise<void>((full) => {
  tellOfBreak = full;
});

// Unit tests have no browser.
if ('IDBDatabase' in globalThis) watchRoom();

function watchRoom() {
  const { abort } = IDBTransaction.prototype;
  const calledOff = new WeakSet<IDBTransaction>();
  IDBTransaction.prototype.abort = function () {
    calledOff.add(this);
    abort.call(this);
  };

  const begin = IDBDatabase.prototype.transaction;
  IDBDatabase.prototype.transaction = function (...what) {
    const begun = begin.apply(this, what);
    begun.addEventListener('abort', () => noteBreak(begun));
    if (isOfCache(this) && begun.mode !== 'readonly') {
      begun.addEventListener('complete', () => {
        failedTries = 0;
      });
      // What is larger than the room that is left WebKit refuses at once, and the package calls the rest off.
      begun.addEventListener(
        'error',
        ({ target }) => {
          if (isRefused((target as IDBRequest).error)) noteFailedTry();
        },
        { capture: true },
      );
    }
    return begun;
  };

  function noteBreak(broken: IDBTransaction) {
    const isNamed = Boolean(broken.error);
    if (!isNamed && calledOff.has(broken)) return;
    // WebKit names no error, and that passes for success.
    if (!isNamed) Object.defineProperty(broken, 'error', { value: noRoom('QuotaExceededError') });
    if (!isForWantOfRoom(broken) || !isOfCache(broken.db)) return;
    // What breaks off on a full device was to be deleted.
    if (isDeviceFull()) giveReserveUp();
    else noteFailedTry(isNamed);
  }

  let failedTries = 0;

  /**
   * An iPad that falls asleep breaks off what is being stored, too, and the next try succeeds. The package tries three times, and then
   * lets go of what was opened: the last one has to succeed.
   */
  function noteFailedTry(isSure = false) {
    failedTries += 1;
    if (isDeviceFull() || !(isSure || failedTries === 2)) return;
    kept = 'what was there';
    tellOfBreak();
  }

  const { add, delete: remove, get, put } = IDBObjectStore.prototype;

  /** By `add` the package keeps what somebody has entered. Nothing else may fail without a word to them. */
  IDBObjectStore.prototype.add = function (...what) {
    if (isDeviceFull() && isOfCache(this.transaction.db)) throw noRoom('IndexedDbTransactionError');
    return add.apply(this, what);
  };

  /** Where the package counts its questions: two under one number would get each other's answers. */
  const COUNTER = 'targetGlobal';
  let counter: unknown;
  IDBObjectStore.prototype.put = function (value, key) {
    const { db, mode } = this.transaction;
    if (!isDeviceFull() || !isOfCache(db) || mode === 'versionchange') return put.call(this, value, key);
    if (this.name === COUNTER) counter = value;
    return this.getKey('') as IDBRequest<IDBValidKey>;
  };
  // A record that changes is deleted and stored anew.
  IDBObjectStore.prototype.delete = function (key) {
    const stays = isDeviceFull() && /^(remote|target)/.test(this.name);
    return stays ? (this.getKey('') as IDBRequest<undefined>) : remove.call(this, key);
  };
  IDBObjectStore.prototype.get = function (key) {
    const found = get.call(this, key);
    if (counter && this.name === COUNTER) Object.defineProperty(found, 'result', { value: counter });
    return found;
  };

  // The tabs of a browser tell each other under which numbers they ask. Another one would look there in vain.
  const { setItem } = Storage.prototype;
  Storage.prototype.setItem = function (key, value) {
    if (!isDeviceFull() || !/^firestore_(clients|targets)/.test(key)) setItem.call(this, key, value);
  };
}

const noRoom = (name: string) => new DOMException('QuotaExceededError: the device may be full.', name);

/** Without a single byte left, Chromium names no reason; where somebody deletes what the site keeps, it does. */
const isForWantOfRoom = ({ error }: IDBTransaction) =>
  error?.name === 'QuotaExceededError' ||
  (error?.name === 'UnknownError' && !isWebKit && !error.message.includes('delete origin'));

const isRefused = (error: DOMException | null) => isWebKit && /store record/.test(error?.message ?? '');

const isOfCache = ({ name }: IDBDatabaseInfo) => name!.startsWith('firestore/');

/** Makes room on a device without any. */
export async function forgetWhatWasRead() {
  const cache = (await indexedDB.databases()).find(isOfCache);
  if (cache) await deleteDatabase(cache.name!);
}
