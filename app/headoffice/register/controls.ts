import { html } from 'lit-html';
import { dayFilter, filters } from '../../register/filters';
import { label, type TextKey } from '../../shell/dictionary';
import { type Filter, loadGlobalRegister, setGlobalFilter, showRegister } from './group-register';
import { choosePeriod, type GroupPreset } from './periods';
import './group-register.css';

const FILTERS: [id: string, icon: string, name: TextKey, filter: Filter][] = [
  ['btn-sa-all', '', 'reg_btn_tutti', 'ALL'],
  ['btn-sa-temp', '🌡️', 'reg_btn_macchinari_testo', 'temperature'],
  ['btn-sa-check', '✅', 'reg_btn_workflow_testo', 'checklist'],
  ['btn-sa-buffet', '🥐', 'reg_btn_buffet_testo', 'buffet'],
  ['btn-sa-spa', '🏊', 'reg_btn_piscine_testo', 'spa'],
  ['btn-sa-rooms', '🛏️', 'reg_btn_rooms_testo', 'rooms'],
  ['btn-sa-merci', '📦', 'reg_btn_merci_testo', 'merci'],
  ['btn-sa-fornitori', '🏆', 'reg_btn_rating_testo', 'fornitori'],
  ['btn-sa-laundry', '🧺', 'reg_btn_lavanderia_testo', 'lavanderia'],
  ['btn-sa-legionella', '💧', 'reg_btn_legionella_testo', 'legionella'],
  ['btn-sa-gas', '💨', 'reg_btn_gas_testo', 'gas'],
  ['btn-sa-olio', '🛢️', 'reg_btn_olio_testo', 'smaltimento_olio'],
  ['btn-sa-scarti', '🗑️', 'reg_btn_scarti_testo', 'scarti'],
  ['btn-sa-pulizie', '🧹', 'reg_btn_pulizie_testo', 'pulizia'],
  ['btn-sa-tamponi', '🔬', 'reg_btn_tamponi_testo', 'tampone'],
];

const PERIODS: [preset: GroupPreset, caption: TextKey][] = [
  ['oggi', 'reg_oggi'],
  ['mese', 'reg_mese'],
  ['anno', 'reg_anno'],
];

export function setSARegPreset(preset: GroupPreset) {
  choosePeriod(preset);
  return showRegister();
}

/** The filters of the register of all stores. */
export const groupRegisterControls = html`
  <nav id="sa-reg-filters" class="tabs" aria-labelledby="heading-registro">
    ${FILTERS.map(
      ([id, icon, name, filter]) => html`
        <button id=${id} type="button" class="tab"
          data-filter=${filter} @click=${() => setGlobalFilter(filter)}>
          ${icon} ${label(name)}
        </button>
      `,
    )}
  </nav>
  ${filters({
    atHand: html`
      <div id="sa-reg-periods" class="filters-periods">
        ${PERIODS.map(
          ([preset, caption]) => html`
            <button type="button" class="btn btn-quiet" data-preset=${preset} @click=${() => setSARegPreset(preset)}>
              ${label(caption)}
            </button>
          `,
        )}
      </div>
    `,
    rest: html`
      <header class="register-sync">
        <h2>👑 ${label('reg_filtri_globali_testo')}</h2>
        <button type="button" class="btn btn-quiet" @click=${loadGlobalRegister}>🔄 ${label('reg_ricarica_testo')}</button>
      </header>
      <select id="sa-filter-locale" data-i18n-label="js_tutti_gli_store" @change=${showRegister}>
        <option value="ALL" data-i18n="js_tutti_gli_store"></option>
      </select>
      ${dayFilter('sa-reg-start', label('reg_da'), showRegister)}
      ${dayFilter('sa-reg-end', label('reg_a'), showRegister)}
    `,
  })}
`;
