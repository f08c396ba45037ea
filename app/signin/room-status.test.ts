import { expect, it } from 'vitest';
import { tellsOfCleaning } from '../workflow/room-state';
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

it('knows by its phase whether a record tells of a cleaning', () => {
  expect(['HK_FERMATA', 'FASE UNICA', 'APERTURA'].every(tellsOfCleaning)).toBe(true);
  expect([undefined, 'CHIUSURA', 'apertura'].some(tellsOfCleaning)).toBe(false);
});
