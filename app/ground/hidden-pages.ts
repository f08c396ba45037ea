import { disableNetwork, enableNetwork, type Firestore, waitForPendingWrites } from 'firebase/firestore';

/**
 * Disconnects a client while its page is hidden. Browsers open only six connections to a plain http address, and each
 * listening client uses one.
 */
export function connectWhileSeen(database: Firestore) {
  let isAway = false;
  const look = async () => {
    if (document.hidden) await waitForPendingWrites(database);
    // If the user has returned quickly, the client is still connected, and connecting it again would break it.
    if (document.hidden === isAway) return;
    isAway = document.hidden;
    await (isAway ? disableNetwork(database) : enableNetwork(database));
  };
  look();
  document.addEventListener('visibilitychange', look);
}
