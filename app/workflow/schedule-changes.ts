import type { StoreType } from '../ground/state';
import { entryOf, type FixedPhase, type Hours, phasesOf } from './phases';
import { DEFAULT_SCHEDULE, type PhaseEntry, type PhaseKey, type Schedule } from './schedule-record';

/** Whether a store works: its first phase says so. */
export function isStoreOn(schedule: Schedule, type: StoreType | null): boolean {
  const first = schedule[phasesOf(type)[0]!];
  return first !== undefined && first.active !== false;
}

/** Switches a whole store on or off. Its shift change goes off with it, and comes back only by itself. */
export function withStoreSwitched(schedule: Schedule, type: StoreType | null, active: boolean): Schedule {
  if (type === 'mobile')
    return {
      ...schedule,
      ...Object.fromEntries(
        phasesOf(type).map((phase) => [phase, { start: 0, end: 23, ...schedule[phase], active }]),
      ),
    };
  const shift = entryOf('TURNO', schedule);
  return {
    ...schedule,
    APERTURA: { ...entryOf('APERTURA', schedule), active },
    CHIUSURA: { ...entryOf('CHIUSURA', schedule), active },
    TURNO: active ? shift : { ...shift, active },
  };
}

export const withPhaseSwitched = (schedule: Schedule, phase: PhaseKey, active: boolean): Schedule => ({
  ...schedule,
  [phase]: { ...(phase === 'TURNO' && DEFAULT_SCHEDULE.TURNO), ...schedule[phase], active },
});

/** The hours that take the place of what was left empty or cannot be read. */
const USUAL = { ...DEFAULT_SCHEDULE, daily: { start: 8, end: 23 } };

export type TimedPhase = FixedPhase | 'daily';

/** The hours to store: where nobody has typed any here, a colleague's count, who may have changed them meanwhile. */
export const hoursToStore = (shown: Hours, isTyped: boolean, stored: PhaseEntry = {}): Hours =>
  isTyped ? shown : { start: stored.start ?? shown.start, end: stored.end || shown.end };

/** The whole hours that were typed. Midnight can begin a phase, but not end it. */
export function typedHours(phase: TimedPhase, start: string, end: string) {
  const first = Number.parseInt(start, 10);
  return {
    start: Number.isNaN(first) ? USUAL[phase].start : first,
    end: Number.parseInt(end, 10) || USUAL[phase].end,
  };
}
