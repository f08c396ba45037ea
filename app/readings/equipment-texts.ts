import type { Equipment, EquipmentType } from './equipment-record';

const ICONS: Record<EquipmentType, string> = {
  freddo: '❄️',
  caldo: '🔥',
  olio: '🍟',
  spa: '🏊',
  ambiente: '📡',
};

export const equipmentIcon = (type: EquipmentType) => ICONS[type] ?? ICONS.freddo;

/** "0° / 4°", or the one limit that is set. */
export function rangeText(min: number | null, max: number | null, unit = '°') {
  if (min === null && max === null) return '';
  if (min === null) return `max ${max}${unit}`;
  return max === null ? `min ${min}${unit}` : `${min}${unit} / ${max}${unit}`;
}

/** The limits that a reading of equipment is held against. */
export const limitsText = ({ type, min, max }: Equipment) =>
  type === 'olio' && max !== null ? `Max: ${max}% TPM` : rangeText(min, max);

/** The same for whoever configures the equipment: a pool has more of them. */
export function allLimitsText(equipment: Equipment) {
  if (equipment.type !== 'spa') return limitsText(equipment);
  const { minCloro, maxCloro, minPh, maxPh } = equipment;
  return `Temp: ${limitsText(equipment)} | Cloro: ${minCloro}/${maxCloro} | pH: ${minPh}/${maxPh}`;
}
