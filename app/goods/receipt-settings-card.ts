import { html, render } from 'lit-html';
import { without } from '../ground/list-changes';
import { typedNumber } from '../ground/numbers';
import { element, emptyFields, field } from '../ground/page';
import { openStore } from '../ground/state';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spoken, text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import {
  CONFIG_MERCI,
  changeMerciSettings,
  type MerciSettings,
  merciLoaded,
  type ProductType,
} from './receipt-settings-record';

/** The settings card for a store's suppliers, product types and visual checks. */
export const receiptSettingsCard = html`
  <p class="muted small">${label('opt_imp_temp_ideale')}</p>
  <h4>${label('reg_tab_fornitori')}</h4>
  <div id="loc-merci-supp-list" class="toolbar"></div>
  <form class="toolbar" @submit=${addLocaleSupplier}>
    <select id="loc-merci-supp" data-i18n-label="merci_label_fornitore">
      <option value="" data-i18n="js_gp_opt_sel_master"></option>
    </select>
    <button id="btn-add-merci-supp" type="submit" class="btn">${label('opt_btn_agg_prod_testo')}</button>
  </form>
  <h4>${label('opt_tipologie_prod')}</h4>
  <div id="loc-merci-types"></div>
  <form class="toolbar" novalidate @submit=${addLocaleType}>
    <input id="loc-merci-type" type="text" autocomplete="off" data-i18n-placeholder="opt_ph_surgelati" data-i18n-label="opt_tipologie_prod" />
    <input id="loc-merci-max" type="text" inputmode="decimal" autocomplete="off" data-i18n-placeholder="js_max_c" data-i18n-label="js_max_c" />
    <label class="switch">
      ${label('opt_notemp')}
      <input id="loc-merci-notemp" type="checkbox" @change=${toggleLocaleTempInput} />
    </label>
    <button id="btn-add-merci-type" type="submit" class="btn">${label('opt_btn_agg_tipo_testo')}</button>
  </form>
  <h4>${label('opt_ctrl_visivi')}</h4>
  <div id="loc-merci-checks"></div>
  <form class="toolbar" @submit=${addLocaleCheck}>
    <input id="loc-merci-check" type="text" autocomplete="off" data-i18n-placeholder="opt_ph_camion_pulito" data-i18n-label="opt_ctrl_visivi" />
    <button id="btn-add-merci-check" type="submit" class="btn">${label('opt_btn_agg_prod_testo')}</button>
  </form>
`;

/** Shows the open store's settings. */
export function renderLocaleMerciConfig() {
  const { suppliers, types, checks } = CONFIG_MERCI.value;
  render(suppliers.map(supplierChip), element('loc-merci-supp-list')!);
  render(entries('types', types, typeText), element('loc-merci-types')!);
  render(
    entries('checks', checks, (name) => name),
    element('loc-merci-checks')!,
  );
}

const supplierChip = (name: string, position: number) => html`
  <button
    type="button"
    class="btn btn-quiet"
    aria-label="${text('js_elimina_btn')}: ${name}"
    @click=${() => removeLocaleItem('suppliers', position)}
  >${name} <span aria-hidden="true">×</span></button>
`;

const entries = <T extends string | ProductType>(
  list: keyof MerciSettings,
  entered: T[],
  content: (entry: T) => unknown,
) => html`
  <ul class="list">${entered.map(
    (entry, position) => html`
      <li>
        <div class="line-text">${content(entry)}</div>
        ${rowButton('🗑️', text('js_elimina_btn'), nameOf(entry), () => removeLocaleItem(list, position))}
      </li>
    `,
  )}</ul>
`;

const nameOf = (entry: string | ProductType) => (typeof entry === 'string' ? entry : entry.name);

const typeText = ({ name, max, noTemp }: ProductType) =>
  html`<strong>${name}</strong> (${noTemp ? text('js_nessuna_temp') : `Max ${max ?? '--'}°C`})`;

