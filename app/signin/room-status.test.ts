import { expect, it } from 'vitest';
import { companyHour } from '../ground/clock';
import { makesReady } from '../workflow/room-state';
import { roomStatus } from './room-status';

const today = '2026-03-24';
const stay = { checkIn: '2026-03-24', checkOut: '2026-03-26' };

it.each([
  ['no departure date means no booking', { checkIn: today }, false, 'LIBERA (Da Pulire'],
  ['free and clean', {}, true, 'LIBERA (Pronta'],
  ['booked for later', { checkIn: '2026-03-25', checkOut: '2026-03-26' }, false, 'PRENOTATA (Da Pulire'],
  ['arrives today', stay, false, 'ARRIVO OGGI'],
  ['should have arrived yesterday', { ...stay, checkIn: '2026-03-23' }, true, 'ARRIVO OGGI (Pronta'],
  ['stays on', { ...stay, isCheckedIn: true }, false, 'IN FERMATA (Da Rassettare'],
  ['leaves today', { ...stay, checkOut: today, isCheckedIn: true }, true, 'IN PARTENZA (Pulita'],
  [
    'should have left',
    { ...stay, checkOut: '2026-03-20', isCheckedIn: true },
    false,
    'IN PARTENZA (Da Pulire',
  ],
])('%s', (_, booking, cleaned, expected) => {
  expect(roomStatus(booking, cleaned, today).label).toContain(expected);
});

/** An hour of one day; 0 is never. */
const at = (hour: number) => hour && +companyHour('2026-03-24', hour);

it.each([
  ...['HK_FERMATA', 'FASE UNICA', 'APERTURA', 'HK_PARTENZA'].map((fase) => [fase, 0, 0, true] as const),
  ...[undefined, 'CHIUSURA', 'apertura'].map((fase) => [fase, 0, 0, false] as const),
  // What was done for a guest who left, be it signed after him. The beds are changed as soon as he is out of the room.
  ['HK_FERMATA', 1, 10, false],
  ['HK_FERMATA', 1, 8, false],
  ['HK_FERMATA', 8.5, 8, true],
  // Signed between two guests, it was the last one's, also once the next one is there.
  ['HK_FERMATA', 10, 8, false],
  ['HK_PARTENZA', 1, 10, true],
  // He came after it, and has slept in the bed of that morning. While he stays it was made for him.
  ['HK_PARTENZA', 10, 12, false],
  ['HK_PARTENZA', 10, 8, true],
] as const)(
  'a room in which %s was done at nine, whose guest came at %i and left at %i, is ready: %s',
  (fase, came, left, isReady) => {
    const stay = { arrivato_il: at(came), partito_il: at(left), isCheckedIn: came > left };
    expect(makesReady({ fase, timestamp: at(9) }, stay)).toBe(isReady);
  },
);

it('has a room cleaned where its guest has slept on after what was signed at half past midnight', () => {
  const night = { fase: 'HK_PARTENZA', timestamp: at(0.5) };
  expect([0.25, 3, 9].map((left) => makesReady(night, { partito_il: at(left) }))).toEqual([
    true,
    false,
    false,
  ]);
});

it('takes a cleaning that was missed for none', () => {
  expect(makesReady({ fase: 'APERTURA', is_lost: true, timestamp: 9 }, {})).toBe(false);
});
