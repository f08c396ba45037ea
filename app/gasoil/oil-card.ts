import { html, render } from 'lit-html';
import { typedBulk } from '../ground/numbers';
import { element, emptyFields, field } from '../ground/page';
import { openStore, perStore } from '../ground/state';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { richText, spokenLabel, text } from '../shell/dictionary';
import { isMistypedBulk } from '../shell/mistyped';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { manageNames } from './name-list';
import type { Drum, Drums } from './oil';
import { levelText } from './oil';
import { addDrum, followDrums, removeDrum } from './oil-record';
import { saveFromDialog } from './save-from-dialog';
import { showLoading } from './screen-head';
import { inOrder } from './stock';

/** The oil drums of the store whose settings are open. */
export const LOCAL_OLIO_FUSTI = perStore<Drums>(() => ({}));

/** The firms that may collect the store's used oil. */
export const firmList = manageNames({
  list: 'olio_config/ditte',
  slot: 'unsubOlioDitteAdmin',
  id: 'olio-ditte-admin',
  sign: '🚚',
  placeholder: ['Es. Recupero Oli Srl', 'E.g. Eco Oil Ltd'],
  none: 'js_olio_no_ditte',
  exists: 'js_olio_err_ditta_esiste',
  question: 'js_olio_conf_rimuovi_ditta',
});

/** The card in a store's settings for the oil drums, and for the firms that collect the oil. */
export const oilCard = html`
  <p class="muted small">
    ${spokenLabel(
      'Configura i fusti di stoccaggio e le ditte autorizzate al ritiro FIR.',
      'Set up the storage drums and the contractors authorised to collect the oil.',
    )}
  </p>
  <h4>${spokenLabel('1. Fusti e Cisterne di Stoccaggio', '1. Storage Drums and Tanks')}</h4>
  <div id="olio-fusti-admin"></div>
  <form class="toolbar" novalidate @submit=${addOlioFustoAdmin}>
    <input id="olio-fusto-nome" type="text" autocomplete="off" placeholder="Es. Fusto Esterno" data-english-placeholder="E.g. Outdoor Drum" />
    <input id="olio-fusto-max" type="text" autocomplete="off" inputmode="numeric" placeholder="Max Lt" data-english-placeholder="Max L" />
    <button id="btn-add-olio-fusto" type="submit" class="btn" data-i18n-label="opt_btn_agg_testo"><span class="sign">➕</span></button>
  </form>
  <h4>${spokenLabel('2. Ditte Autorizzate (Ritiro FIR)', '2. Authorised Contractors (Pickup)')}</h4>
  ${firmList.card}
`;

/** Shows the oil drums of the open store, and the firms that collect its oil. */
export function loadOlioConfigAdmin() {
  const store = openStore();
  if (!store) return;
  if (!Object.keys(LOCAL_OLIO_FUSTI.value).length) showLoading('olio-fusti-admin', 'js_caricamento');
  followDrums('unsubOlioFustiAdmin', store, (drums) => {
    LOCAL_OLIO_FUSTI.value = drums;
    renderOlioFustiAdmin();
  });
  firmList.load();
}

export function renderOlioFustiAdmin() {
  const drums = inOrder(LOCAL_OLIO_FUSTI.value);
  render(
    drums.length
      ? html`<ul class="list">${drums.map(row)}</ul>`
      : html`<p class="empty">${text('js_olio_no_fusti_conf')}</p>`,
    element('olio-fusti-admin')!,
  );
}

const row = ([name, drum]: [string, Drum]) => html`
  <li>
    <div class="line-text">
      <strong>🛢️ ${name}</strong>
      <p class="muted small">
        ${text('js_olio_max')} ${drum.max_litri} ${text('js_olio_lt')} | ${text('js_olio_attuali')} ${levelText(drum)}
        ${text('js_olio_lt')}
      </p>
    </div>
    ${rowButton('🗑️', text('js_elimina_btn'), name, () => removeOlioFustoAdmin(name))}
  </li>
`;

export async function addOlioFustoAdmin() {
  const store = openStore();
  const name = field('olio-fusto-nome').value.trim();
  if (isMistypedBulk('olio-fusto-max')) return;
  const capacity = Math.trunc(typedBulk(field('olio-fusto-max').value) ?? 0);
  const refuse = (why: 'js_olio_err_nome_fusto' | 'js_olio_err_capienza' | 'js_olio_err_fusto_esiste') =>
    showCustomAlert(text(why), text('js_attenzione'), '⚠️');
  if (!name) return refuse('js_olio_err_nome_fusto');
  if (!(capacity > 0)) return refuse('js_olio_err_capienza');
  if (Object.hasOwn(LOCAL_OLIO_FUSTI.value, name)) return refuse('js_olio_err_fusto_esiste');
  if (!store) return;
  let isNew = true;
  const saved = await save({
    button: 'btn-add-olio-fusto',
    says: '⏳',
    write: async () => {
      isNew = await addDrum(store, name, capacity);
    },
    empty: (form) => isNew && emptyFields(form),
    failed: (error) => showFailure(text('js_errore_salvataggio'), error, text('js_errore')),
  });
  if (saved && !isNew) refuse('js_olio_err_fusto_esiste');
}

/**
 * Removes an oil drum after a confirmation, which warns if the recorded level is above 0. The records of its oil are
 * kept.
 */
export async function removeOlioFustoAdmin(name: string) {
  const store = openStore();
  if (!store) return;
  const level = LOCAL_OLIO_FUSTI.value[name]?.litri_attuali ?? 0;
  const question =
    level > 0
      ? richText('js_olio_warn_fusto_pieno', { attuali: level })
      : richText('js_olio_conf_elimina_fusto', { nome: name });
  if (!(await showCustomConfirm(question, text('js_conferma_eliminazione_tit'), '🗑️'))) return;
  await saveFromDialog({ write: () => removeDrum(store, name) });
}
