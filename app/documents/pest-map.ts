import { html, nothing, render } from 'lit-html';
import { fileAddress } from '../ground/files';
import { follow } from '../ground/listeners';
import { element, field, show } from '../ground/page';
import { may } from '../ground/rights';
import { state } from '../ground/state';
import { showCustomAlert } from '../shell/dialogs';
import { label, spokenLabel, text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';
import { removeWithPassword } from './password-removal';
import { removeTrapMap, replaceTrapMap, storeTrapMap, trapMapOf } from './pest-record';

const DIALOG = 'modal-pest-map';

export const trapMapDialog: Sheet = {
  id: DIALOG,
  needsServer: true,
  heading: html`🗺️ ${spokenLabel('Carica Planimetria', 'Upload Trap Map')}`,
  close: closePestMapModal,
  content: html`
    <p id="pest-map-hint" class="muted">
      ${spokenLabel(
        "Carica l'immagine o il PDF della mappa delle trappole fornite dalla ditta.",
        'Upload the picture or PDF of the trap map from your pest control contractor.',
      )}
    </p>
    <input id="pest-map-file" type="file" accept="image/*,application/pdf" aria-labelledby="pest-map-hint" />
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${closePestMapModal}>${label('sys_modal_annulla')}</button>
      <button id="btn-save-pest-map" type="button" class="btn" @click=${savePestMap}>
        <span id="pest-map-first">${label('js_salva')}</span>
        <span id="pest-map-again" class="hidden">💾 ${label('js_riprova')}</span>
      </button>
    </div>
  `,
};

export function openPestMapModal() {
  field('pest-map-file').value = '';
  offerRetry(false);
  openSheet(DIALOG);
}

function offerRetry(hasFailed: boolean) {
  show('pest-map-first', !hasFailed);
  show('pest-map-again', hasFailed);
}

export function closePestMapModal() {
  closeSheet(DIALOG);
}

export async function savePestMap() {
  const store = state.currentDocLocale;
  const map = field('pest-map-file').files?.[0];
  if (!store) return;
  if (!map) return showCustomAlert(text('js_seleziona_file_prima'), text('js_attenzione'));
  const saved = await save({
    button: 'btn-save-pest-map',
    says: `⏳ ${text('js_upload_corso')}`,
    prepare: (progress) => storeTrapMap(store, map, progress),
    write: (stored) => replaceTrapMap(store, stored),
  });
  if (!saved) return offerRetry(true);
  // Meanwhile, the user may have opened this dialog for another store.
  if (state.currentDocLocale === store) closePestMapModal();
  await showCustomAlert(html`✅ ${text('js_planimetria_ok')}`, text('js_ottimo'));
}

/** Shows the link to a store's trap map, and keeps it updated. */
export function showTrapMap(store: string) {
  const place = element('pest-map')!;
  render(nothing, place);
  follow('unsubPestMappa', trapMapOf(store), (found) => {
    const map = found.data();
    render(
      map
        ? html`
            <a class="btn btn-quiet push" href=${fileAddress(map.file_url) ?? nothing} target="_blank" rel="noopener">
              📄 ${text('js_vedi_mappa')}
            </a>
            ${may('managePapers') ? rowButton('🗑️', text('js_elimina_btn'), text('js_planimetria_trappole'), () => deletePestMap(map.file_path)) : nothing}
          `
        : html`<span class="muted">${text('js_nessuna_mappa')}</span>`,
      place,
    );
  });
}

export function deletePestMap(path: string) {
  const store = state.currentDocLocale;
  if (!store) return;
  return removeWithPassword(() => removeTrapMap(store, path), {
    title: text('js_elimina_planimetria'),
    question: text('js_pwd_conferma_elimina'),
    success: text('js_planimetria_eliminata'),
    failure: text('js_pwd_errata_conn'),
  });
}
