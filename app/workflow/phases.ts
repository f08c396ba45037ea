import type { StoreType } from '../ground/state';
import { DEFAULT_SCHEDULE, type PhaseEntry, type PhaseKey, type Schedule } from './schedule-record';

/** How long a phase can still be completed after its end. */
const GRACE_HOURS = 2;

/** When a phase is due: from its first hour on, and no longer at its last. */
export interface Hours {
  start: number;
  end: number;
}

export type PhaseState = 'waiting' | 'due' | 'late' | 'lost';

export const hoursOf = ({ start = 0, end }: PhaseEntry = {}): Hours => ({ start, end: end || 23 });

/** The hours of the one phase of a day, or `null` when it is due all day. */
export const dailyHours = ({ daily_h24, daily_start, daily_end }: Schedule): Hours | null =>
  daily_h24 === false ? hoursOf({ start: daily_start, end: daily_end }) : null;

/** How a phase stands at a moment while nobody has completed it. Its hours are those of one calendar day. */
export function stateAt({ start, end }: Hours, now: Date): PhaseState {
  const hour = now.getHours();
  if (hour < start) return 'waiting';
  if (hour < end) return 'due';
  return hour < end + GRACE_HOURS ? 'late' : 'lost';
}

/** An hour of the local clock, on the day of a moment. */
export const atHour = (day: Date, hour: number) =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), hour);

/** The local midnight at which the day before began. */
export const yesterday = (now: Date) => atHour(now, -24);

/** The moment from which a phase that ends at an hour can no longer be completed. */
export const deadlineOf = (day: Date, end: number) => atHour(day, end + GRACE_HOURS);

/** Whether a phase was in use before it ended on a day. Where it was switched on only later, nobody has missed it. */
export const wasInUse = ({ attivo_dal = 0 }: PhaseEntry = {}, day: Date, end: number) =>
  attivo_dal < atHour(day, end).getTime();

/** Whether a phase that is signed now is recorded as late: from its end on, without grace. */
export function isSignedLate(phase: string, schedule: Schedule, now: Date): boolean {
  const entry = schedule[phase as PhaseKey];
  if (phase === 'APERTURA' && schedule.daily_mode)
    return schedule.daily_h24 !== true && now.getHours() >= (schedule.daily_end || 23);
  return entry !== undefined && now.getHours() >= hoursOf(entry).end;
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

/** A fixed store's entry of a phase, also where its schedule says nothing about it. */
export const entryOf = (phase: FixedPhase, schedule: Schedule): PhaseEntry =>
  schedule[phase] ?? DEFAULT_SCHEDULE[phase];

/** The phase that a record tells of. Earlier versions had other names for the one phase of a day. */
export function phaseOfRecord(stored: unknown): string {
  const phase = String(stored ?? '').toUpperCase();
  return phase.includes('UNICA') || phase === 'DAILY' || phase === 'GIORNALIERO' ? 'APERTURA' : phase;
}
