import { storeNow } from '../ground/clock';
import { perStore } from '../ground/state';

/** What the open phase shows of a reading that has just been saved. */
export interface JustMeasured {
  done: true;
  hasPhoto: boolean;
  valore: number;
  cloro: number | '--';
  ph: number | '--';
  /** Whether it was outside the limits. */
  isAlarm: boolean;
  /** When it was saved, in epoch milliseconds: the reading of this morning tells nothing of the evening. */
  at: number;
}

/** The readings saved since the last phase was signed, by the name of the equipment. */
export const JUST_MEASURED_MACHINES = perStore<Record<string, JustMeasured>>(() => ({}));

/** Lets the phases of today know a reading that has just been saved. */
export function markMeasured(machine: string, reading: Omit<JustMeasured, 'done' | 'at'>) {
  const marks = Object.entries(JUST_MEASURED_MACHINES.value);
  const mark = { ...reading, done: true, at: storeNow().getTime() } as const;
  JUST_MEASURED_MACHINES.value = Object.fromEntries([...marks, [machine, mark]]);
}

/** Opens the phase again that has asked for a reading. */
export const waitingPhase = perStore<(() => Promise<void>) | null>(() => null);
