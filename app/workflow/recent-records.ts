import { companyDay, isInFuture, storeNow } from '../ground/clock';
import { perStore } from '../ground/state';
import { doneAt } from '../register/register-record';
import type { StoreRecord } from '../stores/store-record';
import type { StoredChecklist } from './checklist-record';
import { phaseOfRecord, phasesOf } from './phases';
import { makesReady } from './room-state';
import { sellingDay } from './working-day';

/** The open store's recent phase records by ID, as far as this device knows them. */
export const recentRecords = perStore<ReadonlyMap<string, StoredChecklist>>(() => new Map());

/** Whether the open store has a phase record, signed or missed, since a moment in epoch milliseconds. */
export const isSignedSince = (moment: number) =>
  [...recentRecords.value.values()].some(({ timestamp }) => timestamp.toMillis() >= moment);

/**
 * The phase records of a day up to now. A vehicle's return is left out if it was before that day's departure: it ended
 * the previous trip.
 */
export function recordsOf(day: string): StoredChecklist[] {
  const ofDay = [...recentRecords.value.values()].filter(
    ({ timestamp }) => companyDay(timestamp.toDate()) === day && !isInFuture(timestamp.toMillis()),
  );
  const departure = ofDay.find(({ fase }) => fase === 'INIZIO_CORSA')?.timestamp.toMillis() ?? 0;
  return ofDay.filter(({ fase, timestamp }) => fase !== 'FINE_CORSA' || timestamp.toMillis() >= departure);
}

/**
 * When a phase of a vehicle or room was last signed, in epoch ms, or 0. Ignores a time in the future, from a wrong
 * clock: otherwise, no reading would count until then.
 */
const lastSigned = (phase: string) =>
  Math.max(
    0,
    ...[...recentRecords.value.values()]
      .filter(({ fase, is_lost }) => fase === phase && !is_lost)
      .map(({ timestamp, firmato_il }) => doneAt({ timestamp: timestamp.toMillis(), firmato_il }))
      .filter((moment) => !isInFuture(moment)),
  );

/**
 * Whether the latest signature of a phase still counts in a hotel room. After a guest has left, the phase must be done
 * again.
 */
export function countsInRoom(fase: string, room: StoreRecord) {
  const signed = lastSigned(fase);
  // The record of today's signature may not have arrived yet. Until then, use the present time as the time of signing.
  const timestamp = companyDay(signed) === companyDay() ? signed : +storeNow();
  return makesReady({ fase, timestamp }, room);
}

/**
 * Whether a new guest has a room that was not cleaned after the last guest. After the first night, the result is
 * `false`.
 */
export function isStillAsLeft(room: StoreRecord, moment = +storeNow(), records = recentRecords.value) {
  const { checkIn = '', arrivato_il = 0, partito_il = 0 } = room;
  const today = companyDay(moment);
  return (
    partito_il > 0 &&
    partito_il <= arrivato_il &&
    (companyDay(arrivato_il) === today || checkIn >= today) &&
    !isReadySinceLeft(room, moment, records)
  );
}

/** Whether a cleaning up to `moment` has made a room ready again after its last guest: see `makesReady`. */
export function isReadySinceLeft(room: StoreRecord, moment: number, records: typeof recentRecords.value) {
  const left = companyDay(room.partito_il ?? 0);
  return [...records.values()]
    .map((phase) => ({ ...phase, timestamp: phase.timestamp.toMillis() }))
    .some(
      (phase) => phase.timestamp <= moment && companyDay(phase.timestamp) >= left && makesReady(phase, room),
    );
}

/**
 * When any phase of the open vehicle was last signed. At the next destination, earlier manual readings no longer count.
 */
export const lastVehicleSignature = () => Math.max(...phasesOf('mobile').map(lastSigned));

/** Whether the vehicle is still on a trip that began on the current `sellingDay`, which ends in the morning. */
export function isOutAtNight() {
  const departure = lastSigned('INIZIO_CORSA');
  return departure > lastSigned('FINE_CORSA') && sellingDay(departure) === sellingDay();
}

/** Whether a phase was signed on a day, even after it was recorded as missed. */
export const isSignedOn = (phase: string, day: string) =>
  recordsOf(day).some(({ fase, is_lost }) => !is_lost && phaseOfRecord(fase) === phase);
