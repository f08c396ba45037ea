import { html, nothing, render } from 'lit-html';
import { productOf } from '../goods/product-record';
import { without } from '../ground/list-changes';
import { follow } from '../ground/listeners';
import { typedCount } from '../ground/numbers';
import { element, emptyFields, field, show } from '../ground/page';
import { openStore, state } from '../ground/state';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spoken, text } from '../shell/dictionary';
import { isMistypedCount } from '../shell/mistyped';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import {
  CONFIG_PRODUCTS,
  changeProductChecks,
  type PhaseProducts,
  type ProductCheck,
  type ProductChecks,
  productChecksFrom,
  productChecksOf,
  productConfigLoaded,
} from './product-checks-record';

/** The configuration card with the products that a phase asks for, or that a minibar holds. */
export const productChecksCard = html`
  <p class="muted small">${label('opt_def_prod')}</p>
  <div id="prod-cfg-phase-area" class="stack">
    <label class="field">
      ${label('opt_fase_ctrl')}
      <select id="prod-cfg-phase" @change=${renderProductConfig}></select>
    </label>
    <label class="switch">
      <span>🎲 ${label('opt_mod_random_testo')}<small>${label('opt_random_desc')}</small></span>
      <input id="prod-cfg-random" type="checkbox" @change=${saveProductGlobalSettings} />
    </label>
  </div>
  <h4>${label('opt_db_prod')} <span id="prod-cfg-count"></span></h4>
  <div id="prod-cfg-list" class="stack"></div>
  <form class="toolbar" @submit=${addProductItem}>
    <select id="prod-add-mode" data-i18n-label="opt_tipo" @change=${toggleProdAddMode}>
      <option value="product" data-i18n="opt_add_mode_prod"></option>
      <option value="category" data-i18n="opt_add_mode_cat"></option>
    </select>
    <select id="prod-new-select" data-i18n-label="opt_add_mode_prod"></select>
    <select id="prod-new-category" class="hidden" data-i18n-label="opt_add_mode_cat"></select>
    <input id="prod-new-loc" type="text" autocomplete="off" />
    <button id="btn-add-product" type="submit" class="btn">
      <span class="sign">➕</span> ${label('opt_btn_agg_prod_testo')}
    </button>
  </form>
`;

const isRoom = () => state.CURRENT_LOCALE_TYPE === 'rooms';

/** A hotel room has one product list for all phases. */
const chosenPhase = () => (isRoom() ? 'APERTURA' : field('prod-cfg-phase').value);

/** Whether the product checks have loaded, and a phase is chosen. */
const isLoaded = () => productConfigLoaded.value && chosenPhase() !== '';

const NOTHING: PhaseProducts = { random: false, items: [] };

/** Listens to the open store's product checks. */
export function loadProductConfig() {
  const store = openStore();
  if (!store) return;
  follow('unsubProductConfig', productChecksOf(store), (snapshot) => {
    CONFIG_PRODUCTS.value = productChecksFrom(snapshot.data());
    productConfigLoaded.value = true;
  });
}

/** Lists the products of the chosen phase or, in a hotel room, of the minibar. */
export function renderProductConfig() {
  const ofRoom = isRoom();
  const phase = chosenPhase();
  const { random, items } = CONFIG_PRODUCTS.value[phase] ?? NOTHING;
  show('prod-cfg-phase-area', !ofRoom);
  field('prod-cfg-random').checked = random;
  const extra = field('prod-new-loc');
  extra.inputMode = ofRoom ? 'numeric' : '';
  extra.placeholder = ofRoom
    ? spoken('Quantità Giacenza Iniziale (Es. 5)', 'Full Stock (E.g. 5)')
    : spoken('Posizione (Es. Scaffale A)', 'Place, e.g. Shelf A');
  extra.ariaLabel = extra.placeholder;
  element('prod-cfg-count')!.textContent = items.length ? `(${items.length})` : '';
  const none = text(isLoaded() ? 'js_nessun_prod_lista' : 'opt_caricamento');
  render(
    items.length
      ? html`<ul class="list">${items.map((item, position) => row(item, phase, position))}</ul>`
      : html`<p class="empty">${none}</p>`,
    element('prod-cfg-list')!,
  );
}

const row = (item: ProductCheck, phase: string, position: number) => html`
  <li>
    <div class="line-text">
      <strong>${item.isCategory ? spoken('📂 CATEGORIA:', '📂 CATEGORY:') : '📦'} ${item.name}</strong>
      <p class="muted small">
        ${
          item.isCategory
            ? spoken('Tutti i prodotti di questa categoria', 'All products of this category')
            : `${spoken('Cod:', 'Code:')} ${item.code}`
        }
        ${place(item)}
      </p>
    </div>
    ${rowButton('🗑️', spoken('Elimina', 'Delete'), item.name, () => deleteProductItem(phase, position))}
  </li>
`;

function place({ qty = 0, loc }: ProductCheck) {
  if (isRoom())
    return html`
      <span class="chip ${qty ? '' : 'bad'}">${spoken('📦 Dotazione Piena:', '📦 Full Stock:')} ${qty}</span>
      ${qty ? nothing : cannotBeFilled()}
    `;
  return loc ? html`<span class="chip">📍 ${loc}</span>` : nothing;
}

