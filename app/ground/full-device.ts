import { inTime } from './silence';
import { giveReserveUp, isWebKit } from './webkit';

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

const memory = new Promise<void>((begun) => {
  tellOfMemory = begun;
});

/** Lets whoever saves something on a device that has just become full wait until it goes past the device. */
export const untilRecordsLeave = () => inTime(memory).catch(() => {});

/** Ends once the device has no room for the database. */
export const untilDeviceIsFull = new Promise<void>((full) => {
  tellOfBreak = full;
});

// Unit tests have no browser.
if ('IDBDatabase' in globalThis) watchRoom();

function watchRoom() {
  const { abort, commit } = IDBTransaction.prototype;
  const calledOff = new WeakSet<IDBTransaction>();
  IDBTransaction.prototype.abort = function () {
    calledOff.add(this);
    abort.call(this);
  };

  const begin = IDBDatabase.prototype.transaction;
  IDBDatabase.prototype.transaction = function (...what) {
    const begun = begin.apply(this, what);
    begun.addEventListener('abort', () => noteBreak(begun));
    return begun;
  };

  function noteBreak(broken: IDBTransaction) {
    // WebKit names no error where it finds no room, and that passes for success.
    if (!broken.error && !calledOff.has(broken))
      Object.defineProperty(broken, 'error', {
        value: new DOMException('The device may be full.', 'QuotaExceededError'),
      });
    if (!isForWantOfRoom(broken) || !isOfCache(broken.db)) return;
    if (!isDeviceFull()) {
      kept = 'what was there';
      tellOfBreak();
    }
    // What somebody enters is refused by now. All else that breaks off was to be deleted.
    else if (!entries.has(broken)) giveReserveUp();
  }

  const { add, delete: remove, get, put } = IDBObjectStore.prototype;

  /** By `add` the package keeps what somebody has entered. Nothing else may fail without a word to them. */
  const entries = new WeakSet<IDBTransaction>();
  IDBObjectStore.prototype.add = function (...what) {
    if (isOfCache(this.transaction.db)) entries.add(this.transaction);
    return add.apply(this, what);
  };
  IDBTransaction.prototype.commit = function () {
    if (isDeviceFull() && entries.has(this)) abort.call(this);
    else commit.call(this);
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

/** Without a single byte left, Chromium names no reason. */
const isForWantOfRoom = ({ error }: IDBTransaction) =>
  error?.name === 'QuotaExceededError' || (error?.name === 'UnknownError' && !isWebKit);

const isOfCache = ({ name }: IDBDatabase) => name.startsWith('firestore/');
