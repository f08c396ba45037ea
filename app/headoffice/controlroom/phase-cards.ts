import { html, nothing, render } from 'lit-html';
import { companyDay, companyHour } from '../../ground/clock';
import { element, write } from '../../ground/page';
import { state } from '../../ground/state';
import { timeText } from '../../shell/dates';
import { showCustomAlert } from '../../shell/dialogs';
import { label, spoken, text } from '../../shell/dictionary';
import { safely } from '../../shell/listed';
import { beganAt } from '../../stores/store-record';
import { type LostPhase, recordLostPhases, whatIsRecorded } from '../../workflow/lost-phase-record';
import { phaseName } from '../../workflow/phase-texts';
import { phaseOfRecord } from '../../workflow/phases';
import type { Schedule } from '../../workflow/schedule-record';
import type { Company } from './company';
import { figure } from './figure';
import {
  type Activity,
  activitiesOf,
  judge,
  noActivity,
  openPhases,
  type Status,
  statusOfRecord,
} from './phases';

/** How one store does today. */
interface StoreCard {
  store: string;
  isRoom: boolean;
  hasLost: boolean;
  last: Activity['last'];
  status: Status | undefined;
  delays: string[];
  missed: string[];
}

/** The late phases of all stores, and the lost ones that nobody has justified, as the last refresh has found them. */
let delays: string[] = [];
let missed: string[] = [];

export const phaseFigure = figure({
  value: 'park-kpi-phasestatus',
  box: 'kpi-phasestatus-box',
  caption: 'cr_fasi_ritardi',
  open: openDelays,
});

/** The state of every store that has done or missed something today. */
export const phaseSections = html`
  <details class="fold">
    <summary>🕒 ${label('cr_det_fasi')}</summary>
    <div id="park-phases-grid" class="park-machines"></div>
    <p class="empty">${label('cr_attesa_dati')}</p>
  </details>
  <details class="fold">
    <summary>🛏️ ${label('cr_det_rooms')}</summary>
    <div id="park-rooms-grid" class="park-machines"></div>
    <p class="empty">${label('cr_attesa_dati')}</p>
  </details>
`;

/** Judges the phases of all stores by the clock, and writes down what nobody has done in time. */
export async function loadPhases(
  { stores, today }: Pick<Company, 'stores' | 'today'>,
  expected: Promise<Schedule[]>,
  isWanted: () => boolean,
) {
  const now = new Date();
  const day = companyDay(now);
  const activities = activitiesOf(today);
  const schedules = await expected;
  const open = stores.flatMap((record, place) => {
    const { id, type } = record;
    const schedule = schedules[place]!;
    return (
      openPhases(type, schedule, activities.get(id) ?? noActivity(), now)
        // A store that has opened this afternoon has missed nothing this morning.
        .filter(({ hours }) => beganAt(record) <= +companyHour(day, hours.start))
        .map(({ phase, hours, state }) => {
          const isDaily = schedule.daily_mode === true;
          return { store: id, phase, hours, day, isDaily, state };
        })
    );
  });
  const lost = await findLost(
    day,
    open.filter(({ state }) => state === 'lost'),
  );
  const late = open.filter(({ state }) => state === 'late');
  const justified = new Set(
    today
      .filter(({ is_lost, giustificata }) => is_lost && giustificata)
      .map(({ locale, fase }) => `${locale}: ${phaseOfRecord(fase)}`),
  );
  const judged = stores.map(({ id, type }, place): StoreCard => {
    const phasesOf = (phases: LostPhase[]) =>
      phases.filter(({ store }) => store === id).map(({ phase }) => phase);
    const { last, lost: known } = activities.get(id) ?? noActivity();
    const allLost = new Set([...known, ...phasesOf(lost)]);
    return {
      store: id,
      isRoom: type === 'rooms',
      hasLost: allLost.size > 0,
      missed: [...allLost].filter((phase) => !justified.has(`${id}: ${phase}`)),
      last,
      ...judge(type, schedules[place]!, allLost, new Set(phasesOf(late))),
    };
  });
  if (!isWanted()) return;

  const cards = new Map(judged.map((card) => [card.store, card]));
  // Stores whose records are the newest come first, also those that are no longer in the list.
  const inOrder = [...new Set([...activities.keys(), ...cards.keys()])].map(
    (store) => cards.get(store) ?? unlisted(store, activities.get(store)!),
  );
  const shown = inOrder.filter(({ last, hasLost, status }) => last || hasLost || status);
  show(
    'park-phases-grid',
    shown.filter(({ isRoom }) => !isRoom),
  );
  show(
    'park-rooms-grid',
    shown.filter(({ isRoom }) => isRoom),
  );

  const named = (store: string, phases: string[]) =>
    phases.map((phase) => `${store}: ${phaseName(phase, {})}`);
  delays = judged.flatMap(({ store, delays }) => named(store, delays));
  missed = judged.flatMap(({ store, missed }) => named(store, missed));
  write('park-kpi-phasestatus', howPhasesStand());
  element('park-kpi-phasestatus')!.classList.toggle('late', delays.length > 0);
  element('park-kpi-phasestatus')!.classList.toggle('alarm', !delays.length && missed.length > 0);
}

