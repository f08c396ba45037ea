import { html } from 'lit-html';
import { field } from '../ground/page';
import { showCustomAlert } from './dialogs';
import { spoken, text } from './dictionary';
import { typedNumber } from './numbers';

/**
 * Whether one of these fields, which may be empty, holds something that is no number. Says so and leads to it: what was
 * measured is not left out without a word.
 */
export function isMistyped(...ids: string[]): boolean {
  const mistyped = ids
    .map((id) => field(id))
    .find((one) => !one.closest('.hidden') && one.value.trim() && typedNumber(one.value) === null);
  if (!mistyped) return false;
  const typed = html`<strong>${mistyped.value}</strong>`;
  showCustomAlert(
    spoken(html`${typed} non è un numero.`, html`${typed} is not a number.`),
    text('js_attenzione'),
  ).then(() => mistyped.focus());
  return true;
}
