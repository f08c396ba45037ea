import { isTill } from '../../frame/tabs';
import { companyHour, timeOnBothClocks } from '../../ground/clock';
import { may } from '../../ground/rights';
import { beganAt, type StoreRecord } from '../../stores/store-record';
import { type LostPhase, readPhaseOutcomes, recordLostPhases } from '../../workflow/lost-phase-record';
import { phasesOf, stateOn } from '../../workflow/phases';
import type { Schedule } from '../../workflow/schedule-record';
import { noActivity, type OpenPhase, openPhases } from './phases';

/** A store's record and its schedule. */
export interface ListedStore {
  record: StoreRecord & { id: string };
  schedule: Schedule;
}

/** A phase that is over, and of which no record is known yet. */
type UndonePhase = LostPhase & Pick<OpenPhase, 'state'>;

/** Returns the phases of a day that are over and not in `recorded`. */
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
 * Looks these phases up on the server. A phase without a record is recorded as missed if its deadline has passed, on the
 * device's clock and on the server's, and if the user may record it.
 */
export async function settleUndone(undone: UndonePhase[]) {
  const found = await readPhaseOutcomes(undone);
  const unknown = undone.filter((_, place) => !found[place]);
  const missed = unknown.filter(({ state }) => state === 'lost');
  const past = timeOnBothClocks();
  const certain = missed.filter(({ day, hours }) => stateOn(day, hours, past) === 'lost');
  return {
    /** `late` phases can still be done, `lost` ones cannot. Some `lost` phases were already recorded as missed. */
    late: unknown.filter(({ state }) => state === 'late'),
    lost: undone.filter((phase, place) => found[place] === 'lost' || missed.includes(phase)),
    /** Resolves once this device has tried to record the missed phases. It only tries if the user may record them. */
    written: may('record') ? recordLostPhases(certain) : Promise.resolve(),
    /** Whether a phase seems to be missed, but was not recorded as missed: the clocks of device and server disagree. */
    isUnsure: certain.length < missed.length,
  };
}
