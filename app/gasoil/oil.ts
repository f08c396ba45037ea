import { isUnknown } from '../ground/stored';
import { percentFull } from './stock';

/** A container in which a store collects its used oil. */
export interface Drum {
  max_litri: number;
  litri_attuali: number;
  timestamp_creazione?: number;
}

export type Drums = Record<string, Drum>;

/** Rounds litres to tenths, since floating-point sums are not exact: 97.4 + 1.2 + 1.4 is more than 100. */
export const inTenths = (litres: number) => Math.round(litres * 10) / 10;

export const levelText = ({ litri_attuali }: Drum) =>
  isUnknown(litri_attuali) ? '?' : String(litri_attuali);

export const roomInDrum = ({ max_litri, litri_attuali }: Drum) => inTenths(max_litri - litri_attuali);

/** The level of a drum after adding oil, or `null` if there is not enough room. */
export function filledUp(drum: Drum, litres: number): number | null {
  const level = inTenths(drum.litri_attuali + litres);
  return level <= drum.max_litri ? level : null;
}

/** The level of a drum after a collection. The firm may have found more oil than was recorded. */
export const drawnFrom = ({ litri_attuali }: Pick<Drum, 'litri_attuali'>, litres: number) =>
  isUnknown(litri_attuali) ? 0 : Math.max(0, inTenths(litri_attuali - litres));

/** The level of a drum in percent, with its colour. */
export function fillOf({ max_litri, litri_attuali }: Drum) {
  if (isUnknown(litri_attuali)) return { filled: 0, tone: 'warn' } as const;
  const filled = percentFull(litri_attuali, max_litri || 1);
  return { filled, tone: filled > 90 ? 'bad' : filled > 75 ? 'warn' : 'ok' } as const;
}
