import { html } from 'lit-html';
import {
  costOf,
  knownSum,
  readWasteSince,
  unknownRest,
  type WasteRecord,
} from '../../goods/waste/waste-record';
import { latestOnly } from '../../ground/latest';
import { field, write } from '../../ground/page';
import { dateAndTimeText } from '../../shell/dates';
import { showCustomAlert } from '../../shell/dialogs';
import { label, spoken, type TextKey, text } from '../../shell/dictionary';
import { euro } from '../../shell/prices';
import { figure } from './figure';
import { startOfPeriod, type WastePeriod } from './waste-period';

const PERIODS: [period: WastePeriod, name: TextKey][] = [
  ['oggi', 'cr_filtro_oggi'],
  ['settimana', 'cr_filtro_7gg'],
  ['mese', 'cr_filtro_mese'],
  ['anno', 'cr_filtro_anno'],
];

/** The number of all stores' waste records in a period, and the cost of that waste. */
export const wasteFigures = html`
  <section class="card stack">
    <header class="toolbar">
      <h2 class="push">🗑️ ${label('cr_scarti_titolo')}</h2>
      <select id="park-scarti-time-filter" data-i18n-label="cr_scarti_titolo" @change=${loadDashboardScarti}>
        ${PERIODS.map(([period, name]) => html`<option value=${period} data-i18n=${name}></option>`)}
      </select>
    </header>
    <div class="park-figures">
      ${figure({ box: 'park-kpi-scarti-box', value: 'park-kpi-scarti-items', caption: 'cr_scarti_articoli', open: openWaste })}
      ${figure({ box: 'park-kpi-scarti-euro-box', value: 'park-kpi-scarti-euro', caption: 'cr_scarti_impatto', open: openWaste }, '-- €')}
    </div>
  </section>
`;

/** The waste records behind the displayed figures, newest first. */
let waste: WasteRecord[] = [];

/** If the user changes the period while records are loading, only the last choice counts. */
const nextReading = latestOnly();

function showFigures(items: string, euro = items) {
  write('park-kpi-scarti-items', items);
  write('park-kpi-scarti-euro', euro);
}

export async function loadDashboardScarti() {
  const isLatest = nextReading();
  showFigures('...');
  try {
    const found = await readWasteSince(startOfPeriod(field('park-scarti-time-filter').value as WastePeriod));
    if (!isLatest()) return;
    waste = found;
    const costs = waste.map(costOf);
    showFigures(String(waste.length), `${knownSum(costs).toFixed(2)}${unknownRest(costs)} €`);
  } catch (error) {
    console.warn('Errore calcolo scarti dashboard:', error);
    if (isLatest()) showFigures('Err');
  }
}

function openWaste() {
  const period = field<HTMLSelectElement>('park-scarti-time-filter').selectedOptions[0]!.text;
  const content = waste.length
    ? html`<ul class="park-list">${waste.map(wasteRow)}</ul>`
    : spoken(
        html`Nessuno spreco registrato nel periodo selezionato.`,
        html`No waste recorded in the chosen period.`,
      );
  showCustomAlert(
    content,
    `${spoken('Dettaglio Sprechi', 'Waste Detail')} (${period})`,
    '🗑️',
    text('js_ok_btn'),
  );
}

const wasteRow = (record: WasteRecord) => html`
  <li>
    <p><small>📍 ${record.locale}</small><br /><b>${record.macchinario}</b><br /><small>📅 ${dateAndTimeText(record.timestamp)}</small></p>
    <p><b>${euro(costOf(record))}</b><br /><small>👤 ${record.operatore}</small></p>
  </li>
`;
