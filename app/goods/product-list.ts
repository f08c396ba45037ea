import { html, render } from 'lit-html';
import { isAccessDenied, listNote } from '../frame/group-view';
import { listThenForm } from '../frame/list-then-form';
import { showManagementView } from '../frame/screens';
import type { ManagementView } from '../frame/subsystem';
import { element, field, isDisplayed } from '../ground/page';
import { holds } from '../ground/search';
import { showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, richText, spokenLabel, text } from '../shell/dictionary';
import { longList } from '../shell/long-list';
import { euro } from '../shell/prices';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import {
  editedProduct,
  editGlobalProduct,
  loadGlobalSuppliersForDropdown,
  offerChoices,
  productForm,
  resetGlobalProductForm,
  suggestCategories,
} from './product-form';
import { catalogue, deleteProduct, type ListedProduct } from './product-record';

/** The group's catalogue of products, its search, and the form that adds and changes products. */
export const productView: ManagementView = {
  id: 'admin-view-global-products',
  heading: label('opt_anag_prod_mdm_testo'),
  content: html`
    <p class="muted">
      ${spokenLabel(
        'Crea e gestisci il database centralizzato di tutti i prodotti aziendali.',
        'Add and edit the products that all stores use.',
      )}
    </p>
    ${listThenForm({
      list: html`
        <input
          id="search-global-products"
          type="search"
          autocomplete="off"
          placeholder="🔍 Cerca per codice, nome o categoria..."
          data-english-placeholder="🔍 Code, name or category..."
          @input=${filterGlobalProducts}
        />
        <div id="global-products-list"></div>
        <div id="global-products-list-end"></div>
      `,
      form: productForm,
      add: label('js_gp_btn_aggiungi'),
      change: { isOn: editedProduct, end: resetGlobalProductForm },
    })}
  `,
  tile: {
    icon: '📦',
    heading: label('opt_anag_prod_globale_testo'),
    hint: spokenLabel(
      'Il Master Data Management per Giacenze, Scarti e Sprechi.',
      'The product list for stock, waste and scraps.',
    ),
    action: label('opt_btn_gest_anag_prod_testo'),
    open: openGlobalProductsManagement,
  },
};

export function openGlobalProductsManagement() {
  if (isAccessDenied()) return;
  showManagementView('admin-view-global-products');
  offerChoices();
  loadGlobalProducts();
  showProducts();
  loadGlobalSuppliersForDropdown();
}

export const loadGlobalProducts = () => void catalogue.follow().catch(console.warn);

const place = () => element('global-products-list')!;

/** Shows the whole catalogue, even if the user has searched: a colleague's new product must be visible. */
export function showProducts() {
  if (!isDisplayed('global-products-list')) return;
  suggestCategories();
  const note = listNote(catalogue, {
    reading: text('js_gp_loading_catalogo'),
    none: text('js_gp_no_prodotti_master'),
    failed: text('js_gp_err_server'),
  });
  if (note) render(note, place());
  else renderGlobalProductsList(catalogue.records);
}

const SEARCHED = ['name', 'code', 'category', 'class', 'supplier', 'supplier_code'] as const;

export function filterGlobalProducts() {
  const wanted = field('search-global-products').value.trim();
  list.show(
    catalogue.records.filter((product) => SEARCHED.some((name) => holds(product[name], wanted))),
    true,
  );
}

export const renderGlobalProductsList = (products: readonly ListedProduct[]) => list.show(products);

const row = (product: ListedProduct) => {
  const { id, code, name, category, um1, um2, unit_cost, supplier, supplier_code, pos_mag, pos_ven } =
    product;
  return html`
    <li class="group-record long-record">
      <div>
        <p class="group-facts">
          <strong class="push">[${code}] ${name}</strong>
          <span>${unit_cost ? `${euro(unit_cost)}/${um1}` : text('js_gp_costo_nd')}</span>
        </p>
        <p class="muted small">
          ${product.class} > ${category} | ${text('js_gp_um')} ${um1}${um2 && ` / ${um2}`}
        </p>
        ${
          (supplier || supplier_code) &&
          html`
            <p class="muted small">
              🏭 ${text('js_gp_fornitore')} <b>${supplier ?? text('js_gp_nd')}</b>
              (${text('js_gp_cod')} ${supplier_code ?? text('js_gp_nd')})
            </p>
          `
        }
        ${pos_mag && html`<span class="chip">📦 ${text('js_gp_mag')} ${pos_mag}</span>`}
        ${pos_ven && html`<span class="chip">🛒 ${text('js_gp_ven')} ${pos_ven}</span>`}
      </div>
      <div class="toolbar">
        ${rowButton('✏️', text('js_modifica_btn'), name, () => editGlobalProduct(id))}
        ${rowButton('🗑️', text('js_elimina_btn'), name, () => deleteGlobalProduct(id, name))}
      </div>
    </li>
  `;
};

const list = longList('global-products-list', row, () => text('js_gp_no_risultati'));

/** Deletes a product from the catalogue. Records that contain its name do not change. */
export async function deleteGlobalProduct(id: string, name: string) {
  const question = richText('js_gp_conf_elimina', { name });
  if (!(await showCustomConfirm(question, text('js_gp_titolo_elimina'), '🗑️'))) return;
  const deleted = await save({
    write: () => deleteProduct(id),
    failed: (error) => showFailure(text('js_gp_err_eliminazione'), error, text('js_errore'), '❌'),
  });
  if (deleted && editedProduct() === id) resetGlobalProductForm();
}
