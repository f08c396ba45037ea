import { companyMoment, storeNow } from '../../ground/clock';
import { inOrder } from '../../ground/text-order';
import { spoken } from '../../shell/dictionary';
import type { ListedReservation } from './reservation-record';

/** Which reservations the list shows: only today's (`oggi`), or all (`tutte`). */
export type ReservationFilter = 'oggi' | 'tutte';

export interface HourGroup {
  label: string;
  isPast: boolean;
  reservations: ListedReservation[];
}

/** The reservations by day and hour, the earliest first. One without a day counts as today's. */
export function byHour(
  reservations: ListedReservation[],
  filter: ReservationFilter,
  today: string,
): HourGroup[] {
  const groups = new Map<string, ListedReservation[]>();
  const sorted = reservations
    .map((reservation) => ({ reservation, ...hourOf(reservation, today) }))
    .sort((one, other) => inOrder(one.day + one.time, other.day + other.time));
  for (const { reservation, day, hour } of sorted) {
    const label = filter === 'oggi' ? hour : `📅 ${dayName(day, today)} - ${hour}`;
    groups.set(`${day}|${label}`, [...(groups.get(`${day}|${label}`) ?? []), reservation]);
  }
  return [...groups].map(([key, reservations]) => {
    const [day, label] = key.split('|') as [string, string];
    return { label, isPast: day < today, reservations };
  });
}

const hourOf = ({ data_prenotazione, ora_prenotazione }: ListedReservation, today: string) => {
  const time = ora_prenotazione || '00:00';
  return { day: data_prenotazione || today, time, hour: `${time.slice(0, 2)}:00` };
};

/** The day as text, such as "24/03" or "Today". */
const dayName = (day: string, today: string) =>
  day === today ? spoken('Oggi', 'Today') : day.split('-').slice(1).reverse().join('/');

export const peopleOf = (reservations: ListedReservation[]) =>
  reservations.reduce((sum, { coperti }) => sum + coperti, 0);

/** Grace period for late arrivals, in ms. */
const GRACE_PERIOD = 60 * 60_000;

/**
 * Returns the next reservation of each table, or the last one if all are over. `reservations` must be of one day, and
 * sorted by time.
 */
export function expectedAtTables(reservations: ListedReservation[], now = +storeNow()) {
  const expected = new Map<string, ListedReservation>();
  const isOver = ({ data_prenotazione, ora_prenotazione }: ListedReservation) =>
    +companyMoment(data_prenotazione, ora_prenotazione) < now - GRACE_PERIOD;
  for (const reservation of reservations.toReversed())
    if (!expected.has(reservation.tavolo_assegnato) || !isOver(reservation))
      expected.set(reservation.tavolo_assegnato, reservation);
  return expected;
}

/** The tables with these keys. Skips empty keys. */
export const reservedTables = (keys: Iterable<string>) =>
  [...keys].flatMap((key) => {
    const [sala = '', ...tavolo] = key.split('|');
    return tavolo.length ? { sala, tavolo: tavolo.join('|') } : [];
  });
