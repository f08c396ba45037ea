import { expect, test } from 'vitest';
import { exactNumber } from './numbers';

test.each([
  ['7,9', 7.9],
  [' 2.5 ', 2.5],
  ['-18', -18],
  [',5', 0.5],
  ['3.', 3],
  ['', null],
  ['1.250,50', null],
  ['7,9 kg', null],
  ['1e3', null],
  ['-', null],
])('%j is the number %s', (typed, number) => {
  expect(exactNumber(typed)).toBe(number);
});
