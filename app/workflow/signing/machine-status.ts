import { companyHour, isInFuture } from '../../ground/clock';
import { type EquipmentMap, nameNow } from '../../readings/equipment-record';
import type { JustMeasured } from '../../readings/hand-off';
import { tellsOfAlarm } from '../../readings/judgement';
import type { StoredReading } from '../../readings/reading-record';
import { outcomeOf } from '../../readings/register/reading-facts';
import { hoursIn, isFixedPhase } from '../phases';
import type { PhaseKey, Schedule } from '../schedule-record';

/** What the phase shows of a machine that has been read. */
export interface MachineStatus {
  done: true;
  hasPhoto: boolean;
  valore: number | string;
  cloro: number | string;
  ph: number | string;
  /** Whether it was outside its limits. */
  isAlarm: boolean;
  /** A sensor has read it. */
  is_iot?: boolean;
}

/** From when on readings count for a phase of a day: from its first hour, or from this one where it opens sooner. */
export function readingsCountFrom(phase: string, schedule: Schedule, day: string, now: Date): Date {
  const entry = schedule[phase as PhaseKey];
  if (!entry) return companyHour(day, 0);
  const first = companyHour(day, isFixedPhase(phase) ? hoursIn(schedule, phase).start : (entry.start ?? 0));
  return first < now ? first : new Date(new Date(now).setUTCMinutes(0, 0, 0));
}

/** A sensor goes on reading where nobody has to: what it has said within this time holds now. */
const SENSOR_HOLDS = 60 * 60_000;

/**
 * From when on the readings of sensors count, where those by hand do `from` a moment that somebody has signed since the phase
 * began: between two stops of a vehicle there may be minutes.
 */
export const sensorsCountFrom = (ofPhase: Date, from: Date, now: Date) =>
  new Date(Math.min(+from, Math.max(+ofPhase, +now - SENSOR_HOLDS)));

/** The machines that have been read since a moment, by the name that they have now, and what was read last. */
export function machineStatuses(
  readings: readonly Pick<
    StoredReading,
    | 'macchinario'
    | 'temperatura'
    | 'valore'
    | 'cloro'
    | 'ph'
    | 'stato'
    | 'azione_correttiva'
    | 'url_immagine'
    | 'is_iot'
    | 'timestamp'
  >[],
  from: Date,
  justMeasured: Record<string, JustMeasured>,
  equipment: EquipmentMap,
  sensorsFrom = from,
): Map<string, MachineStatus> {
  const recorded = readings.map((reading) => ({
    name: reading.macchinario,
    at: reading.timestamp.toMillis(),
    since: reading.is_iot === true ? sensorsFrom : from,
    status: {
      done: true,
      hasPhoto: Boolean(reading.url_immagine),
      valore: reading.temperatura ?? reading.valore ?? '--',
      cloro: reading.cloro ?? '--',
      ph: reading.ph ?? '--',
      // Not by the action: after a change of oil all is well, and a sensor takes none.
      isAlarm: tellsOfAlarm(outcomeOf(reading)),
      is_iot: reading.is_iot === true,
    } satisfies MachineStatus,
  }));
  // What was saved here a moment ago may not be among them yet.
  const saved = Object.entries(justMeasured).map(([name, { at, ...status }]) => ({
    name,
    at,
    since: from,
    status,
  }));
  // What bears a day to come would be done on that day before anybody has looked.
  const counting = [...recorded, ...saved].filter(
    ({ at, since }) => at >= since.getTime() && !isInFuture(at),
  );
  return new Map(
    counting
      .sort((one, other) => one.at - other.at)
      .map(({ name, status }) => [nameNow(name, equipment), status]),
  );
}
