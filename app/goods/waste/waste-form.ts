import { html } from 'lit-html';
import { storeNow } from '../../ground/clock';
import { exactNumber, MAX_COUNT } from '../../ground/numbers';
import { emptyFields, field, isDisplayed, refill, write } from '../../ground/page';
import { holds } from '../../ground/search';
import { openStore, stay } from '../../ground/state';
import { operatorName } from '../../register/register-record';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { label, richText, text } from '../../shell/dictionary';
import { formatAmount } from '../../shell/prices';
import { saveForm } from '../../shell/saving';
import { offerProducts } from '../product-options';
import { catalogue, categoriesOf, type Product, productOf } from '../product-record';
import { CLASS_NAMES } from '../product-texts';
import { priceOf } from './figures';
import { addWaste, type Waste, type WasteReason } from './waste-record';

/** The reasons for a loss, with the dictionary keys of their names. */
export const REASON_NAMES = {
  'Scaduto / Data Superata': 'scarti_opt_scaduto',
  'Rottura / Caduta Accidentale': 'scarti_opt_rottura',
  'Errore di Produzione / Cottura': 'scarti_opt_errore',
  'Alterazione Organolettica': 'scarti_opt_alterazione',
  'Reso Cliente (Lamentela)': 'scarti_opt_reso',
  Altro: 'scarti_opt_altro',
} as const satisfies Record<WasteReason, string>;

/** The form that records a loss: a product that is thrown away. */
export const wasteForm = html`
  <form class="card stack long-form" @submit=${saveScarto}>
    <h2>➕ ${label('scarti_titolo_nuovo_testo')}</h2>
    <div class="field">
      ${label('scarti_lbl_filtra')}
      <div class="waste-filter" data-kept>
        <select id="scarti-class" data-i18n-label="scarti_opt_tutte_classi" @change=${updateScartiCategoryFilter}>
          <option value="ALL" data-i18n="scarti_opt_tutte_classi"></option>
          ${Object.entries(CLASS_NAMES).map(([value, name]) => html`<option value=${value} data-i18n=${name}></option>`)}
        </select>
        <select id="scarti-category" data-i18n-label="scarti_opt_tutte_cat" @change=${filterScartiProducts}></select>
      </div>
      <input
        id="scarti-search"
        type="search"
        autocomplete="off"
        placeholder="🔍 Qualche lettera del nome o il codice..."
        data-english-placeholder="🔍 Name or code..."
        @input=${applySearch}
        @keydown=${focusNextField}
      />
      <select id="scarti-product" data-i18n-label="scarti_lbl_filtra" @change=${calcScartoCostLive}></select>
    </div>
    <div class="pair">
      <label class="field">
        ${label('scarti_lbl_qty')}
        <input
          id="scarti-qty"
          type="text"
          inputmode="decimal"
          autocomplete="off"
          data-i18n-placeholder="scarti_ph_qty"
          @input=${calcScartoCostLive}
        />
      </label>
      <p class="field">${label('scarti_lbl_impatto')} <output id="scarti-cost" for="scarti-qty scarti-product"></output></p>
    </div>
    <label class="field">
      ${label('scarti_lbl_causale')}
      <select id="scarti-reason">
        ${Object.entries(REASON_NAMES).map(
          ([reason, name]) =>
            html`<option value=${reason} data-i18n=${reason === 'Altro' ? 'scarti_opt_altro_note' : name}></option>`,
        )}
      </select>
    </label>
    <label class="field">
      ${label('scarti_lbl_note')}
      <input id="scarti-notes" type="text" autocomplete="off" data-i18n-placeholder="scarti_ph_note" />
    </label>
    <button id="btn-save-scarto" type="submit" class="btn">💾 ${label('js_scarti_btn_registra')}</button>
  </form>
`;

/** Clears the filters, and lists the whole catalogue. */
export function offerCatalogue() {
  field('scarti-class').value = 'ALL';
  field('scarti-search').value = '';
  updateScartiCategoryFilter();
}

/** Lists the categories of the chosen class, and their products. */
export function updateScartiCategoryFilter() {
  offerCategories('ALL');
  offerFilteredProducts('');
}

export function filterScartiProducts() {
  offerFilteredProducts('');
}

