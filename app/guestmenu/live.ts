import { memoryLocalCache } from 'firebase/firestore';
import { connectDatabase, db } from '../ground/database';
import { connectWhileSeen } from '../ground/hidden-pages';
import { settings } from './connection';

connectDatabase(settings.own, { localCache: memoryLocalCache() });
// Whoever tries the codes of all tables one after the other has many menus open.
connectWhileSeen(db);

export { askStaff, followMenu, followServiceOptions, followTable } from './guest-record';
export { inviaOrdineDalTavolo } from './send';
