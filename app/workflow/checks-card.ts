import { html, render } from 'lit-html';
import { without } from '../ground/list-changes';
import { element, emptyFields, field, refill } from '../ground/page';
import { openStore, state } from '../ground/state';
import { type EquipmentType, equipmentRecords } from '../readings/equipment-record';
import { equipmentIcon } from '../readings/equipment-texts';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spoken, text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import {
  ALL_MACHINES,
  type Check,
  type Checklists,
  CONFIG_CHECKLISTS,
  changeChecklists,
  checklistLoaded,
  MACHINES_OF_TYPE,
  ONE_MACHINE,
} from './checks-record';

/** The configuration card that lists what staff confirm or measure in each phase. */
export const checksCard = html`
  <p class="muted small">${label('opt_sel_fase_check')}</p>
  <select id="loc-check-phase" data-i18n-label="opt_sel_fase_check" @change=${renderChecklistAdmin}></select>
  <h4>${label('opt_ctrl_attivi')}</h4>
  <div id="loc-check-list" class="stack"></div>
  <form class="toolbar" @submit=${addLocaleCheckitem}>
    <input
      id="loc-check-new"
      type="text"
      autocomplete="off"
      aria-label="Nuovo controllo"
      data-english-aria-label="New check"
      data-i18n-placeholder="opt_ph_luci"
    />
    <select id="loc-check-type" data-i18n-label="opt_tipo_check"></select>
    <button id="btn-add-check" type="submit" class="btn btn-icon" data-i18n-label="opt_btn_agg_prod_testo">+</button>
  </form>
`;

/** Shows the chosen phase's checks, and fills the dropdown with the types for a new check. */
export function renderChecklistAdmin() {
  offerTypes();
  const phase = field<HTMLSelectElement>('loc-check-phase').value;
  const checks = CONFIG_CHECKLISTS.value[phase] ?? [];
  const none = text(checklistLoaded.value && phase ? 'js_check_nessun_conf' : 'opt_caricamento_voci');
  render(
    checks.length
      ? html`<ul class="list">${checks.map((check, position) => row(check, phase, position))}</ul>`
      : html`<p class="empty">${none}</p>`,
    element('loc-check-list')!,
  );
}

const row = (check: Check, phase: string, position: number) => html`
  <li>
    <div class="line-text">
      ${check.text}
      <p><span class="chip">${badgeText(check.type)}</span></p>
    </div>
    ${rowButton('🗑️', spoken('Elimina', 'Delete'), check.text, () => deleteChecklistItem(phase, position))}
  </li>
`;

/** The long and short name of an equipment type. */
function groupNames(type: string): [string, string] {
  const both = (name: string): [string, string] => [name, name];
  if (type === 'olio') return both(spoken('Friggitrici', 'Fryers'));
  if (type === 'spa') return [spoken('Piscine / SPA', 'Pools / Spa'), spoken('SPA/Piscine', 'Spa/Pools')];
  if (type === 'caldo')
    return [spoken('Abbattitori / Caldo', 'Blast Chillers / Hot'), spoken('Caldo', 'Hot')];
  return both(spoken('Frigo/Celle', 'Fridges/Freezers'));
}

/** A check's type in words. */
function badgeText(type: string) {
  const [, kind, subject = ''] = /^(macchinario|tipo)_(.*)$/s.exec(type) ?? [];
  if (kind === 'macchinario') return `🌡️ ${spoken('SINGOLO', 'SINGLE')} (${subject})`;
  if (kind === 'tipo')
    return `${equipmentIcon(subject as EquipmentType)} ${spoken('GRUPPO', 'GROUP')} (${groupNames(subject)[1]})`;
  return type === ALL_MACHINES ? `🌡️ ${text('js_check_lbl_temp')}` : `☑️ ${text('js_check_lbl_check')}`;
}

/** The types for a new check: a question, or readings of all equipment, of one type or of one machine. */
function typeOptions(): [value: string, label: string][] {
  const machines = equipmentRecords.value ?? [];
  const active = machines.filter(isActive);
  const types = [...new Set(active.map(({ type }) => type))];
  const all = spoken('🌡️ Temp. (Tutti i Macchinari)', '🌡️ Temp. (All Equipment)');
  return [
    ['standard', '☑️ Check'],
    ...(machines.length ? [[ALL_MACHINES, all] as [string, string]] : []),
    ...types.map((type): [string, string] => [
      MACHINES_OF_TYPE + type,
      `${equipmentIcon(type)} ${spoken('GRUPPO: Tutte le', 'GROUP: All')} ${groupNames(type)[0]}`,
    ]),
    ...active.map(({ name, type }): [string, string] => [
      ONE_MACHINE + name,
      `${equipmentIcon(type)} ${spoken('SINGOLO:', 'SINGLE:')} ${name}`,
    ]),
  ];
}

/** Fills the dropdown of check types, with a separator above the single machines. */
function offerTypes(chosen?: string) {
  refill('loc-check-type', typeOptions(), chosen);
  const line = new Option('──────────');
  line.disabled = true;
  element('loc-check-type')!.querySelector('[value^="macchinario_"]')?.before(line);
}

const isActive = ({ active }: { active: boolean }) => active;

/** Adds the check that the user has typed to the chosen phase. */
export async function addLocaleCheckitem() {
  const phase = field('loc-check-phase').value;
  // The dropdown of phases stays empty until the schedule has loaded.
  if (!checklistLoaded.value || !phase) return showNotYetRead();
  const typed = field('loc-check-new');
  const check: Check = { text: typed.value.trim(), type: field('loc-check-type').value };
  if (!check.text) return showCustomAlert(text('js_check_req_nome'), text('js_dati_mancanti'));
  const adding = (lists: Checklists) => ({ ...lists, [phase]: [...(lists[phase] ?? []), check] });
  await saveChecklistToDB(adding, 'btn-add-check', (form) => {
    emptyFields(form);
    typed.focus();
  });
}

/** Deletes a check after the user confirms. A colleague may have moved or deleted it in the meantime. */
export async function deleteChecklistItem(phase: string, position: number) {
  const store = openStore();
  const asked = CONFIG_CHECKLISTS.value[phase]?.[position];
  if (!asked) return;
  const question = html`${text('js_check_conferma_el')}<br /><strong>${asked.text}</strong>`;
  if (!(await showCustomConfirm(question, text('js_conferma_eliminazione'), '🗑️')) || openStore() !== store)
    return;
  await saveChecklistToDB((lists) => ({ ...lists, [phase]: without(lists[phase], asked, position) }));
}

/**
 * Changes the open store's checklists on the server. Without `change`, replaces them by `CONFIG_CHECKLISTS` of this
 * device.
 */
export async function saveChecklistToDB(
  change: (lists: Checklists) => Checklists = () => CONFIG_CHECKLISTS.value,
  button?: string,
  empty?: (form: HTMLFormElement) => void,
) {
  const store = openStore();
  if (!store) return false;
  if (!checklistLoaded.value) {
    await showNotYetRead();
    return false;
  }
  return save({
    button,
    says: '⏳',
    empty,
    write: () => changeChecklists(store, state.CURRENT_LOCALE_TYPE, change),
    failed: (error) => showFailure(text('js_check_err_salva'), error, text('js_errore_db')),
  });
}

const showNotYetRead = () => showCustomAlert(text('js_check_attendi'), text('js_caricamento_corso'), '⏳');
