/*
 * Lays out the archive of a store: tabs, period and equipment filters, and a section for each
 * view. Only the section for equipment readings has its content here. `drawRegisterParts` fills
 * others later, finding them by id, so `registerScreen` must already be in the page when it runs.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { type RegisterPart, STILL_TO_COME } from '../../frame/subsystem';
import { operations } from '../../ground/operations';
import { element, show } from '../../ground/page';
import { label, type TextKey } from '../../shell/dictionary';
import { groupTrendPanel } from '../trend/group-trend';
import { storeTrendPanel } from '../trend/store-trend';
import { choosePreset, OLDEST_DAY, type Preset } from './period';
import { applyLocalFilters, updateMacchinariFilterOptions } from './reading-list';
import { applyCorrectFilter, type RegisterView, setLocalRegPreset, switchRegistroView } from './views';
import './register.css';

const tab = (id: string, view: RegisterView, icon: string, name: TextKey) => html`
  <button id=${id} type="button" class="tab" @click=${() => switchRegistroView(view)}>
    ${icon} ${label(name)}
  </button>
`;

/** The tickets open over the register: its own view stays marked. */
function openTickets(event: Event) {
  // Keeps the click from listeners on the elements around the button.
  event.stopPropagation();
  // Does nothing as long as no `openTicketModal` is registered.
  operations.openTicketModal?.('LOCALE');
}

const tabs = html`
  <nav id="local-reg-tabs-container" class="tabs" aria-labelledby="heading-registro">
    ${tab('btn-reg-temp', 'temp', '🌡️', 'reg_tab_macchinari')}
    ${tab('btn-reg-check', 'checklist', '✅', 'reg_tab_checklist')}
    ${tab('btn-reg-buffet', 'buffet', '🥐', 'reg_tab_buffet')}
    ${tab('btn-reg-merci', 'merci', '📦', 'reg_tab_ricevimenti')}
    ${tab('btn-reg-fornitori', 'fornitori', '🏆', 'reg_tab_fornitori')}
    ${tab('btn-reg-pulizie', 'pulizie', '🧹', 'reg_tab_pulizie')}
    <button id="btn-reg-ticket" type="button" class="tab" @click=${openTickets}>
      🛠️ ${label('reg_tab_ticket')}
    </button>
  </nav>
`;

/**
 * A date before `OLDEST_DAY` breaks the input's `min` and is ignored, as is an incomplete one. An
 * emptied field counts as valid, because it is not required, and goes on to the filter.
 */
function dayTyped(event: Event) {
  if (!(event.target as HTMLInputElement).validity.valid) return;
  // A typed day replaces the preset, so the preset is given up before the filter is applied.
  choosePreset(null);
  applyCorrectFilter();
}

const day = (id: string, name: TextKey) => html`
  <label>
    ${label(name)} <input id=${id} type="date" min=${OLDEST_DAY} @change=${dayTyped} />
  </label>
`;

/**
 * `data-preset` puts into the page the same name that a click passes on, which ties a button to
 * its preset.
 */
const preset = (name: Preset, caption: TextKey) => html`
  <button type="button" class="btn btn-quiet" data-preset=${name} @click=${() => setLocalRegPreset(name)}>
    ${label(caption)}
  </button>
`;

/**
 * The machine list starts with "ALL" alone and is refilled by `offerMachines`. A change of type
 * refills it and selects "ALL" again, while a change of machine only filters the readings already
 * loaded. With "olio" chosen, only machines of that type are offered.
 */
const controls = html`
  <section id="local-reg-controls" class="record-filters">
    <header>
      <h2>🔍 ${label('reg_filtri_ril_testo')}</h2>
      <p>Cloud Sync <b>${label('reg_sync_attivo')}</b></p>
    </header>
    <div class="record-presets">
      ${preset('oggi', 'reg_oggi')} ${preset('settimana', 'reg_7gg')} ${preset('mese', 'reg_30gg')}
    </div>
    <div class="record-days">${day('filter-date-start', 'reg_da')} ${day('filter-date-end', 'reg_a')}</div>
    <div id="register-machine-filters">
      <select id="filter-type" data-i18n-label="opt_tipo" @change=${updateMacchinariFilterOptions}>
        <option value="ALL" data-i18n="reg_tutti_tipi"></option>
        <option value="freddo" data-i18n="reg_tipo_freddo_opt"></option>
        <option value="olio" data-i18n="reg_tipo_olio_opt"></option>
      </select>
      <select id="filter-machine" data-i18n-label="js_macchinario" @change=${applyLocalFilters}>
        <option value="ALL" data-i18n="js_tutti_macchinari"></option>
      </select>
    </div>
  </section>
`;

/** The archive of a store. In the group view the register of all stores takes its place, and its `list`. */
export const registerScreen = html`
  <section id="sa-register-controls" class="stack hidden"></section>
  ${tabs} ${controls}
  <section id="view-reg-temp" class="stack">
    ${storeTrendPanel} ${groupTrendPanel}
    <div id="list"></div>
  </section>
  <section id="view-reg-buffet" class="hidden"></section>
  <section id="view-reg-checklist" class="stack hidden"></section>
  <section id="view-reg-merci" class="stack hidden"></section>
  <section id="view-reg-fornitori" class="stack hidden"></section>
  <section id="view-reg-pulizie" class="stack hidden"></section>
`;

/**
 * Each name is both a key of `contents` and the id of a section in `registerScreen`, so the two
 * must change together.
 */
const PARTS: RegisterPart[] = [
  'sa-register-controls',
  'view-reg-checklist',
  'view-reg-merci',
  'view-reg-fornitori',
  'view-reg-pulizie',
];

/** Draws the parts of the register that other folders bring. */
export function drawRegisterParts(contents: Partial<Record<RegisterPart, TemplateResult>>) {
  // A part that nobody brings shows `STILL_TO_COME`. A later call with its content replaces that,
  // since lit-html updates the same container.
  for (const part of PARTS) render(contents[part] ?? STILL_TO_COME, element(part)!);
  // The operation is looked up at this moment, so it has to be registered before the parts are
  // drawn for the ticket button to be shown.
  show('btn-reg-ticket', Boolean(operations.openTicketModal));
}
