import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { operations } from '../ground/operations';

/** The content of a store's home screen: the next step, and the list of the day's phases. */
export interface Home {
  card: TemplateResult;
  list?: TemplateResult[];
}

/** Names of the colours that show a state, such as a late phase. */
export type Tone = 'ok' | 'warn' | 'late' | 'bad' | 'info' | 'violet' | 'quiet';

interface Card {
  title: string;
  tone: Tone;
  content: unknown;
}

/** The main card of a store's home screen. It usually shows the next step, such as starting a phase. */
export const homeCard = ({ title, tone, content }: Card) => html`
  <section class="card now" data-tone=${tone}>
    <h2>${title}</h2>
    ${content}
  </section>
`;

/** A large button of the card, such as the one that starts the next step. */
export const nextStep = (words: string, press: () => unknown, look = '') => html`
  <button type="button" class="btn ${look}" @click=${press}>${words}</button>
`;

interface Line {
  /** The `id` of the element with the phase's state. */
  id?: string;
  title: string;
  about: string;
  isDone?: boolean;
  /** The phase cannot be done at the moment: its line is dimmed. */
  isDim?: boolean;
  chip: string;
  tone: Tone;
  press: () => unknown;
}

export const dayLine = ({ id, title, about, isDone, isDim, chip, tone, press }: Line) => html`
  <button type="button" class="day-line" ?data-done=${isDone} ?data-dim=${isDim} @click=${press}>
    <span class="line-text">
      <strong>${isDone ? '✅' : '📋'} ${title}</strong>
      <small>${about}</small>
    </span>
    <span id=${id ?? nothing} class=${live(`chip ${tone}`)} .textContent=${live(chip)}></span>
  </button>
`;

export const begin = (phase: string, early?: boolean) => () => operations.startWorkflow(phase, early);
