import { isUnknown } from '../ground/stored';

/** A price that stands somewhere and cannot be read is a question, never nothing. */
export const figures = (amount: number) => (isUnknown(amount) ? '?' : amount.toFixed(2));

/** € 8.50 */
export const euro = (amount: number) => `€ ${figures(amount)}`;

/** Within a text: +€0.50 */
export const tightEuro = (amount: number) => `€${figures(amount)}`;

/** Whether there is something to say about what this costs. */
export const hasPrice = (amount: number) => amount > 0 || isUnknown(amount);
