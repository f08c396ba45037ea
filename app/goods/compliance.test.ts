import { expect, test } from 'vitest';
import { isColdEnough, outcomeOf, wasInOrder } from './compliance';
import type { ReceiptLine } from './receipt-record';

test.each([
  [7, 4, true],
  [7.1, 4, false],
  [-15, -18, true],
  [-14.9, -18, false],
  // These temperatures are 3 °C apart, but as floating-point numbers they differ by slightly more.
  [-15.1, -18.1, true],
  [0, 0, true],
  [null, 4, true],
  [40, null, true],
])('goods at %s °C, ideally %s °C, are accepted: %s', (temperature, ideal, compliant) => {
  expect(isColdEnough(temperature, ideal)).toBe(compliant);
});

const line = (compliant: boolean) => ({ compliant }) as ReceiptLine;
const check = (checked: boolean) => ({ name: 'Camion Pulito', checked });

test.each([
  [[line(true)], [check(true)], 'CONFORME'],
  [[line(true)], [], 'CONFORME'],
  [[line(true), line(false)], [check(true)], 'NON CONFORME / ATTENZIONE'],
  [[line(true)], [check(true), check(false)], 'NON CONFORME / ATTENZIONE'],
])('products %j with visual checks %j have the outcome %s', (lines, checks, outcome) => {
  expect(outcomeOf(lines, checks)).toBe(outcome);
});

test.each([
  ['CONFORME', true],
  ['NON CONFORME / ATTENZIONE', false],
  ['NON CONFORME - MERCE ACCETTATA IN PARTE', false],
  ['', false],
])('stored outcome "%s" says that all was in order: %s', (words, inOrder) => {
  expect(wasInOrder(words)).toBe(inOrder);
});
