import { type EquipmentMap, type EquipmentType, machineCalled } from '../../readings/equipment-record';
import { tellsOfAlarm } from '../../readings/judgement';
import type { GroupRecord } from '../register/group-record';
import { measuredOf } from '../register/row-facts';

export type Family = 'cold' | 'pool' | 'oil';

/** How a machine has done today. */
export interface MachineState {
  family: Family;
  measured: EquipmentType;
  latest: GroupRecord;
  isBadNow: boolean;
  /** The last bad reading of today, also where the latest is good again. */
  alarm: GroupRecord | undefined;
}

const familyOf = (measured: EquipmentType): Family =>
  measured === 'olio' ? 'oil' : measured === 'spa' ? 'pool' : 'cold';

/** Every machine that was read today, by store. What is switched off is left out; what is in the trash is not. */
export function machinesOf(
  newestFirst: GroupRecord[],
  equipment: ReadonlyMap<string, EquipmentMap>,
): MachineState[] {
  const states = new Map<string, MachineState>();
  for (const reading of newestFirst) {
    const { type, locale, macchinario = '' } = reading;
    if (!locale || String(type).toLowerCase() !== 'temperature') continue;
    const machine = machineCalled(macchinario, equipment.get(locale));
    if (machine?.active === false) continue;
    // One that was renamed since this morning is still the same.
    const key = JSON.stringify([locale, machine?.name ?? macchinario]);
    const alarm = tellsOfAlarm(reading.esito) ? reading : undefined;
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

/** A machine is one alarm, however many of its readings were bad. */
export const alarmsOf = (machines: MachineState[]) => {
  const alarms = machines.filter(({ alarm }) => alarm);
  const oil = alarms.filter(({ family }) => family === 'oil').length;
  return { oil, others: alarms.length - oil };
};
