import { typedPrice, typedWhole } from '../ground/numbers';
import { isUnknown } from '../ground/stored';
import { exact } from '../ordering/account';

/** Parses an amount and rounds it to cents. Invalid or negative amounts become 0. */
export const typedAmount = (typed: string) => Math.max(0, exact(typedPrice(typed) ?? 0));

/** The text of an amount in a field. An unreadable one is shown as "?", not as 0. */
export const amountText = (amount: number) => (isUnknown(amount) ? '?' : String(amount));

/** Parses a number, and drops its decimals. Invalid input, or a number below `least`, becomes `least`. */
export const typedCount = (typed: string, least = 0) => Math.max(least, typedWhole(typed) ?? 0);
