import type { EquipmentType } from '../../readings/equipment-record';
import type { RegisterKind } from '../../register/register-record';
import type { GroupRecord } from './group-record';

/** What a user can select in the filter of the company's register: all records, or those of one kind. */
export type Category = 'ALL' | 'spa' | 'rooms' | Exclude<RegisterKind, 'ambiente' | 'gas_storno' | 'audit'>;

/** Whether a record comes from a hotel room, and which kind of machine it is about. */
export interface Origin {
  isRoom: boolean;
  machine?: EquipmentType;
}

export function belongsTo(category: Category, record: GroupRecord, { isRoom, machine }: Origin): boolean {
  const { type, tipo_registro } = record;
  switch (category) {
    case 'ALL':
      return true;
    case 'temperature':
      return (type === 'temperature' || type === 'ambiente') && machine !== 'spa';
    case 'spa':
      return type === 'temperature' && machine === 'spa';
    case 'checklist':
    case 'rooms':
      return (type === 'checklist' || type === 'audit') && isRoom === (category === 'rooms');
    case 'gas':
      return type === 'gas' || type === 'gas_storno';
    default:
      return type === category || tipo_registro === category;
  }
}
