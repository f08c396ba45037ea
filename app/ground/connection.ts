import { disableNetwork, enableNetwork } from 'firebase/firestore';
import { handleClockChange } from './clock';
import { db } from './database';
import { pingServer } from './ping';
import { settings } from './project';

/** Interval of the server checks, in ms: the first while the server answers, the second while it does not. */
const CHECK_INTERVAL = 3000;
const RECONNECT_INTERVAL = 500;

/** Whether the last health check failed. */
export let isServerLost = false;

export const isServerThere = () => navigator.onLine && !isServerLost;

/** When the server was last found again, in `performance.now()` time. */
let reconnectedAt = Number.NEGATIVE_INFINITY;

/** How long a tablet may take to find its network after a power cut, in ms. */
const OTHERS_RECONNECT_TIME = 60_000;

/**
 * Whether colleagues' devices may still be sending offline records: while the server does not answer, and for a minute
 * after it answers again. `since` is when the caller first missed such a record (`performance.now()`). The minute
 * begins at `since` at the latest, so a network that keeps dropping does not prolong the wait.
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
 * Only one tab of a browser, the primary one, receives the server's changes, and shares them with the others. While it
 * is frozen, as behind a print preview, another tab takes over. When that tab closes, Firestore would make the first
 * one primary again, but without the changes in between. To prevent this, Firestore has to check earlier which tab is
 * primary. It does so on `visibilitychange`, so this function fires that event after a freeze.
 */
function checkLeaseAfterFreeze() {
  let lastCheck = performance.now();
  const check = () => {
    const wasFrozen = performance.now() - lastCheck > LEASE_TIME;
    lastCheck = performance.now();
    if (wasFrozen) document.dispatchEvent(new Event('visibilitychange'));
  };
  setInterval(check, 1000);
  // After a freeze, `storage` events from other tabs fire before any timer. So this listener runs the check before
  // Firestore handles them.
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
