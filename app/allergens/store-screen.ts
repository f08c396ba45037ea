import { html, nothing, render } from 'lit-html';
import { markTab } from '../frame/tab-marks';
import { operations } from '../ground/operations';
import { element, emptyFields, field, refill, show, write } from '../ground/page';
import { may } from '../ground/rights';
import { holds } from '../ground/search';
import { workingStore } from '../ground/state';
import { filters } from '../register/filters';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spoken, spokenLabel, type TextKey, text } from '../shell/dictionary';
import { longList } from '../shell/long-list';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { offeredSheets, sheets } from './catalogue';
import { allergensIn } from './eu-allergens';
import { linkSheet, unlinkSheet } from './linked-sheet-record';
import { ALL, DANGERS, hasTraces, matchesFilters, type SheetFilters } from './sheet-filters';
import { readSheet } from './sheet-record';
import { categoryIcon } from './sheet-texts';
import {
  areSheetsRead,
  followStoreSheets,
  LOCAL_ALLERGENI_DATA,
  type Standing,
  type StoreSheet,
  soldWithoutSheet,
} from './store-sheets';
import { visualizzaAllergene } from './viewer';

const CATEGORY_TABS: [category: string, id: string, icon: string, label: TextKey][] = [
  [ALL, 'btn-local-alg-all', '', 'doc_alg_filtro_tutti'],
  ['Materia Prima', 'btn-local-alg-materia', '🧅', 'doc_alg_filtro_materia_testo'],
  ['Singolo Piatto', 'btn-local-alg-singolo', '🍝', 'doc_alg_filtro_piatti_testo'],
  ['Menù Completo', 'btn-local-alg-menu', '📜', 'doc_alg_filtro_menu_testo'],
];

/** The store's sheets, where staff look up the allergens of a product. */
export const storeScreen = html`
  <header class="screen-head">
    <p class="muted">${label('doc_alg_sottotitolo')}</p>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet btn-icon" data-i18n-label="doc_alg_aggiorna_testo" @click=${loadLocalAllergeni}>🔄</button>
    </div>
  </header>
  <div class="stack">
    <details id="local-alg-link" class="fold hidden">
      <summary>➕ ${label('doc_alg_aggiungi_testo')}</summary>
      <form class="stack" @submit=${linkAllergeneToLocale}>
        <p class="muted small">${label('doc_alg_desc')}</p>
        <div class="toolbar">
          <select id="local-alg-select" data-i18n-label="doc_alg_aggiungi_testo"></select>
          <button id="btn-link-allergene" type="submit" class="btn">${label('doc_alg_btn_assegna')}</button>
        </div>
      </form>
    </details>
    ${filters({
      atHand: html`
        <input
          id="local-alg-search"
          type="search"
          autocomplete="off"
          data-i18n-placeholder="doc_alg_ph_cerca"
          data-i18n-label="doc_alg_ricerca_testo"
          @input=${filterLocalAllergeni}
        />
      `,
      rest: html`
        <fieldset class="alg-group alg-dangers">
          <legend>${label('doc_alg_filtra_pericoli')}</legend>
          <div class="alg-choices">
          ${DANGERS.map(
            ([value, icon, caption]) => html`
              <label><input type="checkbox" value=${value} @change=${filterLocalAllergeni} /> ${icon} ${label(caption)}</label>
            `,
          )}
          </div>
        </fieldset>
      `,
    })}
    <p id="local-alg-by-name" class="notice warn hidden" role="status">
      ⚠️
      ${spokenLabel(
        'Qui si cerca solo nei nomi e nelle categorie. Per trovare chi contiene un allergene, sceglilo nei filtri.',
        'This searches names and categories only. To find what contains an allergen, choose it in the filters.',
      )}
    </p>
    <p id="local-alg-alert" class="notice bad hidden" role="status">⚠️ <strong>${label('doc_alg_alert_testo')}</strong></p>
    <p id="local-alg-traces" class="notice warn hidden" role="status">
      ⚠️ ${spokenLabel('Possono contenerne tracce:', 'These may contain traces:')} <strong id="local-alg-traces-in"></strong>
    </p>
    <p id="local-alg-files" class="notice warn hidden" role="status">
      ⚠️
      ${spokenLabel(
        'Alcune schede, o un loro ingrediente, sono solo un file (📄) o usano parole non riconosciute: possono mancare. Aprile per sapere i loro allergeni.',
        'Some sheets, or one of their ingredients, are only a file (📄) or use words not recognised here: they may be missing. Open them to check their allergens.',
      )}
    </p>
    <p id="local-alg-awaited" class="notice warn hidden" role="status">
      ⚠️
      ${spokenLabel(
        'Le ultime modifiche delle schede non sono ancora arrivate: qui possono mancare prodotti che ne contengono.',
        'The latest changes to the sheets have not arrived yet: products that contain them may be missing here.',
      )}
    </p>
    <details id="local-alg-unknown" class="notice warn hidden">
      <summary>
        ⚠️
        ${spokenLabel(
          'Piatti, scelte e aggiunte del menu senza scheda in questo locale: qui non si trovano.',
          'Dishes, choices and extras on the menu without a sheet in this store: they are not found here.',
        )}
        <span id="local-alg-ask">${spokenLabel('Chiedi al responsabile.', 'Ask the manager.')}</span>
        <span id="local-alg-add">
          ${spokenLabel('Aggiungi qui sopra le loro schede (➕).', 'Add their sheets above (➕).')}
        </span>
      </summary>
      <strong id="local-alg-unknown-names"></strong>
    </details>
    <nav class="tabs">
      ${CATEGORY_TABS.map(
        ([category, id, icon, caption]) => html`
          <button id=${id} type="button" class="tab" @click=${() => setLocalAlgCatFilter(category)}>${icon} ${label(caption)}</button>
        `,
      )}
    </nav>
    <section class="stack" aria-labelledby="local-alg-heading">
      <h2 id="local-alg-heading" class="unseen">${label('doc_alg_schede_attive')}</h2>
      <div id="local-alg-list"></div>
      <div id="local-alg-list-end"></div>
    </section>
  </div>
`;

