import { companyDay, companyHour, dayAfter } from '../ground/clock';
import type { StoreType } from '../ground/state';
import {
  dueHours,
  entryOf,
  type FixedPhase,
  type Hours,
  isFixedPhase,
  phasesOf,
  stateOn,
  wasInUse,
} from './phases';
import { DEFAULT_SCHEDULE, type PhaseEntry, type PhaseKey, type Schedule } from './schedule-record';

/** Whether a store is switched on, which means that the first phase of its day is on. */
export function isStoreOn(schedule: Schedule, type: StoreType | null): boolean {
  const first = schedule[phasesOf(type)[0]!];
  return first !== undefined && first.active !== false;
}

/** Used for phases without hours: if such a phase was already on at noon, it counts as on for the whole day. */
const MIDDAY: Hours = { start: 0, end: 12 };

/** A store's records of one day. */
interface Work {
  phases: readonly unknown[];
  cleanings: readonly unknown[];
}

/**
 * Whether a store was closed on a day, such as on its weekly closing day. Once the store is on again, a cleaning does
 * not prove that it was open: it may have been cleaned while closed.
 */
export function wasShut(
  schedule: Schedule,
  type: StoreType | null,
  day: string,
  { phases, cleanings }: Work,
): boolean {
  const [first] = phasesOf(type);
  const hours = isFixedPhase(first!) ? dueHours(schedule, first) : null;
  const wasAtWork = phases.length > 0 || (cleanings.length > 0 && !isStoreOn(schedule, type));
  return !wasAtWork && !wasInUse(schedule[first!], day, hours ?? MIDDAY);
}

/** Switches a phase on or off, and stores the time: nobody can miss it while it is off, but earlier misses stay. */
const switched = (entry: PhaseEntry, active: boolean, now: Date): PhaseEntry => ({
  ...entry,
  active,
  ...(active && entry.active === false && { attivo_dal: now.getTime() }),
  ...(!active &&
    entry.active !== false && { attivo_prima: { dal: entry.attivo_dal ?? 0, al: now.getTime() } }),
});

/** Switches the phases of a whole store on or off. The shift is switched off with the others, but not on again. */
export function withStoreSwitched(
  schedule: Schedule,
  type: StoreType | null,
  active: boolean,
  now: Date,
): Schedule {
  if (type === 'mobile')
    return {
      ...schedule,
      ...Object.fromEntries(
        phasesOf(type).map((phase) => [
          phase,
          switched({ start: 0, end: 23, ...schedule[phase] }, active, now),
        ]),
      ),
    };
  const shift = entryOf('TURNO', schedule);
  return {
    ...schedule,
    APERTURA: switched(entryOf('APERTURA', schedule), active, now),
    CHIUSURA: switched(entryOf('CHIUSURA', schedule), active, now),
    TURNO: active ? shift : switched(shift, active, now),
  };
}

export const withPhaseSwitched = (
  schedule: Schedule,
  phase: PhaseKey,
  active: boolean,
  now: Date,
): Schedule => ({
  ...schedule,
  [phase]: switched({ ...(phase === 'TURNO' && DEFAULT_SCHEDULE.TURNO), ...schedule[phase] }, active, now),
});

/** The hours of a fixed store's phase; `null` if it is due all day, or replaced by the single daily phase. */
const hoursOfPhase = (phase: FixedPhase, schedule: Schedule) =>
  schedule.daily_mode && phase !== 'APERTURA' ? null : dueHours(schedule, phase);

/** Changes a store's hours from now on: the new hours must not turn past phases into missed ones. */
export const withHours = (schedule: Schedule, changed: Schedule, now: Date): Schedule => ({
  ...changed,
  ...Object.fromEntries(
    phasesOf('fisso')
      .filter(isFixedPhase)
      .filter((phase) => changed[phase])
      .map((phase) => [
        phase,
        withNewHours(changed[phase]!, hoursOfPhase(phase, schedule), hoursOfPhase(phase, changed), now),
      ]),
  ),
});

/** Whether a phase must not count as missed on a day, because its hours have changed. */
function isExcused(entry: PhaseEntry, day: string, before: Hours | null, after: Hours, now: Date) {
  if (!before) return true;
  const [was, is] = [stateOn(day, before, now), stateOn(day, after, now)];
  const wasMissed = was === 'lost' && wasInUse(entry, day, before);
  return (is === 'lost' && !wasMissed) || (is === 'late' && was === 'waiting');
}

/**
 * Adapts a phase to its new hours. If it would count as missed only because its hours have changed, it is stored as
 * switched off for that day.
 */
function withNewHours(entry: PhaseEntry, before: Hours | null, after: Hours | null, now: Date): PhaseEntry {
  if (!after || (before?.start === after.start && before.end === after.end)) return entry;
  const today = companyDay(now);
  const spared = [dayAfter(today, -1), today].find((day) => isExcused(entry, day, before, after, now));
  if (!spared) return entry;
  const { active, attivo_dal = 0, attivo_prima = { dal: 0, al: 0 } } = entry;
  const { dal, al } = active === false ? attivo_prima : { dal: attivo_dal, al: now.getTime() };
  const judgedLast = before ? companyHour(dayAfter(spared, -1), after.end).getTime() : 0;
  return { ...entry, attivo_dal: now.getTime(), attivo_prima: { dal, al: Math.min(al, judgedLast) } };
}

/** Default start and end of each phase, for fields that the user leaves empty. */
const DEFAULT_HOURS = { ...DEFAULT_SCHEDULE, daily: { start: 8, end: 23 } };

export type TimedPhase = FixedPhase | 'daily';

/**
 * Returns the hours to save. Unless the user has typed new ones, the stored hours stay: a colleague may have changed
 * them.
 */
export const hoursToStore = (shown: Hours, isTyped: boolean, stored: PhaseEntry = {}): Hours =>
  isTyped ? shown : { start: stored.start ?? shown.start, end: stored.end || shown.end };

/** Whether the typed text is empty, or a whole hour up to 24, such as "8" or "8:00". */
export const isHour = (typed: string) =>
  !typed.trim() || (/^\s*\d{1,2}([:.,]00?)?\s*$/.test(typed) && Number.parseInt(typed, 10) <= 24);

/** Parses typed hours. An end of 0 means midnight, but only for the last phase of a day. */
export function typedHours(phase: TimedPhase, start: string, end: string) {
  const [first, last] = [start, end].map((typed) => Number.parseInt(typed, 10)) as [number, number];
  const isMidnight = last === 0 && (phase === 'CHIUSURA' || phase === 'daily');
  return {
    start: Number.isNaN(first) ? DEFAULT_HOURS[phase].start : first % 24,
    end: isMidnight ? 24 : last || DEFAULT_HOURS[phase].end,
  };
}
