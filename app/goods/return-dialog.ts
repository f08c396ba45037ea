import { html } from 'lit-html';
import { element, emptyFields, field } from '../ground/page';
import { perStore } from '../ground/state';
import { showCustomAlert } from '../shell/dialogs';
import { label, spoken, text } from '../shell/dictionary';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';
import { generateNonConformancePDF } from './complaint-letter';
import type { GoodsReceipt, ReturnHandling } from './receipt-record';
import { executeFinalCartSave } from './receipt-saving';

const DIALOG = 'nc-merci-modal';

/** Asks what happens to a non-compliant delivery before it is saved. */
export const returnDialog: Sheet = {
  id: DIALOG,
  heading: html`⚠️ ${label('nc_merci_titolo_testo')}`,
  close: closeNcMerciModal,
  content: html`
    <p>${label('nc_merci_desc')}</p>
    <label class="field">
      ${label('nc_merci_lbl_esito')}
      <select id="nc-merci-azione">
        <option value="MERCE NON ACCETTATA" data-i18n="nc_merci_opt_non_accettata"></option>
        <option value="MERCE ACCETTATA CON RISERVE" data-i18n="nc_merci_opt_riserve"></option>
        <option value="MERCE ACCETTATA IN PARTE" data-i18n="nc_merci_opt_parziale"></option>
      </select>
    </label>
    <label class="field">
      ${label('nc_merci_lbl_note')}
      <textarea id="nc-merci-note" data-i18n-placeholder="nc_merci_ph_note"></textarea>
    </label>
    <label class="switch">
      <span>📧 ${label('nc_merci_chk_segnalato_testo')}</span>
      <input id="nc-merci-segnalato" type="checkbox" />
    </label>
    <label class="switch">
      <span>📝 ${label('nc_merci_chk_ddt_testo')}</span>
      <input id="nc-merci-ddt" type="checkbox" />
    </label>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${closeNcMerciModal}>${label('sys_modal_annulla')}</button>
      <button type="button" class="btn" @click=${confirmAndSaveNcMerci}>${label('nc_merci_btn_conferma')}</button>
    </div>
  `,
};

/** The delivery that is saved when the user confirms the dialog. */
export const PENDING_CART_PAYLOAD = perStore<GoodsReceipt | null>(() => null);

export function askForHandling(receipt: GoodsReceipt) {
  PENDING_CART_PAYLOAD.value = receipt;
  // Remove the notes and ticks of the previous delivery.
  emptyFields(element(DIALOG)!, ['nc-merci-azione']);
  field('nc-merci-segnalato').checked = true;
  openSheet(DIALOG, 'nc-merci-azione');
}

/** Closes the dialog without saving. The delivery stays in the form, where the user can correct it. */
export function closeNcMerciModal() {
  PENDING_CART_PAYLOAD.value = null;
  closeSheet(DIALOG);
}

export async function confirmAndSaveNcMerci() {
  const gestione_reso: ReturnHandling = {
    azione: field('nc-merci-azione').value as ReturnHandling['azione'],
    motivazione: field('nc-merci-note').value.trim(),
    segnalato_fornitore: field('nc-merci-segnalato').checked,
    annotato_su_ddt: field('nc-merci-ddt').checked,
  };
  if (!gestione_reso.motivazione) return showCustomAlert(noteMissing(), text('js_attenzione'));
  const held = PENDING_CART_PAYLOAD.value;
  if (!held) return;
  closeNcMerciModal();
  const receipt = { ...held, gestione_reso, esito_globale: `NON CONFORME - ${gestione_reso.azione}` };
  const saved = await executeFinalCartSave(receipt);
  // Send no letter about a delivery that was not saved.
  if (saved && gestione_reso.segnalato_fornitore) await generateNonConformancePDF(receipt);
}

const noteMissing = () =>
  spoken(
    html`Inserisci le note di dettaglio per giustificare la non-conformità.`,
    html`Enter the details that explain the non-conformity.`,
  );
