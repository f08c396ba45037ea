import { expect, test } from 'vitest';
import { asDay, asMap, asText, asTexts, settle } from './stored';

test('an odd record is read as what it is meant to be, and what it says beside that stays', () => {
  const kinds = { pin: asText, role: asText, stores: asTexts, modules: asMap };
  expect(settle({ pin: 42, role: ['x'], stores: 'ALL', modules: 'x', more: 1 }, kinds)).toEqual({
    pin: '42',
    stores: ['ALL'],
    more: 1,
  });
  // Who has a list that names no store enters none; who has no list enters all.
  expect(settle({ stores: 7 }, kinds)).toEqual({ stores: [] });
  expect(settle({}, kinds)).toEqual({});
});

test.each([
  ['2026-03-05', '2026-03-05'],
  ['2026-03-05T10:30', '2026-03-05'],
  ['2026-13-05', undefined],
  ['5/3/2026', undefined],
  [20260305, undefined],
])('%s is the day %s', (stored, day) => {
  expect(asDay(stored)).toBe(day);
});
