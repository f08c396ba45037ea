import type { EquipmentMap } from '../../readings/equipment-record';
import type { StoreRecord } from '../../stores/store-record';
import type { GroupRecord } from '../register/group-record';

/** The data that one refresh of the control room reads. */
export interface Company {
  /** Sorted by name. */
  stores: (StoreRecord & { id: string })[];
  /** Each store's equipment by name, even if switched off or deleted. */
  equipment: ReadonlyMap<string, EquipmentMap>;
  /** Records of the current working day, which can end after midnight; newest first. */
  today: GroupRecord[];
  /**
   * Records of the head office's current day, newest first. It begins at midnight, but lasts until the next morning.
   */
  recent: GroupRecord[];
}
