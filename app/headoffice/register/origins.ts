import { readMany } from '../../ground/bulk';
import { type EquipmentMap, type EquipmentType, readEquipmentEver } from '../../readings/equipment-record';
import { findConfigInMap } from '../../register/register-record';
import { storeRecords } from '../../stores/store-record';
import type { Origin } from './categories';
import type { GroupRecord } from './group-record';

/** Tells where each of these records comes from. What cannot be read now is not known, and the records are shown. */
export async function readOrigins(records: GroupRecord[]): Promise<(record: GroupRecord) => Origin> {
  const stores = [...new Set(records.map(({ locale }) => locale).filter(Boolean))];
  const equipment = new Map<string, EquipmentMap>();
  const [rooms] = await Promise.all([
    readRooms(),
    ...stores.map((store) =>
      readEquipmentEver(store).then((found) => void equipment.set(store, found), console.warn),
    ),
  ]);

  const machines = new Map<string, EquipmentType | undefined>();
  return ({ locale, macchinario }) => {
    const machine = `${locale}\n${macchinario}`;
    if (!machines.has(machine))
      machines.set(machine, findConfigInMap(macchinario, equipment.get(locale))?.type);
    return { isRoom: rooms.has(locale), machine: machines.get(machine) };
  };
}

const readRooms = () =>
  readMany({ from: storeRecords(), where: [['type', '==', 'rooms']] }).then(
    (rooms) => new Set(rooms.map(({ id }) => id)),
    (error) => {
      console.warn(error);
      return new Set<string>();
    },
  );
