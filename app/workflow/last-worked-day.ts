import { isMissed } from '../cleaning/cleaning-record';
import { readManyOnServer } from '../ground/bulk';
import { type RegisterRecord, registerRecords } from '../register/register-record';
import { type Workplace, workingDay } from './working-day';

/** The fields that mark a record made by no person: a missed phase, or a reading from a sensor. */
interface PerhapsAutomatic extends RegisterRecord {
  is_lost?: boolean;
  is_iot?: boolean;
}

/** A cleaning that was reported as missed is no sign that staff were at work that day. */
const isMissedCleaning = (record: RegisterRecord) => record.type === 'pulizia' && isMissed(record);

/**
 * How many of the latest records to search: a few first, then more, as sensors keep adding records to a closed store.
 */
const SEARCH_LIMITS = [20, 500, 10_000];

/** Asks the server for the last working day on which a person recorded anything in a store before the given time. */
export async function lastWorkedDay(store: string, before: Date, workplace: Workplace) {
  for (const limit of SEARCH_LIMITS) {
    const latest = await readManyOnServer({
      from: registerRecords<PerhapsAutomatic>(),
      where: [
        ['locale', '==', store],
        ['timestamp', '<', before.getTime()],
      ],
      orderBy: [['timestamp', 'desc']],
      limit,
    });
    const byPerson = latest.find(({ data }) => !data.is_lost && !data.is_iot && !isMissedCleaning(data));
    if (byPerson) return workingDay(byPerson.data.timestamp, workplace);
    if (latest.length < limit) return null;
  }
  return null;
}