/** Adds a supplier of the group to those of the store. */
export function addLocaleSupplier() {
  const name = field('loc-merci-supp').value;
  if (!name) return showCustomAlert(text('js_sel_fornitore'), text('js_attenzione'));
  if (CONFIG_MERCI.value.suppliers.includes(name))
    return showCustomAlert(
      spoken(
        html`Questo fornitore è già assegnato a questo store.`,
        html`This supplier is assigned to this store already.`,
      ),
      text('js_attenzione'),
    );
  const adding = ({ suppliers, ...rest }: MerciSettings) => ({
    ...rest,
    suppliers: suppliers.includes(name) ? suppliers : [...suppliers, name],
  });
  saveLocaleMerciConfig(adding, 'btn-add-merci-supp', emptyFields);
}

/** Highest usual temperature limit for a delivered product, in °C. Higher limits need a confirmation. */
const MAX_USUAL_LIMIT = 10;

/** Asks the user to confirm a high limit: with 18 °C instead of -18 °C, thawed fish would be accepted. */
const confirmHighLimit = (max: number) =>
  showCustomConfirm(
    spoken(
      html`Con questo limite (<b>Max ${max}°C</b>) anche merce calda o scongelata sarebbe conforme. È giusto?`,
      html`With this limit (<b>Max ${max}°C</b>) even warm or thawed goods would be compliant. Is this right?`,
    ),
    text('js_attenzione'),
  );

export async function addLocaleType() {
  const store = openStore();
  const name = field('loc-merci-type').value.trim().toUpperCase();
  const noTemp = field('loc-merci-notemp').checked;
  const max = noTemp ? null : typedNumber(field('loc-merci-max').value);
  if (!name) return showCustomAlert(text('js_ins_nome'), text('js_dati_mancanti'));
  if (!noTemp && max === null) return showCustomAlert(text('js_ins_temp_max'), text('js_dati_mancanti'));
  if (max !== null && max > MAX_USUAL_LIMIT && !(await confirmHighLimit(max)))
    return field('loc-merci-max').focus();
  if (openStore() !== store) return;
  const adding = ({ types, ...rest }: MerciSettings) => ({
    ...rest,
    types: [...types, { name, max, noTemp }],
  });
  saveLocaleMerciConfig(adding, 'btn-add-merci-type', (form) => {
    emptyFields(form);
    toggleLocaleTempInput();
  });
}

/** Disables the field for the limit if "no temperature" is ticked. */
export function toggleLocaleTempInput() {
  const max = field('loc-merci-max');
  max.disabled = field('loc-merci-notemp').checked;
  max.placeholder = max.disabled ? '---' : text('js_max_c');
  if (max.disabled) max.value = '';
}

/** Unticks "no temperature": otherwise a new type in the next store would have no limit. */
export function forgetTypeWithoutTemperature() {
  field('loc-merci-notemp').checked = false;
  toggleLocaleTempInput();
}

export function addLocaleCheck() {
  const name = field('loc-merci-check').value.trim();
  if (!name) return;
  const adding = ({ checks, ...rest }: MerciSettings) => ({ ...rest, checks: [...checks, name] });
  saveLocaleMerciConfig(adding, 'btn-add-merci-check', emptyFields);
}

/** Removes an entry after the user has confirmed this, even if a colleague has moved the entry meanwhile. */
export async function removeLocaleItem(list: keyof MerciSettings, position: number) {
  const store = openStore();
  const asked = CONFIG_MERCI.value[list][position];
  if (!asked) return;
  const question = html`${text('js_elimina_conf')}<br /><strong>${nameOf(asked)}</strong>`;
  if (!(await showCustomConfirm(question, text('js_conferma_eliminazione'), '🗑️')) || openStore() !== store)
    return;
  await saveLocaleMerciConfig((settings) => ({
    ...settings,
    [list]: without<string | ProductType>(settings[list], asked, position),
  }));
}

/** Saves a change to the open store's settings. Without `change`, saves them as they are on this device. */
export async function saveLocaleMerciConfig(
  change: (settings: MerciSettings) => MerciSettings = () => CONFIG_MERCI.value,
  button?: string,
  empty?: (form: HTMLFormElement) => void,
) {
  const store = openStore();
  if (!store) return false;
  if (!merciLoaded.value) {
    await showCustomAlert(text('js_attendi_caricamento'), text('js_caricamento_corso'), '⏳');
    return false;
  }
  return save({
    button,
    empty,
    write: () => changeMerciSettings(store, change),
    failed: (error) => showFailure(text('js_errore_salvataggio'), error, text('js_errore')),
  });
}
