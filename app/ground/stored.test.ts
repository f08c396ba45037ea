import { expect, test } from 'vitest';
import { asMap, asText, asTexts, settle } from './stored';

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
