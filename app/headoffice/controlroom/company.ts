import type { EquipmentMap } from '../../readings/equipment-record';
import type { StoreRecord } from '../../stores/store-record';
import type { GroupRecord } from '../register/group-record';

/** What one refresh of the control room has read. */
export interface Company {
  /** Sorted by name. */
  stores: (StoreRecord & { id: string })[];
  /** By store and name, also if switched off or deleted. */
  equipment: ReadonlyMap<string, EquipmentMap>;
  /** All that was recorded since midnight, newest first. */
  today: GroupRecord[];
  /** The same, plus records before midnight if a working day is not over yet. */
  recent: GroupRecord[];
}
