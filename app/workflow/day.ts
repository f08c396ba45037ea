import { END_OF_NIGHT, endOfDay } from '../shell/dates';
import {
  atHour,
  dailyHours,
  deadlineOf,
  entryOf,
  type FixedPhase,
  type Hours,
  hoursOf,
  type PhaseState,
  stateAt,
  wasInUse,
  yesterday,
} from './phases';
import type { Schedule } from './schedule-record';

const PHASES: FixedPhase[] = ['APERTURA', 'TURNO', 'CHIUSURA'];

const inUse = (schedule: Schedule) => PHASES.filter((phase) => entryOf(phase, schedule).active !== false);

/** The phase that a fixed store should see to now, or `null` between two phases. */
export function phaseNow(schedule: Schedule, now: Date): FixedPhase | null {
  if (schedule.daily_mode) return 'APERTURA';
  const isOpen = (phase: FixedPhase) => {
    const hours = hoursOf(entryOf(phase, schedule));
    if (phase === 'CHIUSURA') return now.getHours() >= hours.start || now.getHours() < END_OF_NIGHT;
    return ['due', 'late'].includes(stateAt(hours, now));
  };
  return inUse(schedule).find(isOpen) ?? null;
}

/** Whether the closing that is to be done at a moment is that of the evening before. */
export const isOfLastEvening = (phase: FixedPhase, schedule: Schedule, now: Date) =>
  phase === 'CHIUSURA' && now.getHours() < Math.min(END_OF_NIGHT, hoursOf(entryOf(phase, schedule)).start);

/** The evening whose closing can still be completed at a moment after midnight, if there is one. */
export function eveningToClose(phase: string, schedule: Schedule, now: Date): Date | null {
  if (phase !== 'CHIUSURA' || schedule.daily_mode || !isOfLastEvening(phase, schedule, now)) return null;
  const evening = endOfDay(yesterday(now));
  return now < deadlineOf(evening, hoursOf(entryOf(phase, schedule)).end) ? evening : null;
}

/** One line of a fixed store's day. */
export interface PhaseOfDay {
  phase: FixedPhase;
  /** `null` when it is due all day. */
  hours: Hours | null;
  state: PhaseState | 'completed' | 'loading';
}

/**
 * How the phases of a fixed store stand. What is completed may not be known yet. A store that opened this afternoon has
 * missed nothing this morning.
 */
export function phasesOfDay(
  schedule: Schedule,
  completed: string[] | null,
  now: Date,
  storeBegan = 0,
): PhaseOfDay[] {
  const isDone = (phase: string) => completed?.includes(phase);
  if (schedule.daily_mode) {
    const hours = dailyHours(schedule);
    const open = hours ? stateAt(hours, now) : 'due';
    return [{ phase: 'APERTURA', hours, state: isDone('APERTURA') ? 'completed' : open }];
  }
  return inUse(schedule).flatMap((phase) => {
    const hours = hoursOf(entryOf(phase, schedule));
    if (!completed) return { phase, hours, state: 'loading' };
    const state = isDone(phase) ? 'completed' : stateAt(hours, now);
    const couldBeDone =
      storeBegan <= atHour(now, hours.start).getTime() && wasInUse(schedule[phase], now, hours.end);
    const isOfToday = state !== 'lost' || couldBeDone;
    return isOfToday ? { phase, hours, state } : [];
  });
}

/** A phase of one day that can no longer be completed. */
export interface PhaseOver {
  phase: FixedPhase;
  hours: Hours;
  day: Date;
}

/** The phases of yesterday and today that are over. One that the schedule does not name is nobody's duty. */
export function phasesOver(schedule: Schedule, now: Date): PhaseOver[] {
  const days = [-1, 0].map(
    (distance) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + distance),
  );
  return dutiesOf(schedule)
    .flatMap((duty) => days.map((day) => ({ ...duty, day })))
    .filter(({ phase, day, hours }) => wasInUse(schedule[phase], day, hours.end))
    .filter(({ day, hours }) => deadlineOf(day, hours.end) <= now);
}

function dutiesOf(schedule: Schedule) {
  const named = inUse(schedule).filter((phase) => schedule[phase]);
  if (!schedule.daily_mode) return named.map((phase) => ({ phase, hours: hoursOf(schedule[phase]) }));
  const hours = dailyHours(schedule);
  return hours && inUse(schedule).includes('APERTURA') ? [{ phase: 'APERTURA' as const, hours }] : [];
}
