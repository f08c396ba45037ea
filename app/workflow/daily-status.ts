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

/** The days whose records are followed, and the phases of which is known whether they were done. */
const followedDays = perStore<string | null>(() => null);
const settled = perStore(() => new Set<string>());
const hasFailed = perStore(() => false);

/** Since when the server is known to lack a phase that is over, as this page counts its milliseconds. */
const lacking = perStore(() => new Map<string, number>());

/**
 * Whether the server has been asked what is done today, and has said so or is silent. Before that, this device remembers
 * what was due when it looked last: it would offer what a colleague has done since.
 */
export const hasLooked = perStore(() => false);

/** Learns which phases of the open store are done today, and records those that nobody has done in time. */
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

/** A store that stays open over night begins a new day, and what fails without a network is tried again. */
export const isCheckDue = () =>
  followedDays.value !== null && (followedDays.value !== daysOfNow() || hasFailed.value);

/** The working day may begin before midnight's records are those of yesterday, or after it. */
const daysOfNow = () => `${companyDay(storeNow())} ${workingDay()}`;

/** Follows what is recorded, so that what one device signs is done on all of them. */
function followCompleted(store: string) {
  const days = daysOfNow();
  if (followedDays.value === days) return;
  followedDays.value = days;
  const today = workingDay();
  const here = stay;
  // A room may stand as its last guest has left it until the next one comes.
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
      hasLooked.value = true;
    });
  follow(
    'unsubCompletedToday',
    records,
    (found) => {
      if (hasLooked.value || !found.metadata.fromCache) take(found);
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

/** The schedule and the server's hour may arrive after the first check, which then has judged nothing yet. */
export const judgeAgain = () => followedDays.value && checkDailyStatus();

async function recordMissed(store: string) {
  const known = settled.value;
  const here = stay;
  if (!isRead(CONFIG_FASI.value) || keepsCalendarDay(state.CURRENT_LOCALE_TYPE) || !may('record')) return;
  // Who manages the company has a store open without having come to work there.
  if (!isInsideOperationalUnit()) return;

  const notKnown = (schedule: Schedule) =>
    phasesOver(schedule, storeNow()).filter((one) => !known.has(nameOf(one)));
  if (notKnown(CONFIG_FASI.value).length === 0) return;
  // A device with a wrong clock would tell of phases that are still to come.
  if (!(await requestServerTime()) || clockState() !== 'right') {
    if (here === stay) hasFailed.value = true;
    return;
  }
  // A tablet that was switched off for days remembers the hours of before.
  const [record, hours] = await Promise.all([
    readOnServer(storeRecord(store)),
    readOnServer(scheduleOf(store)),
  ]);
  // A tablet may stand open in a store that has been deleted, of which nothing says when it is open.
  if (!record.exists() || isTill(record.data().features)) return;
  const since = beganAt(record.data());
  const schedule = scheduleFrom(hours.data());
  const isDaily = schedule.daily_mode === true;
  for (const one of notKnown(schedule)) {
    const lost = { store, phase: one.phase, hours: one.hours, day: one.day, isDaily };
    const wasThere = since <= +companyHour(one.day, one.hours.start);
    const isMissed = wasThere && !(await isRecorded(lost));
    // Somebody may have gone on to another store, which has hours of its own.
    if (here !== stay) return;
    if (isMissed && mayStillCome(one)) {
      hasFailed.value = true;
      continue;
    }
    if (isMissed) await recordLostPhase(lost);
    known.add(nameOf(one));
  }
}

/** Whether a colleague may have signed a phase without a network, and be sending it only now. */
function mayStillCome(one: PhaseOver) {
  const since = lacking.value.get(nameOf(one)) ?? performance.now();
  lacking.value.set(nameOf(one), since);
  return mayOthersStillSync(since);
}

const nameOf = ({ phase, day }: PhaseOver) => `${phase} ${day}`;
