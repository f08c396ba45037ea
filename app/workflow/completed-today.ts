import { perStore, type StoreValue } from '../ground/state';
import { calendarDay } from '../shell/dates';
import { phaseOfRecord } from './phases';

const list = perStore<{ day: string; phases: string[] } | null>(() => null);

/** The phases completed today in the open store; `null` while that is unknown, and again when a new day begins. */
export const COMPLETED_TODAY: StoreValue<string[] | null> = {
  get value() {
    return list.value?.day === calendarDay() ? list.value.phases : null;
  },
  set value(phases) {
    list.value = phases && { day: calendarDay(), phases };
  },
  whenSet: (show) => list.whenSet(() => show(COMPLETED_TODAY.value)),
};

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
