import { dayAfter } from '../ground/clock';
import { byFrequency, type CleaningTask, FIRST } from './plan-record';

/** What decides when a task is to be done. */
type Duty = Pick<CleaningTask, 'frequenza' | 'dettaglioGiorno'>;

/** The working days that decide how a task stands, `YYYY-MM-DD`. */
interface Known {
  today: string;
  /** On which it was recorded last, if ever. */
  last?: string;
}

export interface Days extends Known {
  /** On which it came into the plan. */
  added: string;
}

/** How a task stands: late, due today, due within the next three days, or done. */
export type Standing =
  { status: 'late' | 'todo' | 'done' } | { status: 'upcoming'; days: number; date: string };

const LATE: Standing = { status: 'late' };
const TODO: Standing = { status: 'todo' };
const DONE: Standing = { status: 'done' };

/** So many days ahead a task can be seen coming. */
const AHEAD = 3;

/** After so many days a fortnightly task is due again. */
const FORTNIGHT = 15;

/** How a task stands for whoever has to do it; `null` while it is nobody's concern. */
export const standingOf = (task: Duty, days: Days): Standing | null =>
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

/** The last day on which a weekly or monthly task was due, today included, and the next one. */
interface Cycle {
  start: string;
  end: string;
}

function inCycle({ start, end }: Cycle, { last = '', today, added }: Days): Standing | null {
  if (start === today) return last === today ? DONE : TODO;
  const isDone = last >= start;
  if (!isDone && added < start) return LATE;
  return comingUp(end, today) ?? (isDone ? DONE : null);
}

function comingUp(date: string, today: string): Standing | null {
  if (date === today) return TODO;
  const days = Array.from({ length: AHEAD }, (_, passed) => passed + 1).find(
    (passed) => dayAfter(today, passed) === date,
  );
  return days ? { status: 'upcoming', days, date } : null;
}

export type GroupStatus = 'late' | 'today' | 'done';

/** How a task stands for the head office, which counts by the weeks and months of the calendar; `null` while there is nothing to report. */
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
    return whenDue(dayWanted(task) === 0 ? SUNDAY : dayWanted(task), weekday);
  },
  mensile(task: Duty, { last = '', today }: Known) {
    const [month, day] = [today.slice(0, 7), Number(today.slice(8))];
    if (last >= month) return null;
    if (task.dettaglioGiorno !== 'L') return whenDue(dayWanted(task), day);
    return dayAfter(today).endsWith('-01') ? 'today' : null;
  },
};

/** In a week that begins on Monday. */
const SUNDAY = 7;

/** A day that the plan does not name never comes. */
const whenDue = <Day extends string | number>(due: Day, today: Day): GroupStatus | null =>
  due === today ? 'today' : due < today ? 'late' : null;

/** Counted as the plan does: Sunday is 0. */
export const weekdayOf = (day: string) => new Date(day).getUTCDay();

/** The day on which a task is to be done. It is no number where the plan does not say. */
export const dayWanted = ({ dettaglioGiorno }: Duty) => Number.parseInt(dettaglioGiorno ?? '', 10);

function weekOf(task: Duty, today: string): Cycle {
  const wanted = dayWanted(task);
  const since = (weekdayOf(today) - (Number.isNaN(wanted) ? FIRST : wanted) + 7) % 7;
  return { start: dayAfter(today, -since), end: dayAfter(today, 7 - since) };
}

function monthOf(task: Duty, today: string): Cycle {
  // In a month that lacks the day its last one counts.
  const wanted = task.dettaglioGiorno === 'L' ? 31 : dayWanted(task) || FIRST;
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
