import { html, nothing, render } from 'lit-html';
import { readManyOnServer } from '../../ground/bulk';
import { companyDay, companyHour, storeNow } from '../../ground/clock';
import { latestOnly } from '../../ground/latest';
import { element, show } from '../../ground/page';
import { readOnServer } from '../../ground/reading';
import { during } from '../../ground/selection';
import { asText } from '../../ground/stored';
import { doneAt, registerRecords } from '../../register/register-record';
import { isRowCompliant, nameOf } from '../../register/register-rows';
import { dateText, timeText } from '../../shell/dates';
import { label, type TextKey, text } from '../../shell/dictionary';
import { openSheet, type Sheet } from '../../shell/sheets';
import { storeRecord } from '../../stores/store-record';
import { readChecklists } from '../checks-record';
import { scheduleFrom, scheduleOf } from '../schedule-record';
import { type Workplace, workingDay, workingHours } from '../working-day';
import { completion, type DayRecord, PHASES, rowsOf, toneOf } from './completion';
import './archive.css';

/** The dialog that shows how much of a store's checks is done today, and all its records of the day. */
export const dayLog: Sheet = {
  id: 'day-log',
  needsServer: true,
  heading: label('js_dash_locale'),
  content: html`
    <p id="day-log-store" class="muted"></p>
    <div id="day-log-phases" class="stack"></div>
    <button type="button" class="btn btn-quiet" @click=${viewDailyLogDetails}>
      📋 ${label('dash_modal_vedi_log_testo')}
    </button>
    <div id="day-log-records" class="stack hidden"></div>
  `,
};

/** Today's register records of the store in the dialog. */
export let currentDashboardLogs: DayRecord[] = [];

const nextOpening = latestOnly();

async function readWorkplace(store: string): Promise<Workplace> {
  const [record, schedule] = await Promise.all([
    readOnServer(storeRecord(store)),
    readOnServer(scheduleOf(store)),
  ]);
  return { type: record.data()?.type, schedule: scheduleFrom(schedule.data()) };
}

/** The working day of a record. A phase signed after midnight already has a timestamp within its own day. */
const dayOf = ({ type, timestamp }: DayRecord, workplace: Workplace) =>
  type === 'checklist' ? companyDay(Number(timestamp)) : workingDay(Number(timestamp), workplace);

export async function openLocaleChecklist(store: string) {
  const isLatest = nextOpening();
  const write = (words: string) => render(words, element('day-log-store')!);
  write(store);
  drawPhases(null);
  show('day-log-records', false);
  openSheet(dayLog.id);
  try {
    const workplace = await readWorkplace(store);
    const today = workingDay(storeNow(), workplace);
    if (!isLatest()) return;
    write(`${store} • ${text('js_oggi')}, ${dateText(today)}`);
    const end = workingHours(today, workplace)[1];
    const [checklists, rows] = await Promise.all([
      readChecklists(store),
      readManyOnServer<DayRecord>({
        from: registerRecords(),
        where: [['locale', '==', store], ...during(companyHour(today, 0).getTime(), end.getTime())],
      }),
    ]);
    if (!isLatest()) return;
    currentDashboardLogs = rows.map(({ data }) => data).filter((one) => dayOf(one, workplace) === today);
    drawPhases(completion(currentDashboardLogs, checklists));
  } catch (error) {
    console.warn(error);
    if (isLatest()) write(text('js_errore_calcolo_dati'));
  }
}

const CAPTIONS: Record<(typeof PHASES)[number], [icon: string, name: TextKey]> = {
  APERTURA: ['☀️', 'dash_modal_apertura_testo'],
  TURNO: ['🔄', 'dash_modal_turno_testo'],
  CHIUSURA: ['🌙', 'dash_modal_chiusura_testo'],
};

function drawPhases(shares: ReturnType<typeof completion> | null) {
  const row = (phase: (typeof PHASES)[number]) => {
    const [icon, name] = CAPTIONS[phase];
    const share = shares?.[phase] ?? null;
    const words = shares ? text('js_nd_non_cfg') : text('js_calcolo');
    return html`
      <div class="day-log-phase ${share === null ? '' : toneOf(share)}">
        <p class="toolbar">
          <strong class="push">${icon} ${text(name)}</strong>
          <span>${share === null ? words : `${share}% ${text('js_comp_abb')}`}</span>
        </p>
        <progress max="100" value=${share ?? 0} aria-label=${text(name)}></progress>
      </div>
    `;
  };
  render(PHASES.map(row), element('day-log-phases')!);
}

/** Shows or hides the day's records, the latest first. */
export function viewDailyLogDetails() {
  const isShown = !element('day-log-records')!.classList.contains('hidden');
  show('day-log-records', !isShown);
  if (isShown) return;
  currentDashboardLogs.sort((one, other) => Number(other.timestamp) - Number(one.timestamp));
  render(
    currentDashboardLogs.length
      ? currentDashboardLogs.map(recordBox)
      : html`<p class="empty">${text('js_nessun_registro_oggi')}</p>`,
    element('day-log-records')!,
  );
}

const recordBox = (record: DayRecord) => {
  const rows = rowsOf(record) ?? [];
  return html`
  <article class="card">
    <p class="toolbar">
      <strong class="push">⌚ ${timeText(Number(doneAt(record)))}</strong>
      <span class="chip">👤 ${asText(record.esecutore) || text('js_sconosciuto')}</span>
    </p>
    ${
      rows.length
        ? html`<ul class="day-log-rows">${rows.map(
            (row) => html`
              <li>
                ${isRowCompliant(row) ? '✅' : '❌'} ${nameOf(row) || text('js_controllo')}
                ${row.valore ? html`(${asText(row.valore)})` : nothing}
              </li>
            `,
          )}</ul>`
        : html`<p class="muted">${text('js_dett_non_disp')}</p>`
    }
  </article>
`;
};
