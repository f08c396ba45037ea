import { html, render } from 'lit-html';
import { element, field, write } from '../../ground/page';
import { openStore } from '../../ground/state';
import { dayFilter, filters } from '../../register/filters';
import { daysOf, lastMonthFilter } from '../../register/period';
import { recordOrigin } from '../../register/record-origin';
import { dayAndMonthText, endOfDay, startOfDay, timeText } from '../../shell/dates';
import { label, text } from '../../shell/dictionary';
import { listed } from '../../shell/listed';
import { formatAmount, hasPrice } from '../../shell/prices';
import { workingDay } from '../../workflow/working-day';
import { catalogue } from '../product-record';
import { matchingWaste, monthFigures } from './figures';
import { forgetTyped, offerCatalogue, REASON_NAMES } from './waste-form';
import { followWaste, type ListedWaste, losses, type WasteReason } from './waste-record';

/** The open store's log of wasted goods, with their number and cost this month. */
export const wasteLog = html`
  <div class="pair">
    <p class="figure"><b id="scarti-kpi-items">0</b> ${label('scarti_kpi_articoli')}</p>
    <p class="figure"><b id="scarti-kpi-cost">0.00 €</b> ${label('scarti_kpi_costo')}</p>
  </div>
  ${filters({
    atHand: html`
      <select id="scarti-filter-reason" data-i18n-label="scarti_opt_tutte_causali" @change=${applyScartiFilters}>
        <option value="ALL" data-i18n="scarti_opt_tutte_causali"></option>
        ${Object.entries(REASON_NAMES).map(([reason, name]) => html`<option value=${reason} data-i18n=${name}></option>`)}
      </select>
      <button type="button" class="btn btn-quiet btn-icon" data-i18n-label="scarti_aggiorna_testo" @click=${initScartiUI}>
        🔄
      </button>
    `,
    rest: html`
      ${dayFilter('scarti-date-start', label('scarti_lbl_da_data'), applyScartiFilters)}
      ${dayFilter('scarti-date-end', label('scarti_lbl_a_data'), applyScartiFilters)}
    `,
  })}
  <div id="scarti-list"></div>
`;

export const LOCAL_SCARTI_DATA = losses.entries;

/** The day on which the form was last shown: on a new day it is emptied. */
let lastShownOn = '';

/** Prepares the screen with the whole catalogue, and the default period if none is chosen. */
export function initScartiUI() {
  if (!openStore()) return;
  const today = workingDay();
  if (lastShownOn !== today) forgetTyped();
  lastShownOn = today;
  catalogue.follow().catch(console.warn);
  offerCatalogue();
  chosenDays(true);
  loadScartiHistory();
  updateScartiKPIs();
}

/** Listens to the open store's log of waste. */
export function loadScartiHistory() {
  const store = openStore();
  if (!store) return;
  applyScartiFilters();
  // The default period always includes the current month, which the figures need.
  const [usual] = daysOf('mese');
  followWaste(store, startOfDay(usual));
}

const chosenDays = lastMonthFilter('scarti-date-start', 'scarti-date-end');

/** Shows the losses of the chosen days with the chosen reason. */
export function applyScartiFilters() {
  const reason = field('scarti-filter-reason').value as WasteReason | 'ALL';
  const [first, last] = chosenDays();
  const days = { from: first ? startOfDay(first) : null, to: last ? endOfDay(last) : null };
  const isKnown = losses.reachesBackTo(days.from);
  const shown = matchingWaste(LOCAL_SCARTI_DATA.value, { ...days, reason });
  render(listed(shown, entry, text(whyEmpty(isKnown)), 'records'), element('scarti-list')!);
}

function whyEmpty(isKnown: boolean) {
  if (!isKnown) return 'js_scarti_sync';
  return LOCAL_SCARTI_DATA.value.length ? 'js_scarti_no_risultati' : 'js_scarti_no_scarti';
}

const entry = (waste: ListedWaste) => {
  const { icon, tone } = lookOf(waste.reason);
  const moment = `${dayAndMonthText(waste.timestamp)} ${timeText(waste.timestamp)}`;
  return html`
    <li class=${tone}>
      <p class="record-name"><strong>${icon} ${waste.product_name}</strong> [${waste.product_code}]</p>
      <p class="record-value">-${waste.qty} ${waste.um}</p>
      ${recordOrigin(moment, `${text('js_scarti_lbl_op')}${waste.operatore}`)}
      ${hasPrice(waste.cost) ? html`<p class="record-outcome">${text('js_scarti_lbl_spreco')}${formatAmount(waste.cost)}</p>` : ''}
      <p class="record-more">
        ${text('js_scarti_lbl_causale')}${nameOf(waste.reason)}
        ${waste.notes && html`<br />${text('js_scarti_lbl_note')}${waste.notes}`}
      </p>
    </li>
  `;
};

/** The name of a reason. Unknown reasons are shown as stored. */
const nameOf = (reason: WasteReason) => (reason in REASON_NAMES ? text(REASON_NAMES[reason]) : reason);

function lookOf(reason: string) {
  if (reason.includes('Rottura')) return { icon: '💥', tone: 'warn' };
  if (reason.includes('Errore')) return { icon: '👨‍🍳', tone: 'kitchen' };
  return { icon: '🗑️', tone: 'bad' };
}

/** Shows the figures of the current month, regardless of the filters. */
export function updateScartiKPIs() {
  const { count, cost, rest } = monthFigures(LOCAL_SCARTI_DATA.value);
  write('scarti-kpi-items', String(count));
  write('scarti-kpi-cost', `${cost.toFixed(2)}${rest} €`);
}
