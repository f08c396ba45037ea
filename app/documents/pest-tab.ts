/*
 * Shows a store's pest control visits with the section for its trap map, and lets users record and
 * delete visits. `pestTab` holds the markup, and `showPestControl` loads the data of the store it
 * is given, with `row` drawing each visit. Submitting the form goes through `savePestControl` to
 * `savePestIntervento`, which prepares an optional photo before it writes the record. Saving and
 * deleting take their store from `state.currentDocLocale` when they start, and do nothing if there
 * is none.
 */
import { html, nothing } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { emptyFields, field } from '../ground/page';
import type { Listed } from '../ground/reading';
import { may } from '../ground/rights';
import { state } from '../ground/state';
import { LAST_DAY, OLDEST_DAY } from '../register/period';
import { dateText } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { label, spokenLabel, type TextKey, text } from '../shell/dictionary';
import { inField, storePhoto } from '../shell/photo-storage';
import { compressImageFile } from '../shell/pictures';
import { rowButton } from '../shell/row-button';
import { saveForm } from '../shell/saving';
import { focusNextOnEnter } from '../shell/typing';
import { fileLink, latestFirst, showList } from './listing';
import { removeWithPassword } from './password-removal';
import { openPestMapModal, showTrapMap } from './pest-map';
import {
  addPestCheck,
  isNegative,
  newPestCheck,
  type PestCheck,
  pestChecksOf,
  removePestCheck,
} from './pest-record';

/** The outcomes of a pest control visit, by their stored text. */
const OUTCOMES: Record<string, TextKey> = {
  'Negativo (Nessuna traccia)': 'doc_pest_esito_neg',
  'Positivo (Presenza rilevata)': 'doc_pest_esito_pos',
  'Manutenzione postazione': 'doc_pest_esito_manut',
};

/** The map of the pest traps, and the register of pest control visits. */
export const pestTab = listThenForm({
  list: html`
    <header class="toolbar paper-head">
      <h2 class="push">🗺️ ${label('js_planimetria_trappole')}</h2>
      <button id="btn-pest-map" type="button" class="btn btn-quiet sign-on-phone" @click=${openPestMapModal}>🔄 ${label('js_carica_aggiorna')}</button>
    </header>
    <div id="pest-map" class="toolbar"></div>
    <h2>🐀 ${label('js_registro_interventi')}</h2>
    <div id="pest-list"></div>
  `,
  add: spokenLabel('Nuova Rilevazione', 'New Check'),
  form: html`
    <form id="pest-admin-panel" class="card stack" novalidate @keydown=${focusNextOnEnter} @submit=${savePestControl}>
      <h3>➕ ${label('doc_pest_nuova_testo')}</h3>
      <label class="field">
        ${label('doc_pest_data')}
        <input id="pest-data" type="date" data-past min=${OLDEST_DAY} max=${LAST_DAY} />
      </label>
      <label class="field">
        ${label('doc_pest_tecnico')}
        <input id="pest-ditta" type="text" autocomplete="off" data-i18n-placeholder="doc_pest_ph_tecnico" />
      </label>
      <label class="field">
        ${label('doc_pest_tipo')}
        <input id="pest-tipo" type="text" autocomplete="off" data-i18n-placeholder="doc_pest_ph_tipo" />
      </label>
      <label class="field">
        ${label('doc_pest_esito')}
        <select id="pest-esito">
          ${Object.entries(OUTCOMES).map(([stored, name]) => html`<option value=${stored} data-i18n=${name}></option>`)}
        </select>
      </label>
      <label class="field">
        ${label('doc_pest_azioni')}
        <textarea id="pest-azioni" data-i18n-placeholder="doc_pest_ph_azioni"></textarea>
      </label>
      <label class="field">
        ${label('doc_pest_foto')}
        <input id="pest-foto" type="file" accept="image/*" />
      </label>
      <button id="btn-save-pest" type="submit" class="btn">💾 ${label('doc_pest_btn_salva_testo')}</button>
    </form>
  `,
});

/**
 * `pest-list` is an id in the markup of `pestTab`, so the two have to change together. The same
 * `store` goes to the map and to the list, which keeps both on one store.
 */
export function showPestControl(store: string) {
  showTrapMap(store);
  showList({
    place: 'pest-list',
    from: pestChecksOf(store),
    order: latestFirst,
    row,
    reading: text('doc_pest_loading'),
    none: text('js_nessun_intervento'),
    look: 'records',
  });
}

