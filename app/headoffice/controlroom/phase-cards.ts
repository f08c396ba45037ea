import { html, nothing, render } from 'lit-html';
import { companyHour, companyPeriod, dayAfter, serverNow } from '../../ground/clock';
import { element, write } from '../../ground/page';
import { doneAt } from '../../register/register-record';
import { timeText } from '../../shell/dates';
import { showCustomAlert } from '../../shell/dialogs';
import { label, spoken, text } from '../../shell/dictionary';
import { safely } from '../../shell/listed';
import type { LostPhase } from '../../workflow/lost-phase-record';
import { phaseName } from '../../workflow/phase-texts';
import { deadlineOf } from '../../workflow/phases';
import type { Schedule } from '../../workflow/schedule-record';
import { keepsCalendarDay, workingDay } from '../../workflow/working-day';
import type { GroupRecord } from '../register/group-record';
import type { Company } from './company';
import { figure } from './figure';
import { settleUndone, undonePhasesOn } from './missed';
import { type Activity, activitiesOf, judge, noActivity, type Status, statusOfRecord } from './phases';

/** A store's state today, and the phases it missed on the previous working day. */
interface StoreCard {
  store: string;
  isRoom: boolean;
  hasLost: boolean;
  last: Activity['last'];
  status: Status | undefined;
  delays: string[];
  missed: string[];
  missedBefore: string[];
}

/** At the last refresh: the late phases of all stores, and the missed ones without a justification. */
let delays: string[] = [];
let missed: string[] = [];
let missedBefore: string[] = [];

export const phaseFigure = figure({
  value: 'park-kpi-phasestatus',
  box: 'kpi-phasestatus-box',
  caption: 'cr_fasi_ritardi',
  open: openDelays,
});

/** For each store: its last record of today, and its late and missed phases. */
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

/** Finds late and missed phases of today and yesterday in all stores, and records the missed ones. */
export async function judgePhases(
  { stores: records, recent }: Pick<Company, 'stores' | 'recent'>,
  expected: Promise<Schedule[]>,
) {
  const now = serverNow();
  const schedules = await expected;
  const stores = records.map((record, place) => {
    const schedule = schedules[place]!;
    return { record, schedule, today: workingDay(now, { type: record.type, schedule }) };
  });
  const daysOf = new Map(stores.map(({ record, today }) => [record.id, today]));
  const activitiesOn = new Map(
    [...new Set(daysOf.values())].map((day) => [day, activitiesOf(recordsOfDay(recent, day))]),
  );
  const activityOf = (store: string, day: string) => activitiesOn.get(day)?.get(store) ?? noActivity();
  const isPast = ({ store, day }: LostPhase) => day !== daysOf.get(store);
  const undone = stores.flatMap((store) => {
    const { record, today } = store;
    const ofToday = undonePhasesOn(store, today, now, activityOf(record.id, today).recorded);
    const ofBefore = undonePhasesOn(store, dayAfter(today, -1), now);
    // For hotel rooms, check only those phases of yesterday that could still be done at midnight. Checking all phases
    // of hundreds of rooms would be slow.
    const open = keepsCalendarDay(record.type)
      ? ofBefore.filter(({ day, hours }) => deadlineOf(day, hours) > companyHour(today, 0))
      : ofBefore;
    return [...open, ...ofToday];
  });
  const { late, lost } = await settleUndone(undone);
  return stores.map(({ record: { id, type }, schedule, today }): StoreCard => {
    const phasesOf = (phases: LostPhase[], ofPast = false) =>
      phases.filter((one) => one.store === id && isPast(one) === ofPast).map(({ phase }) => phase);
    const { last, lost: known, justified } = activityOf(id, today);
    const allLost = new Set([...known, ...phasesOf(lost)]);
    return {
      store: id,
      isRoom: type === 'rooms',
      hasLost: allLost.size > 0,
      missed: [...allLost].filter((phase) => !justified.has(phase)),
      missedBefore: phasesOf(lost, true),
      last,
      ...judge(type, schedule, allLost, new Set([...phasesOf(late, true), ...phasesOf(late)])),
    };
  });
}

export function showPhases(judged: StoreCard[], recent: GroupRecord[]) {
  const cards = new Map(judged.map((card) => [card.store, card]));
  const activities = activitiesOf(recent);
  // Stores with the newest records come first. Deleted stores with records are shown, too.
  const inOrder = [...new Set([...activities.keys(), ...cards.keys()])].map(
    (store) => cards.get(store) ?? unlisted(store, activities.get(store)!),
  );
  const shown = inOrder.filter(
    ({ last, hasLost, status, missedBefore }) => last || hasLost || status || missedBefore.length,
  );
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
  missedBefore = judged.flatMap(({ store, missedBefore }) => named(store, missedBefore));
  write('park-kpi-phasestatus', phaseSummary());
  element('park-kpi-phasestatus')!.className = delays.length ? 'warn' : missedCount() ? 'bad' : 'ok';
}

const missedCount = () => missed.length + missedBefore.length;

const recordsOfDay = (records: GroupRecord[], day: string) => {
  const [from, to] = companyPeriod(day);
  return records.filter(({ timestamp }) => timestamp >= from.getTime() && timestamp <= to.getTime());
};

/** Counts only the late phases if there are any, since they can still be done. Otherwise counts the missed ones. */
function phaseSummary() {
  if (delays.length) return `${delays.length} ${spoken('Rit.', 'Late')}`;
  return missedCount() ? `${missedCount()} ${spoken('Perse', 'Missed')}` : 'OK';
}

const unlisted = (store: string, { last, lost }: Activity): StoreCard => ({
  store,
  isRoom: false,
  hasLost: lost.size > 0,
  last,
  status: undefined,
  delays: [],
  missed: [],
  missedBefore: [],
});

function show(grid: string, cards: StoreCard[]) {
  const none = html`<p class="empty">${text('js_nessuna_att_rilevata')}</p>`;
  render(cards.length ? cards.map(safely(storeCard)) : none, element(grid)!);
}

function storeCard({ store, hasLost, last, status, missedBefore }: StoreCard) {
  const work = hasLost ? undefined : last;
  const waiting = { message: text('js_in_attesa'), icon: '❓', tone: '' };
  const { message, icon, tone } = status ?? (work ? statusOfRecord(work) : waiting);
  const operator =
    hasLost && status ? 'SISTEMA' : work ? work.operatore || work.esecutore || 'SISTEMA' : '--';
  return html`
    <article class="park-machine ${hasLost ? 'bad alarm' : missedBefore.length ? 'bad' : tone}">
      <header><strong>${store}</strong> <span>${icon}</span></header>
      <p class="park-message ${tone}">${message}</p>
      ${missedBefore.length ? html`<p class="park-message bad">❌ ${spoken('IERI PERSA', 'MISSED YESTERDAY')}: ${missedBefore.map((phase) => phaseName(phase, {})).join(', ')}</p>` : nothing}
      <footer class="muted small"><span>👤 ${operator}</span> <span>🕒 ${work ? timeText(doneAt(work)) : '--:--'}</span></footer>
    </article>
  `;
}

function openDelays() {
  if (!delays.length && !missedCount())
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
      ${listed(spoken('❌ FASI PERSE IERI:', '❌ PHASES MISSED YESTERDAY:'), missedBefore)}
    `,
    text('js_att_ritardi'),
  );
}
