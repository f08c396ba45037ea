import { isMissed } from '../cleaning/cleaning-record';
import { readManyOnServer } from '../ground/bulk';
import { type RegisterRecord, registerRecords } from '../register/register-record';
import { type Workplace, workingDay } from './working-day';

/** What the register says of a record that tells of nobody's work: a phase was missed, or a sensor has measured. */
interface PerhapsAutomatic extends RegisterRecord {
  is_lost?: boolean;
  is_iot?: boolean;
}

/** Who says the day after that nobody has cleaned may well say that nobody was there. */
const isUncleaned = (record: RegisterRecord) => record.type === 'pulizia' && isMissed(record);

/** So many records are looked through, the latest first. Sensors go on while a store is shut. */
const LOOKS = [20, 500, 10_000];

/** The last working day before a moment on which a person has recorded anything in a store, as the server knows it. */
export async function lastWorkedDay(store: string, before: Date, workplace: Workplace) {
  for (const limit of LOOKS) {
    const latest = await readManyOnServer({
      from: registerRecords<PerhapsAutomatic>(),
      where: [
        ['locale', '==', store],
        ['timestamp', '<', before.getTime()],
      ],
      orderBy: [['timestamp', 'desc']],
      limit,
    });
    const byPerson = latest.find(({ data }) => !data.is_lost && !data.is_iot && !isUncleaned(data));
    if (byPerson) return workingDay(byPerson.data.timestamp, workplace);
    if (latest.length < limit) return null;
  }
  return null;
}
