import { html, nothing, type TemplateResult } from 'lit-html';
import { spoken } from '../../shell/dictionary';

/** The details of a record, shown below its store, operator and time. */
export interface Detail {
  title: string;
  icon: string;
  body?: TemplateResult;
}

/** A text under its caption; nothing if there is no text. */
export const passage = (caption: string, words: string | null | undefined) =>
  words ? html`<p><b>${caption}</b><br />${words}</p>` : nothing;

export const outcomeBox = (tone: string, words: string) =>
  html`<p class="notice ${tone}">${words || spoken('REGISTRATO', 'RECORDED')}</p>`;

export const toneOf = (isFine: boolean) => (isFine ? 'ok' : 'bad');

export const quoted = (words: string | undefined) => words && `"${words}"`;
