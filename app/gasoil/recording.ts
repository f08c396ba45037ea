import { asLine, asMoment, asNumber } from '../ground/stored';

/** What nearly every record here has: names, and numbers that can be counted with. */
export const asName = (stored: unknown) => asLine(stored) ?? '';
export const asCount = (stored: unknown) => asNumber(stored) ?? 0;

/** Epoch milliseconds; 0 where they say nothing. */
export const asWhen = (stored: unknown) => asMoment(stored) ?? 0;
