import { expect, test } from 'vitest';
import {
  exactNumber,
  typedBulk,
  typedCost,
  typedCount,
  typedLeading,
  typedNumber,
  typedOvenTemperature,
  typedPrice,
  typedTemperature,
} from './numbers';

test.each([
  ['7,9', 7.9],
  [' 2.5 ', 2.5],
  ['-18', -18],
  ['− 18', -18],
  ['–18', -18],
  ['‑18', -18],
  ['+4', 4],
  [',5', 0.5],
  ['3.', 3],
  ['1.250', 1.25],
  ['', null],
  ['1.250,50', null],
  ['7..9', null],
  ['7,,9', null],
  ['1 2', null],
  ['12O', null],
  ['7,9 kg', null],
  ['1e3', null],
  ['-', null],
  ['--5', null],
  ['max 4', null],
  ['€ 5', null],
])('%j is the number %s', (typed, number) => {
  expect(exactNumber(typed)).toBe(number);
  if (!typed.includes('kg')) expect(typedNumber(typed)).toBe(number);
});

test('a number of pieces is rejected if it has decimals or separators, or is a barcode', () => {
  const typed = ['12', '1,2', '8001234567890', '1.000', '1.000,00'];
  expect(typed.map(typedCount)).toEqual([12, null, null, null, null]);
});

test('only the whole number at the beginning of a text is read', () => {
  const typed = [
    '12',
    '12.5',
    '12 persone',
    '3,5',
    '-1',
    'dodici',
    '',
    '8001234567890',
    '1.000',
    '12.000,00',
  ];
  expect(typed.map(typedLeading)).toEqual([12, 12, 12, 3, -1, null, null, null, null, null]);
});

test('a temperature typed without its decimal point is rejected', () => {
  expect(['62,5', '-80', '250 °C', '625', '-180', ''].map(typedTemperature)).toEqual([
    62.5,
    -80,
    250,
    null,
    null,
    null,
  ]);
  // A pizza oven can have 420 °C, but food and water cannot.
  expect(['420', '755'].map(typedOvenTemperature)).toEqual([420, null]);
  expect(typedTemperature('420')).toBeNull();
});

test.each([
  ['8 °C', 8],
  ['4.5°', 4.5],
  ['-18c', -18],
  ['−18 °C', -18],
  ['7,9 kg', 7.9],
  ['12 %', 12],
  ['°C', null],
  ['500 g', null],
])('with its unit, %j is the number %s', (typed, number) => {
  expect(typedNumber(typed)).toBe(number);
});

test.each([
  ['80', 80],
  ['97,4 l', 97.4],
  ['100.25', 100.25],
  ['1.250 kg', null],
  ['1,250', null],
  ['1.250,5 kg', 1250.5],
  ['8001234567890', null],
  ['€ 5', null],
])('as the content of a tank or drum, %j is %s', (typed, amount) => {
  expect(typedBulk(typed)).toBe(amount);
});

test.each([
  ['25,90 €', 25.9],
  ['€ 9,50', 9.5],
  ['€9.5', 9.5],
  ['12 euro', 12],
  ['12.50 EUR', 12.5],
  ['− € 3,00', -3],
  ['1.250,00', 1250],
  ['€ 1,250.00', 1250],
  ['1.250.000', 1_250_000],
  ['1.234.567,8', 1_234_567.8],
  ['1.25.000', null],
  ['1.250,000', null],
  ['9,5O', null],
  ['7..9', null],
  ['€', null],
  ['', null],
])('as a price and as a cost, %j is %s', (typed, amount) => {
  expect(typedPrice(typed)).toBe(amount);
  expect(typedCost(typed)).toBe(amount);
});

test.each([
  ['1.250', 1.25],
  ['1,250', 1.25],
  ['€ 0,375', 0.375],
])('%j is rejected as a price, and is %s as a cost per kilogram', (typed, cost) => {
  expect(typedPrice(typed)).toBeNull();
  expect(typedCost(typed)).toBe(cost);
});
