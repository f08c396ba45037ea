import { expect, test } from 'vitest';
import { daysOf } from './period';

test.each([
  ['oggi', '2026-03-30', '2026-03-30'],
  ['settimana', '2026-03-23', '2026-03-30'],
  ['quindici', '2026-03-15', '2026-03-30'],
  ['mese', '2026-02-28', '2026-03-30'],
] as const)('at 00:30, the period "%s" begins on %s and ends on %s', (preset, first, last) => {
  expect(daysOf(preset, new Date(2026, 2, 30, 0, 30))).toEqual([first, last]);
});
