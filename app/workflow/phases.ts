import { companyHour, isInFuture } from '../ground/clock';
import type { StoreType } from '../ground/state';
import { DEFAULT_SCHEDULE, type PhaseEntry, type PhaseKey, type Schedule } from './schedule-record';

/** How long a phase can still be completed after its end. */
const GRACE_HOURS = 2;

/**
 * When a phase is due: from its first hour on, and no longer at its last. They are counted from the midnight at which its
 * day begins, so that those from 24 on are in the night after it.
 */
export interface Hours {
  start: number;
  end: number;
}

export type PhaseState = 'waiting' | 'due' | 'late' | 'lost';

/** The end of a phase that has none, or 0. */
export const USUAL_END = 23;

/** The hours of an entry. What ends at or before its start ends on the next day. */
export function hoursOf({ start = 0, end }: PhaseEntry = {}): Hours {
  const last = end || USUAL_END;
  return { start, end: last > start ? last : last + 24 };
}

/** The hours of the one phase of a day, or `null` when it is due all day. */
export const dailyHours = ({ daily_h24, daily_start, daily_end }: Schedule): Hours | null =>
  daily_h24 === false ? hoursOf({ start: daily_start, end: daily_end }) : null;

/** How a phase of a day stands at a moment while nobody has completed it. */
export function stateOn(day: string, hours: Hours, now: Date): PhaseState {
  if (now < companyHour(day, hours.start)) return 'waiting';
  if (now < companyHour(day, hours.end)) return 'due';
  return now < deadlineOf(day, hours) ? 'late' : 'lost';
}

/** The moment from which a phase of a day can no longer be completed: at the latest, it begins again. */
export const deadlineOf = (day: string, { start, end }: Hours, grace = GRACE_HOURS) =>
  companyHour(day, Math.min(end + grace, start + 24));

/**
 * Until when somebody can finish a phase of a day who has opened it in time: they have as long as its grace, from then on
 * and after its deadline. Later it was left open.
 */
export const finishedBy = (day: string, hours: Hours | null, opened: Date) =>
  new Date(Math.max(+opened + GRACE_HOURS * 3_600_000, hours ? +deadlineOf(day, hours, 2 * GRACE_HOURS) : 0));

/**
 * Whether a phase was in use when it ended on a day. Where it was switched off by then, nobody has missed it. One that was
 * switched on at a day to come, while a clock was wrong, is in use.
 */
export function wasInUse(entry: PhaseEntry = {}, day: string, { end }: Hours) {
  const { active, attivo_dal = 0, attivo_prima } = entry;
  const ended = companyHour(day, end).getTime();
  const { dal = 0, al = 0 } = attivo_prima ?? {};
  const isAgain = active !== false && (attivo_dal < ended || isInFuture(attivo_dal));
  return isAgain || (dal < ended && ended <= al);
}

/** Whether a phase of a day that is signed now is recorded as late: from its end on, without grace. */
export function isSignedLate(phase: string, day: string, schedule: Schedule, now: Date): boolean {
  if (phase === 'APERTURA' && schedule.daily_mode) {
    const { daily_h24, daily_start: start, daily_end: end } = schedule;
    return daily_h24 !== true && now >= companyHour(day, hoursOf({ start, end }).end);
  }
  // A vehicle is under way all day.
  if (!isFixedPhase(phase) || !schedule[phase]) return false;
  return now >= companyHour(day, hoursIn(schedule, phase).end);
}

const PHASES: Record<StoreType, PhaseKey[]> = {
  fisso: ['APERTURA', 'TURNO', 'CHIUSURA'],
  rooms: ['APERTURA', 'HK_FERMATA', 'HK_PARTENZA'],
  mobile: ['INIZIO_CORSA', 'SOSTA', 'DESTINAZIONE', 'FINE_CORSA'],
};

/** The phases of a kind of store. A fixed one may have a single phase a day. */
export const phasesOf = (type: StoreType | null, isDaily = false): PhaseKey[] =>
  isDaily && type !== 'rooms' && type !== 'mobile' ? ['APERTURA'] : PHASES[type ?? 'fisso'];

/** The phases of a vehicle that it can record as often as it stops. */
export const isRepeatable = (phase: string) => phase === 'SOSTA' || phase === 'DESTINAZIONE';

export type FixedPhase = 'APERTURA' | 'TURNO' | 'CHIUSURA';

export const isFixedPhase = (phase: string): phase is FixedPhase =>
  PHASES.fisso.includes(phase as FixedPhase);

/** A fixed store's entry of a phase, also where its schedule says nothing about it. */
export const entryOf = (phase: FixedPhase, schedule: Schedule): PhaseEntry =>
  schedule[phase] ?? DEFAULT_SCHEDULE[phase];

/** Until when, in hours, a night still belongs to the working day before. */
export const END_OF_NIGHT = 4;

/**
 * The hours of a phase in a fixed store. A closing that comes before the opening on the clock, at one in the morning say,
 * ends the day before, and so does a shift that changes at night.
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

/** When a fixed store asks for a phase; `null` where that is all day. */
export const dueHours = (schedule: Schedule, phase: FixedPhase): Hours | null =>
  schedule.daily_mode ? dailyHours(schedule) : hoursIn(schedule, phase);

/** The phase that a record tells of. Earlier versions had other names for the one phase of a day. */
export function phaseOfRecord(stored: unknown): string {
  const phase = String(stored ?? '').toUpperCase();
  return phase.includes('UNICA') || phase === 'DAILY' || phase === 'GIORNALIERO' ? 'APERTURA' : phase;
}
