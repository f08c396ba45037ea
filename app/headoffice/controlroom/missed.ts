import { isTill } from '../../frame/tabs';
import { companyHour, timeOnBothClocks } from '../../ground/clock';
import { may } from '../../ground/rights';
import { beganAt, type StoreRecord } from '../../stores/store-record';
import { type LostPhase, recordLostPhases, whatIsRecorded } from '../../workflow/lost-phase-record';
import { phasesOf, stateOn } from '../../workflow/phases';
import type { Schedule } from '../../workflow/schedule-record';
import { noActivity, type OpenPhase, openPhases } from './phases';

/** A store as the company's list has it, and how it divides its day. */
export interface ListedStore {
  record: StoreRecord & { id: string };
  schedule: Schedule;
}

/** A phase of a store that is over by the clock, and that nobody is known to have recorded. */
type UndonePhase = LostPhase & Pick<OpenPhase, 'state'>;

/**
 * What a store has left undone on a day, as far as its register tells. One that opened only later has missed nothing, and in a
 * till nobody can see to it.
 */
export const undoneOn = (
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
 * What is really undone of these phases: the stores' own records know it before the register does. What nobody can do any
 * more is written down, except by who may only read.
 */
export async function settleUndone(undone: UndonePhase[]) {
  const found = await whatIsRecorded(undone);
  const unknown = undone.filter((_, place) => !found[place]);
  const missed = unknown.filter(({ state }) => state === 'lost');
  const past = timeOnBothClocks();
  const certain = missed.filter(({ day, hours }) => stateOn(day, hours, past) === 'lost');
  return {
    /** Those that can still be done, and those that cannot, with what was written down before. */
    late: unknown.filter(({ state }) => state === 'late'),
    lost: undone.filter((phase, place) => found[place] === 'lost' || missed.includes(phase)),
    /** The control room does not wait for the writing. */
    written: may('record') ? recordLostPhases(certain) : Promise.resolve(),
    /** Whether there is more to write, once device and server agree about the hour. */
    isUnsure: certain.length < missed.length,
  };
}
