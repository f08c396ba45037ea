import { expect, test } from 'vitest';
import { isColdEnough, outcomeOf, wasInOrder } from './compliance';
import type { ReceiptLine } from './receipt-record';

test.each([
  [7, 4, true],
  [7.1, 4, false],
  [-15, -18, true],
  [-14.9, -18, false],
  // In binary, this difference is a little more than three.
  [-15.1, -18.1, true],
  [0, 0, true],
  [null, 4, true],
  [40, null, true],
])('%s °C where %s °C are ideal', (temperature, ideal, compliant) => {
  expect(isColdEnough(temperature, ideal)).toBe(compliant);
});

const line = (compliant: boolean) => ({ compliant }) as ReceiptLine;
const check = (checked: boolean) => ({ name: 'Camion Pulito', checked });

test.each([
  [[line(true)], [check(true)], 'CONFORME'],
  [[line(true)], [], 'CONFORME'],
  [[line(true), line(false)], [check(true)], 'NON CONFORME / ATTENZIONE'],
  [[line(true)], [check(true), check(false)], 'NON CONFORME / ATTENZIONE'],
])('a delivery of %j with %j', (lines, checks, outcome) => {
  expect(outcomeOf(lines, checks)).toBe(outcome);
});

test.each([
  ['CONFORME', true],
  ['NON CONFORME / ATTENZIONE', false],
  ['NON CONFORME - MERCE ACCETTATA IN PARTE', false],
  ['', false],
])('the stored words "%s"', (words, inOrder) => {
  expect(wasInOrder(words)).toBe(inOrder);
});
