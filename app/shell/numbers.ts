import { asNumber } from '../ground/stored';

/** The number at the beginning of what was typed, with a comma or a point; `null` where there is none. */
export const typedNumber = (typed: string): number | null => asNumber(typed) ?? null;

/** What was typed, where all of it is one number: in "1.250,50" the price must not become 1.25. */
export const exactNumber = (typed: string): number | null =>
  /^-?(\d+[.,]?\d*|[.,]\d+)$/.test(typed.trim()) ? typedNumber(typed) : null;
