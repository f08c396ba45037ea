import type { QuerySnapshot } from 'firebase/firestore';
import { isTill } from '../frame/tabs';
import { clockState, companyDay, companyHour, storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { mayOthersStillSync, requestServerTime } from '../ground/connection';
import { follow } from '../ground/listeners';
import { readKnown, readOnServer } from '../ground/reading';
import { may } from '../ground/rights';
import { isInsideOperationalUnit, openStore, perStore, state, stay } from '../ground/state';
import { beganAt, storeRecord } from '../stores/store-record';
import { recentChecklists, type StoredChecklist } from './checklist-record';
import { addCompleted, forgetCompleted } from './completed-today';
import { type PhaseOver, phasesOver } from './day';
import { isRecorded, recordLostPhase } from './lost-phase-record';
import { phaseOfRecord } from './phases';
import { recentRecords, recordsOf } from './recent-records';
import { CONFIG_FASI, isRead, type Schedule, scheduleFrom, scheduleOf } from './schedule-record';
import { keepsCalendarDay, workingDay } from './working-day';

/** The calendar day and the working day for which the page listens to completed phases. */
const followedDays = perStore<string | null>(() => null);
/** Past phases that have a record, or need none: they are not checked again. */
const checkedPhases = perStore(() => new Set<string>());
const hasFailed = perStore(() => false);

/** When a past phase was first found to have no record on the server (`performance.now()`). */
const missingSince = perStore(() => new Map<string, number>());

/**
 * The first request for completed phases has ended, with or without an answer. Until then, the home screen could offer
 * phases that colleagues have already signed.
 */
export const hasAskedServer = perStore(() => false);

/** Finds out which phases of the open store are done today, and records the missed ones. */
export async function checkDailyStatus() {
  const store = openStore();
  if (!store || !auth.currentUser) return;
  const here = stay;
  followCompleted(store);
  hasFailed.value = false;
  try {
    await recordMissed(store);
  } catch (error) {
    console.warn('Lettura Daily Status fallita', error);
    if (here === stay) hasFailed.value = true;
  }
}

/** Whether the daily check must run again: a new day has begun on an open screen, or the last check is incomplete. */
export const isCheckDue = () =>
  followedDays.value !== null && (followedDays.value !== currentDays() || hasFailed.value);

/** The calendar day, which changes at midnight, and the working day, which may change later. */
const currentDays = () => `${companyDay(storeNow())} ${workingDay()}`;

/** Keeps completed phases in sync with the store's other devices. */
function followCompleted(store: string) {
  const days = currentDays();
  if (followedDays.value === days) return;
  followedDays.value = days;
  const today = workingDay();
  const here = stay;
  // A room's last cleaning may be weeks ago, and still count for the next guest.
  const records = recentChecklists(store, state.CURRENT_LOCALE_TYPE === 'rooms' ? 30 : 1);
  let isTaken = false;
  const take = (found: QuerySnapshot<StoredChecklist>) => {
    isTaken = true;
    const before = doneOn(today);
    recentRecords.value = new Map(found.docs.map((record) => [record.id, record.data()]));
    if (workingDay() !== today) return;
    const done = doneOn(today);
    forgetCompleted(...before.filter((phase) => !done.includes(phase)));
    addCompleted(...done);
  };
  readKnown(records)
    .catch(console.warn)
    .then((found) => {
      if (here !== stay || followedDays.value !== days) return;
      if (found && !isTaken) take(found);
      hasAskedServer.value = true;
    });
  follow(
    'unsubCompletedToday',
    records,
    (found) => {
      if (hasAskedServer.value || !found.metadata.fromCache) take(found);
    },
    () => {
      followedDays.value = null;
    },
  );
}

/** The phases that are recorded as done on a day. */
const doneOn = (day: string) =>
  recordsOf(day)
    .filter(({ fase, is_lost }) => fase && !is_lost)
    .map(({ fase }) => phaseOfRecord(fase));

/** Repeats the daily check when the schedule or the server's time arrives: the first check may have lacked them. */
export const repeatDailyCheck = () => followedDays.value && checkDailyStatus();

async function recordMissed(store: string) {
  const known = checkedPhases.value;
  const here = stay;
  if (!isRead(CONFIG_FASI.value) || keepsCalendarDay(state.CURRENT_LOCALE_TYPE) || !may('record')) return;
  // Record no missed phases if the user has opened the store in a management view, and does not work there.
  if (!isInsideOperationalUnit()) return;

  const notKnown = (schedule: Schedule) =>
    phasesOver(schedule, storeNow()).filter((one) => !known.has(keyOf(one)));
  if (notKnown(CONFIG_FASI.value).length === 0) return;
  // If this device's clock is ahead, it would record phases as missed that are not over yet.
  if (!(await requestServerTime()) || clockState() !== 'right') {
    if (here === stay) hasFailed.value = true;
    return;
  }
  // Ask the server: a tablet that was off for days may have old hours in its cache.
  const [record, hours] = await Promise.all([
    readOnServer(storeRecord(store)),
    readOnServer(scheduleOf(store)),
  ]);
  // Record no missed phases for a till, which has no phases, or for a store that was deleted.
  if (!record.exists() || isTill(record.data().features)) return;
  const since = beganAt(record.data());
  const schedule = scheduleFrom(hours.data());
  const isDaily = schedule.daily_mode === true;
  for (const one of notKnown(schedule)) {
    const lost = { store, phase: one.phase, hours: one.hours, day: one.day, isDaily };
    const wasThere = since <= +companyHour(one.day, one.hours.start);
    const isMissed = wasThere && !(await isRecorded(lost));
    // The user may have opened another store, with other hours.
    if (here !== stay) return;
    if (isMissed && mayStillArrive(one)) {
      hasFailed.value = true;
      continue;
    }
    if (isMissed) await recordLostPhase(lost);
    known.add(keyOf(one));
  }
}

/** Whether a colleague's device may still be sending a signature that was made offline. */
function mayStillArrive(one: PhaseOver) {
  const since = missingSince.value.get(keyOf(one)) ?? performance.now();
  missingSince.value.set(keyOf(one), since);
  return mayOthersStillSync(since);
}

const keyOf = ({ phase, day }: PhaseOver) => `${phase} ${day}`;
