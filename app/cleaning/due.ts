import { dayAfter } from '../ground/clock';
import { byFrequency, type CleaningTask, DEFAULT_DAY } from './plan-record';

/** The fields that say when a task is due. */
type Duty = Pick<CleaningTask, 'frequenza' | 'dettaglioGiorno'>;

/** The working days from which a task's status is computed, `YYYY-MM-DD`. */
interface Known {
  today: string;
  /** Day of the task's last record, if any. */
  last?: string;
}

export interface Days extends Known {
  /** Day on which the task was added to the plan. */
  added: string;
}

/** A task's status: late, due today, due within the next three days, or done. */
export type TaskStatus =
  { status: 'late' | 'todo' | 'done' } | { status: 'upcoming'; days: number; date: string };

const LATE: TaskStatus = { status: 'late' };
const TODO: TaskStatus = { status: 'todo' };
const DONE: TaskStatus = { status: 'done' };

/** Tasks that are due within this many days are shown as upcoming. */
const DAYS_AHEAD = 3;

/** Days until a fortnightly task is due again. */
const FORTNIGHT = 15;

/** A task's status for the staff; `null` if the board does not show it. */
export const statusForStaff = (task: Duty, days: Days): TaskStatus | null =>
  byFrequency(RULES, task)?.(task, days) ?? null;

const RULES = {
  giornaliera: (_: Duty, { last, today }: Days) => (last === today ? DONE : TODO),
  quindicinale(_: Duty, { last, today, added }: Days) {
    if (last === today) return DONE;
    if (!last) return added >= dayAfter(today, -1) ? TODO : LATE;
    const due = dayAfter(last, FORTNIGHT);
    return due < today ? LATE : comingUp(due, today);
  },
  settimanale: (task: Duty, days: Days) => inCycle(weekOf(task, days.today), days),
  mensile: (task: Duty, days: Days) => inCycle(monthOf(task, days.today), days),
};

/** Two due days of a weekly or monthly task: the latest, which may be today (`start`), and the next (`end`). */
interface Cycle {
  start: string;
  end: string;
}

function inCycle({ start, end }: Cycle, { last = '', today, added }: Days): TaskStatus | null {
  if (start === today) return last === today ? DONE : TODO;
  const isDone = last >= start;
  if (!isDone && added < start) return LATE;
  return comingUp(end, today) ?? (isDone ? DONE : null);
}

function comingUp(date: string, today: string): TaskStatus | null {
  if (date === today) return TODO;
  const days = Array.from({ length: DAYS_AHEAD }, (_, passed) => passed + 1).find(
    (passed) => dayAfter(today, passed) === date,
  );
  return days ? { status: 'upcoming', days, date } : null;
}

export type GroupStatus = 'late' | 'today' | 'done';

/**
 * A task's status for the head office, which counts in calendar weeks and months; `null` if there is nothing to report.
 */
export function statusInGroup(task: Duty, days: Known): GroupStatus | null {
  const rule = byFrequency(GROUP_RULES, task);
  return rule && days.last === days.today ? 'done' : (rule?.(task, days) ?? null);
}

const GROUP_RULES = {
  giornaliera: (): GroupStatus => 'today',
  quindicinale: (_: Duty, { last, today }: Known) =>
    last ? whenDue(dayAfter(last, FORTNIGHT), today) : 'today',
  settimanale(task: Duty, { last = '', today }: Known) {
    const weekday = weekdayOf(today) || SUNDAY;
    if (last >= dayAfter(today, 1 - weekday)) return null;
    return whenDue(plannedDay(task) === 0 ? SUNDAY : plannedDay(task), weekday);
  },
  mensile(task: Duty, { last = '', today }: Known) {
    const [month, day] = [today.slice(0, 7), Number(today.slice(8))];
    if (last >= month) return null;
    if (task.dettaglioGiorno !== 'L') return whenDue(plannedDay(task), day);
    return dayAfter(today).endsWith('-01') ? 'today' : null;
  },
};

/** Sunday is day 7 in a week that begins on Monday. In the plan, it is day 0. */
const SUNDAY = 7;

/** A task's status on a day. If the plan names no day (`NaN`), it is never due. */
const whenDue = <Day extends string | number>(due: Day, today: Day): GroupStatus | null =>
  due === today ? 'today' : due < today ? 'late' : null;

/** The weekday of a day, numbered as in the plan: Sunday is 0. */
export const weekdayOf = (day: string) => new Date(day).getUTCDay();

/** The number of the weekday, or of the day in the month, on which a task is due; `NaN` if the plan has no number. */
export const plannedDay = ({ dettaglioGiorno }: Duty) => Number.parseInt(dettaglioGiorno ?? '', 10);

function weekOf(task: Duty, today: string): Cycle {
  const wanted = plannedDay(task);
  const since = (weekdayOf(today) - (Number.isNaN(wanted) ? DEFAULT_DAY : wanted) + 7) % 7;
  return { start: dayAfter(today, -since), end: dayAfter(today, 7 - since) };
}

function monthOf(task: Duty, today: string): Cycle {
  // If the month lacks the planned day, the task is due on the month's last day.
  const wanted = task.dettaglioGiorno === 'L' ? 31 : plannedDay(task) || DEFAULT_DAY;
  const [year, month] = today.split('-').map(Number) as [number, number];
  const inMonth = (months: number) => {
    const last = new Date(Date.UTC(year, month + months, 0));
    last.setUTCDate(Math.min(wanted, last.getUTCDate()));
    return last.toISOString().slice(0, 10);
  };
  const ofThisMonth = inMonth(0);
  return today >= ofThisMonth
    ? { start: ofThisMonth, end: inMonth(1) }
    : { start: inMonth(-1), end: ofThisMonth };
}
