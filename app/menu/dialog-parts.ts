import { html } from 'lit-html';
import { spokenLabel } from '../shell/dictionary';
import { dismiss } from '../shell/sheets';

/** A field for an amount in euros, with a comma or a point. */
export const amountField = (
  id: string,
  [name, english]: [string, string],
  [placeholder, englishPlaceholder]: [string, string] = ['', ''],
) => html`
  <input
    id=${id}
    type="text"
    inputmode="decimal"
    autocomplete="off"
    aria-label=${name}
    data-english-aria-label=${english}
    placeholder=${placeholder}
    data-english-placeholder=${englishPlaceholder}
  />
`;

export const formButtons = (dialog: string, label: unknown) => html`
  <div class="toolbar menu-end">
    <button type="button" class="btn btn-quiet" @click=${() => dismiss(dialog)}>
      ${spokenLabel('Annulla', 'Cancel')}
    </button>
    <button type="submit" class="btn">${label}</button>
  </div>
`;
