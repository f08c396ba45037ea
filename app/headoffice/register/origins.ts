import { readMany } from '../../ground/bulk';
import { type EquipmentMap, type EquipmentType, readEquipmentEver } from '../../readings/equipment-record';
import { findConfigInMap } from '../../register/register-record';
import { storeRecords } from '../../stores/store-record';
import type { Origin } from './categories';
import type { GroupRecord } from './group-record';

/** Knows where records come from, as far as that has been read. What cannot be read keeps no record from being shown. */
export function knowOrigins() {
  const rooms = new Set<string>();
  const equipment = new Map<string, EquipmentMap>();
  const machines = new Map<string, EquipmentType | undefined>();

  const readRooms = async () => {
    const found = await readMany({ from: storeRecords(), where: [['type', '==', 'rooms']] });
    for (const { id } of found) rooms.add(id);
  };
  const readMachines = async (store: string) => void equipment.set(store, await readEquipmentEver(store));
  const roomsAreRead = readRooms().catch(console.warn);

  return {
    /** Reads what the origins of these records lack. */
    async learn(records: GroupRecord[]) {
      const stores = [...new Set(records.map(({ locale }) => locale))];
      const unknown = stores.filter((store) => store && !equipment.has(store));
      await Promise.all([roomsAreRead, ...unknown.map((store) => readMachines(store).catch(console.warn))]);
      if (unknown.length) machines.clear();
    },
    of({ locale, macchinario }: GroupRecord): Origin {
      const machine = `${locale}\n${macchinario}`;
      if (!machines.has(machine))
        machines.set(machine, findConfigInMap(macchinario, equipment.get(locale))?.type);
      return { isRoom: rooms.has(locale), machine: machines.get(machine) };
    },
  };
}

export type Origins = ReturnType<typeof knowOrigins>;
