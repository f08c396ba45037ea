import { html, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { auth } from '../../ground/cloud';
import { emptyFields, field } from '../../ground/page';
import { openStore } from '../../ground/state';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { type TextKey, text } from '../../shell/dictionary';
import { inField, storePhoto } from '../../shell/photo-storage';
import { saveForm } from '../../shell/saving';
import { focusNextOnEnter } from '../../shell/typing';
import { history, loadLegionellaLogs } from './history';
import { addEntry, newEntry } from './legionella-record';

/** The kinds of legionella documents, with the texts that are stored. */
const KINDS: [stored: string, name: TextKey][] = [
  ['Referto Analisi ASL / Laboratorio', 'js_opt_referto'],
  ['Shock Termico Impianto (Ipertermia)', 'js_opt_ipertermia'],
  ['Shock Chimico (Iperclorazione)', 'js_opt_ipercloro'],
  ['Altro Intervento Straordinario', 'js_opt_altro_int'],
];

export function renderLegionellaDocsUI(place: HTMLElement) {
  render(keyed(Symbol(), tab()), place);
  loadLegionellaLogs('documento');
}

const tab = () => html`
  <div class="managed">
    <div class="managed-form">
      <form class="card stack" @submit=${saveLegionellaDoc}>
        <header>
          <h2>${text('js_reg_analisi_shock')}</h2>
          <p class="muted small">${text('js_reg_analisi_desc')}</p>
        </header>
        <label class="field">
          <span>${text('js_tipo_doc_int')}</span>
          <select id="leg-doc-type">
            ${KINDS.map(([stored, name]) => html`<option value=${stored}>${text(name)}</option>`)}
          </select>
        </label>
        <label class="field">
          <span>${text('js_esito_breve')}</span>
          <input id="leg-doc-esito" type="text" autocomplete="off" placeholder=${text('js_esito_breve_ph')} @keydown=${focusNextOnEnter} />
        </label>
        <label class="field">
          <span>${text('js_allega_referto')}</span>
          <input id="leg-doc-file" type="file" accept="image/*,application/pdf" />
        </label>
        <button id="btn-save-leg-doc" type="submit" class="btn">${text('js_salva_registro')}</button>
      </form>
    </div>
    ${history('documento')}
  </div>
`;

/** Saves a laboratory report or a treatment with its document. */
export async function saveLegionellaDoc() {
  const store = openStore();
  if (!store || !auth.currentUser) return;
  const doc_type = field('leg-doc-type').value;
  const outcome = field('leg-doc-esito');
  const chosen = field('leg-doc-file');
  const esito = outcome.value.trim();
  const file = chosen.files?.[0];
  if (!esito) return showCustomAlert(text('js_ins_esito_breve'), text('js_attenzione'));
  const record = newEntry(store);
  const saved = await saveForm('btn-save-leg-doc', {
    says: `⏳ ${text('js_caricamento_upload')}`,
    prepare: async () => {
      if (!file) return { file_url: null, file_path: null };
      const file_path = `locali/${store}/legionella/${Date.now()}_${file.name}`;
      return { file_path, file_url: await storePhoto(file, file_path, [inField(record, 'file_url')]) };
    },
    write: (stored) =>
      addEntry(
        store,
        { tipo: 'documento', doc_type, esito, ...stored },
        {
          esito: text('js_referto_shock'),
          macchinario: text('js_reg_leg_asl'),
          azione: `${doc_type}: ${esito}`,
        },
        record,
      ),
    // Keep the chosen kind: the next document is often of the same kind.
    empty: (form) => emptyFields(form, ['leg-doc-type']),
    failed: (error) => showFailure(text('js_errore_salvataggio'), error),
  });
  if (saved) await showCustomAlert(text('js_doc_salvato_fascicolo'), text('js_successo'));
}
