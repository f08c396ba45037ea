import { isUnknown } from '../ground/stored';
import type { Equipment, EquipmentType } from './equipment-record';

const ICONS: Record<EquipmentType, string> = {
  freddo: '❄️',
  caldo: '🔥',
  olio: '🍟',
  spa: '🏊',
  ambiente: '📡',
};

export const equipmentIcon = (type: EquipmentType) => ICONS[type] ?? ICONS.freddo;

/** A limit as text. An unreadable one becomes "?", so that the user corrects it. */
export const limitText = (limit: number | null | undefined) => (isUnknown(limit) ? '?' : String(limit ?? ''));

/** Both limits as text, such as "0° / 4°". If only one is set, the text contains only that one. */
export function rangeText(min: number | null, max: number | null, unit = '°') {
  if (min === null && max === null) return '';
  if (min === null) return `max ${limitText(max)}${unit}`;
  return max === null
    ? `min ${limitText(min)}${unit}`
    : `${limitText(min)}${unit} / ${limitText(max)}${unit}`;
}

/** A machine's temperature or oil limits as text. */
export const limitsText = ({ type, min, max }: Equipment) =>
  type === 'olio' && max !== null ? `Max: ${limitText(max)}% TPM` : rangeText(min, max);

/** A machine's temperature or oil limits as text. For a pool, the text also contains the limits for chlorine and pH. */
export function allLimitsText(equipment: Equipment) {
  if (equipment.type !== 'spa') return limitsText(equipment);
  const { minCloro, maxCloro, minPh, maxPh } = equipment;
  return `Temp: ${limitsText(equipment)} | Cloro: ${limitText(minCloro)}/${limitText(maxCloro)} | pH: ${limitText(minPh)}/${limitText(maxPh)}`;
}
