import { html, nothing, render } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { fileAddress } from '../ground/files';
import { element, emptyFields, field } from '../ground/page';
import { may } from '../ground/rights';
import { showCustomAlert, showCustomConfirm } from '../shell/dialogs';
import { label, spoken, type TextKey, text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { rowButton } from '../shell/row-button';
import { saveForm } from '../shell/saving';
import { focusNextOnEnter } from '../shell/typing';
import { knownDate } from './cylinder-texts';
import { gasStore } from './gas-store';
import { beginMaintenance, deleteFiled, fileMaintenance, type ListedMaintenance } from './maintenance-record';
import { saveFromDialog } from './save-from-dialog';

/** Kinds of maintenance: the stored text, and the one on the screen. */
const WORK: [stored: string, name: TextKey][] = [
  ['Sanificazione Tubazioni (Spillatura)', 'gas_opt_int_1'],
  ['Taratura Riduttori di Pressione', 'gas_opt_int_2'],
  ['Sostituzione Guarnizioni/Raccordi', 'gas_opt_int_3'],
  ['Ispezione Periodica Impianto', 'gas_opt_int_4'],
];

/** The technicians' receipts, and the form for a new one. */
export const maintenance = listThenForm({
  list: html`<div id="gas-maintenance"></div>`,
  form: html`
    <form class="card stack" novalidate @submit=${saveGasManutenzione}>
      <h2>${label('gas_titolo_carica_ricevuta_testo')}</h2>
      <label class="field">
        ${label('gas_lbl_tipo_intervento')}
        <select id="gas-man-tipo">${WORK.map(([stored, name]) => html`<option value=${stored} data-i18n=${name}></option>`)}</select>
      </label>
      <input
        id="gas-man-ditta"
        type="text"
        autocomplete="off"
        data-i18n-placeholder="gas_ph_ditta"
        data-i18n-label="gas_ph_ditta"
        @keydown=${focusNextOnEnter}
      />
      <input id="gas-man-file" type="file" accept="image/*,application/pdf" data-i18n-label="js_doc" />
      <button id="btn-save-gas-man" type="submit" class="btn">💾 ${label('gas_btn_carica_doc_testo')}</button>
    </form>
  `,
  add: label('gas_titolo_carica_ricevuta_testo'),
});

export const showMaintenance = (filed: ListedMaintenance[]) =>
  render(listed(filed, row, text('js_gas_nessuna_man_archivio')), element('gas-maintenance')!);

function row({ id, tipo_intervento, ditta, timestamp, file_url, file_path }: ListedMaintenance) {
  const address = fileAddress(file_url);
  return html`
    <li class="with-buttons">
      <div class="line-text">
        <strong>🛠️ ${tipo_intervento}</strong>
        <p>${spoken('Ditta:', 'Contractor:')} ${ditta}</p>
        <p class="muted small">${text('js_data_lbl')} ${knownDate(timestamp)}</p>
      </div>
      ${address ? html`<a class="btn btn-quiet" href=${address} target="_blank" rel="noopener">${text('js_apri_btn')}</a>` : nothing}
      ${
        may('managePapers')
          ? rowButton('🗑️', spoken('Elimina', 'Delete'), tipo_intervento, () =>
              deleteGasDoc('gas_manutenzioni', id, file_path),
            )
          : nothing
      }
    </li>
  `;
}

/** Saves a technician's receipt. */
export async function saveGasManutenzione() {
  const store = gasStore.value;
  const company = field('gas-man-ditta').value.trim();
  if (!company) return showCustomAlert(text('js_gas_err_ditta_man'), text('js_attenzione'));
  if (!store) return;
  const kind = field('gas-man-tipo').value;
  const file = field('gas-man-file').files?.[0];
  const filed = await saveForm('btn-save-gas-man', {
    says: text('js_caricamento'),
    prepare: () => beginMaintenance(store.name, file),
    write: (begun) => fileMaintenance(store.name, begun, kind, company),
    empty: (form) => emptyFields(form, ['gas-man-tipo']),
  });
  if (!filed) return;
  await showCustomAlert(html`✅ ${text('js_gas_manutenzione_ok')}`, text('js_successo'));
}

/** Deletes a record and its file after a confirmation. */
export async function deleteGasDoc(collection: string, id: string, path?: string | null) {
  const store = gasStore.value;
  if (!store) return;
  const question = text('js_sic_conf_elimina_loc');
  if (!(await showCustomConfirm(question, text('js_conferma_eliminazione_tit'), '🗑️'))) return;
  await saveFromDialog({ write: () => deleteFiled(store.name, collection, id, path) });
}
