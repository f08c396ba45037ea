/*
 * Pins down the edges of the water limits, the register text and the bounds of a period.
 */
import { expect, it } from 'vitest';
import { boundsOf, deviationsOf, type Period, registerTextOf } from './water';

const none = { boiler: null, ritorno: null, fredda: null };

// The first case holds the limits themselves: 60, 50 and 20 must pass, so the comparisons have to
// stay strict.
it.each([
  ['a value exactly at its limit is fine', { boiler: 60, ritorno: 50, fredda: 20 }, []],
  ['without a value there is no deviation', none, []],
  ['a boiler below 60 °C is a deviation', { ...none, boiler: 59.5 }, ['js_boiler_sotto 59.5']],
  [
    'all three can deviate',
    { boiler: 0, ritorno: 49.9, fredda: 20.1 },
    ['js_boiler_sotto 0', 'js_ritorno_sotto 49.9', 'js_fredda_sopra 20.1'],
  ],
])('water check: %s', (_, water, expected) => {
  expect(deviationsOf(water).map(({ says, value }) => `${says} ${value}`)).toEqual(expected);
});

it('the register shows a missing water temperature as a dash, and zero as zero', () => {
  // Zero is a measurement. A fallback with `||` instead of `??` would turn it into a dash.
  expect(registerTextOf({ boiler: 59.5, ritorno: null, fredda: 0 })).toBe(
    'Temp. Boiler: 59.5° | Ritorno: -° | Fredda: 0°',
  );
});

it.each<[Period, Date, boolean]>([
  ['ALL', new Date(1999, 0, 1), true],
  [15, new Date(2026, 2, 9), true],
  [15, new Date(2026, 2, 8, 23, 59, 59, 999), false],
  ['YEAR_2025', new Date(2025, 0, 1), true],
  ['YEAR_2025', new Date(2025, 11, 31, 23, 59, 59, 999), true],
  ['YEAR_2025', new Date(2026, 0, 1), false],
])('period %s includes %s: %s', (period, moment, belongs) => {
  // Now is ten past midnight on 24 March. Fifteen days back is 9 March at 00:00, so the
  // millisecond before it is already outside.
  const { from, to } = boundsOf(period, new Date(2026, 2, 24, 0, 10));
  expect(moment.getTime() >= from && moment.getTime() <= to).toBe(belongs);
});
