import { expect, it } from 'vitest';
import { companyHour } from '../ground/clock';
import { makesReady } from '../workflow/room-state';
import { roomStatus } from './room-status';

const today = '2026-03-24';
const stay = { checkIn: '2026-03-24', checkOut: '2026-03-26' };

it.each([
  ['no departure date means no booking', { checkIn: today }, false, 'LIBERA (Da Pulire'],
  ['a clean room without a booking is ready', {}, true, 'LIBERA (Pronta'],
  [
    'a room that is booked for later has to be cleaned',
    { checkIn: '2026-03-25', checkOut: '2026-03-26' },
    false,
    'PRENOTATA (Da Pulire',
  ],
  ['a guest who is due today is arriving', stay, false, 'ARRIVO OGGI'],
  [
    'a guest who was due yesterday is still arriving',
    { ...stay, checkIn: '2026-03-23' },
    true,
    'ARRIVO OGGI (Pronta',
  ],
  [
    'the room of a guest who stays on is only tidied',
    { ...stay, isCheckedIn: true },
    false,
    'IN FERMATA (Da Rassettare',
  ],
  [
    'a guest who is to leave today is departing',
    { ...stay, checkOut: today, isCheckedIn: true },
    true,
    'IN PARTENZA (Pulita',
  ],
  [
    'a guest who should have left is still departing',
    { ...stay, checkOut: '2026-03-20', isCheckedIn: true },
    false,
    'IN PARTENZA (Da Pulire',
  ],
])('%s', (_, booking, cleaned, expected) => {
  expect(roomStatus(booking, cleaned, today).label).toContain(expected);
});

/** Converts an hour of `today` to epoch ms. 0 means "never", and stays 0. */
const at = (hour: number) => hour && +companyHour('2026-03-24', hour);

it.each([
  ...['HK_FERMATA', 'FASE UNICA', 'APERTURA', 'HK_PARTENZA'].map((fase) => [fase, 0, 0, true] as const),
  ...[undefined, 'CHIUSURA', 'apertura'].map((fase) => [fase, 0, 0, false] as const),
  // Tidying leaves the used bed linen, so it does not make the room ready for the next guest.
  ['HK_FERMATA', 1, 10, false],
  ['HK_FERMATA', 1, 8, false],
  ['HK_FERMATA', 8.5, 8, true],
  // Tidying between two guests leaves the first guest's bed linen, so the room is not ready for the second.
  ['HK_FERMATA', 10, 8, false],
  ['HK_PARTENZA', 1, 10, true],
  // A cleaning before the guest's arrival makes the room ready for this guest, but not for the next one.
  ['HK_PARTENZA', 10, 12, false],
  ['HK_PARTENZA', 10, 8, true],
] as const)('%s at 9, guest came at %s, guest left at %s: ready %s', (fase, came, left, isReady) => {
  const stay = { arrivato_il: at(came), partito_il: at(left), isCheckedIn: came > left };
  expect(makesReady({ fase, timestamp: at(9) }, stay)).toBe(isReady);
});

it('a room cleaned just after midnight is not ready if its guest leaves later', () => {
  const night = { fase: 'HK_PARTENZA', timestamp: at(0.5) };
  expect([0.25, 3, 9].map((left) => makesReady(night, { partito_il: at(left) }))).toEqual([
    true,
    false,
    false,
  ]);
});

it('a missed cleaning does not make a room ready', () => {
  expect(makesReady({ fase: 'APERTURA', is_lost: true, timestamp: 9 }, {})).toBe(false);
});
