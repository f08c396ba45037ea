import { expect, test } from 'vitest';
import type { ListedReservation } from './reservation-record';
import { byHour, expectedAtTables, peopleOf } from './reservations';

const TODAY = '2026-03-07';
const at = (ora_prenotazione: string, data_prenotazione = TODAY, coperti = 2) =>
  ({ id: ora_prenotazione, ora_prenotazione, data_prenotazione, coperti }) as ListedReservation;

const listed = (reservations: ListedReservation[], filter: 'oggi' | 'tutte') =>
  byHour(reservations, filter, TODAY).map(({ label, reservations }) => [
    label,
    ...reservations.map(({ id }) => id),
  ]);

test("today's reservations are grouped by hour and sorted by time", () => {
  expect(listed([at('20:30'), at('12:15'), at('20:05'), at('')], 'oggi')).toEqual([
    ['00:00', ''],
    ['12:00', '12:15'],
    ['20:00', '20:05', '20:30'],
  ]);
});

test('all reservations are grouped by day and hour', () => {
  const book = [at('19:00', '2026-04-01'), at('20:45'), at('21:00', '2026-03-06'), at('20:30', '')];
  expect(listed(book, 'tutte')).toEqual([
    ['📅 06/03 - 21:00', '21:00'],
    ['📅 Oggi - 20:00', '20:30', '20:45'],
    ['📅 01/04 - 19:00', '19:00'],
  ]);
  expect(peopleOf(book)).toBe(8);
});

test.each([
  ['11:00', '13:00'],
  ['13:50', '13:00'],
  ['14:10', '20:00'],
  ['23:50', '20:00'],
])('at %s, a table booked twice expects the guests of %s', (hour, expected) => {
  const booked = [at('13:00'), at('20:00')].map((one) => ({ ...one, tavolo_assegnato: 'Sala|1' }));
  expect(expectedAtTables(booked, Date.parse(`${TODAY}T${hour}`)).get('Sala|1')?.id).toBe(expected);
});
