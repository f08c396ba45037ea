import type { QuerySnapshot } from 'firebase/firestore';
import { readManyOnServer } from '../ground/bulk';
import { divided, MAX_IDS_PER_QUERY } from '../ground/chunks';
import { dayAfter, isInFuture } from '../ground/clock';
import { auth } from '../ground/cloud';
import { follow, hold, release, stopOf, whenConfirmed } from '../ground/listeners';
import { addNew } from '../ground/new-records';
import { isAnswer, onceAnswered, readOnServer, withId } from '../ground/reading';
import { during, type Selection, select } from '../ground/selection';
import { perStore } from '../ground/state';
import { asName } from '../ground/stored';
import { operatorName, type RegisterRecord, registerRecords } from '../register/register-record';
import { calendarDay, startOfDay } from '../shell/dates';
import { weekdayOf } from './due';

/** The record that a cleaning task was done, or missed. It is stored only in the group register. */
export interface CleaningRecord extends RegisterRecord {
  type: 'pulizia';
  taskId: string;
  /** The task's name and area when the work was recorded. The plan may have changed since. */
  taskNome: string;
  zona: string;
  /** The proof: a photo as a data URL. */
  foto: string | null;
  /** Only stored in the answer to a question about a missed task, like the next two fields. */
  frequenza?: 'giornaliera';
  data_str?: string;
  note?: string;
}

export type ListedCleaning = CleaningRecord & { id: string };

/** The outcome stored for a task recorded on the cleaning board. Answers about missed tasks have other outcomes. */
export const DONE_IN_TIME = 'COMPLETATO';

/** Whether a cleaning task was recorded as not done. The outcome may be in Italian or in English. */
export const isMissed = ({ esito }: Pick<RegisterRecord, 'esito'>) => /^(NON ESEGUITO|NOT DONE)/i.test(esito);

/**
 * Returns each task's last record up to the end of a day. Ignores records with a future date: it comes from a wrong
 * clock.
 */
export function lastOfEach(records: CleaningRecord[], end: Date) {
  const last = new Map<string, CleaningRecord>();
  for (const record of records) {
    const { taskId, timestamp } = record;
    const known = last.get(taskId)?.timestamp ?? 0;
    if (timestamp > known && timestamp <= end.getTime() && !isInFuture(timestamp)) last.set(taskId, record);
  }
  return last;
}

const cleanings = () => registerRecords<CleaningRecord>({ taskId: asName, taskNome: asName, zona: asName });

type Conditions = NonNullable<Selection<CleaningRecord>['where']>;
const IS_CLEANING: Conditions = [['type', '==', 'pulizia']];
const ofStore = (store: string): Conditions => [['locale', '==', store], ...IS_CLEANING];

/**
 * Start times of the weeks whose records are read, latest first. Monthly tasks need at least 31 days. The times change
 * only once a week, so that the device can reuse its cached queries.
 */
function relevantWeeks() {
  const today = calendarDay();
  const sinceMonday = (weekdayOf(today) + 6) % 7;
  return [11, 4, -3, -10, -17, -24, -31].map((distance) =>
    startOfDay(dayAfter(today, distance - sinceMonday)).getTime(),
  );
}

/**
 * The weeks whose cleaning records are read. They stay the same while a store is open, so that all listeners can share
 * the records.
 */
const weeks = perStore(relevantWeeks);

type Show = (newestFirst: ListedCleaning[]) => void;

const doneDuring = (store: string, from: number, to: number) =>
  select({
    from: cleanings(),
    where: [...ofStore(store), ...during(from, to)],
    orderBy: [['timestamp', 'desc']],
  });

/** The records of each week, by its start time. */
const found = perStore(() => new Map<number, QuerySnapshot<CleaningRecord>>());

/** The callbacks passed to `followLatest`. Each is called until its listener is released. */
const followers = perStore(() => new Map<string, { show: Show; failed?: () => void }>());

/**
 * Listens to the records that decide which tasks are due. Each week has its own listener: a month with photos could be
 * too large for one answer.
 */
export function followLatest(slot: string, store: string, show: Show, failed?: () => void) {
  hold(slot);
  followers.value.set(slot, { show, failed });
  notifyFollowers();
  weeks.value.forEach((from, week) => {
    const place = `cleaning since ${from}`;
    if (stopOf(place)) return;
    const next = weeks.value[week - 1] ?? Number.MAX_SAFE_INTEGER;
    const records = doneDuring(store, from, next - 1);
    const take = (answer: QuerySnapshot<CleaningRecord>) => {
      found.value.set(from, answer);
      notifyFollowers();
    };
    const begin = () => follow(place, records, take, () => reportFailure(place));
    begin();
    // Restart the listener once the server has answered. This makes the package save the state of the query, which
    // speeds up the next start.
    whenConfirmed(`${place}, confirmed`, records, begin);
  });
}

const activeFollowers = () =>
  [...followers.value].flatMap(([slot, follower]) => (stopOf(slot) ? follower : []));

function notifyFollowers() {
  const answers = weeks.value.flatMap((from) => found.value.get(from) ?? []);
  if (answers.length < weeks.value.length || !answers.some(isAnswer)) return;
  const newestFirst = answers.flatMap(({ docs }) => docs.map(withId));
  for (const { show } of activeFollowers()) show(newestFirst);
}

/**
 * Releases a failed listener, so that the next call of `followLatest` starts it again. Calls the `failed` callbacks.
 */
function reportFailure(place: string) {
  release(place);
  for (const { failed } of activeFollowers()) failed?.();
}

export const followPeriod = (
  slot: string,
  store: string,
  { from, to }: { from: Date; to: Date },
  show: Show,
  failed: (error: Error) => void,
) =>
  follow(
    slot,
    doneDuring(store, from.getTime(), to.getTime()),
    onceAnswered(({ docs }) => show(docs.map(withId))),
    failed,
  );

/** Reads a day's records from the server: users must not be asked about work that is already recorded. */
export async function readDay(store: string, from: Date, to: Date) {
  const where = [...ofStore(store), ...during(from.getTime(), to.getTime())];
  const { docs } = await readOnServer(select({ from: cleanings(), where }));
  return docs.map((document) => document.data());
}

/** Reads the records of some tasks in a period, in all stores. */
export async function readRecordsOfTasks(ids: string[], from: Date, to: Date) {
  const found = divided([...new Set(ids)], MAX_IDS_PER_QUERY).map((portion) =>
    readManyOnServer({
      from: cleanings(),
      where: [['taskId', 'in', portion], ...during(from.getTime(), to.getTime())],
    }),
  );
  return (await Promise.all(found)).flat().map(({ data }) => data);
}

/** Adds a record of a task for the signed-in user. */
export const addCleaning = (record: Omit<CleaningRecord, 'type' | 'operatore'>) =>
  addNew(cleanings(), {
    type: 'pulizia',
    operatore: auth.currentUser?.displayName || operatorName(),
    ...record,
  });