/** Without a quantity, housekeeping cannot enter refills of this product. */
const cannotBeFilled = () =>
  spoken(
    'Così non si può ricaricare: eliminalo e riaggiungilo con i pezzi che tiene il frigo.',
    'It cannot be refilled: delete it, then add it with the number the fridge holds.',
  );

const addsCategory = () => field('prod-add-mode').value === 'category';

/** Shows the dropdown of products or the one of categories, as the user has chosen. */
export function toggleProdAddMode() {
  show('prod-new-select', !addsCategory());
  show('prod-new-category', addsCategory());
}

/** Adds the chosen product or category to the phase. */
export async function addProductItem() {
  if (!isLoaded()) return showCustomAlert(text('js_attendi_caricamento'), text('js_caricamento_corso'), '⏳');
  if (isRoom() && isMistypedCount('prod-new-loc')) return;
  const phase = chosenPhase();
  const item = chosenItem();
  if (!item) return showMissing();
  const { items } = CONFIG_PRODUCTS.value[phase] ?? NOTHING;
  if (items.some((other) => isSame(other, item))) return showDuplicate(item);
  const adding = (checks: ProductChecks) => {
    const stored = checks[phase] ?? NOTHING;
    // A colleague may have added the same entry meanwhile.
    if (stored.items.some((other) => isSame(other, item))) return checks;
    return { ...checks, [phase]: { ...stored, items: [...stored.items, item] } };
  };
  await saveProductDB(adding, 'btn-add-product', (form) => emptyFields(form, ['prod-add-mode']));
}

/**
 * Returns the product or category that the user has chosen for a phase, with its location, or in a hotel room its
 * quantity. If no location is typed, a product gets its sales location from the catalogue.
 */
function chosenItem(): ProductCheck | undefined {
  const typed = field('prod-new-loc').value.trim();
  const extra = (place: string | null) =>
    isRoom() ? { qty: Math.max(0, typedCount(typed) ?? 0) } : { loc: typed || (place ?? '') };
  if (addsCategory()) {
    const name = field('prod-new-category').value;
    return name ? { isCategory: true, name, ...extra('') } : undefined;
  }
  const product = productOf(field('prod-new-select').value);
  if (!product) return undefined;
  const { code, name, nomi_precedenti, um1, pos_ven } = product;
  const earlier = nomi_precedenti?.length && { nomi_precedenti };
  return { isCategory: false, code, name, ...earlier, um1, ...extra(pos_ven) };
}

const isSame = (one: ProductCheck, other: ProductCheck) =>
  one.isCategory === other.isCategory && (one.isCategory ? one.name === other.name : one.code === other.code);

const showMissing = () =>
  showCustomAlert(
    addsCategory()
      ? spoken(html`Seleziona una Categoria dal catalogo.`, html`Choose a category from the catalogue.`)
      : spoken(html`Seleziona un prodotto dal Catalogo Globale.`, html`Choose a product from the catalogue.`),
    spoken('Dato Mancante', 'Missing Data'),
  );

const showDuplicate = ({ isCategory }: ProductCheck) =>
  showCustomAlert(
    isCategory
      ? spoken(html`Questa categoria è già presente.`, html`This category is in the list already.`)
      : spoken(html`Questo prodotto è già presente nella lista.`, html`This product is in the list already.`),
    isCategory ? spoken('Duplicato', 'Duplicate') : spoken('Prodotto Duplicato', 'Duplicate Product'),
  );

/** Deletes a product or category after the user confirms. A colleague may have moved or deleted it meanwhile. */
export async function deleteProductItem(phase: string, position: number) {
  const store = openStore();
  const asked = CONFIG_PRODUCTS.value[phase]?.items[position];
  if (!asked) return;
  const question = html`${text('js_elimina_prod')}<br /><strong>${asked.name}</strong>`;
  if (!(await showCustomConfirm(question, text('js_titolo_elimina_prod'), '🗑️')) || openStore() !== store)
    return;
  await saveProductDB((checks) => {
    const stored = checks[phase] ?? NOTHING;
    return { ...checks, [phase]: { ...stored, items: without(stored.items, asked, position) } };
  });
}

/** Saves at once whether the phase asks for all products or three random ones. */
export async function saveProductGlobalSettings() {
  const phase = chosenPhase();
  const random = field('prod-cfg-random').checked;
  const saved =
    isLoaded() &&
    (await saveProductDB((checks) => ({ ...checks, [phase]: { ...(checks[phase] ?? NOTHING), random } })));
  // If nothing was saved, sets the switch back to the stored state.
  if (!saved) renderProductConfig();
}

/**
 * Changes the open store's product checks on the server. Without `change`, replaces them by `CONFIG_PRODUCTS` of this
 * device.
 */
export async function saveProductDB(
  change: (checks: ProductChecks) => ProductChecks = () => CONFIG_PRODUCTS.value,
  button?: string,
  empty?: (form: HTMLFormElement) => void,
) {
  const store = openStore();
  if (!store || !productConfigLoaded.value) return false;
  return save({
    button,
    empty,
    write: () => changeProductChecks(store, change),
    failed: (error) => showFailure(text('js_errore'), error, text('js_errore_salvataggio')),
  });
}
