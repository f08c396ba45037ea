import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { element, field, show } from '../ground/page';
import { may } from '../ground/rights';
import { openStore } from '../ground/state';
import { label, spoken, text } from '../shell/dictionary';
import { safely } from '../shell/listed';
import { matchesSearch } from './catalogue-view';
import { badgeFor, iconOf } from './categories';
import { categoryChips, EVERY } from './chips';
import { type ListedLabel, masterLabels } from './label-record';
import { effectiveHours, type Hours, phasesOf } from './phases';
import { ascoltaIPStampanteEtichette, printerCard } from './printer-card';
import { followStoreLabels, usedLabels } from './store-label-record';
import { STORE_LABELS, showStoreLabels } from './store-labels';
import { askPhase } from './wizard';

/** Here users choose a product to label, or configure the store's products. */
export const labelScreen = html`
  <p id="labels-hint" class="muted small">${label('labels_desc_op')}</p>
  <div class="label-top">
    <input
      id="search-operative-labels"
      type="search"
      autocomplete="off"
      data-i18n-placeholder="labels_ph_cerca"
      @input=${searchOperativeLabels}
    />
    <button id="btn-config-labels" type="button" class="btn btn-quiet hidden" @click=${toggleLabelsConfig}>
      <span class="when-printing">⚙️ ${label('labels_configura_testo')}</span>
      <span class="when-configuring">⬅️ ${label('js_torna_stampa')}</span>
    </button>
  </div>
  <div id="labels-operative-view" class="stack"></div>
  <div id="labels-config-view" class="stack hidden">
    ${printerCard}
    <p class="notice"><b>${label('labels_area_manager_titolo')}</b> ${label('labels_area_manager_desc')}</p>
    <div id="${STORE_LABELS}"></div>
  </div>
`;

/** Loads and shows the store's labels. */
export function loadLocalLabelsConfig() {
  const store = openStore();
  if (!store) return;
  show('btn-config-labels', may('setUpStore'));
  if (!may('setUpStore')) showConfiguration(false);
  ascoltaIPStampanteEtichette();
  masterLabels.follow().catch(console.warn);
  followStoreLabels(store);
  showLabels();
}

export function toggleLabelsConfig() {
  showConfiguration(!isConfiguring());
}

function showConfiguration(wanted: boolean) {
  show('labels-config-view', wanted);
  for (const id of ['labels-operative-view', 'labels-hint', 'search-operative-labels']) show(id, !wanted);
  element('btn-config-labels')!.classList.toggle('configuring', wanted);
  showLabels();
}

const isConfiguring = () => !element('labels-config-view')!.classList.contains('hidden');

export function showLabels() {
  if (isConfiguring()) showStoreLabels();
  else searchOperativeLabels();
}

let category = EVERY;
export const currentOperativeFilter = () => category;

export function filterOperativeLabels(chosen: string) {
  category = chosen;
  searchOperativeLabels();
}

/** Shows the store's products of the chosen category that match the search. */
export function searchOperativeLabels() {
  const place = element('labels-operative-view')!;
  const used = usedLabels.value;
  if (!used || !(masterLabels.isRead || masterLabels.records.length))
    return render(html`<p class="empty">📡 ${text('js_caricamento_prod_corso')}</p>`, place);
  const products = masterLabels.records.filter(({ id }) => used.has(id));
  if (!products.length) return render(html`<p class="empty">${text('js_nessun_prod_store')}</p>`, place);
  const categories = [...new Set(products.map(({ categoria }) => categoria))];
  // The category may have been chosen in another store. If no product here has it, show all.
  const shown = categories.includes(category) ? category : EVERY;
  const found = products.filter(
    (product) =>
      (shown === EVERY || product.categoria === shown) &&
      matchesSearch(product, field('search-operative-labels').value),
  );
  render(
    html`
      ${categoryChips(categories, shown, filterOperativeLabels)}
      <div class="label-products">
        ${repeat(
          found,
          ({ id }) => id,
          safely((product) => card(product, effectiveHours(product, used.get(product.id)!))),
        )}
      </div>
    `,
    place,
  );
}

const card = ({ id, nome, categoria }: ListedLabel, hours: Hours) => html`
  <button
    type="button"
    class="tile label-product"
    @click=${() => askPhase(id, nome, hours)}
  >
    <span class="label-facts"><span class="chip info">${badgeFor(categoria)}</span> <span class="muted small">${id}</span></span>
    <strong>${iconOf(categoria)} ${nome}</strong>
    <span>${phasesOf(hours).map(({ icon, hint }) => html`<span title=${spoken(...hint)}>${icon}</span> `)}</span>
  </button>
`;
