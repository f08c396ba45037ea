import { html, nothing, render } from 'lit-html';
import { fileAddress } from '../ground/files';
import { element, field } from '../ground/page';
import { dayFilter, filters } from '../register/filters';
import { daysOf, lastMonthFilter } from '../register/period';
import { dayAndMonthText, startOfDay, timeText } from '../shell/dates';
import { label, spoken, text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { isBetween } from './days';
import { followMovements, type ListedMovement, movements } from './oil-record';

export const LOCAL_OLIO_LOGS_DATA = movements.entries;

export const movementList = html`
  <section class="stack">
    <h2>${label('smaltimento_filtra_storico_testo')}</h2>
    ${filters({
      atHand: html`
        <select id="olio-filter-tipo" data-i18n-label="opt_tipo" @change=${applyOlioFilters}>
          <option value="ALL" data-i18n="smaltimento_opt_all"></option>
          <option value="TRAVASO" data-i18n="smaltimento_opt_travaso"></option>
          <option value="RITIRO" data-i18n="smaltimento_opt_ritiro"></option>
        </select>
      `,
      rest: html`
        ${dayFilter('olio-filter-start', label('smaltimento_da_data'), applyOlioFilters)}
        ${dayFilter('olio-filter-end', label('smaltimento_a_data'), applyOlioFilters)}
      `,
    })}
    <div id="olio-movements"></div>
  </section>
`;

const chosenDays = lastMonthFilter('olio-filter-start', 'olio-filter-end');

/** Listens to the log of a store's used oil. Shows the last month, unless the user has chosen other dates. */
export function loadMovements(store: string) {
  chosenDays(true);
  followMovements(store, startOfDay(daysOf('mese')[0]));
}

/** Shows the transfers and collections of used oil that match the filters. */
export function applyOlioFilters() {
  const [from, to] = chosenDays();
  const kind = field('olio-filter-tipo').value;
  const all = LOCAL_OLIO_LOGS_DATA.value;
  const wanted = all.filter(
    ({ timestamp, tipo_movimento }) =>
      isBetween(timestamp, from, to) && (kind === 'ALL' || kind === tipo_movimento),
  );
  const none = all.length ? 'js_olio_no_risultati' : 'js_olio_no_movimenti';
  const isKnown = movements.reachesBackTo(from ? startOfDay(from) : null);
  render(
    listed(wanted, row, text(isKnown ? none : 'smaltimento_caricamento_movimenti')),
    element('olio-movements')!,
  );
}

const row = (movement: ListedMovement) => html`
  <li>
    ${movement.tipo_movimento === 'TRAVASO' ? transferred(movement) : collected(movement)}
    <div class="oil-litres">
      <strong>${movement.tipo_movimento === 'TRAVASO' ? '+' : '-'}${movement.litri} ${text('js_olio_lt')}</strong>
      <p class="muted small">
        ${dayAndMonthText(movement.timestamp)} ${timeText(movement.timestamp)}<br />👤 ${movement.operatore}
      </p>
    </div>
  </li>
`;

const transferred = ({ sorgente, destinazione }: ListedMovement) => html`
  <div class="line-text">
    <strong>🔄 ${text('js_olio_travaso_int')}</strong>
    <p>${text('js_olio_da')} ${sorgente} ➡️ ${text('js_olio_a')} ${destinazione}</p>
  </div>
`;

function collected({ fir, ditta, fusto, file_url }: ListedMovement) {
  const copy = fileAddress(file_url);
  return html`
    <div class="line-text">
      <strong>🚚 ${text('js_olio_ritiro_fir')} ${fir || text('js_nd')}</strong>
      <p>${spoken('Ditta:', 'Contractor:')} ${ditta} | ${text('js_olio_svuotato')} ${fusto}</p>
      ${copy ? html`<a class="btn btn-quiet" href=${copy} target="_blank" rel="noopener">📄 ${text('js_olio_vedi_fir')}</a>` : nothing}
    </div>
  `;
}
