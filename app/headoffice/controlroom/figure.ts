import { html } from 'lit-html';
import { label, type TextKey } from '../../shell/dictionary';

interface Figure {
  /** Element IDs of the whole box, if it has one, and of its value. */
  box?: string;
  value: string;
  caption: TextKey;
  /** Shows the details. */
  open?: () => unknown;
}

/** A headline figure of the control room. It shows `empty` until the first refresh. */
export const figure = ({ box, value, caption, open }: Figure, empty = '--') => {
  const content = html`<span class="figure"><b id=${value}>${empty}</b> ${label(caption)}</span>`;
  return open
    ? html`<button id=${box ?? `${value}-box`} type="button" class="tile" @click=${open}>${content}</button>`
    : html`<p class="tile">${content}</p>`;
};
