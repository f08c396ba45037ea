import { html } from 'lit-html';
import { groupFigures, loadSaMcsDashboard } from '../../cleaning/group-figures';
import { isServerThere } from '../../ground/connection';
import { latestOnly } from '../../ground/latest';
import { operations } from '../../ground/operations';
import { keepFresh, write } from '../../ground/page';
import { openStore, stay } from '../../ground/state';
import { NoAnswer, pause } from '../../ground/timeouts';
import { readWatched } from '../../ground/watched';
import { readAllEquipmentEver } from '../../readings/equipment-record';
import { whileButtonWorks } from '../../shell/busy-button';
import { startOfDay } from '../../shell/dates';
import { label, spokenLabel, text } from '../../shell/dictionary';
import { storeRecords } from '../../stores/store-record';
import { startTicketListener } from '../../tickets/badge';
import { readAllSchedules } from '../../workflow/schedule-record';
import { companyAtWork, keepsCalendarDay } from '../../workflow/working-day';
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

/** All stores at a glance. */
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

/** A silent server holds the button no longer than this. */
const PATIENCE = 10_000;

function refreshPressed({ currentTarget }: Event) {
  const work = () => Promise.race([loadParkDashboard(), pause(PATIENCE)]);
  return whileButtonWorks(currentTarget as HTMLButtonElement, `⏳ ${text('js_caricamento')}`, work);
}

/** Who enters the group view asks several times in a row, and who is in a hurry presses again: the last time counts. */
const nextLook = latestOnly();

/** Shows how the company stands now. Whoever saves a delivery inside a store sees none of it, and waits for nothing. */
export async function loadParkDashboard() {
  if (openStore()) return;
  const isLatest = nextLook();
  const here = stay;
  isUnanswered = false;
  await pause(0);
  try {
    await refresh(() => isLatest() && here === stay);
  } catch (error) {
    tellLog(error);
  }
}

/** What is known first is shown first: the headline figures do not wait for hundreds of lists of equipment. */
async function refresh(isWanted: () => boolean) {
  if (!isWanted()) return;
  /** Whoever has asked once more waits for newer figures than these. */
  const show = async <T>(answer: Promise<T>, draw: (found: T) => void) => {
    const found = await answer;
    if (isWanted()) draw(found);
  };
  const midnight = startOfDay();
  const { midnight: began, morning } = companyAtWork();
  const recorded = readGroupSince(began, 'control room');
  const known = readWatched('stores', { from: storeRecords() }).then((rows) => {
    const stores = rows.map(({ id, data }) => ({ ...data, id }));
    const names = stores.map(({ id }) => id);
    // They come while thousands of records of today are still on their way.
    return {
      stores,
      equipment: later(readAllEquipmentEver(names)),
      schedules: later(readAllSchedules(names)),
    };
  });
  // On most days little is read for it, and thousands of other records keep the page busy later.
  const linen = later(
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
  // A pizzeria is still open after midnight.
  const types = new Map(stores.map(({ id, type }) => [id, type]));
  const atWork = recent.filter(
    ({ timestamp, locale }) => timestamp >= +(keepsCalendarDay(types.get(locale)) ? midnight : morning),
  );
  const { pools: _, ...ofStores } = unitsOf({ stores, today: atWork, equipment: new Map() });
  showUnits(ofStores);
  write('park-kpi-merci', String(recent.filter(isDelivery).length));

  // Each part stands for itself: one that fails leaves the others, and keeps what it showed before.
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
    if (reason) tellLog(reason);
}

/** An answer that is asked for before anybody waits for it: whoever does learns that it failed. */
function later<T>(answer: Promise<T>) {
  answer.catch(() => {});
  return answer;
}

/** Whether something that the last look has asked for got no answer. What fails for another reason would fail again. */
let isUnanswered = false;

function tellLog(error: unknown) {
  console.warn('Errore caricamento dashboard:', error);
  isUnanswered ||= error instanceof NoAnswer;
}

/** A server that refuses one question alone is not asked for the whole company each second. */
const BETWEEN_REPEATS = 10_000;
let repeatedAt = Number.NEGATIVE_INFINITY;

/** Who asked for the news and got no answer gets them once there can be one: what stands there would pass for them. */
function lookAgain() {
  const isDue = isUnanswered && performance.now() - repeatedAt > BETWEEN_REPEATS;
  if (!isDue || !isServerThere() || document.hidden) return;
  repeatedAt = performance.now();
  loadParkDashboard();
}

export const keepNews = () => keepFresh('park-kpi-alarms', lookAgain, 1000);

const isDelivery = ({ type, locale }: { type: string; locale: string }) =>
  Boolean(locale) && /merci|ricevimento/i.test(type);
