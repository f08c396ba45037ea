import type { StoreValue } from '../ground/state';
import { asLine, asMoment, asNumber } from '../ground/stored';
import { forgetUnanswered } from '../ground/writing';

/** What nearly every record here has: names, and numbers that can be counted with. */
export const asName = (stored: unknown) => asLine(stored) ?? '';
export const asCount = (stored: unknown) => asNumber(stored) ?? 0;

/** Epoch milliseconds; 0 where they say nothing. */
export const asWhen = (stored: unknown) => asMoment(stored) ?? 0;

/** Lets a change that got no answer rest as soon as the screen shows what has become of the stock. */
export function settlesUnanswered<T>(stock: StoreValue<T>) {
  let shown = '';
  stock.whenSet((value) => {
    const now = JSON.stringify(value);
    if (now !== shown) forgetUnanswered();
    shown = now;
  });
}
