import type { DocumentData, DocumentReference } from 'firebase/firestore';
import { readEach } from '../ground/all-stores';
import { follow } from '../ground/listeners';
import { readSoon } from '../ground/reading';
import { asEntries, asLine, asList, asMap, asName, asNumber, asText, readAs } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { endOfDay } from '../shell/dates';
import { reportId } from '../shell/print';
import { storeConfig } from '../stores/store-record';

export const FREQUENCIES = ['giornaliera', 'settimanale', 'quindicinale', 'mensile'] as const;
export type Frequency = (typeof FREQUENCIES)[number];

/**
 * Looks up a task's frequency in a table; `undefined` if it is unknown. A new frequency needs an entry in each table.
 */
export const byFrequency = <Entry>(
  table: Record<Frequency, Entry>,
  { frequenza }: { frequenza: Frequency },
): Entry | undefined => table[frequenza];

/** Staff do a weekly task without a chosen day on Monday, and a monthly one on the 1st. */
export const DEFAULT_DAY = 1;

/** A recurring cleaning task of a store. Users can add and remove tasks, but not change one. */
export interface CleaningTask {
  /** Usually `MCS_` and the time when the task was created. Cleaning records refer to the task by this ID. */
  id: string;
  nome: string;
  zona: string;
  frequenza: Frequency;
  /** Weekly: "1" Monday to "6" Saturday, "0" Sunday. Monthly: "1" to "31", or "L" for the last day. */
  dettaglioGiorno: string | null;
  fotoObbligatoria: boolean;
  /** When the task was created, in epoch ms; 0 if unknown. */
  creatoIl: number;
}

/** The cleaning plan of a store, its tasks in the order in which they were added. */
export interface CleaningPlan {
  tasks: CleaningTask[];
}

const planOf = (store: string): DocumentReference<CleaningPlan> =>
  storeConfig(store, 'pulizie').withConverter(readAs(planFrom));

const planFrom = (stored: DocumentData): CleaningPlan => ({
  tasks: asEntries(stored.tasks, (task) => asMap(task) && taskFrom(task as DocumentData)),
});

const taskFrom = (stored: DocumentData): CleaningTask => ({
  ...stored,
  // A task stored without an ID is identified by its name.
  id: (asText(stored.id) || asLine(stored.nome)) ?? '',
  nome: asName(stored.nome),
  zona: asName(stored.zona),
  frequenza: asName(stored.frequenza).trim().toLowerCase() as Frequency,
  dettaglioGiorno: asText(stored.dettaglioGiorno) ?? null,
  fotoObbligatoria: stored.fotoObbligatoria === true,
  creatoIl: creationFrom(stored.creatoIl),
});

/**
 * Returns when a task was created, in epoch ms; 0 if unknown. A date after today counts as unknown, too: it comes from
 * a wrong clock.
 */
export function creationFrom(stored: unknown) {
  const moment = momentFrom(stored);
  return moment > endOfDay().getTime() ? 0 : moment;
}

/** Times have been stored as numbers, as `Timestamp`s, as maps with `seconds`, and as texts. */
function momentFrom(stored: unknown): number {
  if (typeof stored === 'string') return Date.parse(stored) || 0;
  const seconds = asNumber((stored as { seconds?: unknown } | null)?.seconds);
  return (seconds === undefined ? asNumber(stored) : seconds * 1000) ?? 0;
}

/** Listens to a store's cleaning tasks. If the store has no plan, the list is empty. */
export const followPlan = (slot: string, store: string, show: (tasks: CleaningTask[]) => void) =>
  follow(slot, planOf(store), (found) => show(found.data()?.tasks ?? []));

export const readPlan = async (store: string) => (await readSoon(planOf(store))).data()?.tasks ?? [];

/** Reads the plans of all stores. Only for users who may see the whole company. */
export const readAllPlans = async (stores: string[]) =>
  (await readEach(stores.map(planOf))).map((plan) => plan?.tasks ?? []);

/** A task as it is stored, even if it is unreadable: a change of the plan must not lose it. */
export type StoredTask = DocumentData | null;

/** Changes the server's current tasks, so that simultaneous changes of two users are kept. */
export const changePlan = (store: string, change: (tasks: StoredTask[]) => StoredTask[]) =>
  changeOnServer(async (transaction) => {
    const plan = storeConfig<{ tasks: StoredTask[] }>(store, 'pulizie');
    const tasks = (await transaction.get(plan)).data()?.tasks;
    transaction.set(plan, { tasks: change(asList(tasks) as StoredTask[]) }, { merge: true });
  });

/** A new task. It gets its ID when it is added to the plan. */
export type NewTask = Omit<CleaningTask, 'id'>;

export const isPlanned = (tasks: StoredTask[], { nome, creatoIl }: NewTask) =>
  tasks.some((task) => task?.creatoIl === creatoIl && asLine(task.nome) === asLine(nome));

/** Adds a task at the end, unless the server already has it from an earlier attempt. */
export const withTask = (tasks: StoredTask[], task: NewTask) =>
  isPlanned(tasks, task) ? tasks : [...tasks, { id: freeId(tasks, task.creatoIl), ...task }];

/**
 * Returns an ID that no other task has. If two tasks created at the same moment had the same ID, one record would count
 * for both.
 */
function freeId(tasks: StoredTask[], moment: number): string {
  const id = reportId('MCS_', moment);
  return tasks.some((task) => task?.id === id) ? freeId(tasks, moment + 1) : id;
}

/** The plan's tasks without this one, or `null` if the plan does not have it. */
export function withoutTask(tasks: StoredTask[], { id, nome }: CleaningTask) {
  const at = tasks.findIndex((stored) => {
    const task = stored && taskFrom(stored);
    return task?.id === id && task.nome === nome;
  });
  return at < 0 ? null : tasks.toSpliced(at, 1);
}
