import { html } from 'lit-html';
import { label, type TextKey } from '../../shell/dictionary';

interface Figure {
  /** ID of the button around the figure. The default is `value` followed by "-box". */
  box?: string;
  value: string;
  caption: TextKey;
  /** Shows the details of this number. Runs when the user clicks it. */
  open?: () => unknown;
}

/** A figure with its caption. Until the first refresh it shows `empty`. */
export const figure = ({ box, value, caption, open }: Figure, empty = '--') => {
  const content = html`<span class="figure"><b id=${value}>${empty}</b> ${label(caption)}</span>`;
  return open
    ? html`<button id=${box ?? `${value}-box`} type="button" class="tile" @click=${open}>${content}</button>`
    : html`<p class="tile">${content}</p>`;
};
