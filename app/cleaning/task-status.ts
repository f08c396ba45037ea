import { storeNow } from '../ground/clock';
import { type Workplace, workingDay, workingHours } from '../workflow/working-day';
import { type CleaningRecord, lastOfEach } from './cleaning-record';
import { type GroupStatus, statusForStaff, statusInGroup, type TaskStatus } from './due';
import type { CleaningTask } from './plan-record';

/** A planned task with its status and its last record. */
export type JudgedTask<Task = CleaningTask> = {
  task: Task;
  last?: CleaningRecord;
  isDoneToday: boolean;
} & TaskStatus;

/** The tasks that a store's staff see on its working day, with their status, in the order of its plan. */
export function judgeTasks<Task extends CleaningTask>(
  tasks: Task[],
  records: CleaningRecord[],
  now = storeNow(),
  workplace?: Workplace,
): JudgedTask<Task>[] {
  const today = workingDay(now, workplace);
  const lastRecords = lastOfEach(records, workingHours(today, workplace)[1]);
  return tasks.flatMap((task) => {
    const record = lastRecords.get(task.id);
    const last = record && workingDay(record.timestamp, workplace);
    const standing = statusForStaff(task, { today, last, added: workingDay(task.creatoIl, workplace) });
    return standing ? [{ task, last: record, isDoneToday: last === today, ...standing }] : [];
  });
}

/** The tasks of one store that are late, due today and done today, in the order of its plan. */
export function evaluateMcsTasksGlobal<Task extends CleaningTask>(
  tasks: Task[],
  logs: CleaningRecord[],
  workplace?: Workplace,
): Record<GroupStatus, Task[]> {
  const today = workingDay(storeNow(), workplace);
  const lastRecords = lastOfEach(logs, workingHours(today, workplace)[1]);
  const which = (status: GroupStatus) =>
    tasks.filter((task) => {
      const record = lastRecords.get(task.id);
      const last = record && workingDay(record.timestamp, workplace);
      return statusInGroup(task, { today, last }) === status;
    });
  return { late: which('late'), today: which('today'), done: which('done') };
}
