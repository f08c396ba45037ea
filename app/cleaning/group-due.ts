import { type CleaningRecord, lastOfEach } from './cleaning-record';
import {
  type Duty,
  dayWanted,
  FORTNIGHT,
  isLastOfMonth,
  lastDayOf,
  midnight,
  weekdayOf,
  weekdayWanted,
} from './due';
import { type CleaningTask, FREQUENCIES } from './plan-record';

export type GroupStatus = 'late' | 'today' | 'done';

/**
 * How a task stands in the eyes of the head office, which counts by the weeks and months of the calendar; `null` while
 * there is nothing to report. It was last recorded at `last`, epoch milliseconds.
 */
export function statusInGroup(task: Duty, last: number | undefined, now: Date): GroupStatus | null {
  if (!FREQUENCIES.includes(task.frequenza)) return null;
  const today = midnight(now);
  const isDoneSince = (day: Date) => last !== undefined && last >= day.getTime();
  if (isDoneSince(today)) return 'done';
  switch (task.frequenza) {
    case 'giornaliera':
      return 'today';
    case 'quindicinale':
      return last === undefined ? 'today' : judge(midnight(last, FORTNIGHT).getTime(), today.getTime());
    case 'settimanale': {
      const weekday = weekdayOf(today);
      return isDoneSince(midnight(now, 1 - weekday)) ? null : judge(weekdayWanted(task), weekday);
    }
    case 'mensile': {
      const [year, month] = [today.getFullYear(), today.getMonth()];
      const wanted = isLastOfMonth(task) ? lastDayOf(year, month) : dayWanted(task);
      return isDoneSince(new Date(year, month, 1)) ? null : judge(wanted, today.getDate());
    }
  }
}

/** A day that the plan does not name never comes. */
const judge = (wanted: number, today: number) =>
  wanted === today ? 'today' : wanted < today ? 'late' : null;

/** The tasks of one store that are late, due today and done today, in the order of its plan. */
export function evaluateMcsTasksGlobal<Task extends CleaningTask>(
  tasks: Task[],
  logs: CleaningRecord[],
): Record<GroupStatus, Task[]> {
  const now = new Date();
  const last = lastOfEach(logs, now);
  const which = (status: GroupStatus) =>
    tasks.filter((task) => statusInGroup(task, last.get(task.id)?.timestamp, now) === status);
  return { late: which('late'), today: which('today'), done: which('done') };
}
