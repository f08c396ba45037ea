import { memoryLocalCache } from 'firebase/firestore';
import { connectDatabase, db } from '../ground/database';
import { connectWhileSeen } from '../ground/hidden-pages';
import { settings } from './connection';

connectDatabase(settings.own, { localCache: memoryLocalCache() });
// Disconnect hidden pages: a phone that has scanned the QR codes of several tables may still have all these pages open.
connectWhileSeen(db);

export { askStaff, followMenu, followServiceOptions, followTable } from './guest-record';
export { inviaOrdineDalTavolo } from './send';