/** Lists the products that match the search. A single match is selected at once. */
function applySearch() {
  const matches = productsOffered();
  offerFilteredProducts(isSearched() && matches.length === 1 ? matches[0]!.code : undefined);
}

/**
 * Enter moves on to the quantity or, if no product is selected, to the list of products. A phone's search key must not
 * submit the form.
 */
function focusNextField(event: KeyboardEvent) {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  field(field('scarti-product').value ? 'scarti-qty' : 'scarti-product').focus();
}

const isSearched = () => field('scarti-search').value.trim() !== '';

/** Updates the lists after a change of the catalogue. The user's selection stays. */
export function refreshOffer() {
  if (!isDisplayed('scarti-product')) return;
  offerCategories(field('scarti-category').value);
  offerFilteredProducts();
}

const isChosen = (id: 'scarti-class' | 'scarti-category', value: string) =>
  [value, 'ALL'].includes(field(id).value);

function offerCategories(chosen: string) {
  const ofClass = catalogue.records.filter((product) => isChosen('scarti-class', product.class));
  const categories = categoriesOf(ofClass).map((category) => [category, category] as const);
  refill('scarti-category', [['ALL', text('js_scarti_opt_tutte_cat')], ...categories], chosen);
}

function productsOffered() {
  const letters = field('scarti-search').value.trim();
  return catalogue.records.filter(
    (one) =>
      isChosen('scarti-class', one.class) &&
      isChosen('scarti-category', one.category) &&
      holds(`${one.code} ${one.name}`, letters),
  );
}

function offerFilteredProducts(product?: string) {
  const products = productsOffered();
  offerProducts('scarti-product', placeholderFor(products), products, product);
  calcScartoCostLive();
}

function placeholderFor({ length }: readonly Product[]) {
  if (catalogue.hasFailed) return text('js_scarti_opt_err');
  if (!length && isSearched()) return text('js_gp_no_risultati');
  return text(catalogue.isRead ? 'js_scarti_opt_sel_prod' : 'js_scarti_opt_loading');
}

const quantityTyped = () => exactNumber(field('scarti-qty').value);

/** Shows in the form what the entered waste has cost. */
export function calcScartoCostLive() {
  const cost = priceOf(quantityTyped(), productOf(field('scarti-product').value));
  write('scarti-cost', `${formatAmount(cost)} €`);
}

export async function saveScarto() {
  const store = openStore();
  if (!store) return;
  const code = field('scarti-product').value;
  const reason = field('scarti-reason').value as WasteReason;
  if (!code || !field('scarti-qty').value.trim() || !reason)
    return showCustomAlert(text('js_scarti_err_campi'), text('js_dati_mancanti'));
  const qty = quantityTyped();
  // A quantity above `MAX_COUNT` is probably a scanned barcode, which would make all totals of waste useless.
  if (qty === null || qty <= 0 || qty > MAX_COUNT)
    return showCustomAlert(text('js_scarti_err_qty'), text('js_scarti_titolo_err_qty'));
  const product = productOf(code);
  if (!product) return showCustomAlert(text('js_scarti_err_recupero'), text('js_errore'), '❌');

  const waste: Waste = {
    product_code: code,
    product_name: product.name,
    um: product.um1,
    qty,
    reason,
    cost: priceOf(qty, product),
    notes: field('scarti-notes').value.trim(),
    operatore: operatorName() || text('js_scarti_sconosciuto'),
    timestamp: storeNow().getTime(),
    locale: store,
  };
  const mine = stay;
  const saved = await saveForm('btn-save-scarto', {
    says: text('js_scarti_registrazione'),
    write: () => addWaste(waste),
    empty() {
      if (mine !== stay) return;
      forgetTyped();
      offerCatalogue();
    },
    failed: (error) =>
      showFailure(text('js_gp_err_salvataggio'), error, text('js_scarti_titolo_err_db'), '❌'),
  });
  if (!saved) return;
  const done = richText('js_scarti_successo', { qty, um: waste.um, name: waste.product_name });
  showCustomAlert(done, text('js_scarti_titolo_registrato'), '🗑️');
}

/** Empties the form except for the reason, which the next loss often has, too. */
export const forgetTyped = () => emptyFields(field('scarti-qty').form!, ['scarti-reason']);
