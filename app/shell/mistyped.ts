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
 * Returns `true` if one of these fields is visible and contains something that is not a number. Also tells the user,
 * and focuses the field.
 */
export const isMistyped = (...ids: (string | HTMLInputElement)[]): boolean =>
  hasInvalidInput(ids, typedNumber);

/** Like `isMistyped`, for prices. "1.250" is rejected, since it may mean 1250 or 1.25. */
export const isMistypedPrice = (...ids: string[]): boolean => hasInvalidInput(ids, typedPrice);

/** Like `isMistyped`, for amounts of gas, oil or water. "1.250" is rejected, since it may mean 1250 or 1.25. */
export const isMistypedBulk = (...ids: string[]): boolean => hasInvalidInput(ids, typedBulk);

/** Like `isMistyped`, for whole numbers: "1,2" does not mean 12. */
export const isMistypedCount = (...ids: (string | HTMLInputElement)[]): boolean =>
  hasInvalidInput(ids, typedCount);

/** Like `isMistyped`, for temperatures. Without its decimal point, 62.5 would be 625 degrees. */
export const isMistypedTemperature = (...ids: (string | HTMLInputElement)[]): boolean =>
  hasInvalidInput(ids, typedTemperature, showNoTemperature);

/** Like `isMistypedTemperature`, but also accepts the temperatures of an oven. */
export const isMistypedOvenTemperature = (...ids: string[]): boolean =>
  hasInvalidInput(ids, typedOvenTemperature, showNoTemperature);

function hasInvalidInput(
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

/** Tells the user why a text is not accepted as a number. */
export function tellMistyped(typed: string) {
  const what = html`<strong>${typed}</strong>`;
  return showCustomAlert(explainRejection(typed, what), text('js_attenzione'));
}

const showNoTemperature = (typed: string) =>
  showCustomAlert(
    spoken(
      html`"<b>${typed}</b>" non è una temperatura. Scrivi un numero, per esempio 62,5.`,
      html`"<b>${typed}</b>" is not a temperature. Enter a number, such as 62.5.`,
    ),
    text('js_attenzione'),
  );

function explainRejection(typed: string, what: TemplateResult) {
  if (typedNumber(typed) === null)
    return spoken(html`${what} non è un numero.`, html`${what} is not a number.`);
  // "1.250" may mean 1250 or 1.25.
  if (typedPrice(typed) === null)
    return spoken(
      html`${what} si può leggere in due modi: scrivilo senza il punto delle migliaia, o con due decimali.`,
      html`${what} can be read in two ways: write it without a thousands separator, or with two decimals.`,
    );
  if (Number.isInteger(typedNumber(typed)))
    return spoken(html`${what} è un numero troppo grande.`, html`${what} is too large a number.`);
  return spoken(html`${what} non è un numero intero.`, html`${what} is not a whole number.`);
}
