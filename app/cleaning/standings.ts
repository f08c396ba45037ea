import { type CleaningRecord, lastOfEach } from './cleaning-record';
import { type Standing, standingOf } from './due';
import type { CleaningTask } from './plan-record';

/** A task of the plan, how it stands, and who has recorded it last. */
export type JudgedTask = { task: CleaningTask; last?: CleaningRecord } & Standing;

/** How the tasks of a store stand, in the order of its plan. */
export function standingsOf(
  tasks: CleaningTask[],
  records: CleaningRecord[],
  now = new Date(),
): JudgedTask[] {
  const lastRecords = lastOfEach(records, now);
  return tasks.flatMap((task) => {
    const last = lastRecords.get(task.id);
    const standing = standingOf(task, last?.timestamp, now);
    return standing ? [{ task, last, ...standing }] : [];
  });
}
