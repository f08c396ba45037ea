import { html, nothing, render } from 'lit-html';
import { listNote } from '../frame/group-view';
import { listThenForm } from '../frame/list-then-form';
import { showManagementView } from '../frame/screens';
import type { ManagementView } from '../frame/subsystem';
import { operations } from '../ground/operations';
import { element, field, isDisplayed } from '../ground/page';
import type { Listed } from '../ground/reading';
import { may } from '../ground/rights';
import { holds } from '../ground/search';
import { asMoment } from '../ground/stored';
import { minutesSince } from '../shell/dates';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spokenLabel, text } from '../shell/dictionary';
import { longList } from '../shell/long-list';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { offeredSheets, sheets, sheetsById } from './catalogue';
import { renderEuAllergens } from './declaration-boxes';
import { filterRecipeBuilder } from './recipe-builder';
import { editedSheet, editGlobalAllergene, resetAlgForm, sheetForm } from './sheet-form';
import { printSingleAllergene } from './sheet-pdf';
import { type AllergenSheet, withdrawSheet } from './sheet-record';
import { categoryIcon } from './sheet-texts';
import { hasNoAllergens, undeclaredNote } from './undeclared-note';
import { visualizzaAllergene } from './viewer';

/** The allergen sheets of the whole group, with the form that adds and edits them. */
export const catalogueView: ManagementView = {
  id: 'admin-view-allergeni',
  heading: label('opt_cat_glob_allergeni_testo'),
  content: listThenForm({
    list: html`
      <h3>${label('opt_db_allergeni_title')}</h3>
      <input
        id="alg-search"
        type="search"
        autocomplete="off"
        placeholder="🔍 Cerca per nome o categoria..."
        data-english-placeholder="🔍 Search by name or category..."
        @input=${searchCatalogue}
      />
      <div id="alg-list"></div>
      <div id="alg-list-end"></div>
    `,
    form: sheetForm,
    add: spokenLabel('Nuova Scheda', 'New Sheet'),
    change: { isOn: editedSheet, end: resetAlgForm },
  }),
  tile: {
    icon: '🌾',
    heading: label('opt_cat_allergeni_testo'),
    hint: label('opt_db_allergeni'),
    action: label('opt_btn_cat_allergeni_testo'),
    open: openAllergeniManagement,
  },
};

export function openAllergeniManagement() {
  if (!may('manageCatalogues')) return showCustomAlert(text('js_accesso_ris_sa'), text('js_accesso_negato'));
  showManagementView('admin-view-allergeni');
  renderEuAllergens();
  resetAlgForm();
  loadGlobalAllergeniList();
  operations.loadGlobalProductsForDropdown();
}

export function loadGlobalAllergeniList() {
  sheets.follow().catch(console.warn);
  showCatalogue();
}

let byId = sheetsById();

/** Redraws the catalogue, and the list of ingredients in the form. */
export function showCatalogue() {
  if (!isDisplayed('alg-list')) return;
  byId = sheetsById();
  filterRecipeBuilder();
  const note = listNote(sheets, {
    reading: text('js_alg_sincronizzazione'),
    none: text('js_alg_nessuna_scheda'),
    failed: text('js_err_offline'),
  });
  if (note) render(note, element('alg-list')!);
  else list.show(matchingSheets());
}

function searchCatalogue() {
  list.show(matchingSheets(), true);
}

function matchingSheets() {
  const wanted = field('alg-search').value.trim();
  return offeredSheets().filter(({ nome, categoria }) => holds(`${nome}\n${categoria}`, wanted));
}

/**
 * Whether a sheet was edited after its creation. Ignores the first minute, because creating a sheet also sets the time
 * of its last change.
 */
const isEdited = ({ timestamp_modifica: saved, timestamp_creazione: created }: AllergenSheet) =>
  saved !== undefined && minutesSince(asMoment(created) ?? saved, saved) > 0;

const row = (sheet: Listed<AllergenSheet>) => {
  const { id, nome, categoria, is_digital } = sheet;
  return html`
    <li class="group-record long-record">
      <div>
        <strong>${nome}</strong>
        ${isEdited(sheet) ? html`<span class="muted small">(${text('js_alg_modificata')})</span>` : nothing}
        <p class="group-facts muted small">
          <span>${is_digital ? '✍️ App' : '📄 PDF'}</span> <span>${categoryIcon(categoria)} ${categoria}</span>
          ${hasNoAllergens(sheet, byId) ? html`<span>${text('js_nessun_allergene')}</span>` : nothing}
        </p>
        ${undeclaredNote(sheet, byId)}
      </div>
      <div class="toolbar">
        ${rowButton('🖨️', text('js_alg_stampa_singola'), nome, () => printSingleAllergene(id))}
        ${rowButton('✏️', text('js_modifica_btn'), nome, () => editGlobalAllergene(id))}
        ${rowButton('👀', text('js_visualizza'), nome, () => visualizzaAllergene(id, 'global'))}
        ${rowButton('🗑️', text('js_elimina_btn'), nome, () => deleteGlobalAllergene(id))}
      </div>
    </li>
  `;
};

const list = longList('alg-list', row, () =>
  field('alg-search').value ? text('js_nessuna_scheda_trovata') : text('js_alg_nessuna_scheda'),
);

/** Withdraws a sheet from the catalogue. Stores and menus that use it keep it, and the stores see a notice. */
export async function deleteGlobalAllergene(id: string) {
  if (!(await showCustomConfirm(text('js_alg_del_soft'), text('js_alg_elim_intelligente'), '🗑️'))) return;
  const deleted = await save({
    write: () => withdrawSheet(id),
    failed: (error) => showFailure(text('js_errore_eliminazione'), error),
  });
  if (!deleted) return;
  if (editedSheet() === id) resetAlgForm();
  showCustomAlert(text('js_alg_del_ok'), text('js_operazione_eseguita'), '✅');
}
