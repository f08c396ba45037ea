import { html, type TemplateResult } from 'lit-html';
import {
  typedBulk,
  typedCount,
  typedNumber,
  typedOvenTemperature,
  typedPrice,
  typedTemperature,
} from '../ground/numbers';
import { field } from '../ground/page';
import { showCustomAlert } from './dialogs';
import { spoken, text } from './dictionary';

/**
 * Whether one of these fields, which may be empty, holds something that is no number. Says so and leads to it: what was
 * measured is not left out without a word.
 */
export const isMistyped = (...ids: (string | HTMLInputElement)[]): boolean => isOdd(ids, typedNumber);

/** The same of prices: one that may be two things is asked again, not guessed. */
export const isMistypedPrice = (...ids: string[]): boolean => isOdd(ids, typedPrice);

/** The same of what a tank or a drum holds. */
export const isMistypedBulk = (...ids: string[]): boolean => isOdd(ids, typedBulk);

/** The same of whole numbers: "1,2" are not 12 pieces. */
export const isMistypedCount = (...ids: (string | HTMLInputElement)[]): boolean => isOdd(ids, typedCount);

/** The same of temperatures: one without its point can be hundreds of degrees. */
export const isMistypedTemperature = (...ids: (string | HTMLInputElement)[]): boolean =>
  isOdd(ids, typedTemperature, tellNoTemperature);

/** The same of equipment, among which there may be an oven. */
export const isMistypedHeat = (...ids: string[]): boolean =>
  isOdd(ids, typedOvenTemperature, tellNoTemperature);

function isOdd(
  ids: (string | HTMLInputElement)[],
  read: (typed: string) => number | null,
  tell = tellMistyped,
): boolean {
  const mistyped = ids
    .map((id) => (typeof id === 'string' ? field(id) : id))
    .find((one) => !one.closest('.hidden') && one.value.trim() && read(one.value) === null);
  if (mistyped) tell(mistyped.value).then(() => mistyped.focus());
  return mistyped !== undefined;
}

/** Says that what somebody has typed is not taken for a number. */
export function tellMistyped(typed: string) {
  const what = html`<strong>${typed}</strong>`;
  return showCustomAlert(whyNot(typed, what), text('js_attenzione'));
}

const tellNoTemperature = (typed: string) =>
  showCustomAlert(
    spoken(
      html`"<b>${typed}</b>" non è una temperatura. Scrivi un numero, per esempio 62,5.`,
      html`"<b>${typed}</b>" is not a temperature. Enter a number, such as 62.5.`,
    ),
    text('js_attenzione'),
  );

function whyNot(typed: string, what: TemplateResult) {
  if (typedNumber(typed) === null)
    return spoken(html`${what} non è un numero.`, html`${what} is not a number.`);
  // "1.250" may be a thousand and more, or one and a quarter.
  if (typedPrice(typed) === null)
    return spoken(
      html`${what} si può leggere in due modi: scrivilo senza il punto delle migliaia, o con due decimali.`,
      html`${what} can be read in two ways: write it without a thousands separator, or with two decimals.`,
    );
  if (Number.isInteger(typedNumber(typed)))
    return spoken(html`${what} è un numero troppo grande.`, html`${what} is too large a number.`);
  return spoken(html`${what} non è un numero intero.`, html`${what} is not a whole number.`);
}
