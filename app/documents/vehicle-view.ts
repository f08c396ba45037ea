/*
 * Lists a vehicle's papers with their expiry days, and uploads or deletes them.
 * `loadMezzoDocsList` reads the archive of a store, which here stands for the vehicle, and gives
 * `row` a delete action if the user may delete. `uploadMezzoDocument` checks the form and passes
 * the file to `upload`, and `deleteMezzoDoc` asks before it removes a paper. Success is announced
 * only if `upload` reports that the paper was filed.
 */
import { html, nothing } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { field } from '../ground/page';
import { may } from '../ground/rights';
import { state, workingStore } from '../ground/state';
import { LAST_DAY, OLDEST_DAY } from '../register/period';
import { dateText } from '../shell/dates';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spokenLabel, text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { fileLink, latestFirst, showList } from './listing';
import { type Paper, removePaper, vehiclePapers } from './paper-record';
import { upload } from './paper-upload';

/** The papers of a van: registration, insurance, certificates. */
export const vehicleTab = listThenForm({
  list: html`<div id="mezzo-docs-list"></div>`,
  add: spokenLabel('Carica Documento', 'Upload Document'),
  form: html`
    <form id="mezzo-admin-panel" class="card stack" novalidate @submit=${uploadMezzoDocument}>
      <h3>➕ ${label('doc_mezzo_carica_testo')}</h3>
      <label class="field">
        ${spokenLabel('Nome Documento', 'Document Name')}
        <input id="mezzo-doc-name" type="text" autocomplete="off" data-i18n-placeholder="doc_mezzo_ph_nome" />
      </label>
      <label class="field">
        ${label('doc_mezzo_scadenza')}
        <input id="mezzo-doc-expiry" type="date" min=${OLDEST_DAY} max=${LAST_DAY} />
      </label>
      <label class="field">
        ${label('js_doc')}
        <input id="mezzo-doc-file" type="file" accept="image/*,application/pdf" />
      </label>
      <button id="btn-upload-mezzo" type="submit" class="btn">💾 ${label('doc_mezzo_btn_salva_testo')}</button>
    </form>
  `,
});

/** Shows a vehicle's papers. */
export function loadMezzoDocsList(store = workingStore()) {
  if (!store) return;
  // Checked once for the whole list, so a change of rights shows when the list is loaded again.
  const mayDelete = may('deleteVehiclePapers');
  showList({
    place: 'mezzo-docs-list',
    from: vehiclePapers(store).papers,
    order: latestFirst,
    // Without the right, the expression is false and the row gets no button. Otherwise it is a
    // function that keeps this list's `store`, so a later click deletes from the vehicle whose
    // papers are shown.
    row: (paper) => row(paper, mayDelete && (() => deleteMezzoDoc(store, paper.id, paper.file_path))),
    reading: text('js_caricamento_doc_mezzo'),
    none: text('js_nessun_doc_mezzo'),
  });
}

/**
 * `remove` is called without arguments, as the caller has already bound the vehicle, the paper and
 * its path. The expiry is optional, and a paper without one gets a muted note instead of a date.
 */
const row = ({ nome, scadenza, file_url }: Paper, remove: false | (() => void)) => html`
  <li class="paper">
    <span class="push">
      <strong>${nome}</strong>
      ${
        scadenza
          ? html`<span>${text('js_scadenza_lbl')} <b>${dateText(scadenza)}</b></span>`
          : html`<span class="muted small">${text('js_nessuna_scadenza')}</span>`
      }
    </span>
    ${fileLink(file_url, nome)} ${remove ? rowButton('🗑️', text('js_elimina_btn'), nome, remove) : nothing}
  </li>
`;

export async function uploadMezzoDocument() {
  const store = state.currentDocLocale;
  const nome = field('mezzo-doc-name').value.trim();
  // An empty date input gives an empty string, which is stored as null to mean that the paper does
  // not expire.
  const scadenza = field('mezzo-doc-expiry').value || null;
  const file = field('mezzo-doc-file').files?.[0];
  // The checks run in this order and stop at the first problem, so the user sees one message at a
  // time. Nothing is sent until all three have passed.
  if (!store) return showCustomAlert(text('js_err_locale_non_id'), text('js_errore'));
  if (!nome) return showCustomAlert(text('js_inserisci_nome_doc_mezzo'), text('js_attenzione'));
  if (!file) return showCustomAlert(text('js_seleziona_file_pdf_foto'), text('js_attenzione'));
  // Leaves out the last argument, so a failed upload is reported with the default text of
  // `upload`.
  const filed = await upload(vehiclePapers(store), file, { nome, scadenza }, 'btn-upload-mezzo');
  if (filed) await showCustomAlert(html`✅ ${text('js_doc_mezzo_salvato_ok')}`, text('js_completato'));
}

/**
 * The store is an argument and is not read from the state, so it stays the same while the user
 * answers the question.
 */
export async function deleteMezzoDoc(store: string, id: string, path?: string) {
  if (!(await showCustomConfirm(text('js_conferma_elimina_doc_mezzo'), text('js_conferma'), '🗑️'))) return;
  // Only the deletion runs inside `save`. A refusal in the dialog has already returned by then and
  // is not reported as a failure.
  await save({
    write: () => removePaper(vehiclePapers(store), id, path),
    failed: (error) => showFailure(text('js_errore_eliminazione'), error),
  });
}
