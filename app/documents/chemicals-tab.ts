/*
 * Shows either the store's own catalogue or the products it uses from a supplier's, together with
 * the setting that decides between them. loadSDSData reads that setting, then starts listeners
 * that keep the latest products and repaint through the shared `draw`. The filter buttons call the
 * same `draw`, so they need no new read. Since the user may switch stores during a wait, results
 * are checked against the open store before they reach the page. Saving the setting loads the tab
 * again.
 */
import { html, nothing, render } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { latestOnly } from '../ground/latest';
import { follow, release } from '../ground/listeners';
import { element, field, refill, show } from '../ground/page';
import { isAnswer, withId } from '../ground/reading';
import { may } from '../ground/rights';
import { state } from '../ground/state';
import { showCustomAlert } from '../shell/dialogs';
import { filledText, label, text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { save } from '../shell/saving';
import { chemicalForm } from './chemical-changes';
import { renderSDSLine } from './chemical-line';
import {
  byName,
  type ChemicalInUse,
  catalogueOf,
  changeSupply,
  chemicalsInUse,
  type ListedChemical,
  readCentralStores,
  readSupply,
} from './chemical-record';
import { forEachPictogram } from './pictograms';

/** The chemicals of a store, with their safety data sheets. */
export const chemicalsTab = html`
  <details id="sds-admin-config" class="fold hidden">
    <summary>⚙️ ${label('doc_sds_config_testo')}</summary>
    <form class="fields" @submit=${saveSDSConfig}>
      <select id="sds-locale-mode" data-i18n-label="doc_sds_config_testo" @change=${updateSDSModeUI}>
        <option value="SLAVE" data-i18n="doc_sds_slave"></option>
        <option value="MASTER" data-i18n="doc_sds_master"></option>
      </select>
      <div id="sds-master-select-wrapper">
        <select id="sds-served-by" data-i18n-label="doc_sds_slave">
          <option value="" data-i18n="doc_sds_sel_master"></option>
        </select>
      </div>
      <button id="btn-save-sds-config" type="submit" class="btn">💾 ${label('doc_sds_btn_salva_testo')}</button>
    </form>
  </details>
  ${listThenForm({
    list: html`
      <div class="sds-filters" role="group" aria-labelledby="sds-filter-label">
        <span id="sds-filter-label" class="small">${label('doc_sds_filtra')}</span>
        <button type="button" class="btn btn-quiet sds-filter-btn active" data-filter="TUTTI" aria-pressed="true" @click=${() => applySdsFilter('TUTTI')}>
          ${label('doc_sds_filtra_tutti')}
        </button>
        ${forEachPictogram(
          (id, shown) => html`
            <button type="button" class="btn btn-quiet sds-filter-btn" data-filter=${id} aria-pressed="false" @click=${() => applySdsFilter(id)}>${shown}</button>
          `,
        )}
      </div>
      <div id="sds-list-container" class="stack"></div>
    `,
    add: label('doc_sds_btn_registra_testo'),
    form: chemicalForm,
  })}
`;

/** The pictogram whose products are shown; `TUTTI` for all. It stays selected when the user opens another store. */
export let currentSdsFilter = 'TUTTI';

/**
 * Products without pictograms appear under `TUTTI` or `ALL` alone.
 */
const matchesFilter = ({ pittogrammi }: ListedChemical) =>
  currentSdsFilter === 'TUTTI' || currentSdsFilter === 'ALL' || pittogrammi.includes(currentSdsFilter);

/**
 * Repaints the list from the products last received. Whoever starts a list replaces it with a
 * function that holds that list's data.
 */
let draw = () => {};

export function applySdsFilter(filter: string) {
  currentSdsFilter = filter;
  for (const button of document.querySelectorAll<HTMLElement>('.sds-filter-btn')) {
    const isChosen = button.dataset.filter === filter;
    button.classList.toggle('active', isChosen);
    button.ariaPressed = String(isChosen);
  }
  draw();
}

/**
 * The listener of the catalogue and that of the products in use. A store with its own catalogue
 * needs just the first, but the previous store may have used both, so loading releases both.
 */
const SLOTS = ['unsubSdsCatalogo', 'unsubSdsScelti'] as const;

/**
 * Replaces the whole content of the list, be it a notice or products. The tab must already be on
 * the page.
 */
const put = (content: unknown) => render(content, element('sds-list-container')!);
const putFailure = (what: string, error: Error) =>
  put(html`<p class="notice bad" role="alert">${what}${error.message}</p>`);

const nextLoad = latestOnly();

/** Shows the chemicals of the store whose documents are open, from its own catalogue or another store's. */
export async function loadSDSData() {
  const store = state.currentDocLocale;
  if (!store) return;
  const isLatest = nextLoad();
  // Both checks count: if the user goes from store A to B and back to A, the first load still
  // matches the store but is no longer the latest.
  const isLeft = () => !isLatest() || state.currentDocLocale !== store;
  for (const slot of SLOTS) release(slot);
  // Without this, a click on a filter during loading would paint the previous store's products
  // over the notice.
  draw = () => {};
  // Disable the setting until its stored value has loaded: loading would overwrite the user's choice.
  const supply = field<HTMLDetailsElement>('sds-admin-config');
  supply.inert = true;
  show('sds-admin-config', may('managePapers'));
  show('sds-master-panel', false);
  put(html`<p class="empty">⏳ ${text('js_caricamento_chimici')}</p>`);
  try {
    const { mode, served_by } = await readSupply(store);
    // An outdated load must stop before it unlocks the setting, which a newer load may still be
    // filling in.
    if (isLeft()) return;
    const isMaster = mode === 'MASTER';
    field('sds-locale-mode').value = mode;
    // Open the setting if the user still has to choose a supplier: mode `SLAVE` with an empty
    // `served_by`.
    supply.open = !isMaster && !served_by;
    show('sds-master-panel', isMaster && may('managePapers'));
    show('sds-master-select-wrapper', !isMaster);
    if (!isMaster) await populateMasterDropdown(served_by);
    // Filling the list of suppliers was another wait, so check again.
    if (isLeft()) return;
    supply.inert = false;
    if (isMaster) renderSDSCatalog(store, may('managePapers'));
    else if (served_by) renderSDSSelection(served_by);
    else put(html`<p class="empty">🔗 ${text('js_sel_magazzino_sds')}</p>`);
  } catch (error) {
    console.warn(error);
    if (isLeft()) return;
    // Unlock the setting after a failure too, or it would stay unusable until a later load
    // succeeds.
    supply.inert = false;
    putFailure(text('js_errore_caricamento'), error as Error);
  }
}

/**
 * Lists the stores that have their own catalogue of chemicals, so that the user can choose the one whose catalogue this
 * store uses.
 */
export async function populateMasterDropdown(chosen: string) {
  const store = state.currentDocLocale;
  const stores = await readCentralStores();
  // The user may have opened another store's documents meanwhile.
  if (state.currentDocLocale !== store) return;
  // The first entry has an empty value, which saveSDSConfig refuses as a supplier.
  const none = ['', text('js_sel_magazzino_centrale')] as const;
  refill('sds-served-by', [none, ...stores.map((name) => [name, `👑 ${name}`] as const)], chosen);
}

const showOfflineNotice = () => put(html`<p class="notice warn" role="status">${text('js_err_offline')}</p>`);
const readFailed = (error: Error) => putFailure(text('js_errore'), error);

const followCatalogue = (store: string, take: (products: ListedChemical[]) => void) =>
  follow(
    SLOTS[0],
    catalogueOf(store),
    (found) => {
      // Such a result never reaches `take`, so it isn't mistaken for a catalogue without products.
      if (!isAnswer(found)) return showOfflineNotice();
      const products = found.docs.map(withId);
      take(products.sort(byName));
    },
    readFailed,
  );

/** Shows the chemicals in the store's own catalogue. */
export const renderSDSCatalog = (store: string, mayEdit: boolean) =>
  followCatalogue(store, (products) => {
    const row = (product: ListedChemical) => renderSDSLine(product.id, product, mayEdit, true, false);
    // Filters anew at each repaint, so a changed filter applies to the same products. An empty
    // catalogue and a filter without matches get different messages.
    draw = () =>
      put(
        products.length
          ? html`
              <h3>📦 ${text('js_cat_globale_prod')}</h3>
              ${listed(products.filter(matchesFilter), row, text('js_nessun_prodotto_filtro'), 'records')}
            `
          : html`<p class="empty">${text('js_no_prod_master')}</p>`,
      );
    draw();
  });

/** Shows the products that the store uses from another store's catalogue. Managers also see the whole catalogue. */
export function renderSDSSelection(servedBy: string) {
  const store = state.currentDocLocale;
  if (!store) return;
  // Undefined means not yet received. An empty list or map is a valid answer and counts as true in
  // `draw`, so a store that uses no products still gets its lists.
  let products: ListedChemical[] | undefined;
  let used: Map<string, ChemicalInUse> | undefined;
  draw = () => products && used && put(selection(store, products.filter(matchesFilter), used));
  // The two listeners may answer in either order: the first answer paints nothing, the second
  // paints the list. The catalogue belongs to the supplier, the products in use to this store.
  followCatalogue(servedBy, (found) => {
    products = found;
    draw();
  });
  follow(
    SLOTS[1],
    chemicalsInUse(store),
    (found) => {
      if (!isAnswer(found)) return showOfflineNotice();
      used = new Map(found.docs.map((product) => [product.id, product.data()]));
      draw();
    },
    readFailed,
  );
}

/**
 * Starts from the catalogue, so a product in use that the supplier has deleted isn't listed. The
 * first filter guarantees that `used.get` finds a record.
 */
const selection = (store: string, products: ListedChemical[], used: Map<string, ChemicalInUse>) => html`
  <h3>🧪 ${filledText('js_prod_uso_presso', [store])}</h3>
  ${listed(
    products.filter(({ id }) => used.has(id)),
    (product) =>
      renderSDSLine(product.id, product, false, false, true, false, used.get(product.id)!.scorta_locale),
    text('js_no_prod_uso_filtro'),
    'records',
  )}
  ${
    may('managePapers')
      ? html`
          <h3>📋 ${text('js_cat_master_scegli')}</h3>
          ${listed(
            products,
            (product) => renderSDSLine(product.id, product, true, false, used.has(product.id), true),
            text('js_no_prod_cat_filtro'),
            'records',
          )}
        `
      : nothing
  }
`;

/**
 * Shows the list from which the user chooses the store whose catalogue of chemicals this store uses. Hides it if this
 * store has its own catalogue.
 */
export async function updateSDSModeUI() {
  const store = state.currentDocLocale;
  const isServed = field('sds-locale-mode').value === 'SLAVE';
  show('sds-master-select-wrapper', isServed);
  if (!isServed || !store) return;
  // Disable the list while it loads: loading would undo the user's choice.
  const supplier = field<HTMLSelectElement>('sds-served-by');
  supplier.disabled = true;
  // The empty value also guards against saving too early: saveSDSConfig reads the list even while
  // it is disabled, and refuses an empty supplier.
  supplier.value = '';
  try {
    const { served_by } = await readSupply(store);
    if (state.currentDocLocale === store) await populateMasterDropdown(served_by);
  } finally {
    // Runs after a failed read as well, so the list never stays locked.
    supplier.disabled = false;
  }
}

export async function saveSDSConfig() {
  const store = state.currentDocLocale;
  if (!store) return;
  const mode = field('sds-locale-mode').value === 'MASTER' ? 'MASTER' : 'SLAVE';
  // A store with its own catalogue gets an empty supplier, so that no earlier choice lingers in
  // its record.
  const served_by = mode === 'MASTER' ? '' : field('sds-served-by').value;
  if (mode === 'SLAVE' && !served_by)
    return showCustomAlert(text('js_sel_mag_tendina'), text('js_attenzione'));
  const saved = await save({
    button: 'btn-save-sds-config',
    write: () => changeSupply(store, { mode, served_by }),
  });
  if (!saved) return;
  await showCustomAlert(text('js_config_salvata'), text('js_successo'));
  // The new setting may call for another catalogue, so the listeners have to start afresh.
  await loadSDSData();
}
