import { companyDay, isInFuture, storeNow } from '../ground/clock';
import { perStore } from '../ground/state';
import { doneAt } from '../register/register-record';
import type { StoreRecord } from '../stores/store-record';
import type { StoredChecklist } from './checklist-record';
import { phaseOfRecord, phasesOf } from './phases';
import { makesReady } from './room-state';
import { sellingDay } from './working-day';

/** What the open store has recorded of its phases lately, by identifier, as far as it is known here. */
export const recentRecords = perStore<ReadonlyMap<string, StoredChecklist>>(() => new Map());

/** Whether anything was signed in the open store since a moment, in epoch milliseconds. */
export const isSignedSince = (moment: number) =>
  [...recentRecords.value.values()].some(({ timestamp }) => timestamp.toMillis() >= moment);

/**
 * The records of a day, as far as it has come: what a wrong clock has signed for tonight is still to be done. Where a vehicle
 * came back after midnight, the end of that trip is not the end of the one that began in the morning.
 */
export function recordsOf(day: string): StoredChecklist[] {
  const ofDay = [...recentRecords.value.values()].filter(
    ({ timestamp }) => companyDay(timestamp.toDate()) === day && !isInFuture(timestamp.toMillis()),
  );
  const departure = ofDay.find(({ fase }) => fase === 'INIZIO_CORSA')?.timestamp.toMillis() ?? 0;
  return ofDay.filter(({ fase, timestamp }) => fase !== 'FINE_CORSA' || timestamp.toMillis() >= departure);
}

/**
 * When a phase of a vehicle or a room was signed last, in epoch milliseconds, or 0. Until an hour to come, which a wrong clock has
 * written, no reading would count.
 */
const lastSigned = (phase: string) =>
  Math.max(
    0,
    ...[...recentRecords.value.values()]
      .filter(({ fase, is_lost }) => fase === phase && !is_lost)
      .map(({ timestamp, firmato_il }) => doneAt({ timestamp: timestamp.toMillis(), firmato_il }))
      .filter((moment) => !isInFuture(moment)),
  );

/** Whether what was signed today in a room counts as it stands: what was done for a guest who has left is to be done again. */
export function countsInRoom(fase: string, room: StoreRecord) {
  const signed = lastSigned(fase);
  // A signature of this moment may not be known here yet.
  const timestamp = companyDay(signed) === companyDay() ? signed : +storeNow();
  return makesReady({ fase, timestamp }, room);
}

/**
 * Whether the guest of a room finds it as the last one has left it: he has come today, or was typed over the last one before his
 * day, and nobody has seen to it since. What is missing was taken by the last one.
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

/** Whether a room was made ready until a moment, after its last guest had left. */
export function isReadySinceLeft(room: StoreRecord, moment: number, records: typeof recentRecords.value) {
  const left = companyDay(room.partito_il ?? 0);
  return [...records.values()]
    .map((phase) => ({ ...phase, timestamp: phase.timestamp.toMillis() }))
    .some(
      (phase) => phase.timestamp <= moment && companyDay(phase.timestamp) >= left && makesReady(phase, room),
    );
}

/**
 * Until when what was read in a vehicle tells nothing of a delivery: until the last signature. What is delivered at noon was
 * warm or cold at noon, whatever the load was in the morning.
 */
export const readingsEnded = () => Math.max(...phasesOf('mobile').map(lastSigned));

/** Whether a vehicle that set out in the evening is still to come home: after midnight, too, that is its next step. */
export function isOutAtNight() {
  const departure = lastSigned('INIZIO_CORSA');
  return departure > lastSigned('FINE_CORSA') && sellingDay(departure) === sellingDay();
}

/** Whether a phase of a day was signed, be it after it had been recorded as missed. */
export const isSignedOn = (phase: string, day: string) =>
  recordsOf(day).some(({ fase, is_lost }) => !is_lost && phaseOfRecord(fase) === phase);
