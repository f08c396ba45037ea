import type { CleaningRecord } from './cleaning-record';
import type { CleaningTask } from './plan-record';

const plain = (name: string | undefined) => (name ?? '').trim().toLowerCase();

interface Day {
  /** Its first and its last millisecond. */
  hours: [from: Date, to: Date];
  /** When the store began to work: a new one may have got its plan from another. */
  opened: number;
  /** When all that the store had recorded was last deleted. */
  reset?: number;
  tasks: CleaningTask[];
  records: Pick<CleaningRecord, 'taskId' | 'taskNome'>[];
}

/** The daily tasks that a store had in its plan on a day, and that none of its records names. */
export function missedOn({ hours: [from, to], opened, reset = 0, tasks, records }: Day) {
  // What was done before a reset is not recorded any more: of its day nobody is asked.
  if (reset >= from.getTime()) return [];
  const ids = new Set(records.map(({ taskId }) => taskId));
  // A task that was deleted and added again has another identifier, but is the same work. Of two in the plan that share
  // their name, in two rooms for instance, each needs a record of its own.
  const planned = new Set(tasks.map(({ id }) => id));
  const ofOthers = records.filter(({ taskId }) => !planned.has(taskId));
  const names = new Set(ofOthers.map(({ taskNome }) => plain(taskNome)));
  return tasks.filter(
    ({ id, nome, frequenza, creatoIl }) =>
      frequenza === 'giornaliera' &&
      Math.max(creatoIl, opened) <= to.getTime() &&
      !ids.has(id) &&
      !names.has(plain(nome)),
  );
}
