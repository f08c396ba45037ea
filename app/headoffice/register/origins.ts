import { readMany } from '../../ground/bulk';
import {
  type EquipmentMap,
  type EquipmentType,
  readAllEquipmentWithDeleted,
} from '../../readings/equipment-record';
import { findConfigInMap } from '../../register/register-record';
import { storeRecords } from '../../stores/store-record';
import type { Origin } from './categories';
import type { GroupRecord } from './group-record';

/**
 * Reads which stores are hotel rooms, and which machines each store has. Until this is read, or if it fails, records
 * are shown without their origin.
 */
export function loadOrigins() {
  const rooms = new Set<string>();
  let equipment = new Map<string, EquipmentMap>();
  const machines = new Map<string, EquipmentType | undefined>();

  async function read() {
    const stores = await readMany({ from: storeRecords() });
    for (const { id, data } of stores) if (data.type === 'rooms') rooms.add(id);
    equipment = await readAllEquipmentWithDeleted(stores.map(({ id }) => id));
    machines.clear();
  }

  return {
    areRead: read().catch(console.warn),
    of({ locale, macchinario }: GroupRecord): Origin {
      const machine = `${locale}\n${macchinario}`;
      if (!machines.has(machine))
        machines.set(machine, findConfigInMap(macchinario, equipment.get(locale))?.type);
      return { isRoom: rooms.has(locale), machine: machines.get(machine) };
    },
  };
}

export type Origins = ReturnType<typeof loadOrigins>;
