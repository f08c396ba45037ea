import { html, render } from 'lit-html';
import { element, emptyFields } from '../ground/page';
import { type TextKey, text } from '../shell/dictionary';

/** A screen's purpose, and the button beside its heading that reloads it. */
export const screenHead = (purpose: unknown, refresh: unknown, load: () => unknown) => html`
  <header class="screen-head">
    <p class="muted purpose">${purpose}</p>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${load}>🔄 ${refresh}</button>
    </div>
  </header>
`;

/** Shows a loading text in place of records. */
export const showLoading = (place: string, words: TextKey) =>
  render(html`<p class="empty">${text(words)}</p>`, element(place)!);

const FORMS = ['#mode-gas', '#mode-smaltimento', '#loc-config-gas-card', '#loc-config-olio-card'];

/** Empties the forms when the user leaves a store: input for one store must not be saved in the next. */
export function emptyForms() {
  for (const form of document.querySelectorAll<HTMLFormElement>(FORMS.map((place) => `${place} form`).join()))
    emptyFields(form);
}
