import { html } from 'lit-html';
import { storeNow } from '../../ground/clock';
import { element, emptyFields, field, write } from '../../ground/page';
import { openStore } from '../../ground/state';
import { operatorName } from '../../register/register-record';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { label, spoken, text } from '../../shell/dictionary';
import { save } from '../../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { addWithdrawal, type BuffetAction, readExposure } from './exposure-record';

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

/** The ID of the buffet product that the dialog withdraws. */
let asked = '';

/**
 * Opens the withdrawal dialog. Disposal is preselected for a product that was out too long, otherwise the last choice.
 */
export function openCloseBuffetModal(exposure: string, product: string, isTooLong = false) {
  asked = exposure;
  write('buffet-close-product', `${spoken('Prodotto', 'Product')}: ${product}`);
  emptyFields(element(DIALOG)!, isTooLong ? [] : ['buffet-close-action']);
  openSheet(DIALOG, 'buffet-close-action');
}

export async function confirmCloseBuffet() {
  const store = openStore();
  if (!store) return;
  const id = asked;
  const closing = {
    timestamp_fine: storeNow().getTime(),
    operatore_chiusura: operatorName(),
    azione_reso: field('buffet-close-action').value as BuffetAction,
    note_chiusura: field('buffet-close-note').value.trim(),
  };
  let before: Awaited<ReturnType<typeof readExposure>>;
  const done = await save({
    button: 'btn-confirm-buffet',
    async prepare() {
      before = await readExposure(store, id);
      if (!before) throw new Error(spoken("l'esposizione non esiste più.", 'it is no longer on the list.'));
    },
    // The dialog may be outdated: if a colleague has already withdrawn the product, save nothing.
    write: async () => before!.stato === 'IN_CORSO' && addWithdrawal(id, before!, closing),
    failed: (error) =>
      showFailure(
        spoken('Errore chiusura buffet: ', 'Could not remove it: '),
        error,
        text('js_errore'),
        '❌',
      ),
  });
  if (!done) return;
  if (asked === id) closeSheet(DIALOG);
  if (before!.stato === 'IN_CORSO')
    await showCustomAlert(
      spoken(
        html`Buffet ritirato e salvato a registro.`,
        html`Removed from the buffet and saved to the register.`,
      ),
      spoken('Completato', 'Completed'),
      '✅',
    );
  else
    await showCustomAlert(
      spoken(
        html`${before!.prodotto}: già ritirato da ${before!.operatore_chiusura}.`,
        html`${before!.prodotto}: already removed by ${before!.operatore_chiusura}.`,
      ),
      spoken('Già Ritirato', 'Already Removed'),
      'ℹ️',
    );
}
