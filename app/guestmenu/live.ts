import { memoryLocalCache } from 'firebase/firestore';
import { connectDatabase } from '../ground/database';
import { settings } from './connection';

connectDatabase(settings.own, { localCache: memoryLocalCache() });

export { askStaff, followMenu, followServiceOptions, followTable } from './guest-record';
export { inviaOrdineDalTavolo } from './send';
