import { perStore } from '../ground/state';
import { calendarDay } from '../shell/dates';
import type { StoredChecklist } from './checklist-record';
import { phaseOfRecord } from './phases';

/** What the open store has recorded of its phases yesterday and today, by identifier, as far as it is known here. */
export const recentRecords = perStore<ReadonlyMap<string, StoredChecklist>>(() => new Map());

/** How a phase ended on the day of a moment, if it did. Where there are two records, a signature counts. */
export function endingOf(phase: string, moment: Date): 'signed' | 'lost' | undefined {
  const ofPhase = [...recentRecords.value.values()].filter(
    ({ fase, timestamp }) =>
      phaseOfRecord(fase) === phase && calendarDay(timestamp.toDate()) === calendarDay(moment),
  );
  if (ofPhase.length === 0) return undefined;
  return ofPhase.every(({ is_lost }) => is_lost) ? 'lost' : 'signed';
}
