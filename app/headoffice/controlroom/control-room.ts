import { html } from 'lit-html';
import { groupFigures, loadSaMcsDashboard } from '../../cleaning/group-figures';
import { isServerThere } from '../../ground/connection';
import { latestOnly } from '../../ground/latest';
import { operations } from '../../ground/operations';
import { keepFresh, write } from '../../ground/page';
import { openStore, stay } from '../../ground/state';
import { NoAnswer, pause } from '../../ground/timeouts';
import { readWatched } from '../../ground/watched';
import { readAllEquipmentWithDeleted } from '../../readings/equipment-record';
import { whileButtonWorks } from '../../shell/busy-button';
import { startOfDay } from '../../shell/dates';
import { label, spokenLabel, text } from '../../shell/dictionary';
import { storeRecords } from '../../stores/store-record';
import { startTicketListener } from '../../tickets/badge';
import { readAllSchedules } from '../../workflow/schedule-record';
import { keepsCalendarDay, startOfCompanyDay } from '../../workflow/working-day';
import { readGroupSince } from '../register/group-record';
import { figure } from './figure';
import { linenFigures, readLinen, showLinen } from './linen-figures';
import { machineSections, openAlarms, showMachines } from './machine-cards';
import { machinesOf } from './machines';
import { judgePhases, phaseFigure, phaseSections, showPhases } from './phase-cards';
import { sensorSection, showSensors } from './sensor-cards';
import { readSensors } from './sensor-record';
import { readStocks, showStocks, stockFigures } from './stock-figures';
import { showUnits, unitCounters } from './unit-counters';
import { unitsOf } from './units';
import { loadDashboardScarti, wasteFigures } from './waste-figures';
import './control-room.css';

/** The head office's overview of all stores. */
export const controlRoom = html`
  <header class="toolbar park-head">
    <p class="push"><b>${label('cr_titolo_testo')}</b> <span class="chip ok">${label('cr_live_data')}</span></p>
    <button type="button" class="btn btn-quiet" @click=${refreshPressed}>🔄 ${label('cr_aggiorna_testo')}</button>
  </header>
  ${unitCounters}
  <section class="card stack">
    <h2>🚨 ${label('cr_allarmi_titolo')}</h2>
    <div class="park-figures">
      ${figure({ value: 'park-kpi-alarms', caption: 'cr_allarmi_temp', open: () => openAlarms('cold', 'pool') })}
      ${figure({ value: 'park-kpi-tpm', caption: 'cr_allarmi_tpm', open: () => openAlarms('oil') })}
      ${figure({ value: 'park-kpi-tickets', caption: 'cr_ticket_aperti', open: () => operations.openTicketModal('GLOBAL') }, '0')}
    </div>
  </section>
  <section class="card stack">
    <h2>🚚 ${spokenLabel('Logistica & Workflow Oggi', 'Logistics & Workflow Today')}</h2>
    <div class="park-figures">${figure({ value: 'park-kpi-merci', caption: 'cr_merci_oggi' })} ${phaseFigure}</div>
  </section>
  ${groupFigures} ${wasteFigures} ${stockFigures} ${linenFigures} ${phaseSections} ${machineSections} ${sensorSection}
`;

/** Maximum time that the refresh button shows "loading", in ms. */
const BUTTON_TIMEOUT = 10_000;

function refreshPressed({ currentTarget }: Event) {
  const work = () => Promise.race([loadParkDashboard(), pause(BUTTON_TIMEOUT)]);
  return whileButtonWorks(currentTarget as HTMLButtonElement, `⏳ ${text('js_caricamento')}`, work);
}

/** Only the latest refresh counts: the user can start another one before the previous one has ended. */
const nextRefresh = latestOnly();

/** Refreshes the control room. Does nothing while a store is open. */
export async function loadParkDashboard() {
  if (openStore()) return;
  const isLatest = nextRefresh();
  const here = stay;
  isUnanswered = false;
  await pause(0);
  try {
    await refresh(() => isLatest() && here === stay);
  } catch (error) {
    logFailure(error);
  }
}

