import { doc } from 'firebase/firestore';
import { html } from 'lit-html';
import { operations } from '../../ground/operations';
import { field, write } from '../../ground/page';
import { readSoon } from '../../ground/reading';
import { openStore } from '../../ground/state';
import { isSaved } from '../../ground/writing';
import { operatorName } from '../../register/register-record';
import { whileButtonWorks } from '../../shell/busy-button';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { label, text } from '../../shell/dictionary';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { type BuffetAction, exposuresOf, type Withdrawal, writeWithdrawal } from './exposure';

const DIALOG = 'buffet-close-modal';

export const withdrawalDialog: Sheet = {
  id: DIALOG,
  heading: html`🛑 ${label('buffet_modale_titolo')}`,
  content: html`
    <p id="buffet-close-product"></p>
    <label class="field">
      ${label('buffet_modale_azione')}
      <select id="buffet-close-action">
        <option value="SMALTITO (Food Waste)" data-i18n="buffet_opt_smaltito"></option>
        <option value="ABBATTUTO E CONSERVATO" data-i18n="buffet_opt_abbattuto"></option>
        <option value="RESO IN FRIGO (Entro limiti)" data-i18n="buffet_opt_reso"></option>
      </select>
    </label>
    <label class="field">
      ${label('buffet_modale_note')}
      <input id="buffet-close-note" type="text" autocomplete="off" data-i18n-placeholder="buffet_ph_note" />
    </label>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => closeSheet(DIALOG)}>${label('buffet_btn_annulla')}</button>
      <button id="btn-confirm-buffet" type="button" class="btn" @click=${confirmCloseBuffet}>
        ${label('buffet_btn_ritira')}
      </button>
    </div>
  `,
};

/** The exposure that the dialog is about. */
let asked = '';

export function openCloseBuffetModal(exposure: string, product: string) {
  asked = exposure;
  write('buffet-close-product', `Prodotto: ${product}`);
  field('buffet-close-note').value = '';
  openSheet(DIALOG, 'buffet-close-action');
}

export function confirmCloseBuffet() {
  const store = openStore();
  if (!store) return;
  const id = asked;
  const closing = {
    timestamp_fine: Date.now(),
    operatore_chiusura: operatorName(),
    azione_reso: field('buffet-close-action').value as BuffetAction,
    note_chiusura: field('buffet-close-note').value.trim(),
  };
  whileButtonWorks('btn-confirm-buffet', 'Salvataggio...', () => withdraw(store, id, closing).catch(failed));
}

async function withdraw(store: string, id: string, closing: Withdrawal) {
  const exposure = (await readSoon(doc(exposuresOf(store), id))).data();
  if (!exposure) throw new Error("l'esposizione non esiste più.");
  // The list may be old: what a colleague has withdrawn stands in the register once, as the colleague said.
  const isNews = exposure.stato === 'IN_CORSO';
  if (isNews && !(await isSaved(writeWithdrawal(id, exposure, closing), failed))) return;
  if (asked === id) closeSheet(DIALOG);
  operations.loadActiveBuffets();
  if (isNews) await showCustomAlert(html`Buffet ritirato e salvato a registro.`, 'Completato', '✅');
  else
    await showCustomAlert(
      html`${exposure.prodotto}: già ritirato da ${exposure.operatore_chiusura}.`,
      'Già Ritirato',
      'ℹ️',
    );
}

const failed = (error: Error) => showFailure('Errore chiusura buffet: ', error, text('js_errore'), '❌');
