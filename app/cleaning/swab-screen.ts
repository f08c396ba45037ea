import { html } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { emptyFields, field, show } from '../ground/page';
import { openStore, whenStoreIsLeft } from '../ground/state';
import { dayFilter } from '../register/filters';
import { LAST_DAY, OLDEST_DAY } from '../register/period';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { label, text } from '../shell/dictionary';
import { saveForm } from '../shell/saving';
import { focusNextOnEnter } from '../shell/typing';
import { initTamponiUI, loadTamponiHistory } from './swab-history';
import { addSwab, type SwabRecord, storeReport } from './swab-record';

/** The screen for a store's laboratory results. */
export const swabScreen = html`
  <p class="muted">${label('lab_descrizione')}</p>
  ${listThenForm({
    list: html`
      <header class="toolbar">
        <h2 class="push">${label('lab_storico')}</h2>
        <button type="button" class="btn btn-quiet" @click=${initTamponiUI}>🔄 ${label('lab_aggiorna')}</button>
      </header>
      <div class="filters">
        ${dayFilter('tamp-filter-start', label('reg_da'), loadTamponiHistory)}
        ${dayFilter('tamp-filter-end', label('reg_a'), loadTamponiHistory)}
      </div>
      <div id="tamp-list"></div>
    `,
    add: label('lab_nuova_registrazione'),
    form: html`
      <form class="card stack" data-needs-server="false" @keydown=${focusNextOnEnter} @submit=${saveTampone}>
        <h2>${label('lab_nuova_registrazione')}</h2>
        <label class="field">
          ${label('lab_lbl_data')}
          <input id="tamp-data" type="date" min=${OLDEST_DAY} max=${LAST_DAY} />
        </label>
        <label class="field">
          ${label('lab_lbl_tipo')}
          <select id="tamp-tipo">
            <option value="Tampone Superficiale" data-i18n="lab_opt_tampone"></option>
            <option value="Campione Alimento" data-i18n="lab_opt_campione"></option>
            <option value="Analisi Acqua / Ghiaccio" data-i18n="lab_opt_acqua"></option>
          </select>
        </label>
        <label class="field">
          ${label('lab_lbl_punto')}
          <input id="tamp-punto" type="text" autocomplete="off" data-i18n-placeholder="lab_ph_punto" />
        </label>
        <label class="field">
          ${label('lab_lbl_esito')}
          <select id="tamp-esito" @change=${toggleTamponeAzioni}>
            <option value="CONFORME" data-i18n="lab_opt_conforme"></option>
            <option value="NON CONFORME" data-i18n="lab_opt_non_conforme"></option>
          </select>
        </label>
        <label id="tamp-azione-box" class="field hidden">
          ${label('lab_lbl_azione')}
          <textarea id="tamp-azione" data-i18n-placeholder="lab_ph_azione"></textarea>
        </label>
        <label class="field">
          ${label('lab_lbl_referto')}
          <input id="tamp-file" type="file" accept="image/*,application/pdf" @change=${updateNeedsServer} />
        </label>
        <button id="btn-save-tampone" type="submit" class="btn">💾 ${label('lab_btn_salva')}</button>
      </form>
    `,
  })}
`;

/** Shows the field for the corrective action if the result is not compliant. Otherwise, hides and empties it. */
export function toggleTamponeAzioni() {
  const isOut = field('tamp-esito').value === 'NON CONFORME';
  show('tamp-azione-box', isOut);
  if (!isOut) field('tamp-azione').value = '';
}

/** A result can be saved offline, but a laboratory report can only be uploaded with a network. */
function updateNeedsServer() {
  const file = field('tamp-file');
  file.form!.dataset.needsServer = String(Boolean(file.files?.length));
}

/** Saves a result with the laboratory's report, if there is one. */
export async function saveTampone() {
  const store = openStore();
  if (!store) return showCustomAlert(text('js_tamp_err_locale'), text('js_errore'));
  const result = {
    locale: store,
    data_prelievo: field('tamp-data').value,
    tipo_analisi: field('tamp-tipo').value,
    punto_prelievo: field('tamp-punto').value,
    esito: field('tamp-esito').value as SwabRecord['esito'],
    azione_correttiva: field('tamp-azione').value,
  };
  const report = field('tamp-file').files?.[0];
  if (!result.data_prelievo || !result.punto_prelievo)
    return showCustomAlert(text('js_tamp_err_dati'), text('js_tamp_dati_mancanti'));
  if (result.esito === 'NON CONFORME' && !result.azione_correttiva.trim())
    return showCustomAlert(text('js_tamp_err_azione'), text('js_tamp_azione_richiesta'), '🚨');

  const saved = await saveForm('btn-save-tampone', {
    says: text('js_tamp_salvataggio'),
    prepare: async (progress) => (report ? storeReport(store, report, progress) : null),
    write: (file_url) => addSwab({ ...result, file_url }),
    empty: emptyForm,
    failed: (error) => showFailure(text('js_tamp_err_salvataggio'), error, text('js_errore'), '❌'),
  });
  if (!saved) return;
  showCustomAlert(text('js_tamp_salvato_ok'), text('js_tamp_salvato'), '✅');
}

/** Empties the form except for the kind of analysis, since the next result often has the same. */
function emptyForm() {
  emptyFields(field('tamp-data').form!, ['tamp-tipo']);
  updateNeedsServer();
  toggleTamponeAzioni();
}

/** Empties the form when the user leaves the store: input for one store must not be saved in the next. */
export const clearSwabOnLeave = () => whenStoreIsLeft(emptyForm);
