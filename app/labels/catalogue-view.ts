import { html, render } from 'lit-html';
import { listNote } from '../frame/group-view';
import { listThenForm } from '../frame/list-then-form';
import { showManagementView } from '../frame/screens';
import type { ManagementView } from '../frame/subsystem';
import { element, field, isDisplayed } from '../ground/page';
import { may } from '../ground/rights';
import { holds } from '../ground/search';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spoken, text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import {
  cancelEditMasterLabel,
  editingLabelCode,
  labelForm,
  loadAllergeniForLabels,
  prepareEditMasterLabel,
} from './catalogue-form';
import { badgeFor, CATEGORIES } from './categories';
import { categoryChips, EVERY } from './chips';
import { deleteLabel, type ListedLabel, masterLabels } from './label-record';
import { hoursText, phasesOf } from './phases';

/** All labelled products of the group, with their shelf lives. */
export const labelView: ManagementView = {
  id: 'admin-view-labels',
  heading: html`🏷️ ${label('opt_cat_glob_etich_testo')}`,
  content: html`
    <p class="muted">${label('opt_crea_matrice')}</p>
    ${listThenForm({
      list: html`
        <input
          id="search-admin-labels"
          type="search"
          autocomplete="off"
          data-i18n-placeholder="opt_ph_cerca_cat"
          @input=${searchAdminLabels}
        />
        <div id="master-labels-list" class="stack"></div>
      `,
      form: labelForm,
      add: label('opt_btn_agg_cat_testo'),
      change: { isOn: editingLabelCode, end: cancelEditMasterLabel },
    })}
  `,
  tile: {
    icon: '🏷️',
    heading: label('opt_cat_etichette'),
    hint: label('opt_gest_db_prod'),
    action: label('opt_gest_cat'),
    open: openLabelsManagement,
  },
};

export function openLabelsManagement() {
  if (!may('manageCatalogues'))
    return void showCustomAlert(text('js_access_denied_msg'), text('js_access_denied'), '🚫');
  showManagementView('admin-view-labels');
  cancelEditMasterLabel();
  loadMasterLabelsList();
  loadAllergeniForLabels();
}

export function loadMasterLabelsList() {
  masterLabels.follow().catch(console.warn);
  searchAdminLabels();
}

let category = EVERY;
export const currentGlobalFilter = () => category;

export function filterGlobalLabels(chosen: string) {
  category = chosen;
  searchAdminLabels();
}

/** Shows the labels of the chosen category that match the search. */
export function searchAdminLabels() {
  if (!isDisplayed('master-labels-list')) return;
  const place = element('master-labels-list')!;
  const { records } = masterLabels;
  const note = listNote(masterLabels, {
    reading: text('opt_caricamento_cat2'),
    none: text('js_nessun_prodotto_cat'),
    failed: text('js_gp_err_server'),
  });
  if (note) return render(note, place);
  const used = CATEGORIES.map(({ value }) => value).filter((value) =>
    records.some(({ categoria }) => categoria === value),
  );
  const found = records.filter(
    (record) =>
      (category === EVERY || record.categoria === category) &&
      matchesSearch(record, field('search-admin-labels').value),
  );
  render(
    html`
      ${categoryChips(used, category, filterGlobalLabels)}
      ${listed(found, row, text('js_nessun_prodotto_trovato'))}
    `,
    place,
  );
}

/** Whether a label's name or code matches the search. */
export const matchesSearch = ({ id, nome }: Pick<ListedLabel, 'id' | 'nome'>, wanted: string) =>
  [nome, id].some((words) => holds(words, wanted));

const row = (record: ListedLabel) => {
  const { id, nome, categoria } = record;
  const phases = phasesOf(record);
  return html`
    <li class="group-record">
      <div>
        <p class="group-facts"><strong>${nome}</strong> <span class="muted">${id}</span></p>
        <p class="label-marks">
          <span class="chip info">${badgeFor(categoria).slice(0, 4)}</span>
          ${phases.map(
            ({ icon, expiry, listedAs }) =>
              html`<span class="chip" title=${text(listedAs)}>${icon}+${hoursText(record[expiry])}h</span>`,
          )}
          ${phases.length ? '' : html`<span class="muted small">${text('js_nessuna_fase')}</span>`}
        </p>
      </div>
      <div class="toolbar">
        ${rowButton('✏️', text('js_modifica_btn'), nome, () => prepareEditMasterLabel(id))}
        ${rowButton('🗑️', text('js_elimina_btn'), nome, () => deleteMasterLabel(id, nome))}
      </div>
    </li>
  `;
};

/** Deletes a label from the catalogue. Stores keep their own shelf lives for it, in case it is added again. */
export async function deleteMasterLabel(code: string, name: string) {
  const question = spoken(
    html`Sei sicuro di voler eliminare definitivamente l'etichetta "${name}" dal Catalogo Globale?`,
    html`Are you sure you want to delete the label "${name}" from the Global Catalogue for good?`,
  );
  if (!(await showCustomConfirm(question, text('js_conferma_eliminazione'), '🗑️'))) return;
  const deleted = await save({
    write: () => deleteLabel(code),
    failed: (error) =>
      showFailure(
        spoken("Errore durante l'eliminazione: ", 'Error during deletion: '),
        error,
        spoken('Errore', 'Error'),
        '❌',
      ),
  });
  if (!deleted) return;
  if (editingLabelCode() === code) cancelEditMasterLabel();
  showCustomAlert(
    html`${spoken('✅ Etichetta eliminata con successo.', '✅ Label deleted.')}`,
    spoken('Operazione Completata', 'Operation Completed'),
    '🗑️',
  );
}
