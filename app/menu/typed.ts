import { typedPrice, typedWhole } from '../ground/numbers';
import { isUnknown } from '../ground/stored';
import { exact } from '../ordering/account';

/** An amount as typed, in whole cents: nobody can pay less. What is none, or below zero, counts as nothing. */
export const typedAmount = (typed: string) => Math.max(0, exact(typedPrice(typed) ?? 0));

/** An amount as a field shows it: one that cannot be read is asked for, and not saved as it stands. */
export const amountText = (amount: number) => (isUnknown(amount) ? '?' : String(amount));

/** A whole number as typed, and not below the least that makes sense. */
export const typedCount = (typed: string, least = 0) => Math.max(least, typedWhole(typed) ?? 0);
