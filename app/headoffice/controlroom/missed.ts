import { companyHour, surelyNow } from '../../ground/clock';
import { may } from '../../ground/rights';
import { beganAt, type StoreRecord } from '../../stores/store-record';
import { lastWorkedDay } from '../../workflow/last-work';
import { type LostPhase, recordLostPhases, whatIsRecorded } from '../../workflow/lost-phase-record';
import { phasesOf, stateOn } from '../../workflow/phases';
import type { Schedule } from '../../workflow/schedule-record';
import { workingHours } from '../../workflow/working-day';
import { noActivity, type OpenPhase, openPhases } from './phases';

/** A store as the company's list has it, and how it divides its day. */
export interface ListedStore {
  record: StoreRecord & { id: string };
  schedule: Schedule;
}

/** A phase of a store that is over by the clock, and that nobody is known to have recorded. */
type UndonePhase = LostPhase & Pick<OpenPhase, 'state'>;

/** What a store has left undone on a day, as far as its register tells. One that opened only later has missed nothing. */
export const undoneOn = (
  { record, schedule }: ListedStore,
  day: string,
  now: Date,
  recorded = noActivity().recorded,
): UndonePhase[] =>
  openPhases(record.type, schedule, recorded, now, day)
    .filter(({ hours }) => beganAt(record) <= +companyHour(day, hours.start))
    .map((open) => ({
      ...open,
      store: record.id,
      day,
      isDaily: schedule.daily_mode === true,
      ...(record.type === 'rooms' && { alike: phasesOf('rooms') }),
    }));

/** On which days that are over somebody was in which store: that does not change any more. */
const presences = new Map<string, Promise<boolean>>();

/** Where nobody was, a tablet without a network may still bring what was done: that is asked again after a while. */
const ABSENT = 10 * 60_000;

const dayOf = ({ store, day }: LostPhase) => `${day} ${store}`;

function wasAnybodyThere(phase: UndonePhase, stores: ListedStore[], afresh: boolean) {
  const { store, day } = phase;
  const { record, schedule } = stores.find(({ record }) => record.id === store)!;
  const workplace = { type: record.type, schedule };
  const key = dayOf(phase);
  const known = presences.get(key);
  if (known && !afresh) return known;
  const answer = lastWorkedDay(store, workingHours(day, workplace)[1], workplace).then(
    (last) => last === day,
  );
  presences.set(key, answer);
  const forget = () => presences.get(key) === answer && presences.delete(key);
  answer.then((wasThere) => wasThere || setTimeout(forget, ABSENT), forget);
  return answer;
}

/**
 * What is really undone of these phases: the stores' own records know it before the register does. What nobody can do any
 * more is written down, except by who may only read. Of a day that is over, a store that nobody entered has missed nothing;
 * whoever has to have the last word on that day asks `afresh` who was there.
 */
export async function settleUndone(
  undone: UndonePhase[],
  stores: ListedStore[],
  isOver: (phase: UndonePhase) => boolean,
  afresh = false,
) {
  const found = await whatIsRecorded(undone);
  const atWork = new Set(undone.filter((_, place) => found[place] === 'signed').map(dayOf));
  const unknown = undone.filter((_, place) => !found[place]);
  const unseen = new Map(
    unknown
      .filter((phase) => isOver(phase) && !atWork.has(dayOf(phase)))
      .map((phase) => [dayOf(phase), phase]),
  );
  await Promise.all(
    [...unseen].map(async ([key, phase]) => {
      if (await wasAnybodyThere(phase, stores, afresh)) atWork.add(key);
    }),
  );
  const missed = unknown.filter(
    (phase) => phase.state === 'lost' && (!isOver(phase) || atWork.has(dayOf(phase))),
  );
  const past = surelyNow();
  const certain = missed.filter(({ day, hours }) => stateOn(day, hours, past) === 'lost');
  return {
    /** Those that can still be done, and those that cannot, with what was written down before. */
    late: unknown.filter(({ state }) => state === 'late'),
    lost: undone.filter((phase, place) => found[place] === 'lost' || missed.includes(phase)),
    /** Stores in which nobody was on the day in question. */
    shut: stores.filter(({ record: { id } }) =>
      [...unseen].some(([key, { store }]) => store === id && !atWork.has(key)),
    ),
    /** The control room does not wait for the writing. */
    written: may('record') ? recordLostPhases(certain) : Promise.resolve(),
    /** Whether there is more to write, once device and server agree about the hour. */
    isUnsure: certain.length < missed.length,
  };
}
