import { isMissed } from '../../cleaning/cleaning-record';
import { type Workplace, workingDay } from '../../workflow/working-day';
import { type GroupRecord, readGroupRegister } from './group-record';

/** Whether somebody was at work who made this record: sensors go on in a store that is shut, and so does the search for what was missed. */
const isByPerson = (record: GroupRecord) =>
  !record.is_lost && !record.is_iot && !(record.type === 'pulizia' && isMissed(record));

/** The last working day on which a person recorded anything in a store, within a period. */
export async function lastDayAtWork(store: string, workplace: Workplace, [from, to]: [from: Date, to: Date]) {
  for await (const newestFirst of readGroupRegister(from, to, store)) {
    const last = newestFirst.find(isByPerson);
    if (last) return workingDay(last.timestamp, workplace);
  }
  return undefined;
}
