import { companyDay } from '../ground/clock';
import { perStore, type StoreValue, state } from '../ground/state';
import { dayOfPhase } from './day';
import { dueHours, type FixedPhase, finishedBy, isFixedPhase, phaseOfRecord } from './phases';
import { isSignedOn } from './recent-records';
import { CONFIG_FASI } from './schedule-record';
import { keepsCalendarDay, workingDay } from './working-day';

const list = perStore<{ day: string; phases: string[] } | null>(() => null);

/** The phases completed today in the open store; `null` while that is unknown, and again when a new day begins. */
export const COMPLETED_TODAY: StoreValue<string[] | null> = {
  get value() {
    return list.value?.day === workingDay() ? list.value.phases : null;
  },
  set value(phases) {
    list.value = phases && { day: workingDay(), phases };
  },
  whenSet: (show) => list.whenSet(() => show(COMPLETED_TODAY.value)),
};

/** Whether a phase of a day is signed in the open store, as far as that is known here. */
export const isSignedHere = (phase: string, day: string) =>
  day === workingDay() && COMPLETED_TODAY.value
    ? COMPLETED_TODAY.value.includes(phase)
    : isSignedOn(phase, day);

const isOfSite = (phase: string) => isFixedPhase(phase) && !keepsCalendarDay(state.CURRENT_LOCALE_TYPE);

/** The day for which the open store sees to a phase at a moment. */
export const dayToSign = (phase: string, now: Date) =>
  isOfSite(phase) ? dayOfPhase(phase as FixedPhase, CONFIG_FASI.value, now, isSignedHere) : companyDay(now);

/** A phase that somebody has opened: when, and for which day. */
export interface Opened {
  phase: string;
  since: Date;
  day: string;
}

/** Whether an opened phase is still being finished, whatever has ended since: its hours, its grace or the whole day. */
function isBeingFinished({ phase, since, day }: Opened, now: Date) {
  const hours = isOfSite(phase) ? dueHours(CONFIG_FASI.value, phase as FixedPhase) : null;
  return now < finishedBy(day, hours, since);
}

/**
 * The day to which an opened phase belongs at a moment. What is opened in time can be finished for its day; what was left
 * open until another one tells nothing of that.
 */
export const dayOfOpened = (open: Opened, now: Date) =>
  isBeingFinished(open, now) ? open.day : dayToSign(open.phase, now);

/** Adds phases that are known to be completed to those that were known before. */
export function addCompleted(...phases: unknown[]) {
  const all = [...phases, ...(COMPLETED_TODAY.value ?? [])].map(phaseOfRecord);
  COMPLETED_TODAY.value = [...new Set(all)];
}

/** Takes out phases whose record is gone or was refused: they are to be done again. */
export function forgetCompleted(...phases: string[]) {
  if (phases.length)
    COMPLETED_TODAY.value = COMPLETED_TODAY.value?.filter((one) => !phases.includes(one)) ?? null;
}
