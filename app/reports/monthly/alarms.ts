import type { GroupRecord } from '../../headoffice/register/group-record';
import { says } from '../../headoffice/register/row-facts';

type Counted = Pick<GroupRecord, 'type' | 'esito' | 'macchinario' | 'fase' | 'is_late'>;

/** How many readings were bad, fryers apart, and how much was done late. One record can be both. */
export function alarmsIn(records: Iterable<Counted>) {
  const alarms = { temperature: 0, oil: 0, late: 0 };
  for (const record of records) {
    const isReading = String(record.type).toUpperCase() === 'TEMPERATURE';
    if (isReading && says(record, 'NON', 'ERR', 'FUORI', 'SCARTO', 'ANOMALIA'))
      alarms[isAboutOil(record) ? 'oil' : 'temperature']++;
    if (record.is_late === true || says(record, 'RITARDO')) alarms.late++;
  }
  return alarms;
}

const isAboutOil = (record: Counted) =>
  /friggi|olio/i.test(record.macchinario || record.fase || '') || says(record, 'OLIO');
