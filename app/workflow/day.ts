import { companyDay, companyHour, dayAfter } from '../ground/clock';
import {
  dailyHours,
  deadlineOf,
  dueHours,
  entryOf,
  type FixedPhase,
  type Hours,
  hoursIn,
  type PhaseState,
  stateOn,
  wasInUse,
} from './phases';
import type { Schedule } from './schedule-record';
import { workingDay, workingHours } from './working-day';

const PHASES: FixedPhase[] = ['APERTURA', 'TURNO', 'CHIUSURA'];

const inUse = (schedule: Schedule) => PHASES.filter((phase) => entryOf(phase, schedule).active !== false);

/** Whether a phase of a day is known to be signed. */
export type IsSigned = (phase: string, day: string) => boolean;

/** The day for which a fixed store signs a phase now. After midnight, this may still be the previous day. */
export function dayOfPhase(phase: FixedPhase, schedule: Schedule, now: Date, isSigned: IsSigned): string {
  const day = workingDay(now, { type: 'fisso', schedule });
  if (schedule.daily_mode) return !dailyHours(schedule) && isSigned(phase, day) ? companyDay(now) : day;
  const before = dayAfter(day, -1);
  const canBeClosed = now < deadlineOf(before, hoursIn(schedule, phase)) && !isSigned(phase, before);
  return canBeClosed ? before : day;
}

/** A phase in the home screen's list of the day. */
export interface PhaseOfDay {
  phase: FixedPhase;
  /** `null` if the phase is due all day. */
  hours: Hours | null;
  state: PhaseState | 'completed' | 'loading';
}

/** A fixed store's phases with their states. `isSigned` is `null` until the records have loaded. */
export function phasesOfDay(
  schedule: Schedule,
  isSigned: IsSigned | null,
  now: Date,
  storeBegan = 0,
): PhaseOfDay[] {
  const isDaily = schedule.daily_mode === true;
  return (isDaily ? ['APERTURA' as const] : inUse(schedule)).flatMap((phase) => {
    const hours = dueHours(schedule, phase);
    const day = dayOfPhase(phase, schedule, now, isSigned ?? (() => false));
    const open = hours ? stateOn(day, hours, now) : 'due';
    if (isSigned?.(phase, day)) return { phase, hours, state: 'completed' };
    if (isDaily) return { phase, hours, state: open };
    if (!isSigned) return { phase, hours, state: 'loading' };
    // Leave out a missed phase that nobody could do, such as before the store was created.
    const couldBeDone =
      storeBegan <= +companyHour(day, hours!.start) && wasInUse(schedule[phase], day, hours!);
    return open !== 'lost' || couldBeDone ? { phase, hours, state: open } : [];
  });
}

/** The phase that a fixed store's home screen offers now, or `null`. Unsigned phases come before signed ones. */
export function phaseNow(schedule: Schedule, now: Date, isSigned: IsSigned): FixedPhase | null {
  if (schedule.daily_mode) return 'APERTURA';
  const dayOf = (phase: FixedPhase) => dayOfPhase(phase, schedule, now, isSigned);
  const open = inUse(schedule).filter((phase) =>
    ['due', 'late'].includes(stateOn(dayOf(phase), hoursIn(schedule, phase), now)),
  );
  return open.find((phase) => !isSigned(phase, dayOf(phase))) ?? open[0] ?? null;
}

/** When a fixed store's day is over: both the working day and the grace periods of its phases have ended. */
export function closedAt(day: string, schedule: Schedule): number {
  const ends = workingHours(day, { type: 'fisso', schedule })[1];
  const phases = schedule.daily_mode ? [] : inUse(schedule);
  return Math.max(+ends + 1, ...phases.map((phase) => +deadlineOf(day, hoursIn(schedule, phase))));
}

/** A phase whose deadline on a day has passed. */
export interface PhaseOver {
  phase: FixedPhase;
  hours: Hours;
  day: string;
}

/** The required phases whose deadlines have passed, by default those of yesterday and today. */
export function phasesOver(
  schedule: Schedule,
  now: Date,
  days = [dayAfter(companyDay(now), -1), companyDay(now)],
): PhaseOver[] {
  return requiredPhases(schedule)
    .flatMap((duty) => days.map((day) => ({ ...duty, day })))
    .filter(({ phase, day, hours }) => wasInUse(schedule[phase], day, hours))
    .filter(({ day, hours }) => deadlineOf(day, hours) <= now);
}

function requiredPhases(schedule: Schedule) {
  const named = inUse(schedule).filter((phase) => schedule[phase]);
  if (!schedule.daily_mode) return named.map((phase) => ({ phase, hours: hoursIn(schedule, phase) }));
  const hours = dailyHours(schedule);
  return hours && inUse(schedule).includes('APERTURA') ? [{ phase: 'APERTURA' as const, hours }] : [];
}
