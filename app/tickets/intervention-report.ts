import { html } from 'lit-html';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { element, emptyFields, field, write } from '../ground/page';
import { legalDateText } from '../shell/dates';
import { showCustomAlert, showPassingAlert } from '../shell/dialogs';
import { label, type Text, text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';
import { takeStep } from './steps';
import { TICKET_STATES } from './ticket-record';

/** The possible outcomes of a job. They are stored in Italian, whatever the worker's language. */
const SOLVED = '✅ TUTTO OK (Guasto Risolto)';
const SECOND_VISIT = '⏳ PREVISTO SECONDO INTERVENTO';

const close = () => closeSheet(interventionReport.id);

/** A maintenance worker's report on a job. */
export const interventionReport: Sheet = {
  id: 'intervention-report',
  needsServer: true,
  heading: html`🔧 ${label('maint_action_titolo_testo')}`,
  content: html`
    <p><strong id="maint-action-job"></strong></p>
    <p class="muted">${label('maint_action_desc')}</p>
    <form id="maint-action-form" class="stack" novalidate @submit=${saveMaintenanceAction}>
      <input id="maint-action-ticket" type="hidden" />
      <label class="field">
        ${label('maint_action_lbl_esito')}
        <select id="maint-action-esito">
          <option value=${SOLVED} data-i18n="maint_action_opt_ok"></option>
          <option value=${SECOND_VISIT} data-i18n="maint_action_opt_attesa"></option>
        </select>
      </label>
      <label class="field">
        ${label('maint_action_lbl_note')}
        <textarea id="maint-action-note" rows="4" data-i18n-placeholder="maint_action_ph_note"></textarea>
      </label>
      <label class="field">
        ${label('maint_action_lbl_firma')}
        <input id="maint-action-firma" type="text" autocomplete="name" data-i18n-placeholder="maint_action_ph_firma" />
      </label>
    </form>
    <footer class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${close}>${label('sys_modal_annulla')}</button>
      <button id="btn-send-report" type="submit" form="maint-action-form" class="btn">${label('maint_action_btn_invia')}</button>
    </footer>
  `,
};

const REPORT = ['maint-action-esito', 'maint-action-note', 'maint-action-firma'];

/** Reports that are not sent yet, by ticket: a worker without a network may do several jobs. */
const unsent = new Map<string, string[]>();

/** Opens the report on a job. It shows the job's name, since the list behind the dialog may change. */
export function openMaintenanceModal(ticket: string, job = '') {
  write('maint-action-job', job);
  const written = REPORT.map((id) => field(id).value);
  unsent.set(field('maint-action-ticket').value, written);
  emptyFields(element('maint-action-form')!);
  field('maint-action-ticket').value = ticket;
  field('maint-action-firma').value = auth.currentUser?.displayName ?? '';
  for (const [place, words] of unsent.get(ticket)?.entries() ?? []) field(REPORT[place]!).value = words;
  openSheet(interventionReport.id);
}

export async function saveMaintenanceAction() {
  const ticket = field('maint-action-ticket').value;
  const outcome = field('maint-action-esito').value;
  const notes = field('maint-action-note').value.trim();
  const signature = field('maint-action-firma').value.trim();
  if (!notes) return showMissing('maint-action-note', text('js_dev_ins_note'));
  if (!signature) return showMissing('maint-action-firma', text('js_dev_ins_firma'));

  const comesAgain = outcome === SECOND_VISIT;
  const report = {
    stato_ticket: comesAgain ? TICKET_STATES.assigned : TICKET_STATES.repaired,
    esito_manutentore: outcome,
    note_manutentore: notes,
    firma_manutentore: signature,
    data_intervento_manutentore: legalDateText(storeNow()),
  };
  const isSaved = await save({
    button: 'btn-send-report',
    write: () => takeStep('report', ticket, report),
    empty() {
      // While the report was being saved, the worker may have opened the next job.
      if (field('maint-action-ticket').value !== ticket) return;
      close();
      emptyFields(element('maint-action-form')!);
    },
  });
  if (!isSaved) return;
  unsent.delete(ticket);
  if (comesAgain) await showPassingAlert(text('js_rapporto_sospeso'), text('js_int_sospeso'), '⏳');
  else await showPassingAlert(text('js_rapporto_inviato'), text('js_ottimo_lavoro'), '✅');
}

/** Tells the user which entry of the report is missing, and focuses its field. */
async function showMissing(missing: string, message: Text) {
  await showCustomAlert(message, text('js_attenzione'));
  field(missing).focus();
}
