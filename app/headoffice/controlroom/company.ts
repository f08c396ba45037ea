import type { EquipmentMap } from '../../readings/equipment-record';
import type { StoreRecord } from '../../stores/store-record';
import type { GroupRecord } from '../register/group-record';

/** The stores, equipment and records that a refresh of the control room reads. */
export interface Company {
  /** All stores, sorted by name. */
  stores: (StoreRecord & { id: string })[];
  /** The equipment of each store, by the store's name. Includes equipment that is switched off or deleted. */
  equipment: ReadonlyMap<string, EquipmentMap>;
  /** Records of the current working day, which can end after midnight; newest first. */
  today: GroupRecord[];
  /**
   * Records since the head office's day began, newest first. That day lasts until the next morning, so that problems of
   * the evening stay visible.
   */
  recent: GroupRecord[];
}