export let CURRENT_LOCAL_ALG_CAT_FILTER = ALL;

const dangerBoxes = () => [...document.querySelectorAll<HTMLInputElement>('.alg-dangers input')];

/** Loads the store's allergen sheets, and clears the filters. */
export function loadLocalAllergeni() {
  const store = workingStore();
  if (!store) return;
  emptyFields(field('local-alg-search').closest('.filters')!);
  show('local-alg-link', may('setUpStore'));
  show('local-alg-add', may('setUpStore'));
  show('local-alg-ask', !may('setUpStore'));
  followStoreSheets(store);
  setLocalAlgCatFilter(ALL);
  offerSheets();
}

export function setLocalAlgCatFilter(category: string) {
  CURRENT_LOCAL_ALG_CAT_FILTER = category;
  const [, tab] = CATEGORY_TABS.find(([one]) => one === category) ?? CATEGORY_TABS[0]!;
  markTab(element(tab)!);
  filterLocalAllergeni();
}

/** Shows the sheets that match the filters, and warns of others that may contain the chosen allergens. */
export function filterLocalAllergeni() {
  const dangers = dangerBoxes()
    .filter(({ checked }) => checked)
    .map(({ value }) => value);
  const wanted = { words: field('local-alg-search').value, dangers, category: CURRENT_LOCAL_ALG_CAT_FILTER };
  const found = LOCAL_ALLERGENI_DATA.value.filter((sheet) => matchesFilters(sheet, wanted));
  show('local-alg-alert', dangers.length > 0 && found.length > 0);
  // The search only covers names and categories. If "arachidi" (peanuts) finds nothing, dishes may still contain them.
  show('local-alg-by-name', allergensIn([wanted.words]).size > 0);
  // Staff think that a product is safe if it is not listed: warn of unlisted products that may have the allergen.
  const missing = LOCAL_ALLERGENI_DATA.value.filter((sheet) => dangers.length > 0 && !found.includes(sheet));
  const withTraces = missing.filter(({ traces = '' }) => hasTraces(traces, dangers));
  write('local-alg-traces-in', withTraces.map(({ nome }) => nome).join(', '));
  show('local-alg-traces', withTraces.length > 0);
  show(
    'local-alg-files',
    missing.some(({ isUnknown }) => isUnknown),
  );
  show('local-alg-awaited', missing.length > 0 && !sheets.isCurrent);
  listMissingSheets(wanted);
  renderLocalAllergeniList(found);
}

/** A list of more names than this is folded at first. */
const MAX_OPEN_NAMES = 12;

