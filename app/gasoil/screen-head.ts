import { html, render } from 'lit-html';
import { element, emptyFields } from '../ground/page';
import { type TextKey, text } from '../shell/dictionary';

/** What a screen is for, and the button beside its heading that loads it anew. */
export const screenHead = (purpose: unknown, refresh: unknown, load: () => unknown) => html`
  <button type="button" class="btn btn-quiet refresh" @click=${load}>🔄 ${refresh}</button>
  <p class="muted small purpose">${purpose}</p>
`;

/** Says in the place of some records that they are on their way. */
export const showLoading = (place: string, words: TextKey) =>
  render(html`<p class="empty">${text(words)}</p>`, element(place)!);

const FORMS = ['#mode-gas', '#mode-smaltimento', '#loc-config-gas-card', '#loc-config-olio-card'];

/** What was begun in one store is not saved in the next. */
export function emptyForms() {
  for (const form of document.querySelectorAll<HTMLFormElement>(FORMS.map((place) => `${place} form`).join()))
    emptyFields(form);
}