/** What can still be done comes first; but where a phase was missed, not all is well. */
function howPhasesStand() {
  if (delays.length) return `${delays.length} ${spoken('Rit.', 'Late')}`;
  return missed.length ? `${missed.length} ${spoken('Perse', 'Missed')}` : 'OK';
}

const unlisted = (store: string, { last, lost }: Activity): StoreCard => ({
  store,
  isRoom: false,
  hasLost: lost.size > 0,
  last,
  status: undefined,
  delays: [],
  missed: [],
});

/**
 * Which of these phases nobody has done, also not where the record has yet to reach the register. They are then written
 * down, except by who may only read: a phase is lost all the same, and nobody waits for the writing.
 */
async function findLost(day: string, phases: LostPhase[]) {
  const recorded = await whatIsRecorded(day, phases);
  const unknown = phases.filter((_, place) => !recorded[place]);
  if (state.CURRENT_ROLE !== 'lettore') recordLostPhases(unknown).catch(console.warn);
  return phases.filter((_, place) => recorded[place] !== 'signed');
}

function show(grid: string, cards: StoreCard[]) {
  const none = html`<p class="empty">${text('js_nessuna_att_rilevata')}</p>`;
  render(cards.length ? cards.map(safely(storeCard)) : none, element(grid)!);
}

function storeCard({ store, hasLost, last, status }: StoreCard) {
  const work = hasLost ? undefined : last;
  const waiting = { message: text('js_in_attesa'), icon: '❓', tone: '' };
  const { message, icon, tone } = status ?? (work ? statusOfRecord(work) : waiting);
  const operator =
    hasLost && status ? 'SISTEMA' : work ? work.operatore || work.esecutore || 'SISTEMA' : '--';
  return html`
    <article class="park-machine ${hasLost ? 'bad alarm' : tone}">
      <header><strong>${store}</strong> <span>${icon}</span></header>
      <p class="park-message ${tone}">${message}</p>
      <footer class="muted small"><span>👤 ${operator}</span> <span>🕒 ${work ? timeText(work.timestamp) : '--:--'}</span></footer>
    </article>
  `;
}

function openDelays() {
  if (!delays.length && !missed.length)
    return showCustomAlert(
      html`✅ ${text('js_nessun_ritardo')}`,
      text('js_tutto_ok'),
      undefined,
      text('js_ok_btn'),
    );
  const listed = (heading: string, phases: string[]) =>
    phases.length
      ? html`<p>${heading}</p><ul class="park-list">${phases.map((phase) => html`<li>${phase}</li>`)}</ul>`
      : nothing;
  return showCustomAlert(
    html`
      ${listed(`⚠️ ${text('js_ritardi_in_corso')}`, delays)}
      ${listed(spoken('❌ FASI PERSE OGGI:', '❌ PHASES MISSED TODAY:'), missed)}
    `,
    text('js_att_ritardi'),
  );
}
