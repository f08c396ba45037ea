import type { CleaningRecord } from './cleaning-record';
import type { CleaningTask } from './plan-record';

const plain = (name: string | undefined) => (name ?? '').trim().toLowerCase();

/** The daily tasks that were in the plan on a day and that none of its records names. */
export function missedOn(
  end: Date,
  tasks: CleaningTask[],
  records: Pick<CleaningRecord, 'taskId' | 'taskNome'>[],
) {
  const ids = new Set(records.map(({ taskId }) => taskId));
  // A task that was deleted and added again has another identifier, but is the same work.
  const names = new Set(records.map(({ taskNome }) => plain(taskNome)));
  return tasks.filter(
    ({ id, nome, frequenza, creatoIl }) =>
      frequenza === 'giornaliera' && creatoIl <= end.getTime() && !ids.has(id) && !names.has(plain(nome)),
  );
}
