import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { operations } from '../ground/operations';

/** What the home screen of a store shows: what is to be done now, and how the day stands. */
export interface Home {
  card: TemplateResult;
  list?: TemplateResult[];
}

/** How something stands, as its colour. */
export type Tone = 'ok' | 'warn' | 'late' | 'bad' | 'info' | 'violet' | 'quiet';

interface Card {
  title: string;
  tone: Tone;
  content: unknown;
}

/** The one card that says what to do now. */
export const homeCard = ({ title, tone, content }: Card) => html`
  <section class="card now" data-tone=${tone}>
    <h2>${title}</h2>
    ${content}
  </section>
`;

/** The button that does what the card says. */
export const nextStep = (words: string, press: () => unknown, look = '') => html`
  <button type="button" class="btn ${look}" @click=${press}>${words}</button>
`;

interface Line {
  /** Its chip has a given identifier. */
  id?: string;
  title: string;
  about: string;
  isDone?: boolean;
  /** Nothing can be done about it now. */
  isDim?: boolean;
  chip: string;
  tone: Tone;
  press: () => unknown;
}

/** One line of the day. */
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
