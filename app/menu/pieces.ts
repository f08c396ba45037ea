import { html } from 'lit-html';
import { spokenLabel } from '../shell/dictionary';
import { dismiss } from '../shell/sheets';

// What the dialogs of the menu have in common.

/** A field for euros: also on a phone it takes the comma. */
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

/** The end of a form that is a dialog. */
export const cancelOr = (dialog: string, says: unknown) => html`
  <div class="toolbar menu-end">
    <button type="button" class="btn btn-quiet" @click=${() => dismiss(dialog)}>
      ${spokenLabel('Annulla', 'Cancel')}
    </button>
    <button type="submit" class="btn">${says}</button>
  </div>
`;
