import { disableNetwork, enableNetwork } from 'firebase/firestore';
import { handleClockChange } from './clock';
import { db } from './database';
import { pingServer } from './ping';
import { settings } from './project';

/** Interval of the server checks, in ms: the first while the server answers, the second while it does not. */
const CHECK_INTERVAL = 3000;
const RECONNECT_INTERVAL = 500;

/** Whether the server did not answer when the page last checked the connection. */
export let isServerLost = false;

export const isServerThere = () => navigator.onLine && !isServerLost;

/** When the server last answered again after an interruption (`performance.now()`). */
let reconnectedAt = Number.NEGATIVE_INFINITY;

/** How long a tablet may take to find its network after a power cut, in ms. */
const OTHERS_RECONNECT_TIME = 60_000;

/**
 * Whether colleagues' devices may still be sending records that they saved offline. `since` is when the caller first
 * noticed a missing record (`performance.now()`). It limits the wait if the network keeps dropping.
 */
export const mayOthersStillSync = (since: number) =>
  isServerLost || performance.now() - Math.min(reconnectedAt, since) < OTHERS_RECONNECT_TIME;

/**
 * Checks regularly whether the server answers, and switches the database's network off while it does not. Firestore
 * alone waits ten seconds before it uses the cache, and up to half a minute before it reconnects.
 */
export function watchServer(onCheck: (isLost: boolean) => void) {
  checkLeaseAfterFreeze();
  let lastStart: string | undefined;

  const check = async () => {
    const start = await readServerStart().catch(() => undefined);
    // A server that has restarted since the last check has forgotten this page's listeners, so reconnect.
    const mustReconnect = start === undefined || (lastStart !== undefined && start !== lastStart);
    if (mustReconnect && !isServerLost) await disableNetwork(db);
    if (start !== undefined && (mustReconnect || isServerLost)) {
      reconnectedAt = performance.now();
      await enableNetwork(db);
    }
    isServerLost = start === undefined;
    lastStart = start ?? lastStart;
    onCheck(isServerLost);
    setTimeout(check, isServerLost ? RECONNECT_INTERVAL : CHECK_INTERVAL);
    if (isServerLost) handleClockChange();
  };
  check();
}

/** A tab that is frozen for this long loses its role as the primary tab, in ms. */
const LEASE_TIME = 5000;

/**
 * After a freeze, lets Firestore check whether this tab is still the primary one, which receives the server's changes
 * for all tabs. Firestore does this at each `visibilitychange` event.
 */
function checkLeaseAfterFreeze() {
  let lastCheck = performance.now();
  const check = () => {
    const wasFrozen = performance.now() - lastCheck > LEASE_TIME;
    lastCheck = performance.now();
    if (wasFrozen) document.dispatchEvent(new Event('visibilitychange'));
  };
  setInterval(check, 1000);
  // After a freeze, `storage` events from other tabs fire before any timer. So this listener also checks for a
  // freeze, before Firestore handles the event.
  addEventListener('storage', check, { capture: true });
}

/** Returns an ID that changes when our own server restarts. For a cloud project, the ID is always the same. */
async function readServerStart(): Promise<string | undefined> {
  const answer = await pingServer(settings.own);
  if (!settings.own) return 'an answer';
  return answer.ok ? answer.text() : undefined;
}

/** Asks the server for the time, which also updates the clock offset. Returns whether it has answered. */
export const requestServerTime = () =>
  readServerStart().then(
    () => true,
    () => false,
  );
