import { type CollectionReference, collection } from 'firebase/firestore';
import { deleteManyOnServer, type Row, readManyOnServer } from '../ground/bulk';
import { db } from '../ground/database';
import { endOfDay, startOfDay } from '../shell/dates';

/** A record of the group register exactly as it is stored, whatever it holds. */
export type RawRecord = Record<string, unknown> & { timestamp: number };

const register = () => collection(db, 'registri_haccp') as CollectionReference<RawRecord>;

/** All that the stores have recorded on a day, oldest first. */
export const readRegisterDay = (day: string): Promise<Row<RawRecord>[]> =>
  readManyOnServer({
    from: register(),
    where: [
      ['timestamp', '>=', startOfDay(day).getTime()],
      ['timestamp', '<=', endOfDay(day).getTime()],
    ],
    orderBy: [['timestamp', 'asc']],
  });

/** So many old records go in one run. */
const MOST_AT_ONCE = 400;

/** Deletes the oldest records of the register from before a moment, and says how many. */
export const deleteOldest = (before: Date) =>
  deleteManyOnServer({
    from: register(),
    where: [['timestamp', '<', before.getTime()]],
    orderBy: [['timestamp', 'asc']],
    limit: MOST_AT_ONCE,
  });
