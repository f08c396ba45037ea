import { expect, test } from 'vitest';
import { exactNumber, typedNumber } from './numbers';

test.each([
  ['7,9', 7.9],
  [' 2.5 ', 2.5],
  ['-18', -18],
  ['− 18', -18],
  [',5', 0.5],
  ['3.', 3],
  ['', null],
  ['1.250,50', null],
  ['7..9', null],
  ['7,,9', null],
  ['1 2', null],
  ['12O', null],
  ['7,9 kg', null],
  ['1e3', null],
  ['-', null],
])('%j is the number %s', (typed, number) => {
  expect(exactNumber(typed)).toBe(number);
  if (!typed.includes('kg')) expect(typedNumber(typed)).toBe(number);
});

test.each([
  ['8 °C', 8],
  ['4.5°', 4.5],
  ['-18c', -18],
  ['7,9 kg', 7.9],
  ['12 %', 12],
  ['°C', null],
])('%j has a unit, and is the number %s', (typed, number) => {
  expect(typedNumber(typed)).toBe(number);
});
