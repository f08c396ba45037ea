import { element, keepFresh, show, write } from '../ground/page';
import { openStore, perStore } from '../ground/state';
import { type CleaningRecord, followLatest } from './cleaning-record';
import { type CleaningTask, followPlan } from './plan-record';
import { standingsOf } from './standings';

/** What the badge counts: nothing before both have arrived. */
const plan = perStore<CleaningTask[] | null>(() => null);
const records = perStore<CleaningRecord[] | null>(() => null);

/** Follows the open store's plan and what is recorded there, whatever screen is shown. */
export function startMcsBadgeListener() {
  const store = openStore();
  if (!store) return;
  followPlan('unsubMcsBadgeConf', store, (tasks) => {
    plan.value = tasks;
  });
  followLatest('unsubMcsBadgeLogs', store, (latest) => {
    records.value = latest;
  });
}

const URGENCIES = ['late', 'todo', 'upcoming'] as const;

/** Counts what is late, due today or due soon. The most urgent of it gives the badge its colour. */
function count() {
  const [tasks, latest] = [plan.value, records.value];
  const open = tasks && latest ? standingsOf(tasks, latest).filter(({ status }) => status !== 'done') : [];
  const urgency = URGENCIES.find((wanted) => open.some(({ status }) => status === wanted));
  write('badge-pulizie-sidebar', String(open.length));
  element('badge-pulizie-sidebar')!.dataset.urgency = urgency;
  show('badge-pulizie-sidebar', urgency !== undefined);
}

const MINUTE = 60_000;

/** The badge follows the plan, the work, and the calendar: a tablet may stay on for weeks. */
export function keepBadgeTrue() {
  plan.whenSet(count);
  records.whenSet(count);
  keepFresh('tab-pulizie', count, MINUTE);
}
