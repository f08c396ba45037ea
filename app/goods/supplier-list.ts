import { html, render } from 'lit-html';
import { isAccessDenied, listNote } from '../frame/group-view';
import { listThenForm } from '../frame/list-then-form';
import { showManagementView } from '../frame/screens';
import type { ManagementView } from '../frame/subsystem';
import { element, field, isDisplayed } from '../ground/page';
import type { Listed } from '../ground/reading';
import { holds } from '../ground/search';
import { showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spoken, spokenLabel, text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { editedSupplier, editGlobalSupplier, resetGlobalSupplierForm, supplierForm } from './supplier-form';
import { deleteSupplier, type Supplier, suppliers } from './supplier-record';

/** The company's list of suppliers, with a search and a form. */
export const supplierView: ManagementView = {
  id: 'admin-view-global-suppliers',
  heading: label('opt_anag_forn_globale_titolo_testo'),
  content: html`
    <p class="muted">
      ${spokenLabel(
        'Gestisci i fornitori aziendali. I fornitori disattivati non saranno selezionabili nei locali.',
        'Manage the company suppliers. Those that are switched off are not offered to the stores.',
      )}
    </p>
    ${listThenForm({
      list: html`
        <input
          id="search-global-suppliers"
          type="search"
          autocomplete="off"
          placeholder="🔍 Cerca fornitore..."
          data-english-placeholder="🔍 Search for a supplier..."
          @input=${filterGlobalSuppliers}
        />
        <div id="global-suppliers-list"></div>
      `,
      form: supplierForm,
      add: label('opt_btn_agg_forn_testo'),
      change: { isOn: editedSupplier, end: resetGlobalSupplierForm },
    })}
  `,
  tile: {
    icon: '🏭',
    heading: label('opt_anag_fornitori'),
    hint: spokenLabel(
      "Gestisci l'Albo Fornitori aziendale (P.IVA e Contatti).",
      'Manage the company supplier list (VAT numbers and contacts).',
    ),
    action: label('opt_btn_gest_forn_testo'),
    open: openGlobalSuppliersManagement,
  },
};

export function openGlobalSuppliersManagement() {
  if (isAccessDenied()) return;
  showManagementView('admin-view-global-suppliers');
  loadGlobalSuppliers();
  showSuppliers();
}

export const loadGlobalSuppliers = () => void suppliers.follow().catch(console.warn);

const place = () => element('global-suppliers-list')!;

/** Shows the whole list, even if the user has searched: a colleague's new supplier must be visible. */
export function showSuppliers() {
  if (!isDisplayed('global-suppliers-list')) return;
  const note = listNote(suppliers, {
    reading: spoken('Caricamento fornitori in corso...', 'Loading suppliers...'),
    none: spoken('Nessun fornitore presente.', 'No suppliers yet.'),
    failed: spoken('Errore di rete.', 'Network error.'),
  });
  if (note) render(note, place());
  else renderGlobalSuppliersList(suppliers.records);
}

export function filterGlobalSuppliers() {
  const wanted = field('search-global-suppliers').value.trim();
  renderGlobalSuppliersList(
    suppliers.records.filter(({ name, piva }) => holds(name, wanted) || holds(piva, wanted)),
  );
}

export const renderGlobalSuppliersList = (shown: readonly Listed<Supplier>[]) =>
  render(
    listed(
      shown,
      row,
      spoken('Nessun fornitore corrisponde alla ricerca.', 'No suppliers match your search.'),
    ),
    place(),
  );

const row = ({ id, name, piva, email, phone, active }: Listed<Supplier>) => html`
  <li class="group-record long-record ${active ? '' : 'off'}">
    <div>
      <strong>${name}</strong>
      <span class="chip ${active ? 'ok' : ''}">${active ? spoken('ATTIVO', 'ACTIVE') : spoken('SPENTO', 'OFF')}</span>
      <p class="group-facts muted small">
        ${piva && html`<span>${spoken('P.IVA:', 'VAT No.:')} ${piva}</span>`}
        ${email && html`<span>📧 ${email}</span>`} ${phone && html`<span>📞 ${phone}</span>`}
      </p>
    </div>
    <div class="toolbar">
      ${rowButton('✏️', text('js_modifica_btn'), name, () => editGlobalSupplier(id))}
      ${rowButton('🗑️', text('js_elimina_btn'), name, () => deleteGlobalSupplier(id, name))}
    </div>
  </li>
`;

/** Deletes a supplier from the company's list. Records with the supplier's name do not change. */
export async function deleteGlobalSupplier(id: string, name: string) {
  const question = spoken(
    html`
      Eliminare definitivamente il fornitore "<b>${name}</b>"?<br /><br />Attenzione: Potrebbe scomparire dai vecchi
      registri in fase di consultazione. È consigliato DISATTIVARLO modificando la scheda.
    `,
    html`
      Permanently delete the supplier "<b>${name}</b>"?<br /><br />Warning: it may disappear from old registers when they
      are consulted. It is better to SWITCH IT OFF by editing its entry.
    `,
  );
  if (!(await showCustomConfirm(question, spoken('Zona Pericolo', 'Danger Zone'), '🗑️'))) return;
  const deleted = await save({
    write: () => deleteSupplier(id),
    failed: (error) => showFailure(text('js_gp_err_eliminazione'), error, text('js_errore'), '❌'),
  });
  if (deleted && editedSupplier() === id) resetGlobalSupplierForm();
}
