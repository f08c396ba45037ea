import { asNumber } from '../ground/stored';

/** The number at the beginning of what was typed, with a comma or a point; `null` where there is none. */
export const typedNumber = (typed: string): number | null => asNumber(typed) ?? null;
