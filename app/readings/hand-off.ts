import { isToCome, storeNow } from '../ground/clock';
import { perStore } from '../ground/state';
import { CONFIG_MACCHINARI } from './equipment-record';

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

/** So long a round through a store's equipment may take. */
const A_ROUND = 60 * 60_000;

/** What a machine has read on the round that somebody is making, be it under an earlier name. */
export const readOnRound = (machine: string): JustMeasured | undefined =>
  [machine, ...(CONFIG_MACCHINARI.value[machine]?.nomi_precedenti ?? [])]
    .flatMap((name) => JUST_MEASURED_MACHINES.value[name] ?? [])
    .find(({ at }) => storeNow().getTime() - at < A_ROUND && !isToCome(at));

/** Opens the phase again that has asked for a reading. */
export const waitingPhase = perStore<(() => Promise<void>) | null>(() => null);
