import { type CollectionReference, collection } from 'firebase/firestore';
import { deleteManyOnServer, type Row, readManyOnServer } from '../ground/bulk';
import { db } from '../ground/database';
import { endOfDay, startOfDay } from '../shell/dates';

/** A record of the company's register, exactly as it is stored. */
export type RawRecord = Record<string, unknown> & { timestamp: number };

const register = () => collection(db, 'registri_haccp') as CollectionReference<RawRecord>;

/** Returns the records of all stores for one day, oldest first. */
export const readRegisterDay = (day: string): Promise<Row<RawRecord>[]> =>
  readManyOnServer({
    from: register(),
    where: [
      ['timestamp', '>=', startOfDay(day).getTime()],
      ['timestamp', '<=', endOfDay(day).getTime()],
    ],
    orderBy: [['timestamp', 'asc']],
  });

const MAX_DELETIONS = 400;

/** Deletes records from before this moment: the oldest `MAX_DELETIONS` at most. Returns how many it has deleted. */
export const deleteOldest = (before: Date) =>
  deleteManyOnServer({
    from: register(),
    where: [['timestamp', '<', before.getTime()]],
    orderBy: [['timestamp', 'asc']],
    limit: MAX_DELETIONS,
  });
