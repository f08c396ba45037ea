import { type EquipmentMap, type EquipmentType, findMachine } from '../../readings/equipment-record';
import { isAlarmOutcome } from '../../readings/judgement';
import type { GroupRecord } from '../register/group-record';
import { measuredOf } from '../register/row-facts';

export type Family = 'cold' | 'pool' | 'oil';

/** A machine's readings of today. */
export interface MachineState {
  family: Family;
  measured: EquipmentType;
  latest: GroupRecord;
  isBadNow: boolean;
  /** Today's last bad reading, even if a later one is good. */
  alarm: GroupRecord | undefined;
}

const familyOf = (measured: EquipmentType): Family =>
  measured === 'olio' ? 'oil' : measured === 'spa' ? 'pool' : 'cold';

/** Returns the machines with a reading today, sorted by store. Leaves out machines that are switched off. */
export function machinesOf(
  newestFirst: GroupRecord[],
  equipment: ReadonlyMap<string, EquipmentMap>,
): MachineState[] {
  const states = new Map<string, MachineState>();
  for (const reading of newestFirst) {
    const { type, locale, macchinario = '' } = reading;
    if (!locale || String(type).toLowerCase() !== 'temperature') continue;
    const machine = findMachine(macchinario, equipment.get(locale));
    if (machine?.active === false) continue;
    // Use the machine's current name: after a change of name, its earlier readings still belong to it.
    const key = JSON.stringify([locale, machine?.name ?? macchinario]);
    const alarm = isAlarmOutcome(reading.esito) ? reading : undefined;
    const state = states.get(key);
    if (state) state.alarm ??= alarm;
    else {
      const measured = measuredOf(reading, machine?.type);
      const family = familyOf(measured);
      states.set(key, { family, measured, latest: reading, isBadNow: Boolean(alarm), alarm });
    }
  }
  const { compare } = new Intl.Collator();
  return [...states.values()].sort((one, other) => compare(one.latest.locale, other.latest.locale));
}

/** Counts the machines with a bad reading today, each of them once. */
export const alarmsOf = (machines: MachineState[]) => {
  const alarms = machines.filter(({ alarm }) => alarm);
  const oil = alarms.filter(({ family }) => family === 'oil').length;
  return { oil, others: alarms.length - oil };
};
