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

/** What became of a cleaning task, in the group register alone. */
export interface CleaningRecord extends RegisterRecord {
  type: 'pulizia';
  taskId: string;
  /** As they were when the work was recorded. */
  taskNome: string;
  zona: string;
  /** The proof, a picture as a data address. */
  foto: string | null;
  /** Only of a task that was settled a day later. */
  frequenza?: 'giornaliera';
  data_str?: string;
  note?: string;
}

export type ListedCleaning = CleaningRecord & { id: string };

/** What a record says of a task that was done and signed on its day. One that was settled a day later says something else. */
export const DONE_IN_TIME = 'COMPLETATO';

/** Whether a record says that the task was not done. It does so in the language of whoever recorded it. */
export const isMissed = ({ esito }: Pick<RegisterRecord, 'esito'>) => /^(NON ESEGUITO|NOT DONE)/i.test(esito);

/**
 * The last record of each task up to the end of a day. One that is still to come, from a device whose clock is ahead, proves
 * nothing.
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
const OF_ALL: Conditions = [['type', '==', 'pulizia']];
const ofStore = (store: string): Conditions => [['locale', '==', store], ...OF_ALL];

/**
 * When the weeks begin whose records decide whether a task is due, the latest first: two monthly ones are not further apart
 * than 31 days. A working day may reach into the next one. The same weeks are asked for again later: a device that has them
 * hears only what is new.
 */
function weeksThatCount() {
  const today = calendarDay();
  const sinceMonday = (weekdayOf(today) + 6) % 7;
  return [11, 4, -3, -10, -17, -24, -31].map((distance) =>
    startOfDay(dayAfter(today, distance - sinceMonday)).getTime(),
  );
}

/** The same for a whole stay in a store, so that all who follow its records share what has been read. */
const weeks = perStore(weeksThatCount);

type Show = (newestFirst: ListedCleaning[]) => void;

const doneDuring = (store: string, from: number, to: number) =>
  select({
    from: cleanings(),
    where: [...ofStore(store), ...during(from, to)],
    orderBy: [['timestamp', 'desc']],
  });

/** What was found in each week, by its beginning. */
const found = perStore(() => new Map<number, QuerySnapshot<CleaningRecord>>());

/** Who is told of it, as long as their slot is held. */
const followers = perStore(() => new Map<string, { show: Show; failed?: () => void }>());

/**
 * Follows the records that decide whether the tasks of a store are due, each week for itself: a month of them can have more
 * photos than the server puts into one answer. All who follow them share what has been read.
 */
export function followLatest(slot: string, store: string, show: Show, failed?: () => void) {
  hold(slot);
  followers.value.set(slot, { show, failed });
  tellFollowers();
  weeks.value.forEach((from, week) => {
    const place = `cleaning since ${from}`;
    if (stopOf(place)) return;
    const next = weeks.value[week - 1] ?? Number.MAX_SAFE_INTEGER;
    const records = doneDuring(store, from, next - 1);
    const take = (answer: QuerySnapshot<CleaningRecord>) => {
      found.value.set(from, answer);
      tellFollowers();
    };
    const begin = () => follow(place, records, take, () => tellFailure(place));
    begin();
    // What a week has had, the package notes only when nobody follows it any more. Without that note, the next start goes
    // through all that this device has ever kept of the register, photos included: so each week is let go of for a moment.
    whenConfirmed(`${place}, confirmed`, records, begin);
  });
}

const toTell = () => [...followers.value].flatMap(([slot, follower]) => (stopOf(slot) ? follower : []));

function tellFollowers() {
  const answers = weeks.value.flatMap((from) => found.value.get(from) ?? []);
  if (answers.length < weeks.value.length || !answers.some(isAnswer)) return;
  const newestFirst = answers.flatMap(({ docs }) => docs.map(withId));
  for (const { show } of toTell()) show(newestFirst);
}

/** Whoever asks again begins anew. */
function tellFailure(place: string) {
  release(place);
  for (const { failed } of toTell()) failed?.();
}

/** Follows what was recorded in a period. */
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

/** What the server knows of a day: whoever is asked about the rest must not have recorded it already. */
export async function readDay(store: string, from: Date, to: Date) {
  const where = [...ofStore(store), ...during(from.getTime(), to.getTime())];
  const { docs } = await readOnServer(select({ from: cleanings(), where }));
  return docs.map((document) => document.data());
}

/** What became of some tasks in a period, in whatever stores they are. */
export async function readOfTasks(ids: string[], from: Date, to: Date) {
  const found = divided([...new Set(ids)], MAX_IDS_PER_QUERY).map((portion) =>
    readManyOnServer({
      from: cleanings(),
      where: [['taskId', 'in', portion], ...during(from.getTime(), to.getTime())],
    }),
  );
  return (await Promise.all(found)).flat().map(({ data }) => data);
}

/** Enters what became of a task, in the name of whoever is signed in. */
export const addCleaning = (record: Omit<CleaningRecord, 'type' | 'operatore'>) =>
  addNew(cleanings(), {
    type: 'pulizia',
    operatore: auth.currentUser?.displayName || operatorName(),
    ...record,
  });
