import { expect, test } from 'vitest';
import { workingDay } from '../workflow/working-day';
import { daysOf, readWorkingDayFrom } from './period';

test.each([
  ['oggi', '2026-03-30', '2026-03-30'],
  ['settimana', '2026-03-23', '2026-03-30'],
  ['quindici', '2026-03-15', '2026-03-30'],
  ['mese', '2026-02-28', '2026-03-30'],
] as const)('%s, half an hour after midnight', (preset, first, last) => {
  expect(daysOf(preset, new Date(2026, 2, 30, 0, 30))).toEqual([first, last]);
});

test('who works into the night finds the whole evening under today', () => {
  const place = { type: 'fisso', schedule: { CHIUSURA: { start: 18, end: 2 } } } as const;
  readWorkingDayFrom((now) => workingDay(now, place));
  const shown = [45, 5 * 60].map((minute) => daysOf('oggi', new Date(2026, 2, 30, 0, minute)));
  expect(shown).toEqual([
    ['2026-03-29', '2026-03-30'],
    ['2026-03-30', '2026-03-30'],
  ]);
});
