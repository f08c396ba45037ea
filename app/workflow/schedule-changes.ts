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

/** Whether a store works: its first phase says so. */
export function isStoreOn(schedule: Schedule, type: StoreType | null): boolean {
  const first = schedule[phasesOf(type)[0]!];
  return first !== undefined && first.active !== false;
}

/** Its first phase is over by then, or it has no hours. */
const MIDDAY: Hours = { start: 0, end: 12 };

/** What a store has recorded of a day. */
interface Work {
  phases: readonly unknown[];
  cleanings: readonly unknown[];
}

/**
 * Whether a store was switched off on a day, and not at work, as on its weekly closing day. It may be switched on after its
 * first phase only, and one that is off still may use none: there its cleaning tells. Elsewhere that may be done while it is shut.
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

/** Switches a phase on or off. One that comes back has missed nothing while it was off, but what it had missed before. */
const switched = (entry: PhaseEntry, active: boolean, now: Date): PhaseEntry => ({
  ...entry,
  active,
  ...(active && entry.active === false && { attivo_dal: now.getTime() }),
  ...(!active &&
    entry.active !== false && { attivo_prima: { dal: entry.attivo_dal ?? 0, al: now.getTime() } }),
});

/** Switches a whole store on or off. Its shift change goes off with it, and comes back only by itself. */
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

/** When a fixed store asks for a phase; `null` where it does not, or all day. */
const askedAt = (phase: FixedPhase, schedule: Schedule) =>
  schedule.daily_mode && phase !== 'APERTURA' ? null : dueHours(schedule, phase);

/** Gives a store other hours. They are meant for the days to come: what they say of the past, nobody has missed. */
export const withHours = (schedule: Schedule, changed: Schedule, now: Date): Schedule => ({
  ...changed,
  ...Object.fromEntries(
    phasesOf('fisso')
      .filter(isFixedPhase)
      .filter((phase) => changed[phase])
      .map((phase) => [
        phase,
        moved(changed[phase]!, askedAt(phase, schedule), askedAt(phase, changed), now),
      ]),
  ),
});

/**
 * Whether nobody can blame a store for a phase of a day: it was not asked for, or by its old hours there was still time, and by
 * the new ones there is none.
 */
function isSpared(entry: PhaseEntry, day: string, before: Hours | null, after: Hours, now: Date) {
  if (!before) return true;
  const [was, is] = [stateOn(day, before, now), stateOn(day, after, now)];
  const wasMissed = was === 'lost' && wasInUse(entry, day, before);
  return (is === 'lost' && !wasMissed) || (is === 'late' && was === 'waiting');
}

/** A phase with other hours. It is judged by them from the next day on, and on the days before, where its day is spared. */
function moved(entry: PhaseEntry, before: Hours | null, after: Hours | null, now: Date): PhaseEntry {
  if (!after || (before?.start === after.start && before.end === after.end)) return entry;
  const today = companyDay(now);
  const spared = [dayAfter(today, -1), today].find((day) => isSpared(entry, day, before, after, now));
  if (!spared) return entry;
  const { active, attivo_dal = 0, attivo_prima = { dal: 0, al: 0 } } = entry;
  const { dal, al } = active === false ? attivo_prima : { dal: attivo_dal, al: now.getTime() };
  const judgedLast = before ? companyHour(dayAfter(spared, -1), after.end).getTime() : 0;
  return { ...entry, attivo_dal: now.getTime(), attivo_prima: { dal, al: Math.min(al, judgedLast) } };
}

/** The hours that take the place of what was left empty. */
const USUAL = { ...DEFAULT_SCHEDULE, daily: { start: 8, end: 23 } };

export type TimedPhase = FixedPhase | 'daily';

/** The hours to store: where nobody has typed any here, a colleague's count, who may have changed them meanwhile. */
export const hoursToStore = (shown: Hours, isTyped: boolean, stored: PhaseEntry = {}): Hours =>
  isTyped ? shown : { start: stored.start ?? shown.start, end: stored.end || shown.end };

/** Whether what was typed is a whole hour of a day, "8" or "8:00", or none at all. */
export const isHour = (typed: string) =>
  !typed.trim() || (/^\s*\d{1,2}([:.,]00?)?\s*$/.test(typed) && Number.parseInt(typed, 10) <= 24);

/** The whole hours that were typed. Midnight can begin each phase, and end the last one of a day. */
export function typedHours(phase: TimedPhase, start: string, end: string) {
  const [first, last] = [start, end].map((typed) => Number.parseInt(typed, 10)) as [number, number];
  const isMidnight = last === 0 && (phase === 'CHIUSURA' || phase === 'daily');
  return {
    start: Number.isNaN(first) ? USUAL[phase].start : first % 24,
    end: isMidnight ? 24 : last || USUAL[phase].end,
  };
}
