import type { CleaningRecord } from './cleaning-record';
import type { CleaningTask } from './plan-record';

const normalised = (name: string | undefined) => (name ?? '').trim().toLowerCase();

interface Day {
  /** The first and the last millisecond of the day that is checked for missed tasks. */
  hours: [from: Date, to: Date];
  /** When the store was created. Its tasks may be older than that, if its plan was copied from another store. */
  opened: number;
  /** When all records of the store were last deleted. */
  reset?: number;
  tasks: CleaningTask[];
  records: Pick<CleaningRecord, 'taskId' | 'taskNome'>[];
}

/** The daily tasks that were planned on a day but have no record. */
export function missedOn({ hours: [from, to], opened, reset = 0, tasks, records }: Day) {
  // A reset has deleted records of this day, so nobody knows which tasks were done: the user is not asked.
  if (reset >= from.getTime()) return [];
  const ids = new Set(records.map(({ taskId }) => taskId));
  // Match a record by its task's ID, since two tasks may share a name. If the plan no longer has this ID, match by
  // name: the task may have been deleted and added again.
  const planned = new Set(tasks.map(({ id }) => id));
  const ofOthers = records.filter(({ taskId }) => !planned.has(taskId));
  const names = new Set(ofOthers.map(({ taskNome }) => normalised(taskNome)));
  return tasks.filter(
    ({ id, nome, frequenza, creatoIl }) =>
      frequenza === 'giornaliera' &&
      Math.max(creatoIl, opened) <= to.getTime() &&
      !ids.has(id) &&
      !names.has(normalised(nome)),
  );
}