/** Shows each part as soon as it is read: the first figures do not wait for the equipment of hundreds of stores. */
async function refresh(isWanted: () => boolean) {
  if (!isWanted()) return;
  /** Shows data once it has arrived, unless a newer refresh has begun or the user has opened a store meanwhile. */
  const show = async <T>(answer: Promise<T>, draw: (found: T) => void) => {
    const found = await answer;
    if (isWanted()) draw(found);
  };
  const midnight = startOfDay();
  const { midnight: began, morning } = startOfCompanyDay();
  const recorded = readGroupSince(began, 'control room');
  const known = readWatched('stores', { from: storeRecords() }).then((rows) => {
    const stores = rows.map(({ id, data }) => ({ ...data, id }));
    const names = stores.map(({ id }) => id);
    // Request equipment and schedules now, while thousands of today's records are still loading.
    return {
      stores,
      equipment: awaitedLater(readAllEquipmentWithDeleted(names)),
      schedules: awaitedLater(readAllSchedules(names)),
    };
  });
  // Request the linen records early: the answer is usually small, and later the page is busy with thousands of other
  // records.
  const linen = awaitedLater(
    show(
      readLinen(
        known.then(({ stores }) => stores),
        recorded,
      ),
      showLinen,
    ),
  );
  const [{ stores, equipment, schedules }, recent] = await Promise.all([known, recorded]);
  if (!isWanted()) return;
  // A store's day begins at midnight or in the morning, depending on its type.
  const types = new Map(stores.map(({ id, type }) => [id, type]));
  const atWork = recent.filter(
    ({ timestamp, locale }) => timestamp >= +(keepsCalendarDay(types.get(locale)) ? midnight : morning),
  );
  const { pools: _, ...ofStores } = unitsOf({ stores, today: atWork, equipment: new Map() });
  showUnits(ofStores);
  write('park-kpi-merci', String(recent.filter(isDelivery).length));

  // If one of the following parts cannot be read, the others are updated all the same.
  startTicketListener('GLOBAL');
  const parts = [
    show(equipment, (equipment) => {
      showUnits(unitsOf({ stores, today: atWork, equipment }));
      showMachines(machinesOf(recent, equipment));
    }),
    show(judgePhases({ stores, recent }, schedules), (judged) => showPhases(judged, recent)),
    loadDashboardScarti(),
    loadSaMcsDashboard(),
    show(readStocks(stores), showStocks),
    linen,
    show(readSensors(), showSensors),
  ];
  for (const { reason } of (await Promise.allSettled(parts)) as PromiseRejectedResult[])
    if (reason) logFailure(reason);
}

/** Prevents an "unhandled rejection" for a promise that is awaited later. */
function awaitedLater<T>(answer: Promise<T>) {
  answer.catch(() => {});
  return answer;
}

/** Whether the last refresh got no answer to a request. After other errors, a retry would not help. */
let isUnanswered = false;

function logFailure(error: unknown) {
  console.warn('Errore caricamento dashboard:', error);
  isUnanswered ||= error instanceof NoAnswer;
}

/** Minimum time between retries, in ms: if a query fails each time, the page must not refresh without a pause. */
const RETRY_INTERVAL = 10_000;
let retriedAt = Number.NEGATIVE_INFINITY;

/** Repeats a failed refresh once the server is back: otherwise, users would take old figures for current ones. */
function retryRefresh() {
  const isDue = isUnanswered && performance.now() - retriedAt > RETRY_INTERVAL;
  if (!isDue || !isServerThere() || document.hidden) return;
  retriedAt = performance.now();
  loadParkDashboard();
}

export const startRetries = () => keepFresh('park-kpi-alarms', retryRefresh, 1000);

const isDelivery = ({ type, locale }: { type: string; locale: string }) =>
  Boolean(locale) && /merci|ricevimento/i.test(type);
