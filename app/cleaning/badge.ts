import { element, keepFresh, show, write } from '../ground/page';
import { openStore, perStore } from '../ground/state';
import { type CleaningRecord, followLatest } from './cleaning-record';
import { type CleaningTask, followPlan } from './plan-record';
import { judgeTasks } from './task-status';

/** The open store's cleaning plan and records. The badge in the sidebar is hidden until both have loaded. */
const plan = perStore<CleaningTask[] | null>(() => null);
const records = perStore<CleaningRecord[] | null>(() => null);

/** Listens to the open store's plan and cleaning records, on every screen. */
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

/** Counts tasks that are late, due today or due soon. The most urgent one sets the badge's colour. */
function count() {
  const [tasks, latest] = [plan.value, records.value];
  const open = tasks && latest ? judgeTasks(tasks, latest).filter(({ status }) => status !== 'done') : [];
  const urgency = URGENCIES.find((wanted) => open.some(({ status }) => status === wanted));
  write('badge-pulizie-sidebar', String(open.length));
  element('badge-pulizie-sidebar')!.dataset.urgency = urgency;
  show('badge-pulizie-sidebar', urgency !== undefined);
}

const MINUTE = 60_000;

/**
 * Updates the sidebar's badge when the plan or the records change and, while the sidebar is visible, every minute:
 * tasks become due with time.
 */
export function keepBadgeCurrent() {
  plan.whenSet(count);
  records.whenSet(count);
  keepFresh('tab-pulizie', count, MINUTE);
}
