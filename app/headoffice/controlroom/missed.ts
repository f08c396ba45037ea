import { isTill } from '../../frame/tabs';
import { companyHour, timeOnBothClocks } from '../../ground/clock';
import { may } from '../../ground/rights';
import { beganAt, type StoreRecord } from '../../stores/store-record';
import { type LostPhase, recordLostPhases, whatIsRecorded } from '../../workflow/lost-phase-record';
import { phasesOf, stateOn } from '../../workflow/phases';
import type { Schedule } from '../../workflow/schedule-record';
import { noActivity, type OpenPhase, openPhases } from './phases';

/** A store's record and its schedule. */
export interface ListedStore {
  record: StoreRecord & { id: string };
  schedule: Schedule;
}

/** A phase that is over and has no known record. */
type UndonePhase = LostPhase & Pick<OpenPhase, 'state'>;

/**
 * The phases that a store has not done on a day, according to its register. Tills have none, and phases from before the
 * store opened do not count.
 */
export const undonePhasesOn = (
  { record, schedule }: ListedStore,
  day: string,
  now: Date,
  recorded = noActivity().recorded,
): UndonePhase[] =>
  (isTill(record.features) ? [] : openPhases(record.type, schedule, recorded, now, day))
    .filter(({ hours }) => beganAt(record) <= +companyHour(day, hours.start))
    .map((open) => ({
      ...open,
      store: record.id,
      day,
      isDaily: schedule.daily_mode === true,
      ...(record.type === 'rooms' && { alike: phasesOf('rooms') }),
    }));

/**
 * Checks these phases in the stores' own records, which are newer than the register. If it is too late for a phase, it
 * is recorded as missed, unless the user may only read.
 */
export async function settleUndone(undone: UndonePhase[]) {
  const found = await whatIsRecorded(undone);
  const unknown = undone.filter((_, place) => !found[place]);
  const missed = unknown.filter(({ state }) => state === 'lost');
  const past = timeOnBothClocks();
  const certain = missed.filter(({ day, hours }) => stateOn(day, hours, past) === 'lost');
  return {
    /** `late` phases can still be done. `lost` ones cannot, and include those recorded earlier. */
    late: unknown.filter(({ state }) => state === 'late'),
    lost: undone.filter((phase, place) => found[place] === 'lost' || missed.includes(phase)),
    /** The control room does not wait for this. */
    written: may('record') ? recordLostPhases(certain) : Promise.resolve(),
    /** Whether more will be recorded once device and server agree on the time. */
    isUnsure: certain.length < missed.length,
  };
}
