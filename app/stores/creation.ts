import { html } from 'lit-html';
import { field } from '../ground/page';
import type { StoreType } from '../ground/state';
import { whileButtonWorks } from '../shell/busy-button';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { label, spoken, spokenLabel, text } from '../shell/dictionary';
import { createStore } from './new-store-record';
import { loadAdminLocalesList } from './store-list';

/** The form that creates a store. */
export const creationForm = html`
  <form class="card stack" @submit=${addNewLocale}>
    <div class="fields">
      <label class="field">
        <span>${spokenLabel('Nuova unità', 'New store')}</span>
        <input id="new-locale-name" type="text" autocomplete="off" data-i18n-placeholder="opt_ph_nome_unita" />
      </label>
      <label class="field">
        ${label('opt_tipo')}
        <select id="new-locale-type">
          <option value="fisso" data-i18n="opt_sede_fissa"></option>
          <option value="mobile" data-i18n="opt_mezzo_mobile"></option>
          <option
            value="rooms"
            label="🛏️ Struttura Ricettiva (Rooms)"
            data-english-label="🛏️ Accommodation (Rooms)"
          ></option>
        </select>
      </label>
    </div>
    <p class="muted small">
      ${spokenLabel('Una sede fissa che non apre oggi va spenta in', 'A fixed location that does not open today: switch it off under')}
      ⚙️ «${label('opt_orari_turni_testo')}»${spokenLabel(', o i suoi controlli risultano persi.', ', or its checks count as missed.')}
    </p>
    <button id="btn-new-locale" type="submit" class="btn">
      <span class="sign">➕</span> ${label('opt_btn_crea_testo')}</button>
  </form>
`;

const KINDS: Record<StoreType, () => string> = {
  fisso: () => text('js_locale'),
  mobile: () => text('js_mezzo_mobile'),
  rooms: () => spoken('Struttura Ricettiva', 'Accommodation'),
};

/** Creates the store that the form describes. */
export async function addNewLocale() {
  const name = field('new-locale-name').value.trim();
  const type = field('new-locale-type').value as StoreType;
  if (!name) return showCustomAlert(text('js_err_nome_unita'), text('js_dati_mancanti'));
  await whileButtonWorks('btn-new-locale', '⏳...', async () => {
    try {
      if (await createStore(name, type)) await welcome(name, type);
      else await showCustomAlert(nameTaken(), text('js_errore'));
    } catch (error) {
      await showFailure(text('js_err_creazione'), error);
    }
  });
}

async function welcome(name: string, type: StoreType) {
  await showCustomAlert(html`✅ ${KINDS[type]()} '${name}' ${text('js_creato')}`, text('js_successo'), '🎉');
  const typed = field('new-locale-name');
  if (typed.value.trim() === name) typed.value = '';
  // Do not wait for the list: the user can create the next store meanwhile.
  loadAdminLocalesList();
}

const nameTaken = () =>
  spoken(html`Esiste già un'unità operativa con questo nome.`, html`A store with this name already exists.`);