/** Lists menu items without an allergen sheet: the filters cannot find them, but they may have the allergen. */
function listMissingSheets({ words, dangers }: SheetFilters) {
  const sought = words.trim();
  const unknown =
    areSheetsRead() && (sought || dangers.length)
      ? soldWithoutSheet().filter((name) => holds(name, sought))
      : [];
  const names = unknown.join(', ');
  // Open or fold the list of menu items without an allergen sheet only when its names change. Otherwise, it stays as
  // the user has left it.
  if (element('local-alg-unknown-names')!.textContent !== names)
    element<HTMLDetailsElement>('local-alg-unknown')!.open = unknown.length <= MAX_OPEN_NAMES;
  write('local-alg-unknown-names', names);
  show('local-alg-unknown', unknown.length > 0);
}

export function renderLocalAllergeniList(found: readonly StoreSheet[]) {
  if (areSheetsRead()) list.show(found);
  else render(html`<p class="empty">${text('js_caricamento_schede_attive')}</p>`, element('local-alg-list')!);
}

const BANNERS: Record<Standing, [look: string, icon: string, label: TextKey] | undefined> = {
  current: undefined,
  outdated: ['warn', '⚠️', 'js_agg_disponibile'],
  withdrawn: ['bad', '🚫', 'js_ritirata'],
  gone: ['bad', '⚠️', 'js_master_eliminato'],
};

const row = ({ id, nome, categoria = 'Singolo Piatto', is_digital, standing }: StoreSheet) => {
  const [look, icon, banner] = BANNERS[standing] ?? [];
  return html`
    <li class="alg-record ${look ?? ''}">
      <div>
        <strong>${nome}</strong>
        <p class="muted small">
          ${categoryIcon(categoria)} ${categoria}
          <span title=${is_digital ? spoken('Scheda Digitale App', 'Digital Sheet') : spoken('Scheda PDF', 'PDF Sheet')}>${is_digital ? '📱' : '📄'}</span>
        </p>
        ${banner ? html`<span class="chip ${look}">${icon} ${text(banner)}</span>` : nothing}
      </div>
      <div class="toolbar">
        <button type="button" class="btn btn-quiet" @click=${() => visualizzaAllergene(id, 'local')}>👀 ${text('js_leggi')}</button>
        ${
          is_digital
            ? html`
                <button type="button" class="btn btn-quiet" @click=${() => operations.printAllergenLabel(id)}>
                  🖨️ ${spoken('Etichetta', 'Label')}
                </button>
              `
            : nothing
        }
        ${
          may('unlinkSheets')
            ? rowButton('✕', spoken('Scollega dal locale', 'Remove from the store'), nome, () =>
                removeAllergeneFromLocale(id),
              )
            : nothing
        }
      </div>
    </li>
  `;
};

const list = longList('local-alg-list', row, () => text('js_nessuna_scheda_trovata'));

/** Fills the list of sheets that a manager can add to the store. */
export function offerSheets() {
  if (!may('setUpStore')) return;
  const offered = offeredSheets().map(({ id, nome, categoria, is_digital }) => {
    const name = `${is_digital ? '📱' : '📄'} ${nome || text('js_senza_nome')}`;
    return [id, `${name} (${categoria || text('js_varie')})`] as const;
  });
  const none = sheets.isRead ? text('js_cat_globale_vuoto') : `⏳ ${text('js_caricamento_cat')}`;
  refill('local-alg-select', [['', offered.length ? text('js_seleziona_scheda_add') : none], ...offered]);
}

export async function linkAllergeneToLocale() {
  const id = field('local-alg-select').value;
  const store = workingStore();
  if (!id) return showCustomAlert(text('js_sel_scheda_cat'), text('js_attenzione'));
  if (!store) return showCustomAlert(text('js_err_locale_non_id'), text('js_errore'));
  const linked = await save({
    button: 'btn-link-allergene',
    async prepare() {
      const sheet = await readSheet(id);
      if (!sheet) throw new Error(text('js_doc_non_trovato_globale'));
      return sheet;
    },
    write: (sheet) => linkSheet(store, id, sheet),
    empty: emptyFields,
    failed: (error) => showFailure(text('js_errore_assegnazione'), error),
  });
  if (linked) showCustomAlert(html`✅ ${text('js_scheda_agg_locale_ok')}`, text('js_successo'));
}

export async function removeAllergeneFromLocale(id: string) {
  const store = workingStore();
  if (!store) return;
  const isSure = await showCustomConfirm(
    text('js_vuoi_togliere_prod_menu'),
    `⚠️ ${text('js_conferma_scollegamento')}`,
    '🗑️',
    text('js_si_scollega'),
    text('js_annulla_btn'),
  );
  if (!isSure) return;
  await save({
    write: () => unlinkSheet(store, id),
    failed: (error) => showFailure(text('js_errore'), error, text('js_errore_db')),
  });
}
