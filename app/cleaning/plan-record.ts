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

/** What a table says of a task's frequency; nothing where the plan has one that nobody knows. A new one needs a place in each. */
export const byFrequency = <Entry>(
  table: Record<Frequency, Entry>,
  { frequenza }: { frequenza: Frequency },
): Entry | undefined => table[frequenza];

/** The day of a monthly or weekly task whose plan names none. */
export const FIRST = 1;

/** A recurring cleaning task of a store. It is never changed: another one takes its place. */
export interface CleaningTask {
  /** `MCS_` and the moment of its creation. Records of the work refer to it. */
  id: string;
  nome: string;
  zona: string;
  frequenza: Frequency;
  /** Weekly: "1" Monday to "6" Saturday, "0" Sunday. Monthly: "1" to "31", or "L" for the last day. */
  dettaglioGiorno: string | null;
  fotoObbligatoria: boolean;
  /** Epoch milliseconds; 0 where nobody knows any more. */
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
  // One without an identifier is known by its name.
  id: (asText(stored.id) || asLine(stored.nome)) ?? '',
  nome: asName(stored.nome),
  zona: asName(stored.zona),
  frequenza: asName(stored.frequenza).trim().toLowerCase() as Frequency,
  dettaglioGiorno: asText(stored.dettaglioGiorno) ?? null,
  fotoObbligatoria: stored.fotoObbligatoria === true,
  creatoIl: creationFrom(stored.creatoIl),
});

/** A day to come says only that somebody's clock was ahead: such a task would be new, and never late, until then. */
export function creationFrom(stored: unknown) {
  const moment = momentFrom(stored);
  return moment > endOfDay().getTime() ? 0 : moment;
}

/** Times have been stored as a number, as a time of the database, as its bare seconds and as a text. */
function momentFrom(stored: unknown): number {
  if (typeof stored === 'string') return Date.parse(stored) || 0;
  const seconds = asNumber((stored as { seconds?: unknown } | null)?.seconds);
  return (seconds === undefined ? asNumber(stored) : seconds * 1000) ?? 0;
}

/** Follows a store's plan. A store without one has no tasks. */
export const followPlan = (slot: string, store: string, show: (tasks: CleaningTask[]) => void) =>
  follow(slot, planOf(store), (found) => show(found.data()?.tasks ?? []));

export const readPlan = async (store: string) => (await readSoon(planOf(store))).data()?.tasks ?? [];

/** The plans of hundreds of stores at once, for who sees the whole company. */
export const readAllPlans = async (stores: string[]) =>
  (await readEach(stores.map(planOf))).map((plan) => plan?.tasks ?? []);

/** A task as it is stored. Whoever changes the plan leaves the others exactly so. */
export type StoredTask = DocumentData | null;

/** Changes a store's tasks as the server has them now, so that what two people do at once is kept of both. */
export const changePlan = (store: string, change: (tasks: StoredTask[]) => StoredTask[]) =>
  changeOnServer(async (transaction) => {
    const plan = storeConfig<{ tasks: StoredTask[] }>(store, 'pulizie');
    const tasks = (await transaction.get(plan)).data()?.tasks;
    transaction.set(plan, { tasks: change(asList(tasks) as StoredTask[]) }, { merge: true });
  });

/** A task that has not got its identifier yet. */
export type NewTask = Omit<CleaningTask, 'id'>;

export const isPlanned = (tasks: StoredTask[], { nome, creatoIl }: NewTask) =>
  tasks.some((task) => task?.creatoIl === creatoIl && asLine(task.nome) === asLine(nome));

/** A plan with a task at its end. One that has arrived before, unnoticed, is not added twice. */
export const withTask = (tasks: StoredTask[], task: NewTask) =>
  isPlanned(tasks, task) ? tasks : [...tasks, { id: freeId(tasks, task.creatoIl), ...task }];

/** Two people may add a task in the same moment; whoever cleans must not record both. */
function freeId(tasks: StoredTask[], moment: number): string {
  const id = reportId('MCS_', moment);
  return tasks.some((task) => task?.id === id) ? freeId(tasks, moment + 1) : id;
}

/** A plan without a task; `null` where it was not there. */
export function withoutTask(tasks: StoredTask[], { id, nome }: CleaningTask) {
  const at = tasks.findIndex((stored) => {
    const task = stored && taskFrom(stored);
    return task?.id === id && task.nome === nome;
  });
  return at < 0 ? null : tasks.toSpliced(at, 1);
}
