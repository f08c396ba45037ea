import { disableNetwork, enableNetwork, memoryLocalCache, waitForPendingWrites } from 'firebase/firestore';
import { connectDatabase, db } from '../ground/database';
import { settings } from './connection';

connectDatabase(settings.own, { localCache: memoryLocalCache() });

/**
 * A browser opens six connections to a plain http address, and each menu holds one for what it follows. One that nobody
 * sees gives its own back, as soon as what was sent from it has its answer: whoever tries the codes of all tables one after
 * the other could open no seventh page.
 */
async function followWhileSeen() {
  if (document.hidden) await waitForPendingWrites(db);
  // Whoever looks again before the answer has come has given nothing back, and the client breaks when it is told to connect
  // a second time.
  if (document.hidden === isAway) return;
  isAway = document.hidden;
  await (isAway ? disableNetwork(db) : enableNetwork(db));
}
let isAway = false;
followWhileSeen();
document.addEventListener('visibilitychange', followWhileSeen);

export { askStaff, followMenu, followServiceOptions, followTable } from './guest-record';
export { inviaOrdineDalTavolo } from './send';
