import { companyHour, isInFuture } from '../../ground/clock';
import { currentName, type EquipmentMap } from '../../readings/equipment-record';
import { isAlarmOutcome } from '../../readings/judgement';
import type { JustMeasured } from '../../readings/just-measured';
import type { StoredReading } from '../../readings/reading-record';
import { outcomeOf } from '../../readings/register/reading-facts';
import { hoursIn, isFixedPhase } from '../phases';
import type { PhaseKey, Schedule } from '../schedule-record';

/** The reading of a machine, as a phase shows it. */
export interface MachineStatus {
  done: true;
  hasPhoto: boolean;
  valore: number | string;
  cloro: number | string;
  ph: number | string;
  /** Whether the reading was not compliant. */
  isAlarm: boolean;
  /** The reading comes from a sensor. */
  is_iot?: boolean;
}

/**
 * The moment from which readings count for a phase: usually its start hour. If the phase is opened earlier, readings
 * since the last full hour count.
 */
export function readingsCountFrom(phase: string, schedule: Schedule, day: string, now: Date): Date {
  const entry = schedule[phase as PhaseKey];
  if (!entry) return companyHour(day, 0);
  const first = companyHour(day, isFixedPhase(phase) ? hoursIn(schedule, phase).start : (entry.start ?? 0));
  return first < now ? first : new Date(new Date(now).setUTCMinutes(0, 0, 0));
}

/** How long a sensor's reading still counts at the next destination of a vehicle, in ms. */
const SENSOR_VALIDITY = 60 * 60_000;

/**
 * The moment from which sensor readings count. At a vehicle's next destination, those of the last hour can still count.
 */
export const sensorsCountFrom = (ofPhase: Date, from: Date, now: Date) =>
  new Date(Math.min(+from, Math.max(+ofPhase, +now - SENSOR_VALIDITY)));

/** Returns each machine's latest reading since `from` (`sensorsFrom` for sensors), by its current name. */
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
      // Whether a reading is an alarm depends on its outcome, not on its corrective action: a sensor's alarm has no
      // action, and an oil change has an action without an alarm.
      isAlarm: isAlarmOutcome(outcomeOf(reading)),
      is_iot: reading.is_iot === true,
    } satisfies MachineStatus,
  }));
  // Add the readings that this page has just saved: the query's result may not contain them yet.
  const saved = Object.entries(justMeasured).map(([name, { at, ...status }]) => ({
    name,
    at,
    since: from,
    status,
  }));
  // Ignore readings with a time in the future: it comes from a wrong clock.
  const counting = [...recorded, ...saved].filter(
    ({ at, since }) => at >= since.getTime() && !isInFuture(at),
  );
  return new Map(
    counting
      .sort((one, other) => one.at - other.at)
      .map(({ name, status }) => [currentName(name, equipment), status]),
  );
}
