import { html } from 'lit-html';
import { fillForm, formButtons, formValues, recordField } from '../frame/group-view';
import { goToForm } from '../frame/list-then-form';
import { markTab } from '../frame/tab-marks';
import { productOf, catalogue as products } from '../goods/product-record';
import { storeNow } from '../ground/clock';
import { storeFile } from '../ground/files';
import { element, field, show } from '../ground/page';
import type { Listed } from '../ground/reading';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { label, richText, spoken, text } from '../shell/dictionary';
import { locked } from '../shell/locked';
import { save } from '../shell/saving';
import { focusNextOnEnter } from '../shell/typing';
import { sheets, sheetsById } from './catalogue';
import { allergenBoxes, entryOf, processingBoxes, tick, tickedIn } from './declaration-boxes';
import { allergensIn, entriesAfter, UNREADABLE } from './eu-allergens';
import { processingAfter } from './processing';
import { isRawMaterial, undeclared } from './recipe';
import { filterRecipeBuilder, recipeBuilder, tickedComponents, tickRecipe } from './recipe-builder';
import {
  type AllergenSheet,
  addSheet,
  changeSheet,
  readSheetToChange,
  type SheetCategory,
} from './sheet-record';

/** The form for an allergen sheet: the user types it in, or uploads a file. */
export const sheetForm = html`
  <form id="alg-form" class="card stack" novalidate @submit=${saveGlobalAllergene}>
    <nav class="tabs">
      <button id="alg-mode-pdf" type="button" class="tab" @click=${() => switchAlgMode('pdf')}>
        📄 ${label('opt_usa_pdf_testo')}
      </button>
      <button id="alg-mode-digital" type="button" class="tab" @click=${() => switchAlgMode('digital')}>
        ✍️ ${label('opt_crea_in_app_testo')}
      </button>
    </nav>
    ${recordField(
      'nome',
      label('opt_nome_piatto'),
      html`<input id="alg-name" name="nome" type="text" autocomplete="off" data-i18n-placeholder="opt_ph_tiramisu" @keydown=${focusNextOnEnter} />`,
    )}
    ${recordField(
      'categoria',
      label('opt_categoria'),
      html`
        <select id="alg-category" name="categoria" @change=${handleAlgCategoryChange}>
          <option value="Singolo Piatto" data-i18n="opt_cat_singolo"></option>
          <option value="Materia Prima" data-i18n="opt_cat_materia"></option>
          <option value="Menù Completo" data-i18n="opt_cat_menu"></option>
        </select>
      `,
    )}
    <div id="alg-link" class="hidden">
      ${recordField(
        'magazzino_ref',
        label('opt_alg_link_mag'),
        html`<select id="alg-link-warehouse" name="magazzino_ref" disabled @change=${applyWarehouseLink}></select>`,
      )}
    </div>
    <div id="alg-file-part">
      ${recordField(
        'file',
        label('opt_carica_scheda_orig'),
        html`<input id="alg-file" name="file" type="file" accept="application/pdf,image/*" />`,
      )}
    </div>
    ${recipeBuilder}
    <div id="alg-digital-part" class="stack hidden">
      ${allergenBoxes}
      ${recordField(
        'ingredienti',
        label('opt_ingr_base'),
        html`<textarea id="alg-ingredients" name="ingredienti" rows="4" data-i18n-placeholder="opt_ph_farina"></textarea>`,
      )}
      ${recordField(
        'tracce',
        label('opt_tracce'),
        html`<input id="alg-traces" name="tracce" type="text" autocomplete="off" data-i18n-placeholder="opt_ph_tracce_es" @keydown=${focusNextOnEnter} />`,
      )}
      ${processingBoxes}
    </div>
    ${formButtons('btn-save-allergene', {
      adds: label('js_salva_cat_globale'),
      changes: label('js_aggiorna_scheda'),
      cancel: cancelAlgEdit,
      cancels: label('opt_annulla_modifica_testo'),
    })}
  </form>
`;

const form = () => element<HTMLFormElement>('alg-form')!;

/**
 * How the sheet in the form is entered: as a file (`pdf`), or typed in (`digital`). A new sheet starts with the mode
 * that was used last.
 */
export let currentAlgMode: 'pdf' | 'digital' = 'pdf';

/** The sheet being edited; `undefined` while the form adds a new one. */
let edited: Listed<AllergenSheet> | undefined;
export const editedSheet = () => edited?.id ?? null;

export function switchAlgMode(mode: typeof currentAlgMode) {
  currentAlgMode = mode;
  handleAlgCategoryChange();
}

/**
 * Shows the fields for the chosen mode (file or digital) and category. While a warehouse product is selected, the name
 * of a digital sheet is read-only.
 */
export function handleAlgCategoryChange() {
  const isDigital = currentAlgMode === 'digital';
  const isRaw = isRawMaterial({ categoria: field('alg-category').value });
  markTab(element(`alg-mode-${currentAlgMode}`)!);
  show('alg-file-part', !isDigital);
  show('alg-digital-part', isDigital);
  show('alg-link', isDigital && isRaw);
  show('alg-recipe', isDigital && !isRaw);
  if (isDigital && !isRaw) {
    field('alg-link-warehouse').value = '';
    filterRecipeBuilder();
  }
  field('alg-name').readOnly = isDigital && field('alg-link-warehouse').value !== '';
}

/**
 * Enables the link to a warehouse product once the products have loaded. If the user saves earlier, the old link stays.
 */
export function unlockWarehouseLink() {
  const link = field('alg-link-warehouse');
  if (!link.disabled || !products.isRead) return;
  link.disabled = false;
  link.value = edited?.magazzino_ref ?? '';
  handleAlgCategoryChange();
}

