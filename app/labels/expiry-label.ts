import { html, nothing } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { auth } from '../ground/project';
import { state } from '../ground/state';
import type { TextKey } from '../shell/dictionary';
import { getLabelHTML } from '../shell/print-texts';
import { formatLabelDate, HOUR } from './label-date';
import type { Phase } from './phases';

/**
 * A step in the kitchen, such as thawing, for which the user can print a label. `hours`: from labelling until the
 * product expires. `ready`: from labelling until it is ready.
 */
export type PhaseOption = Pick<Phase, 'id' | 'icon' | 'key'> & {
  label: string;
  hours: number;
  ready?: number;
};

/** A label that is about to be printed. */
export interface PrintJob {
  code: string;
  name: string;
  option: PhaseOption;
  expireStr: string;
  /** When the product is ready. Empty if it is ready now. */
  readyStr: string;
  /** When the shelf life begins. */
  now: Date;
}

export function jobAt(now: Date, code: string, name: string, option: PhaseOption): PrintJob {
  const after = (hours: number) => formatLabelDate(new Date(now.getTime() + hours * HOUR));
  const readyStr = option.ready! > 0 ? after(option.ready!) : '';
  return { code, name, option, expireStr: after(option.hours), readyStr, now };
}

/** The user's name, cut to `length` characters. */
export const operator = (length: number) =>
  (auth.currentUser?.email ?? 'Op.').split('@')[0]!.slice(0, length);

const inBothLanguages = (key: TextKey) => html`${unsafeHTML(getLabelHTML(key))}`;

/** A label with the times when food is ready and expires. `inDots`: layout for label printers. */
export const expiryLabel = (
  { code, name, option, expireStr, readyStr, now }: PrintJob,
  inDots = false,
) => html`
  <article id=${inDots ? 'capture-label' : nothing} class="label expiry ${inDots ? 'dots' : ''}">
    <h1 class="name" data-smallest=${inDots ? 14 : 7.5}>${name}</h1>
    <p class="phase">${inBothLanguages(option.key)}</p>
    <div class="dates">
      ${readyStr && date('', 'js_print_pronto', readyStr)} ${date('end', 'js_print_scadenza', expireStr)}
    </div>
    <footer>
      <p class="ends"><span>C: ${code}</span> <span>P: ${formatLabelDate(now)}</span></p>
      <p class="ends"><span>O: ${operator(8)}</span> <span>L: ${state.CURRENT_LOCALE}</span></p>
    </footer>
  </article>
`;

const date = (kind: string, caption: TextKey, moment: string) => html`
  <div class="date ${kind}">
    <h2 class="caption">${inBothLanguages(caption)}</h2>
    <p class="moment" data-smallest="10">${moment.split(' - ').map((line) => html`<span>${line}</span>`)}</p>
  </div>
`;
