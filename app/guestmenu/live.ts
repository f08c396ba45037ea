import { memoryLocalCache } from 'firebase/firestore';
import { connectDatabase, db } from '../ground/database';
import { connectWhileSeen } from '../ground/hidden-pages';
import { settings } from './connection';

connectDatabase(settings.own, { localCache: memoryLocalCache() });
// Disconnects hidden pages: scanning all tables' codes leaves many of them open.
connectWhileSeen(db);

export { askStaff, followMenu, followServiceOptions, followTable } from './guest-record';
export { inviaOrdineDalTavolo } from './send';
