import { expect, test } from 'vitest';
import { type Drum, drawnFrom, filledUp, fillOf } from './oil';

const holding = (litri_attuali: number): Drum => ({ max_litri: 100, litri_attuali });

test('a drum for used oil can be filled exactly to its capacity, and no further', () => {
  expect(filledUp(holding(inSteps(97.4, 1.2)), 1.4)).toBe(100);
  expect(filledUp(holding(95), 5)).toBe(100);
  expect(filledUp(holding(95), 5.1)).toBeNull();
  expect(drawnFrom(holding(99.9), 99.8)).toBe(0.1);
  expect(drawnFrom(holding(80), 150)).toBe(0);
});

const inSteps = (level: number, litres: number) => filledUp(holding(level), litres)!;

test('the gauge of a drum, in whole percent, warns above 75 and is red above 90', () => {
  const tones = [75.4, 76, 90, 91, 250].map((level) => fillOf(holding(level)).tone);
  expect(tones).toEqual(['ok', 'warn', 'warn', 'bad', 'bad']);
  expect(fillOf({ max_litri: 0, litri_attuali: 0 }).filled).toBe(0);
});
