import { html } from 'lit-html';
import { readMany } from '../ground/bulk';
import { element, refill, show } from '../ground/page';
import { readSoon } from '../ground/reading';
import { isInsideOperationalUnit, openStore, stay } from '../ground/state';
import { LAST_DAY, OLDEST_DAY } from '../register/period';
import { calendarDay } from '../shell/dates';
import { label, text } from '../shell/dictionary';
import { storeIcon, storeRecord, storeRecords } from '../stores/store-record';
import { CHOICES, type Choice } from './choices';
import { chooseKind, chosenReport, type PrintPreset, refreshPeriod, setSAPrintPreset } from './chosen';
import { generateSuperadminReport } from './run';

/** The reports about deliveries, only offered for stores that receive goods. */
const OF_GOODS: Choice[] = ['merci', 'fornitori'];

const PRESETS = [
  ['oggi', 'reg_oggi'],
  ['week', 'reg_7gg'],
  ['mese', 'reg_30gg'],
] as const satisfies [PrintPreset, string][];

const FIRST_YEAR = 2024;
const years = () => {
  const now = Number(calendarDay().slice(0, 4));
  return Array.from({ length: now - FIRST_YEAR + 1 }, (_, back) => now - back);
};

/** The form in which the user chooses and prints a report. */
export const reportPanel = () => html`
  <section id="sa-print-panel" class="card stack">
    <h2>${label('report_genera_pdf_testo')}</h2>
    <label class="field">
      ${label('report_locale_oggetto')}
      <select id="print-sa-locale" data-kept
        @change=${({ target }: Event) => checkSAFeatures((target as HTMLSelectElement).value, 'print')}></select>
    </label>
    <div class="filters-periods">
      ${PRESETS.map(
        ([preset, caption]) => html`
          <button type="button" class="btn btn-quiet" @click=${() => setSAPrintPreset(preset)}>${label(caption)}</button>
        `,
      )}
      <select id="sa-print-year-select" data-kept data-i18n-label="report_anno" @change=${chooseYear}>
        <option value="" data-i18n="report_anno"></option>
        ${years().map((year) => html`<option value=${year} label=${`Anno ${year}`} data-english-label=${`Year ${year}`}></option>`)}
      </select>
    </div>
    <div class="pair">
      ${day('sa-print-start', 'reg_da')}
      ${day('sa-print-end', 'reg_a')}
    </div>
    <fieldset class="field">
      <legend>${label('report_tipo_dati')}</legend>
      <div class="report-kinds">${(Object.keys(CHOICES) as Choice[]).map(kind)}</div>
    </fieldset>
    <button id="btn-sa-print" type="button" class="btn" @click=${generateSuperadminReport}>
      📄 ${label('report_btn_crea_testo')}
    </button>
  </section>
`;

const kind = (choice: Choice) => html`
  <label id="lbl-print-${choice}" class="report-kind ${OF_GOODS.includes(choice) ? 'hidden' : ''}">
    <input type="radio" name="sa-print-type" value=${choice} ?checked=${choice === 'all'} />
    <span>${CHOICES[choice].icon} ${label(CHOICES[choice].name)}</span>
  </label>
`;

const day = (id: string, caption: 'reg_da' | 'reg_a') => html`
  <label class="field">
    ${label(caption)}
    <input id=${id} type="date" min=${OLDEST_DAY} max=${LAST_DAY} data-kept />
  </label>
`;

function chooseYear({ target }: Event) {
  const select = target as HTMLSelectElement;
  setSAPrintPreset('anno_specifico', select.value);
  select.value = '';
}

/** Prepares the panel whenever its screen opens. Inside a store, only that store is offered. */
export async function initSuperadminPrintUI() {
  const select = element<HTMLSelectElement>('print-sa-locale');
  if (!select || !element('sa-print-panel')) return;
  show('sa-print-panel');
  refreshPeriod();
  const store = openStore();
  if (store && isInsideOperationalUnit()) {
    refill('print-sa-locale', [[store, `🏢 ${store}`]]);
    return checkSAFeatures(store, 'print');
  }
  const all = ['ALL', text('report_tutti_store')] as const;
  // After the user has left a store, offer all stores again.
  if (!select.querySelector('[value=ALL]')) refill('print-sa-locale', [all]);
  const mine = stay;
  try {
    const stores = await readMany({ from: storeRecords() });
    if (mine !== stay) return;
    const options = stores
      .sort((one, other) => one.id.localeCompare(other.id))
      .map(({ id, data }) => [id, `${storeIcon(data.type)} ${id}`] as const);
    refill('print-sa-locale', [all, ...options]);
    await checkSAFeatures(select.value, 'print');
  } catch (error) {
    console.warn('Stores of the reports:', error);
  }
}

/** Offers reports about deliveries, unless the chosen store receives no goods. */
export async function checkSAFeatures(store: string, prefix = 'sa') {
  const receivesGoods = store === 'ALL' || (await isWithGoods(store));
  // The user may have chosen another store meanwhile.
  if (prefix === 'print' && chosenReport().store !== store) return;
  for (const choice of OF_GOODS) show(`lbl-${prefix}-${choice}`, receivesGoods);
  if (prefix === 'print' && !receivesGoods && OF_GOODS.includes(chosenReport().choice)) chooseKind('all');
}

async function isWithGoods(store: string) {
  try {
    return (await readSoon(storeRecord(store))).data()?.features?.merci ?? true;
  } catch (error) {
    console.warn('Errore checkSAFeatures:', error);
    return true;
  }
}
