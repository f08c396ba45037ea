import { isUnknown } from '../ground/stored';

/** A stored price that cannot be read is shown as "?", never as 0. */
export const formatAmount = (amount: number) => (isUnknown(amount) ? '?' : amount.toFixed(2));

/** € 8.50 */
export const euro = (amount: number) => `€ ${formatAmount(amount)}`;

/** Returns a price such as €0.50, without a space, for use within a text. */
export const tightEuro = (amount: number) => `€${formatAmount(amount)}`;

/** Whether to show a price: only if it is above 0, or unknown. */
export const hasPrice = (amount: number) => amount > 0 || isUnknown(amount);
