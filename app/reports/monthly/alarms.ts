import type { GroupRecord } from '../../headoffice/register/group-record';
import { saysAnyOf } from '../../headoffice/register/row-facts';
import { type EquipmentType, isFryer } from '../../readings/equipment-record';
import { isAlarmOutcome } from '../../readings/judgement';

type Counted = Pick<GroupRecord, 'type' | 'locale' | 'esito' | 'macchinario' | 'fase' | 'is_late'>;

export const isBadReading = (record: Counted) =>
  String(record.type).toUpperCase() === 'TEMPERATURE' && isAlarmOutcome(record.esito);

/** Counts bad readings of fryers, other bad readings, and late records. A late bad reading is counted twice. */
export function alarmsIn<Record extends Counted>(
  records: Iterable<Record>,
  machineOf: (record: Record) => EquipmentType | undefined,
) {
  const alarms = { temperature: 0, oil: 0, late: 0 };
  for (const record of records) {
    if (isBadReading(record)) alarms[isAboutOil(record, machineOf(record)) ? 'oil' : 'temperature']++;
    if (record.is_late === true || saysAnyOf(record, 'RITARDO')) alarms.late++;
  }
  return alarms;
}

const isAboutOil = (record: Counted, machine?: EquipmentType) =>
  isFryer(record.macchinario || record.fase || '', machine) || (!machine && saysAnyOf(record, 'OLIO'));
