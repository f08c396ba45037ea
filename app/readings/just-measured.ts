import { storeNow } from '../ground/clock';
import { perStore } from '../ground/state';

/** A reading that was just saved, as the open phase (a checklist) shows it. */
export interface JustMeasured {
  done: true;
  hasPhoto: boolean;
  valore: number;
  cloro: number | '--';
  ph: number | '--';
  /** Whether the measured value was not compliant. */
  isAlarm: boolean;
  /** When the reading was saved, in epoch ms: one from the morning does not count in the evening. */
  at: number;
}

/** The readings just saved on this device, by the name of the equipment. Signing a phase clears them. */
export const JUST_MEASURED_MACHINES = perStore<Record<string, JustMeasured>>(() => ({}));

/** Remembers a new reading, so that the open phase (a checklist) shows it at once. */
export function markMeasured(machine: string, reading: Omit<JustMeasured, 'done' | 'at'>) {
  const marks = Object.entries(JUST_MEASURED_MACHINES.value);
  const mark = { ...reading, done: true, at: storeNow().getTime() } as const;
  JUST_MEASURED_MACHINES.value = Object.fromEntries([...marks, [machine, mark]]);
}

/** Reopens the phase from which the user went to take a reading; `null` if there is none. */
export const waitingPhase = perStore<(() => Promise<void>) | null>(() => null);
