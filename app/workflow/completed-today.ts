import { companyDay } from '../ground/clock';
import { perStore, type StoreValue, state } from '../ground/state';
import { dayOfPhase } from './day';
import { dueHours, type FixedPhase, isFixedPhase, latestFinish, phaseOfRecord } from './phases';
import { isSignedOn } from './recent-records';
import { CONFIG_FASI } from './schedule-record';
import { keepsCalendarDay, workingDay } from './working-day';

const list = perStore<{ day: string; phases: string[] } | null>(() => null);

/** The phases completed today in the open store; `null` until they are known, and again on a new day. */
export const COMPLETED_TODAY: StoreValue<string[] | null> = {
  get value() {
    return list.value?.day === workingDay() ? list.value.phases : null;
  },
  set value(phases) {
    list.value = phases && { day: workingDay(), phases };
  },
  whenSet: (show) => list.whenSet(() => show(COMPLETED_TODAY.value)),
};

/** Whether a phase of a day is signed in the open store, as far as this device knows. */
export const isSignedHere = (phase: string, day: string) =>
  day === workingDay() && COMPLETED_TODAY.value
    ? COMPLETED_TODAY.value.includes(phase)
    : isSignedOn(phase, day);

const isOfSite = (phase: string) => isFixedPhase(phase) && !keepsCalendarDay(state.CURRENT_LOCALE_TYPE);

/** The day to which a phase belongs if it is signed now. */
export const dayToSign = (phase: string, now: Date) =>
  isOfSite(phase) ? dayOfPhase(phase as FixedPhase, CONFIG_FASI.value, now, isSignedHere) : companyDay(now);

/** An opened phase: when it was opened, and for which day. */
export interface Opened {
  phase: string;
  since: Date;
  day: string;
}

/** Whether an opened phase can still be finished, even if its hours, its grace period or its day have ended. */
function canStillBeFinished({ phase, since, day }: Opened, now: Date) {
  const hours = isOfSite(phase) ? dueHours(CONFIG_FASI.value, phase as FixedPhase) : null;
  return now < latestFinish(day, hours, since);
}

/** The day for which an opened phase is signed: its own day or, if it was left open too long, the current one. */
export const dayOfOpened = (open: Opened, now: Date) =>
  canStillBeFinished(open, now) ? open.day : dayToSign(open.phase, now);

export function addCompleted(...phases: unknown[]) {
  const all = [...phases, ...(COMPLETED_TODAY.value ?? [])].map(phaseOfRecord);
  COMPLETED_TODAY.value = [...new Set(all)];
}

/** Marks phases as not completed, such as after their record was deleted or refused: staff must do them again. */
export function forgetCompleted(...phases: string[]) {
  if (phases.length)
    COMPLETED_TODAY.value = COMPLETED_TODAY.value?.filter((one) => !phases.includes(one)) ?? null;
}