export function applyWarehouseLink() {
  const product = productOf(field('alg-link-warehouse').value);
  field('alg-name').value = product?.name ?? '';
  handleAlgCategoryChange();
  if (!product) return;
  showCustomAlert(
    spoken(
      html`✅ Nome importato dall'Anagrafica Globale. Ora spunta gli allergeni di questa materia prima.`,
      html`✅ Name taken from the Global Product List. Now tick the allergens of this raw ingredient.`,
    ),
    spoken('Collegamento Riuscito', 'Linked'),
  );
}

/** ID of the sheet opened last: slow answers for other sheets are ignored. */
let requestedId = '';

/** Fills the form with a sheet, or clears it for a new one. */
function fill(sheet: Listed<AllergenSheet> | undefined) {
  edited = sheet;
  form().classList.toggle('editing', sheet !== undefined);
  fillForm(form(), sheet ?? {});
  field('alg-category').value ||= 'Singolo Piatto';
  tick('alg-eu-allergens', allergensIn(sheet?.allergeni_list ?? []));
  show('alg-unreadable', Boolean(sheet?.allergeni_list?.includes(UNREADABLE)));
  tick('alg-processing', sheet?.stati_lavorazione ?? []);
  tickRecipe(sheet?.componenti_ricetta);
  handleAlgCategoryChange();
}

export function resetAlgForm() {
  requestedId = '';
  fill(undefined);
}

export function cancelAlgEdit() {
  resetAlgForm();
  element('admin-view-allergeni')!.scrollIntoView({ behavior: 'smooth' });
}

export async function editGlobalAllergene(id: string) {
  requestedId = id;
  try {
    const sheet = await readSheetToChange(id);
    if (requestedId !== id) return;
    if (!sheet) throw new Error(text('js_scheda_non_trovata'));
    currentAlgMode = sheet.is_digital ? 'digital' : 'pdf';
    fill({ ...sheet, id });
    goToForm(form());
    if (!sheet.is_digital) showCustomAlert(text('js_alg_modifica_pdf'), text('js_mod_modifica'));
  } catch (error) {
    showFailure(text('js_errore_caricamento'), error);
  }
}

interface Typed {
  nome: string | null;
  categoria: SheetCategory;
  /** The warehouse product to which the sheet is linked. Missing until the products have loaded. */
  magazzino_ref?: string | null;
  ingredienti: string | null;
  tracce: string | null;
}

export async function saveGlobalAllergene() {
  const typed = formValues<Typed>(form());
  const { nome, categoria } = typed;
  if (!nome) return showCustomAlert(text('js_alg_ins_nome'), text('js_dati_mancanti'));
  const before = edited;
  const requestedAtStart = requestedId;
  const isDigital = currentAlgMode === 'digital';
  const written = { nome, categoria, is_digital: isDigital, ...(isDigital && typedFields(typed, before)) };
  const file = field('alg-file').files?.[0];
  const saved = await locked(form(), () =>
    save({
      button: 'btn-save-allergene',
      says: text('js_salvataggio_corso'),
      async prepare() {
        if (isDigital) return before && { file_url: null, file_path: null };
        if (!file && !before?.file_url) throw new Error(text('js_alg_carica_pdf'));
        return (
          file && storeFile(`allergeni_pdfs/allergeni_${Date.now()}.${file.name.split('.').pop()}`, file)
        );
      },
      write(stored) {
        const sheet = { ...written, ...stored, timestamp_modifica: +storeNow() };
        return before ? changeSheet(before, sheet) : addSheet(sheet);
      },
      // The user may have opened another sheet meanwhile.
      empty: () => requestedId === requestedAtStart && resetAlgForm(),
      failed: (error) => showFailure('', error, text('js_errore_salvataggio')),
    }),
  );
  if (!saved) return;
  showCustomAlert(
    html`✅ ${richText(before ? 'js_alg_aggiornata' : 'js_alg_nuova_salvata')}`,
    text('js_successo'),
  );
}

/**
 * Returns the fields to save for an allergen sheet that the user has typed into the form: only those that its category
 * has. If the options of a field have not loaded yet, its stored value stays.
 */
function typedFields(
  { categoria, ingredienti, tracce, magazzino_ref }: Typed,
  before: AllergenSheet | undefined,
): Partial<AllergenSheet> {
  const declared = {
    ingredienti: ingredienti ?? '',
    tracce: tracce ?? '',
    allergeni_list: entriesAfter(before?.allergeni_list ?? [], tickedIn('alg-eu-allergens'), entryOf),
    stati_lavorazione: processingAfter(before?.stati_lavorazione, tickedIn('alg-processing')),
  };
  if (!isRawMaterial({ categoria }))
    return {
      ...declared,
      magazzino_ref: undefined,
      ...(sheets.isRead && { componenti_ricetta: tickedComponents() }),
    };
  return {
    ...declared,
    ...(before?.componenti_ricetta?.length && withoutRecipe({ ...before, ...declared, is_digital: true })),
    ...(magazzino_ref !== undefined && { magazzino_ref: magazzino_ref ?? undefined }),
  };
}

/**
 * For a dish or menu that becomes a raw material: replaces its recipe by the allergens and traces of the ingredients.
 * Keeps the recipe if some of them may be unknown.
 */
function withoutRecipe(sheet: AllergenSheet): Partial<AllergenSheet> {
  const { allergens, traces, files, unclear } = undeclared(sheet, sheetsById());
  if (!sheets.isCurrent || files.length || unclear.length) return {};
  return {
    componenti_ricetta: undefined,
    allergeni_list: [...(sheet.allergeni_list ?? []), ...allergens.map(entryOf)],
    tracce: [sheet.tracce, ...traces].filter(Boolean).join(', '),
  };
}