/**
 * Words and colour come from separate sources: `OUTCOMES` gives the words, while `isNegative`
 * alone chooses between `ok` and `bad`. A new outcome in the table therefore also needs a look at
 * `isNegative`.
 */
function row(check: Listed<PestCheck>) {
  const { id, data_intervento: day, ditta, esito, file_url, file_path } = check;
  // The key is the stored Italian text, not a translation. `Manutenzione postazione` finds
  // `doc_pest_esito_manut` and is shown in the dictionary's words, while a text outside the table
  // gives undefined and is shown just as it was stored.
  const outcome = OUTCOMES[esito];
  // Also names the visit for the file link and the delete button, so it needs a readable text even
  // when the day is empty.
  const name = `${day ? dateText(day) : text('js_nd')} - ${ditta}`;
  return html`
    <li class="paper ${isNegative(esito) ? 'ok' : 'bad'}">
      <span class="push"><strong>${name}</strong> <span>${outcome ? text(outcome) : esito}</span></span>
      ${fileLink(file_url, name, '📄', 'btn btn-quiet btn-icon')}
      ${may('managePapers') ? rowButton('🗑️', text('js_elimina_btn'), name, () => deletePestIntervento(id, file_path)) : nothing}
    </li>
  `;
}

/**
 * Returns the promise of the save, so that a caller can wait for its end.
 */
export function savePestControl() {
  return savePestIntervento();
}

/** Saves a visit. Day, technician and outcome stay in the form for the next visit. */
export async function savePestIntervento() {
  // Read once, before anything is awaited: the record, the photo's path and the write then all
  // belong to the same store, even if the user opens another one during the upload.
  const store = state.currentDocLocale;
  const [pest, notes, chosen] = [field('pest-tipo'), field('pest-azioni'), field('pest-foto')];
  // Copies the values before the save begins, so later typing does not change what is written.
  // Trimming makes a field of spaces count as empty in the check below.
  const check = {
    data_intervento: field('pest-data').value,
    ditta: field('pest-ditta').value.trim(),
    infestante: pest.value.trim(),
    esito: field('pest-esito').value,
    azione: notes.value.trim(),
  };
  const photo = chosen.files?.[0];
  if (!store) return;
  // Notes and photo are optional.
  if (!check.data_intervento || !check.ditta || !check.infestante)
    return showCustomAlert(text('js_compila_dati_pest'), text('js_attenzione'));
  // The reference is made before the save because two steps need it: `prepare` names it as the
  // place where the photo's address belongs, and `write` stores the visit under it.
  const record = newPestCheck(store);
  const saved = await saveForm('btn-save-pest', {
    says: text('js_salvataggio_corso'),
    // Without a photo, both file fields become null, so the record still has them. With one, the
    // path contains the milliseconds of the clock: at 5000, store `A` gets
    // `locali/A/pest_control/audit_5000.jpg`, and a later photo gets another name.
    prepare: async () => {
      if (!photo) return { file_url: null, file_path: null };
      const file_path = `locali/${store}/pest_control/audit_${Date.now()}.jpg`;
      const small = await compressImageFile(photo);
      return { file_path, file_url: await storePhoto(small, file_path, [inField(record, 'file_url')]) };
    },
    // `stored` is what `prepare` returned, so the two file fields join the typed ones in a single
    // record.
    write: (stored) => addPestCheck(store, record, { ...check, ...stored }),
    // These ids are the fields to keep; pest, notes and photo are not among them.
    empty: (form) => emptyFields(form, ['pest-data', 'pest-ditta', 'pest-esito']),
  });
  // A falsy result skips the message, so success is announced only after a completed save.
  if (saved) await showCustomAlert(html`✅ ${text('js_registrato_ok')}`, text('js_successo'));
}

/**
 * Hands the deletion over as a function, to be run by `removeWithPassword`. The store is fixed
 * before that, so the function still refers to the store that was open at the click.
 */
export function deletePestIntervento(id: string, path?: string | null) {
  const store = state.currentDocLocale;
  if (!store) return;
  return removeWithPassword(() => removePestCheck(store, id, path), {
    title: text('js_elimina_intervento'),
    question: text('js_pwd_elimina_reg'),
    success: text('js_intervento_eliminato'),
    failure: text('js_pwd_errata_rete'),
  });
}
