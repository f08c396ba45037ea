import { html, nothing, render } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { live } from 'lit-html/directives/live.js';
import { setMode } from '../../frame/screens';
import { element, write } from '../../ground/page';
import { LAST_DAY } from '../../register/period';
import { label, text } from '../../shell/dictionary';
import { hasExpiry, hasLot } from '../minibar/minibar';
import { minibarSection } from '../minibar/minibar-section';
import { phaseName } from '../phase-texts';
import { CONFIG_FASI } from '../schedule-record';
import { wrongClock } from '../wrong-clock';
import { enterLot, giveReason, handleChecklistClick } from './answers';
import { machineRow } from './machine-row';
import type { OpenPhase, ProductRow } from './open-phase';
import { changeOpenPhase } from './opened-phase';
import { type MachineBlock, productText } from './phase-tasks';
import { saveWorkflow } from './save-workflow';
import { isAnswered } from './signature';
import './signing.css';

/** The screen of an open phase: its tasks, and the button to sign. */
export const phaseScreen = html`
  <div class="phase stack" data-kept>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => setMode('dashboard')}>
        ⬅️ ${label('wf_indietro_testo')}
      </button>
      <p class="muted small">${label('wf_spunta_operazioni')}</p>
    </div>
    <div id="workflow-list"></div>
    <button id="btn-save-workflow" type="button" class="btn" @click=${saveWorkflow}>
      ✅ ${label('wf_conferma_firma_testo')}
    </button>
  </div>
`;

/** Redraws the open phase. */
export function drawPhase(open: OpenPhase | null) {
  write('heading-workflow', open ? titleOf(open) : text('wf_titolo_procedura'));
  render(
    open
      ? html`<fieldset class="stack" data-needs-server=${Boolean(open.minibar)} ?disabled=${open.isBeingSigned}>${content(open)}</fieldset>`
      : nothing,
    element('workflow-list')!,
  );
}

const titleOf = ({ phase, place }: OpenPhase) =>
  `${text('js_checklist_titolo')}${phaseName(phase, CONFIG_FASI.value)}${place && ` - ${place}`}`;

const content = (open: OpenPhase) => html`
  ${wrongClock()}
  ${asksNothing(open) ? html`<p class="empty">${text('js_check_nessun_conf')}</p>` : nothing}
  ${open.questions.length ? block(`📋 ${text('js_ctrl_generali')}`, questions(open)) : nothing}
  ${open.minibar ? minibarSection(open.minibar) : nothing}
  ${open.products.length ? block(open.isSample ? `🎲 ${text('js_audit_campione')}` : `📦 ${text('js_audit_totale')}`, products(open)) : nothing}
  ${open.blocks.map((asked) => block(`🌡️ ${asked.title}`, machines(open, asked)))}
  <label class="field">
    <span>${text('wf_note_opzionale')}</span>
    <textarea
      placeholder=${text('wf_placeholder_note')}
      .value=${live(open.notes)}
      @input=${(event: InputEvent) => changeOpenPhase({ notes: typedIn(event) })}
    ></textarea>
  </label>
`;

/** Whether to say that the phase has no checks. At a vehicle's stop, that is normal and needs no message. */
const asksNothing = ({ place, minibar, questions, products, blocks }: OpenPhase) =>
  !place && !minibar && !questions.length && !products.length && !blocks.length;

const block = (title: string, rows: unknown) => html`
  <section class="stack">
    <h2>${title}</h2>
    ${rows}
  </section>
`;

const typedIn = ({ target }: Event) => (target as HTMLInputElement).value;

const questions = (open: OpenPhase) => html`
  <ul class="list">${open.questions.map((question) => questionRow(open, question))}</ul>
`;

function questionRow(open: OpenPhase, question: string) {
  const answer = open.answers.get(question);
  const lacks = open.isTried && !isAnswered(open, question);
  return html`
    <li class="question" ?data-lacks=${lacks}>
      <span class="push">${question}</span>
      <span class="answers" role="group" aria-label=${question}>
        ${answerButton('js_si', answer?.status === true, () => handleChecklistClick(question, true))}
        ${answerButton('js_no', answer?.status === false, (event) => {
          handleChecklistClick(question, false);
          (event.target as Element).closest('li')!.querySelector('input')!.focus();
        })}
      </span>
      ${
        answer?.status === false
          ? html`<input
              type="text"
              autocomplete="off"
              aria-label=${text('js_motivo')}
              placeholder=${text('js_motivo_obbl')}
              aria-invalid=${lacks}
              .value=${live(answer.note)}
              @input=${(event: InputEvent) => giveReason(question, typedIn(event))}
            />`
          : nothing
      }
    </li>
  `;
}

const answerButton = (key: 'js_si' | 'js_no', isGiven: boolean, give: (event: Event) => void) => html`
  <button type="button" class="btn btn-quiet" data-answer=${key} aria-pressed=${isGiven} @click=${give}>${text(key)}</button>
`;

const products = (open: OpenPhase) => html`
  <ul class="list">${
    // Redraw only the rows that changed: there may be hundreds, and each keystroke redraws the phase.
    open.products.map((product, row) =>
      guard([product, row, open.isTried], () => productRow(product, row, open.isTried)),
    )
  }</ul>
`;

function productRow(product: ProductRow, row: number, isTried: boolean) {
  const lacks = isTried && !hasLot(product);
  const field = (name: 'lotto' | 'scadenza', caption: string, type: string, placeholder = '') => html`
    <label class="field">
      <span>${caption}</span>
      <input
        type=${type}
        max=${LAST_DAY}
        autocomplete="off"
        placeholder=${placeholder}
        aria-invalid=${lacks && !(name === 'lotto' ? product.lotto.trim() : hasExpiry(product))}
        .value=${live(product[name])}
        @input=${(event: InputEvent) => enterLot(row, { [name]: typedIn(event) })}
      />
    </label>
  `;
  return html`
    <li class="product" ?data-lacks=${lacks}>
      <strong>${productText(product)}</strong>
      <div class="lot">
        ${field('lotto', text('js_lotto'), 'text', text('js_ph_lotto'))}
        ${field('scadenza', text('js_scadenza'), 'date')}
      </div>
    </li>
  `;
}

const machines = (open: OpenPhase, { machines: names }: MachineBlock) =>
  names.length
    ? html`<ul class="list">${names.map((name) => machineRow(name, open.machines.get(name)!))}</ul>`
    : html`<p class="empty">${text('js_nessun_macchinario')}</p>`;
