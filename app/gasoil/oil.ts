import { isUnknown } from '../ground/stored';
import { share } from './stock';

/** A container in which a store collects its used oil. */
export interface Drum {
  max_litri: number;
  litri_attuali: number;
  timestamp_creazione?: number;
}

export type Drums = Record<string, Drum>;

/** Litres are measured to a tenth. Sums of such numbers are not, on a computer: 97.4 + 1.2 + 1.4 is more than 100. */
export const inTenths = (litres: number) => Math.round(litres * 10) / 10;

/** A drum's level for people to read. */
export const levelText = ({ litri_attuali }: Drum) =>
  isUnknown(litri_attuali) ? '?' : String(litri_attuali);

export const roomInDrum = ({ max_litri, litri_attuali }: Drum) => inTenths(max_litri - litri_attuali);

/** The level of a drum into which oil was poured; `null` where there is no room for so much. */
export function filledUp(drum: Drum, litres: number): number | null {
  const level = inTenths(drum.litri_attuali + litres);
  return level <= drum.max_litri ? level : null;
}

/** The level of a drum from which oil was taken. A firm may find more in it than was written down. */
export const drawnFrom = ({ litri_attuali }: Pick<Drum, 'litri_attuali'>, litres: number) =>
  isUnknown(litri_attuali) ? 0 : Math.max(0, inTenths(litri_attuali - litres));

/** How full a drum is in percent, and what that means. */
export function fillOf({ max_litri, litri_attuali }: Drum) {
  if (isUnknown(litri_attuali)) return { filled: 0, tone: 'warn' } as const;
  const filled = share(litri_attuali, max_litri || 1);
  return { filled, tone: filled > 90 ? 'bad' : filled > 75 ? 'warn' : 'ok' } as const;
}
