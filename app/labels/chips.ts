import { html } from 'lit-html';
import { text } from '../shell/dictionary';
import { iconOf, wordFor } from './categories';

export const EVERY = 'ALL';

/** Buttons with which the user chooses a category of labels, or all. */
export const categoryChips = (categories: string[], chosen: string, choose: (category: string) => void) => {
  const chip = (value: string, name: string) => html`
    <button type="button" class="btn btn-quiet" aria-pressed=${value === chosen} @click=${() => choose(value)}>
      ${name}
    </button>
  `;
  return html`
    <div class="label-chips">
      ${chip(EVERY, text('reg_btn_tutti'))}
      ${categories.map((category) => chip(category, `${iconOf(category)} ${wordFor(category)}`))}
    </div>
  `;
};
