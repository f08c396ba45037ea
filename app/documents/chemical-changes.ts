/*
 * Takes a new product, its pictograms and an optional safety data sheet, and also replaces or
 * deletes what the store's catalogue already holds. The store comes from the shared state and is
 * read before the first wait, so the change reaches the store that was open when the user acted.
 * Uploads come first and records second, because a record needs the address and path of its stored
 * file. Replacing a sheet takes two steps: triggerSDSUpload notes the product and opens the hidden
 * file input, then sheetChosen handles the chosen file.
 */
import { html } from 'lit-html';
import { field } from '../ground/page';
import { state } from '../ground/state';
import { showCustomAlert, showCustomConfirm, showFailure, whileBusy } from '../shell/dialogs';
import { label, richText, spokenLabel, text } from '../shell/dictionary';
import { isMistyped } from '../shell/mistyped';
import { save, saveForm } from '../shell/saving';
import { focusNextOnEnter } from '../shell/typing';
import { addChemical, removeChemical, replaceSheet, storeSheet } from './chemical-record';
import { forEachPictogram } from './pictograms';

/**
 * Name in the form data, ID of the input, and key of its caption. The names must match those that
 * saveSDSProduct reads: a name missing from the form would be saved as empty text.
 */
const TEXTS = [
  ['cod_interno', 'sds-cod-int', 'doc_sds_ph_codint'],
  ['nome', 'sds-nome', 'doc_sds_ph_nome'],
  ['cod_casa', 'sds-cod-casa', 'doc_sds_ph_codcasa'],
  ['cod_ufi', 'sds-cod-ufi', 'doc_sds_ph_codufi'],
  ['ubicazione', 'sds-ubicazione', 'doc_sds_ph_ubic'],
  ['formato_pezzo', 'sds-formato', 'doc_sds_ph_formato'],
] as const;

/** The form that adds a product to the store's own catalogue. */
export const chemicalForm = html`
  <form id="sds-master-panel" class="card stack hidden" novalidate @keydown=${focusNextOnEnter} @submit=${saveSDSProduct}>
    <h3>➕ ${label('doc_sds_add_prod_testo')}</h3>
    <div class="fields">
      ${TEXTS.map(
        ([name, id, caption]) => html`
          <label class="field">${label(caption)} <input id=${id} name=${name} type="text" autocomplete="off" /></label>
        `,
      )}
      <label class="field">
        ${label('doc_sds_ph_scorta')}
        <input id="sds-scorta" name="scorta_max" type="text" autocomplete="off" inputmode="decimal" />
      </label>
    </div>
    <fieldset class="stack">
      <legend class="small">${label('doc_sds_ghs')}</legend>
      <div class="pictogram-choice">
        ${forEachPictogram((id, shown) => html`<label><input type="checkbox" class="pitt-check" value=${id} /> ${shown}</label>`)}
      </div>
    </fieldset>
    <label class="field">
      ${spokenLabel('Scheda di sicurezza (PDF)', 'Safety data sheet (PDF)')}
      <input id="sds-file" type="file" accept="application/pdf" />
    </label>
    <button id="btn-save-sds" type="submit" class="btn"><span class="sign">➕</span> ${label('doc_sds_btn_registra_testo')}</button>
  </form>
  <input id="hidden-sds-upload" type="file" accept="application/pdf" class="hidden" @change=${sheetChosen} />
`;

/**
 * Must stay a function declaration, like sheetChosen: the template above refers to both while the
 * module loads, before a constant defined here would have its value.
 */
export async function saveSDSProduct() {
  const store = state.currentDocLocale;
  if (!store) return;
  const form = field<HTMLFormElement>('sds-master-panel');
  // The checkboxes and the file input have no name, so the form data lacks them: they are read
  // from the page instead.
  const typed = new FormData(form);
  // Trimming makes a name of mere spaces count as missing in the check below.
  const textOf = (name: string) => String(typed.get(name) ?? '').trim();
  const product = {
    nome: textOf('nome'),
    cod_interno: textOf('cod_interno'),
    cod_casa: textOf('cod_casa'),
    cod_ufi: textOf('cod_ufi'),
    ubicazione: textOf('ubicazione'),
    formato_pezzo: textOf('formato_pezzo'),
    scorta_max: textOf('scorta_max'),
    pittogrammi: [...form.querySelectorAll<HTMLInputElement>('.pitt-check:checked')].map(
      ({ value }) => value,
    ),
  };
  const sheet = field('sds-file').files?.[0];
  if (isMistyped('sds-scorta')) return;
  if (!product.nome) return showCustomAlert(text('js_nome_prod_obbl'), text('js_dati_mancanti'));
  const saved = await saveForm('btn-save-sds', {
    says: `⏳ ${text('js_creazione')}`,
    // Without a sheet, both file fields are written as null, so the record has the same fields
    // either way.
    prepare: async (progress) =>
      sheet ? storeSheet(store, sheet, progress) : { file_url: null, file_path: null },
    write: (stored) => addChemical(store, { ...product, ...stored }),
  });
  if (saved) await showCustomAlert(html`✅ ${text('js_prod_aggiunto_cat')}`, text('js_successo'));
}

/** Deletes a product from the store's catalogue. Other stores may use this catalogue, too. */
export async function deleteSDSProduct(id: string, path?: string | null) {
  const store = state.currentDocLocale;
  if (!store) return;
  if (!(await showCustomConfirm(richText('js_elimina_def_sds'), text('js_eliminazione_globale'), '🗑️')))
    return;
  await save({ write: () => removeChemical(store, id, path) });
}

/** The product for which the user is choosing a safety data sheet, and the path of its current sheet. */
export let currentSdsUploadId: string | null = null;
export let currentSdsOldPath: string | null = null;

/**
 * One hidden input serves the rows of the list, so the product must be noted before the click
 * opens the file dialog.
 */
export function triggerSDSUpload(id: string, path: string | null) {
  currentSdsUploadId = id;
  currentSdsOldPath = path;
  field('hidden-sds-upload').click();
}

async function sheetChosen() {
  const chooser = field('hidden-sds-upload');
  const [store, id, sheet] = [state.currentDocLocale, currentSdsUploadId, chooser.files?.[0]];
  // Clear the input after taking the file from it: choosing the same file again would otherwise
  // raise no change event.
  chooser.value = '';
  currentSdsUploadId = currentSdsOldPath = null;
  if (!store || !id || !sheet) return;
  const share = document.createElement('b');
  // The dialog holds this very element, so new text in it shows the progress without another
  // rendering: 0.756 becomes "75%". The path of the old file comes from the record itself, inside
  // replaceSheet.
  const replacing = storeSheet(store, sheet, (sent) => {
    share.textContent = `${Math.floor(sent * 100)}%`;
  }).then((stored) => replaceSheet(store, id, stored));
  try {
    await whileBusy(replacing, html`${text('js_caricamento_pdf_sds')} ${share}`, text('js_elaborazione'));
    await showCustomAlert(text('js_pdf_sds_agg_ok'), text('js_completato'), '✅');
  } catch (error) {
    await showFailure(text('js_err_upload_sds'), error);
  }
}
