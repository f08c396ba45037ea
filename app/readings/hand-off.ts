import { perStore } from '../ground/state';
import { calendarDay } from '../shell/dates';

/** What the open phase shows of a reading that has just been saved. */
export interface JustMeasured {
  done: true;
  hasPhoto: boolean;
  valore: number;
  cloro: number | '--';
  ph: number | '--';
  /** A reading tells nothing of another day. */
  day: string;
}

/** The readings saved since the last phase was signed, by the name of the equipment. */
export const JUST_MEASURED_MACHINES = perStore<Record<string, JustMeasured>>(() => ({}));

/** Lets the phases of today know a reading that has just been saved. */
export function markMeasured(machine: string, reading: Omit<JustMeasured, 'done' | 'day'>) {
  const marks = Object.entries(JUST_MEASURED_MACHINES.value);
  const mark = { ...reading, done: true, day: calendarDay() } as const;
  JUST_MEASURED_MACHINES.value = Object.fromEntries([...marks, [machine, mark]]);
}

/** Opens the phase again that has asked for a reading. */
export const waitingPhase = perStore<(() => Promise<void>) | null>(() => null);
