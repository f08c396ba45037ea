import { html } from 'lit-html';
import { dayAfter } from '../ground/clock';
import { latestOnly } from '../ground/latest';
import { field, refill, write } from '../ground/page';
import { readSoon } from '../ground/reading';
import { readGroupSince } from '../headoffice/register/group-record';
import { calendarDay, startOfDay } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { label, type TextKey, text } from '../shell/dictionary';
import { storeRecords } from '../stores/store-record';
import { readAllSchedules } from '../workflow/schedule-record';
import { startOfCompanyDay } from '../workflow/working-day';
import { type CleaningRecord, readRecordsOfTasks } from './cleaning-record';
import type { GroupStatus } from './due';
import { type CleaningTask, type Frequency, readAllPlans } from './plan-record';
import { evaluateMcsTasksGlobal } from './task-status';
import './cleaning.css';

interface Box {
  status: GroupStatus;
  caption: TextKey;
  heading: TextKey;
  sign: string;
}

const BOXES: Box[] = [
  { status: 'late', caption: 'cr_mcs_ritardo', heading: 'js_mcs_mansioni_scadute', sign: '🚨' },
  { status: 'today', caption: 'cr_mcs_da_fare', heading: 'js_mcs_mansioni_oggi', sign: '🧹' },
  { status: 'done', caption: 'cr_mcs_completate', heading: 'js_mcs_pulizie_completate_oggi', sign: '✅' },
];

/** The cleaning status of all stores, or of one, in the control room. */
export const groupFigures = html`
  <section id="sa-mcs-dashboard-container" class="card stack">
    <header class="toolbar">
      <h2 class="push">🧹 ${label('cr_mcs_titolo')}</h2>
      <select id="sa-mcs-dash-locale" data-i18n-label="cr_mcs_titolo" @change=${loadSaMcsDashboard}>
        <option value="ALL" data-i18n="cr_mcs_tutti_locali_opt"></option>
      </select>
    </header>
    <div class="cleaning-figures">
      ${BOXES.map(
        (box) => html`
          <button id="sa-mcs-kpi-${box.status}-box" type="button" class="tile" data-status=${box.status} @click=${() => openList(box)}>
            <span class="figure"><b id="sa-mcs-kpi-${box.status}">--</b> ${label(box.caption)}</span>
          </button>
        `,
      )}
    </div>
  </section>
`;

type FoundTask = CleaningTask & { store: string };

/** The cleaning tasks that each figure counts. The user can open them as a list. */
const found: Record<GroupStatus, FoundTask[]> = { late: [], today: [], done: [] };

/** While the figures for cleaning are loading, the user may choose another store: only the latest request counts. */
const nextReading = latestOnly();

/** Computes the figures of all stores, or of the chosen one. */
export async function loadSaMcsDashboard() {
  const isLatest = nextReading();
  for (const { status } of BOXES) write(`sa-mcs-kpi-${status}`, '...');
  try {
    const all = await offerStores();
    const chosen = chosenStore();
    const stores = all.map(([store]) => store);
    const [plans, schedules] = await Promise.all([readAllPlans(stores), readAllSchedules(stores)]);
    const wanted = plans.filter((_, position) => !chosen || stores[position] === chosen);
    const records = await readRelevantRecords(wanted.flat());
    if (!isLatest()) return;
    const judged = all.flatMap(([store, type], position) =>
      chosen && store !== chosen
        ? []
        : evaluateMcsTasksGlobal(
            plans[position]!.map((task) => ({ ...task, store })),
            records.filter(({ locale }) => locale === store),
            { type, schedule: schedules[position]! },
          ),
    );
    for (const { status } of BOXES) {
      found[status] = judged.flatMap((ofStore) => ofStore[status]);
      write(`sa-mcs-kpi-${status}`, String(found[status].length));
    }
  } catch (error) {
    console.warn('Errore Dashboard SA MCS:', error);
  }
}

/**
 * How far back cleaning records are read, in days before today, for each frequency of a task. Daily tasks only need
 * today's records.
 */
const RELEVANT_DAYS = { settimanale: 6, quindicinale: 30, mensile: 30 } satisfies Partial<
  Record<Frequency, number>
>;

/**
 * Reads the cleaning records that decide which tasks are due. For daily tasks, reads only today's records: a month of
 * their photos could be too large for one answer.
 */
async function readRelevantRecords(tasks: CleaningTask[]) {
  const { midnight } = startOfCompanyDay();
  const earlier = Object.entries(RELEVANT_DAYS).map(([frequency, days]) =>
    readRecordsOfTasks(
      tasks.filter(({ frequenza }) => frequenza === frequency).map(({ id }) => id),
      startOfDay(dayAfter(calendarDay(midnight), -days)),
      midnight,
    ),
  );
  const [today, ...before] = await Promise.all([readGroupSince(midnight, 'menu'), ...earlier]);
  return [...(today.filter(({ type }) => type === 'pulizia') as CleaningRecord[]), ...before.flat()];
}

/** The chosen store, or `undefined` for all. The choice lasts until the page is reloaded. */
export const chosenStore = () => {
  const { value } = field('sa-mcs-dash-locale');
  return value === 'ALL' ? undefined : value;
};

async function offerStores() {
  const stores = (await readSoon(storeRecords())).docs.map((found) => [found.id, found.data().type] as const);
  const options = stores.map(([store]) => [store, `🏢 ${store}`] as const);
  refill('sa-mcs-dash-locale', [['ALL', text('cr_mcs_tutti_locali_opt')], ...options]);
  return stores;
}

const openList = ({ status, heading, sign }: Box) =>
  showCustomAlert(
    found[status].length
      ? html`<ul class="list cleaning-found">${found[status].map(row)}</ul>`
      : text('js_mcs_nessun_dato_cat'),
    text(heading),
    sign,
    text('js_ok_btn'),
  );

const row = ({ nome, store, zona }: FoundTask) => html`
  <li><span><strong>${nome}</strong><br />📍 ${store} - ${text('js_mcs_lbl_zona')} ${zona}</span></li>
`;
