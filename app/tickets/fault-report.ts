import { html } from 'lit-html';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { element, emptyFields, field } from '../ground/page';
import { openStore } from '../ground/state';
import { legalDateText } from '../shell/dates';
import { showCustomAlert, showPassingAlert } from '../shell/dialogs';
import { label, text } from '../shell/dictionary';
import { saveForm } from '../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';
import { loadTickets } from './ticket-list';
import { reportTicket } from './ticket-record';

const close = () => closeSheet(faultReport.id);

/** The form in which a store's staff report a fault that no reading has found. */
export const faultReport: Sheet = {
  id: 'fault-report',
  needsServer: false,
  heading: html`🛠️ ${label('tck_manuale_titolo_testo')}`,
  content: html`
    <form id="tck-man-form" class="stack" novalidate @submit=${saveManualTicket}>
      <label class="field">
        ${label('tck_manuale_lbl_oggetto')}
        <input id="tck-man-oggetto" type="text" autocomplete="off" data-i18n-placeholder="tck_manuale_ph_oggetto" />
      </label>
      <label class="field">
        ${label('tck_manuale_lbl_desc')}
        <textarea id="tck-man-desc" rows="3" data-i18n-placeholder="tck_manuale_ph_desc"></textarea>
      </label>
    </form>
    <footer class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${close}>${label('sys_modal_annulla')}</button>
      <button id="btn-save-ticket" type="submit" form="tck-man-form" class="btn">💾 ${label('tck_manuale_btn_salva_testo')}</button>
    </footer>
  `,
};

/** The store for which the form was last opened: text typed there must not appear in another store. */
let openedForStore: string | null = null;

export function openManualTicketModal() {
  if (openedForStore !== openStore()) emptyForm();
  openedForStore = openStore();
  openSheet(faultReport.id, 'tck-man-oggetto');
}

const emptyForm = () => emptyFields(element('tck-man-form')!);

export async function saveManualTicket() {
  const store = openStore();
  const [subject, problem] = ['tck-man-oggetto', 'tck-man-desc'].map((id) => field(id).value.trim());
  if (!store || !subject || !problem)
    return showCustomAlert(text('js_compila_tutti_campi'), text('js_errore'));
  const moment = storeNow();
  const found = {
    locale: store,
    macchinario: subject,
    stato_rilevamento: 'MANUALE',
    azione_immediata: problem,
    data_apertura: legalDateText(moment),
    operatore_apertura: auth.currentUser?.email ?? '',
  };
  const isSaved = await saveForm('btn-save-ticket', {
    write: () => reportTicket(found, moment),
    empty() {
      close();
      emptyForm();
    },
  });
  if (!isSaved) return;
  loadTickets();
  await showPassingAlert(text('js_ticket_aperto_ok'), text('js_successo'), '✅');
}
