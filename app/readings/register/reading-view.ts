import { html } from 'lit-html';
import type { RegisterView } from '../../frame/subsystem';
import { groupTrendPanel } from '../trend/group-trend';
import { refreshStoreTrend, storeTrendPanel } from '../trend/store-trend';
import { applyLocalFilters, loadRegistro, updateMacchinariFilterOptions } from './reading-list';

/** The register's tab with the readings of a store's equipment, and their chart. */
export const readingsView: RegisterView = {
  id: 'temp',
  tab: { id: 'btn-reg-temp', icon: '🌡️', name: 'reg_tab_macchinari' },
  filters: html`
    <select id="filter-type" data-i18n-label="opt_tipo" @change=${updateMacchinariFilterOptions}>
      <option value="ALL" data-i18n="reg_tutti_tipi"></option>
      <option value="freddo" data-i18n="reg_tipo_freddo_opt"></option>
      <option value="olio" data-i18n="reg_tipo_olio_opt"></option>
    </select>
    <select id="filter-machine" data-i18n-label="js_macchinario" @change=${applyLocalFilters}>
      <option value="ALL" data-i18n="js_tutti_macchinari"></option>
    </select>
  `,
  content: html`
    ${storeTrendPanel} ${groupTrendPanel}
    <div id="list"></div>
  `,
  ofPeriod: true,
  opened: refreshStoreTrend,
  load: loadRegistro,
};
