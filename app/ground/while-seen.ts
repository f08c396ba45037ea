import { disableNetwork, enableNetwork, type Firestore, waitForPendingWrites } from 'firebase/firestore';

/**
 * A browser opens six connections to a plain http address, for all of its tabs together, and a client holds one for what it
 * follows. In a page that nobody sees it gives its own back, as soon as what was sent from it has its answer: else no
 * seventh page could be opened, and none of the others would hear anything.
 */
export function connectWhileSeen(database: Firestore) {
  let isAway = false;
  const look = async () => {
    if (document.hidden) await waitForPendingWrites(database);
    // Whoever looks again before the answer has come has given nothing back, and the client breaks when it is told to
    // connect a second time.
    if (document.hidden === isAway) return;
    isAway = document.hidden;
    await (isAway ? disableNetwork(database) : enableNetwork(database));
  };
  look();
  document.addEventListener('visibilitychange', look);
}
