import { html } from 'lit-html';
import { typedNumber, typedPrice } from '../ground/numbers';
import { field } from '../ground/page';
import { showCustomAlert } from './dialogs';
import { spoken, text } from './dictionary';

/**
 * Whether one of these fields, which may be empty, holds something that is no number. Says so and leads to it: what was
 * measured is not left out without a word.
 */
export const isMistyped = (...ids: string[]): boolean => isOdd(ids, typedNumber);

/** The same of prices: one that may be two things is asked again, not guessed. */
export const isMistypedPrice = (...ids: string[]): boolean => isOdd(ids, typedPrice);

function isOdd(ids: string[], read: (typed: string) => number | null): boolean {
  const mistyped = ids
    .map((id) => field(id))
    .find((one) => !one.closest('.hidden') && one.value.trim() && read(one.value) === null);
  if (!mistyped) return false;
  const typed = html`<strong>${mistyped.value}</strong>`;
  showCustomAlert(
    spoken(html`${typed} non è un numero.`, html`${typed} is not a number.`),
    text('js_attenzione'),
  ).then(() => mistyped.focus());
  return true;
}
