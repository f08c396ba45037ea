import { companyHour, isInFuture } from '../ground/clock';
import type { StoreType } from '../ground/state';
import { DEFAULT_SCHEDULE, type PhaseEntry, type PhaseKey, type Schedule } from './schedule-record';

/** Grace period after a phase's end, in hours. After it, the phase counts as missed. */
const GRACE_HOURS = 2;

/**
 * The hours in which a phase is due; `end` is exclusive. They count from the midnight at which the phase's day begins,
 * so 25 is 01:00 of the following night.
 */
export interface Hours {
  start: number;
  end: number;
}

export type PhaseState = 'waiting' | 'due' | 'late' | 'lost';

/** The end hour of a phase that is stored without one, or with 0. */
export const DEFAULT_END = 23;

/** The hours of a phase in the schedule. An end at or before the start is on the next day. */
export function hoursOf({ start = 0, end }: PhaseEntry = {}): Hours {
  const last = end || DEFAULT_END;
  return { start, end: last > start ? last : last + 24 };
}

/** The hours of the single daily phase, or `null` if it is due all day. */
export const dailyHours = ({ daily_h24, daily_start, daily_end }: Schedule): Hours | null =>
  daily_h24 === false ? hoursOf({ start: daily_start, end: daily_end }) : null;

/** The state of a phase that nobody has completed yet. */
export function stateOn(day: string, hours: Hours, now: Date): PhaseState {
  if (now < companyHour(day, hours.start)) return 'waiting';
  if (now < companyHour(day, hours.end)) return 'due';
  return now < deadlineOf(day, hours) ? 'late' : 'lost';
}

/** The moment from which a phase counts as missed: after its grace period, or at its next start if that is earlier. */
export const deadlineOf = (day: string, { start, end }: Hours, grace = GRACE_HOURS) =>
  companyHour(day, Math.min(end + grace, start + 24));

/** The latest time to finish a phase that is already open: at least one grace period after the user opened it. */
export const latestFinish = (day: string, hours: Hours | null, opened: Date) =>
  new Date(Math.max(+opened + GRACE_HOURS * 3_600_000, hours ? +deadlineOf(day, hours, 2 * GRACE_HOURS) : 0));

/** Whether a phase was switched on when its hours ended on a day. If not, nobody has missed it. */
export function wasInUse(entry: PhaseEntry = {}, day: string, { end }: Hours) {
  const { active, attivo_dal = 0, attivo_prima } = entry;
  const ended = companyHour(day, end).getTime();
  const { dal = 0, al = 0 } = attivo_prima ?? {};
  // `attivo_dal` is when the phase was switched on. A time in the future comes from a wrong clock: count the phase as
  // switched on.
  const isAgain = active !== false && (attivo_dal < ended || isInFuture(attivo_dal));
  return isAgain || (dal < ended && ended <= al);
}

/** Whether a phase signed now is recorded as late: from its end on, without a grace period. */
export function isSignedLate(phase: string, day: string, schedule: Schedule, now: Date): boolean {
  if (phase === 'APERTURA' && schedule.daily_mode) {
    const { daily_h24, daily_start: start, daily_end: end } = schedule;
    return daily_h24 !== true && now >= companyHour(day, hoursOf({ start, end }).end);
  }
  // Never late: phases that only vehicles or hotel rooms have, and phases without an entry in the schedule.
  if (!isFixedPhase(phase) || !schedule[phase]) return false;
  return now >= companyHour(day, hoursIn(schedule, phase).end);
}

const PHASES: Record<StoreType, PhaseKey[]> = {
  fisso: ['APERTURA', 'TURNO', 'CHIUSURA'],
  rooms: ['APERTURA', 'HK_FERMATA', 'HK_PARTENZA'],
  mobile: ['INIZIO_CORSA', 'SOSTA', 'DESTINAZIONE', 'FINE_CORSA'],
};

/** The phases of a store type. A fixed store may have a single one a day. */
export const phasesOf = (type: StoreType | null, isDaily = false): PhaseKey[] =>
  isDaily && type !== 'rooms' && type !== 'mobile' ? ['APERTURA'] : PHASES[type ?? 'fisso'];

/** Whether a vehicle can record the phase several times. */
export const isRepeatable = (phase: string) => phase === 'SOSTA' || phase === 'DESTINAZIONE';

export type FixedPhase = 'APERTURA' | 'TURNO' | 'CHIUSURA';

export const isFixedPhase = (phase: string): phase is FixedPhase =>
  PHASES.fisso.includes(phase as FixedPhase);

/** The schedule's entry for an opening, shift or closing phase, or the default entry. */
export const entryOf = (phase: FixedPhase, schedule: Schedule): PhaseEntry =>
  schedule[phase] ?? DEFAULT_SCHEDULE[phase];

/** The hour at which the night ends. Earlier work of a fixed store usually belongs to the previous working day. */
export const END_OF_NIGHT = 4;

/**
 * The hours of a phase in a fixed store. A closing earlier than the opening, such as at 01:00, belongs to the day
 * before, and so does a shift change at night.
 */
export function hoursIn(schedule: Schedule, phase: FixedPhase): Hours {
  const entry = entryOf(phase, schedule);
  const hours = hoursOf(entry);
  const opening = hoursOf(entryOf('APERTURA', schedule));
  const isBefore =
    entry.start !== undefined &&
    hours.start < opening.start &&
    hours.end <= opening.end &&
    phase !== 'APERTURA';
  const isOfNight = isBefore && (phase === 'CHIUSURA' || hours.start < END_OF_NIGHT);
  return isOfNight ? { start: hours.start + 24, end: hours.end + 24 } : hours;
}

/** The hours when a phase is due in a fixed store; `null` if all day. */
export const dueHours = (schedule: Schedule, phase: FixedPhase): Hours | null =>
  schedule.daily_mode ? dailyHours(schedule) : hoursIn(schedule, phase);

/** The phase of a record. Earlier versions had other names for the single daily phase. */
export function phaseOfRecord(stored: unknown): string {
  const phase = String(stored ?? '').toUpperCase();
  return phase.includes('UNICA') || phase === 'DAILY' || phase === 'GIORNALIERO' ? 'APERTURA' : phase;
}
