import { perStore } from '../ground/state';

/** What the open phase shows of a reading that has just been saved. */
export interface JustMeasured {
  done: true;
  hasPhoto: boolean;
  valore: number;
  cloro: number | '--';
  ph: number | '--';
}

/** The readings saved since the last phase was signed, by the name of the equipment. */
export const JUST_MEASURED_MACHINES = perStore<Record<string, JustMeasured>>(() => ({}));

/** The phase that has asked for a reading and opens again once it is saved. */
export const waitingPhase = perStore<string | null>(() => null);
