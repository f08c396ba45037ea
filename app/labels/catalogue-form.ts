import { html } from 'lit-html';
import { offeredSheets, sheets } from '../allergens/catalogue';
import { fillForm, formButtons, formValues, recordField } from '../frame/group-view';
import { goToForm } from '../frame/list-then-form';
import { element, field, refill } from '../ground/page';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { label, richText, spoken, type TextKey, text } from '../shell/dictionary';
import { isMistyped } from '../shell/mistyped';
import { saveForm } from '../shell/saving';
import { CATEGORIES, UNSORTED } from './categories';
import { type ListedLabel, masterLabels, saveLabel } from './label-record';
import { newCode } from './new-code';
import { HOUR_FIELDS, type Hours, hoursIn, PHASES } from './phases';

const LINK = 'new-label-allergene-link';

const HOUR_CONTROLS: Record<keyof Hours, [id: string, placeholder: TextKey]> = {
  ore_scongelamento_pronto: ['new-label-thaw-ready', 'opt_ph_4'],
  ore_scongelamento_scadenza: ['new-label-thaw-expire', 'opt_ph_48'],
  ore_apertura: ['new-label-open-expire', 'opt_ph_72'],
  ore_linea: ['new-label-line-expire', 'opt_ph_4'],
  ore_cottura: ['new-label-cook-expire', 'opt_ph_2'],
};

const hoursField = (name: keyof Hours, caption: TextKey) => {
  const [id, placeholder] = HOUR_CONTROLS[name];
  return recordField(
    name,
    label(caption),
    html`<input id=${id} name=${name} type="text" inputmode="numeric" autocomplete="off" data-i18n-placeholder=${placeholder} />`,
  );
};

/** The form that adds a label to the catalogue, or edits one. */
export const labelForm = html`
  <form id="label-form" class="card stack" novalidate @submit=${createMasterLabel}>
    <label class="field">
      <span>🔗 ${label('opt_link_alg_cat')}</span>
      <select id=${LINK} @change=${linkAllergeneToLabel}></select>
    </label>
    ${recordField(
      'codice',
      label('opt_codice_bun'),
      html`<input id="new-label-code" name="codice" type="text" autocomplete="off" autocapitalize="characters" data-i18n-placeholder="opt_ph_cod_univoco" />`,
    )}
    ${recordField(
      'nome',
      label('opt_nome_prodotto'),
      html`<input id="new-label-name" name="nome" type="text" autocomplete="off" data-i18n-placeholder="opt_ph_pane_hamb" />`,
    )}
    ${recordField(
      'categoria',
      label('opt_categoria'),
      html`
        <select id="new-label-category" name="categoria">
          ${CATEGORIES.map(({ value, key }) => html`<option value=${value} data-i18n=${key}></option>`)}
        </select>
      `,
    )}
    <p class="small">⏱️ ${label('opt_durata_fasi')}</p>
    ${PHASES.map(
      ({ icon, inCatalogue, expiry, ready }) => html`
        <fieldset class="label-hours">
          <legend>${icon} ${label(inCatalogue)}</legend>
          <div class="pair">
            ${ready && hoursField(ready, 'opt_pronto_in')} ${hoursField(expiry, 'opt_scade_tra')}
          </div>
        </fieldset>
      `,
    )}
    ${formButtons('btn-save-label', {
      adds: label('opt_btn_agg_cat_testo'),
      changes: label('js_aggiorna_prodotto'),
      cancel: cancelEditMasterLabel,
    })}
  </form>
`;

const form = () => element<HTMLFormElement>('label-form')!;

/** The label being edited, as it is stored. `undefined` while the form adds a new one. */
let edited: ListedLabel | undefined;
export const editingLabelCode = () => edited?.id ?? null;

function show(label: ListedLabel | undefined, typed: object) {
  edited = label;
  form().classList.toggle('editing', label !== undefined);
  fillForm(form(), { categoria: UNSORTED, ...typed });
  field('new-label-code').disabled = label !== undefined;
  field('new-label-name').readOnly = false;
  field<HTMLSelectElement>(LINK).selectedIndex = 0;
}

export function prepareEditMasterLabel(code: string) {
  const label = masterLabels.records.find(({ id }) => id === code);
  if (!label) return;
  const hours = HOUR_FIELDS.map((name) => [name, label[name] || undefined]);
  show(label, { ...label, codice: code, ...Object.fromEntries(hours) });
  goToForm(form());
}

export function cancelEditMasterLabel() {
  show(undefined, {});
}

/** Adds a label, or saves the one that is being edited. */
export async function createMasterLabel() {
  const typed = formValues<Record<string, string | null>>(form());
  const before = edited;
  const codice = before?.id ?? typed.codice?.toUpperCase();
  const { nome, categoria } = typed;
  if (!codice || !nome) return showCustomAlert(text('js_label_req_msg'), text('js_dati_mancanti'));
  const hourFields = HOUR_FIELDS.map((name) => form().elements.namedItem(name) as HTMLInputElement);
  if (isMistyped(...hourFields)) return;
  const hours = hoursIn(typed, before);
  if (hours.ore_scongelamento_pronto! > 0 && hours.ore_scongelamento_scadenza === 0)
    return showCustomAlert(text('js_label_thaw_msg'), text('js_attenzione'));

  const saved = await saveForm('btn-save-label', {
    says: text('js_salvataggio'),
    write: async () =>
      saveLabel({ codice, nome, categoria: categoria ?? before!.categoria, ...hours }, before),
    empty: () => edited === before && cancelEditMasterLabel(),
    failed: (error) => showFailure(`${text('js_errore_db')} `, error, text('js_errore'), '❌'),
  });
  if (saved) showCustomAlert(html`${richText('js_label_saved', [codice])}`, text('js_successo'));
}

/**
 * Offers the names of the allergen sheets. If a label has the same name as a sheet, the sheet's allergen labels can
 * show an expiry date.
 */
export function loadAllergeniForLabels() {
  offerNames();
  sheets.follow().catch(console.warn);
}

/**
 * Lists the allergen sheets in the dropdown of the label form. Runs again when the sheets arrive, perhaps long after
 * the form was opened.
 */
export function offerNames() {
  const waiting = sheets.hasFailed
    ? spoken('Errore di rete', 'Network error')
    : spoken('⏳ Caricamento dal database Allergeni...', '⏳ Loading from the allergen database...');
  const invitation = spoken('-- Seleziona Piatto o Ingrediente --', '-- Dish or Ingredient --');
  refill(LINK, [
    ['', sheets.isRead ? invitation : waiting],
    ...offeredSheets()
      .filter(({ nome }) => nome)
      .map(({ nome }) => [nome, nome] as const),
  ]);
}

/** Copies the chosen name into the form. If no code was typed, creates one, unless the labels cannot be read. */
export async function linkAllergeneToLabel() {
  const { value } = field(LINK);
  const [name, code] = [field('new-label-name'), field('new-label-code')];
  name.value = value;
  name.readOnly = value !== '';
  if (!value || code.value.trim()) return;
  // Wait for the list of labels: if the new code already existed, saving would overwrite that label.
  if (!masterLabels.isRead) await masterLabels.follow().catch(console.warn);
  if (masterLabels.isRead && name.value === value && !code.value.trim())
    code.value = newCode(value, new Set(masterLabels.records.map(({ id }) => id)));
}
