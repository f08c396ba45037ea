import { daysBetween, startOfDay } from '../shell/dates';
import { type CleaningTask, FIRST } from './plan-record';

/** What decides whether a task is due: when it is to be done, and since when it is in the plan. */
export type Duty = Pick<CleaningTask, 'frequenza' | 'dettaglioGiorno' | 'creatoIl'>;

/** How a task stands: late, due today, due within the next three days, or done. */
export type Standing =
  { status: 'late' | 'todo' | 'done' } | { status: 'upcoming'; days: number; date: Date };

const LATE: Standing = { status: 'late' };
const TODO: Standing = { status: 'todo' };
const DONE: Standing = { status: 'done' };

/** So many days ahead a task can be seen coming. */
const AHEAD = 3;

/** After so many days a fortnightly task is due again. */
export const FORTNIGHT = 15;

/** The midnight that begins the day so many days after that of a moment. Summer time changes nothing about it. */
export function midnight(moment: Date | number, days = 0) {
  const date = startOfDay(moment);
  date.setDate(date.getDate() + days);
  return date;
}

/** Monday is 1 and Sunday 7. */
export const weekdayOf = (date: Date) => date.getDay() || 7;

/** The day on which a task is to be done. It is no number where the plan does not say. */
export const dayWanted = ({ dettaglioGiorno }: Duty) => Number.parseInt(dettaglioGiorno ?? '', 10);
export const weekdayWanted = (task: Duty) => (dayWanted(task) === 0 ? 7 : dayWanted(task));
export const isLastOfMonth = ({ dettaglioGiorno }: Duty) => dettaglioGiorno === 'L';

/**
 * How a task stands in its store, for whoever has to do it; `null` while it is nobody's concern. It was last recorded
 * at `last`, epoch milliseconds.
 */
export function standingOf(task: Duty, last: number | undefined, now: Date): Standing | null {
  const today = midnight(now);
  const isDoneSince = (day: Date) => last !== undefined && last >= day.getTime();
  const isNewSince = (day: Date) => task.creatoIl > day.getTime();

  if (task.frequenza === 'giornaliera') return isDoneSince(today) ? DONE : TODO;
  if (task.frequenza === 'quindicinale') {
    if (isDoneSince(today)) return DONE;
    if (last === undefined) return isNewSince(midnight(now, -1)) ? TODO : LATE;
    const due = midnight(last, FORTNIGHT);
    return due < today ? LATE : comingUp(due, today);
  }

  const cycle = cycleOf(task, today);
  if (!cycle) return null;
  if (daysBetween(cycle.start, today) === 0) return isDoneSince(today) ? DONE : TODO;
  const isDone = isDoneSince(cycle.start);
  if (!isDone && !isNewSince(cycle.start)) return LATE;
  return comingUp(cycle.end, today) ?? (isDone ? DONE : null);
}

function comingUp(date: Date, today: Date): Standing | null {
  const days = daysBetween(today, date);
  if (days === 0) return TODO;
  return days <= AHEAD ? { status: 'upcoming', days, date } : null;
}

/** The last day on which a weekly or monthly task was due, today included, and the next one. */
function cycleOf(task: Duty, today: Date) {
  if (task.frequenza === 'settimanale') {
    const weekday = weekdayWanted(task) || FIRST;
    const since = (weekdayOf(today) - weekday + 7) % 7;
    return { start: midnight(today, -since), end: midnight(today, 7 - since) };
  }
  if (task.frequenza !== 'mensile') return null;
  // In a month that lacks the day its last one counts.
  const wanted = isLastOfMonth(task) ? 31 : dayWanted(task) || FIRST;
  const inMonth = (months: number) => {
    const [year, month] = [today.getFullYear(), today.getMonth() + months];
    return new Date(year, month, Math.min(wanted, lastDayOf(year, month)));
  };
  const ofThisMonth = inMonth(0);
  return today >= ofThisMonth
    ? { start: ofThisMonth, end: inMonth(1) }
    : { start: inMonth(-1), end: ofThisMonth };
}

export const lastDayOf = (year: number, month: number) => new Date(year, month + 1, 0).getDate();
