import type { Equipment, EquipmentType } from './equipment';
import { withPoolLimits } from './judgement';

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

/** The limits of equipment in one line. */
export function limitsText(equipment: Equipment) {
  const { type, min, max } = equipment;
  if (type === 'olio') return max === null ? '' : `Max: ${max}% TPM`;
  if (type !== 'spa') return rangeText(min, max);
  const { minCloro, maxCloro, minPh, maxPh } = withPoolLimits(equipment);
  return `Temp: ${rangeText(min, max)} | Cloro: ${minCloro}/${maxCloro} | pH: ${minPh}/${maxPh}`;
}
