import { html } from 'lit-html';
import { fillForm, formButtons, formValues, recordField } from '../frame/group-view';
import { goToForm } from '../frame/list-then-form';
import { MAX_COUNT, typedCost } from '../ground/numbers';
import { element, field, refill } from '../ground/page';
import { changesOf } from '../ground/stored';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { label, richText, spoken, spokenLabel, text } from '../shell/dictionary';
import { saveForm } from '../shell/saving';
import {
  addProduct,
  catalogue,
  categoriesOf,
  changeProduct,
  isTaken,
  type ListedProduct,
  type Product,
} from './product-record';
import { CLASS_NAMES, UNIT_NAMES } from './product-texts';
import { activeSuppliers, suppliers } from './supplier-record';

/** The form that adds a product or edits one. */
export const productForm = html`
  <form id="global-product-form" class="card stack" novalidate @submit=${saveGlobalProduct}>
    ${recordField(
      'code',
      spokenLabel('Codice Articolo *', 'Item Code *'),
      html`<input id="gp-code" name="code" type="text" autocomplete="off" autocapitalize="characters" />`,
    )}
    ${recordField('name', spokenLabel('Nome Prodotto *', 'Product Name *'))}
    ${recordField(
      'class',
      spokenLabel('Classe Merceologica *', 'Product Class *'),
      html`<select id="gp-class" name="class"></select>`,
    )}
    ${recordField(
      'category',
      spokenLabel('Categoria *', 'Category *'),
      html`
        <input name="category" type="text" autocomplete="off" list="gp-categories" />
        <datalist id="gp-categories"></datalist>
      `,
    )}
    <div class="pair">
      ${recordField(
        'um1',
        spokenLabel('U.M. Primaria *', 'Primary Unit *'),
        html`<select id="gp-um1" name="um1"></select>`,
      )}
      ${recordField(
        'unit_cost',
        spokenLabel('Costo per U.M. (€) *', 'Cost per Unit (€) *'),
        html`<input name="unit_cost" type="text" inputmode="decimal" autocomplete="off" />`,
      )}
    </div>
    ${recordField('um2', spokenLabel('U.M. Secondaria (Opz)', 'Secondary Unit (Opt.)'))}
    ${recordField(
      'supplier',
      spokenLabel('Fornitore Principale (Opz)', 'Main Supplier (Opt.)'),
      html`<select id="gp-supplier" name="supplier" disabled></select>`,
    )}
    ${recordField(
      'supplier_code',
      spokenLabel('Codice Articolo Fornitore (Opz)', "Supplier's Item Code (Opt.)"),
    )}
    <div class="pair">
      ${recordField('pos_mag', spokenLabel('Posizione Magazzino (Opz)', 'Warehouse Shelf (Opt.)'))}
      ${recordField('pos_ven', spokenLabel('Posizione Vendita (Opz)', 'Shop Shelf (Opt.)'))}
    </div>
    ${formButtons('btn-save-global-product', {
      adds: label('js_gp_btn_aggiungi'),
      changes: label('js_gp_btn_aggiorna'),
      cancel: resetGlobalProductForm,
    })}
  </form>
`;

const form = () => element<HTMLFormElement>('global-product-form')!;

/** The product being edited. Without one, the form adds a product. */
let edited: ListedProduct | undefined;
export const editedProduct = () => edited?.id ?? null;

/** Fills the selects for class and unit, in the user's language. */
export function offerChoices() {
  const classes = Object.entries(CLASS_NAMES).map(([value, name]) => [value, text(name)] as const);
  const units = UNIT_NAMES.map(([unit, italian, english]) => [unit, spoken(italian, english)] as const);
  refill('gp-class', [['', spoken('-- Seleziona --', '-- Select --')], ...classes]);
  refill('gp-um1', [['', spoken('-- Scegli --', 'Choose')], ...units]);
}

/** Suggests the existing categories: one that the user spells differently would become a new category. */
export const suggestCategories = () =>
  element('gp-categories')!.replaceChildren(
    ...categoriesOf(catalogue.records).map((category) => new Option('', category)),
  );

/** Loads the group's suppliers. Until they have loaded, saving a product does not change its supplier. */
export async function loadGlobalSuppliersForDropdown() {
  if (suppliers.isRead) return;
  refill('gp-supplier', [['', text('js_gp_opt_loading')]]);
  await suppliers.follow().catch(() => refill('gp-supplier', [['', text('js_gp_opt_err_rete')]]));
}

/** Lists the active suppliers. The product's own supplier is always listed, even if it was deactivated or renamed. */
export function offerSuppliers() {
  if (!suppliers.isRead) return;
  const own = edited?.supplier;
  const names = new Set([...activeSuppliers(), ...(own ? [own] : [])]);
  refill('gp-supplier', [
    ['', text('js_gp_opt_sel_master')],
    ...[...names].map((name) => [name, name] as const),
  ]);
}

export function unlockSupplier() {
  const select = field('gp-supplier');
  if (!select.disabled || !suppliers.isRead) return;
  select.disabled = false;
  select.value = edited?.supplier ?? '';
}

export function editGlobalProduct(id: string) {
  const product = catalogue.records.find((one) => one.id === id);
  if (product) show(product);
}

export function resetGlobalProductForm() {
  show(undefined);
}

function show(product: ListedProduct | undefined) {
  edited = product;
  form().classList.toggle('editing', product !== undefined);
  field('gp-code').disabled = product !== undefined;
  offerSuppliers();
  fillForm(form(), product ?? {});
  if (product) goToForm(form());
}

type Typed = { [Field in keyof Product]: string | null };

class Taken extends Error {}

/** Adds a product, or saves the one being edited. */
export async function saveGlobalProduct() {
  const typed = formValues<Typed>(form());
  const before = edited;
  const code = before?.code ?? typed.code?.toUpperCase();
  const { name, category, um1 } = typed;
  if (!code || !name || !typed.class || !category || !um1 || !typed.unit_cost)
    return showCustomAlert(text('js_gp_err_campi'), text('js_dati_mancanti'));
  const unit_cost = typedCost(typed.unit_cost);
  // A cost above `MAX_COUNT` is probably a scanned barcode, which would make all totals of waste useless.
  if (unit_cost === null || unit_cost < 0 || unit_cost > MAX_COUNT)
    return showCustomAlert(text('js_gp_err_prezzo'), text('js_gp_titolo_err_prezzo'));

  const product = { ...typed, unit_cost } as Product;
  const saved = await saveForm('btn-save-global-product', {
    says: text('js_gp_salvataggio'),
    async prepare() {
      if (!before && (await isTaken(code))) throw new Taken();
    },
    write: () =>
      before
        ? changeProduct(before, changesOf(product, before))
        : addProduct({ ...product, code, supplier: product.supplier ?? null }),
    empty: () => edited === before && resetGlobalProductForm(),
    failed: (error) =>
      error instanceof Taken
        ? showCustomAlert(richText('js_gp_err_duplicato', { code }), text('js_gp_titolo_duplicato'), '❌')
        : showFailure(text('js_gp_err_salvataggio'), error, text('js_errore'), '❌'),
  });
  if (!saved) return;
  const done = richText(before ? 'js_gp_upd_success' : 'js_gp_add_success', { name });
  showCustomAlert(html`✅ ${done}`, text('js_gp_successo'), '📦');
}
