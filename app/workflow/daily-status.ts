import { auth } from '../ground/cloud';
import { follow } from '../ground/listeners';
import { readOnServer } from '../ground/reading';
import { openStore, perStore, state, stay } from '../ground/state';
import { calendarDay } from '../shell/dates';
import { beganAt, storeRecord } from '../stores/store-record';
import { recentChecklists } from './checklist-record';
import { addCompleted, forgetCompleted } from './completed-today';
import { type PhaseOver, phasesOver } from './day';
import { isRecorded, recordLostPhase } from './lost-phase-record';
import { atHour, phaseOfRecord } from './phases';
import { recentRecords, recordsOf } from './recent-records';
import { CONFIG_FASI, isRead } from './schedule-record';

/** The day whose records are followed, and the phases of which is known whether they were done. */
const followedDay = perStore<string | null>(() => null);
const settled = perStore(() => new Set<string>());
const hasFailed = perStore(() => false);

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

/** A store that stays open over midnight begins a new day, and what fails without a network is tried again. */
export const isCheckDue = () =>
  followedDay.value !== null && (followedDay.value !== calendarDay() || hasFailed.value);

/** Follows what is recorded, so that what one device signs is done on all of them. */
function followCompleted(store: string) {
  const today = calendarDay();
  if (followedDay.value === today) return;
  followedDay.value = today;
  follow(
    'unsubCompletedToday',
    recentChecklists(store),
    (found) => {
      const before = doneOn(today);
      recentRecords.value = new Map(found.docs.map((record) => [record.id, record.data()]));
      if (calendarDay() !== today) return;
      const done = doneOn(today);
      forgetCompleted(...before.filter((phase) => !done.includes(phase)));
      addCompleted(...done);
    },
    () => {
      followedDay.value = null;
    },
  );
}

/** The phases that are recorded as done on a day. */
const doneOn = (day: string) =>
  recordsOf(day)
    .filter(({ fase, is_lost }) => fase && !is_lost)
    .map(({ fase }) => phaseOfRecord(fase));

/** The schedule may arrive after the first check, which then has judged nothing yet. */
export const judgeBySchedule = () => followedDay.value && checkDailyStatus();

async function recordMissed(store: string) {
  const schedule = CONFIG_FASI.value;
  const isDaily = schedule.daily_mode === true;
  const known = settled.value;
  const here = stay;
  const isFixed = state.CURRENT_LOCALE_TYPE !== 'rooms' && state.CURRENT_LOCALE_TYPE !== 'mobile';
  if (!isRead(schedule) || !isFixed || state.CURRENT_ROLE === 'lettore') return;

  const over = phasesOver(schedule, new Date()).filter((one) => !known.has(nameOf(one)));
  if (over.length === 0) return;
  const since = beganAt((await readOnServer(storeRecord(store))).data());
  for (const one of over) {
    const lost = { store, phase: one.phase, end: one.hours.end, day: one.day, isDaily };
    const wasThere = since <= atHour(one.day, one.hours.start).getTime();
    const isMissed = wasThere && !(await isRecorded(lost));
    // Somebody may have gone on to another store, which has hours of its own.
    if (here !== stay) return;
    if (isMissed) await recordLostPhase(lost);
    known.add(nameOf(one));
  }
}

const nameOf = ({ phase, day }: PhaseOver) => `${phase} ${calendarDay(day)}`;
