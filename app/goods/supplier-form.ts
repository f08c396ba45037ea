import { html } from 'lit-html';
import { fillForm, formButtons, formValues, recordField } from '../frame/group-view';
import { goToForm } from '../frame/list-then-form';
import { element } from '../ground/page';
import type { Listed } from '../ground/reading';
import { changesOf } from '../ground/stored';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { label, spoken, spokenLabel, text } from '../shell/dictionary';
import { saveForm } from '../shell/saving';
import { addSupplier, changeSupplier, type Supplier, suppliers } from './supplier-record';

/** The form that adds a supplier or edits one. */
export const supplierForm = html`
  <form id="global-supplier-form" class="card stack" novalidate @submit=${saveGlobalSupplier}>
    ${recordField('name', spokenLabel('Ragione Sociale Fornitore *', 'Supplier Company Name *'))}
    ${recordField('piva', spokenLabel('P.IVA / Codice Univoco', 'VAT No. / E-Invoice Code'))}
    ${recordField(
      'email',
      spokenLabel('Email Contatto / Ordini', 'Contact / Order E-mail'),
      html`<input name="email" type="email" autocomplete="off" autocapitalize="off" />`,
    )}
    ${recordField(
      'phone',
      spokenLabel('Telefono Referente', 'Contact Phone'),
      html`<input name="phone" type="tel" autocomplete="off" />`,
    )}
    <label class="switch">
      ${spokenLabel('Fornitore ATTIVO e Selezionabile nei locali', 'Supplier ACTIVE and Offered to the Stores')}
      <input name="active" type="checkbox" checked />
    </label>
    ${formButtons('btn-save-global-supplier', {
      adds: label('opt_btn_agg_forn_testo'),
      changes: spokenLabel('Aggiorna Fornitore', 'Update Supplier'),
      cancel: resetGlobalSupplierForm,
    })}
  </form>
`;

const form = () => element<HTMLFormElement>('global-supplier-form')!;

/** The supplier being edited. Without one, the form adds a supplier. */
let edited: Listed<Supplier> | undefined;
export const editedSupplier = () => edited?.id ?? null;

export function editGlobalSupplier(id: string) {
  const supplier = suppliers.records.find((one) => one.id === id);
  if (supplier) show(supplier);
}

export function resetGlobalSupplierForm() {
  show(undefined);
}

function show(supplier: typeof edited) {
  edited = supplier;
  form().classList.toggle('editing', supplier !== undefined);
  fillForm(form(), supplier ?? { active: true });
  if (supplier) goToForm(form());
}

export async function saveGlobalSupplier() {
  const supplier = formValues<Supplier>(form());
  const { name } = supplier;
  if (!name)
    return showCustomAlert(
      spoken(html`Inserisci la Ragione Sociale del fornitore.`, html`Enter the supplier's company name.`),
      text('js_dati_mancanti'),
    );
  const before = edited;
  const saved = await saveForm('btn-save-global-supplier', {
    says: text('js_gp_salvataggio'),
    write: () => (before ? changeSupplier(before.id, changesOf(supplier, before)) : addSupplier(supplier)),
    empty: () => edited === before && resetGlobalSupplierForm(),
    failed: (error) => showFailure(text('js_gp_err_salvataggio'), error, text('js_errore'), '❌'),
  });
  if (!saved) return;
  const done = before
    ? spoken(html`✅ Fornitore <b>${name}</b> aggiornato!`, html`✅ Supplier <b>${name}</b> updated!`)
    : spoken(
        html`✅ Fornitore <b>${name}</b> aggiunto all'anagrafica.`,
        html`✅ Supplier <b>${name}</b> added to the list.`,
      );
  showCustomAlert(done, text('js_successo'), '🏭');
}
