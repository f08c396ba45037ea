import type { EquipmentMap } from '../../readings/equipment-record';
import type { StoreRecord } from '../../stores/store-record';
import type { GroupRecord } from '../register/group-record';

/** What one refresh of the control room has read. */
export interface Company {
  /** In the order of their names. */
  stores: (StoreRecord & { id: string })[];
  /** By store and name, with what is switched off or in the trash. */
  equipment: ReadonlyMap<string, EquipmentMap>;
  /** All that was recorded since midnight, newest first. */
  today: GroupRecord[];
  /** The same, and at night also what was recorded on the working day that is not over yet. */
  recent: GroupRecord[];
}
