import { Timestamp } from 'firebase/firestore';
import { expect, test } from 'vitest';
import type { StoredReading } from '../reading-record';
import { trendOf } from './trend';

const at = (hour: number, fields: Partial<StoredReading>) =>
  ({ timestamp: Timestamp.fromDate(new Date(2026, 2, 4, hour, 5)), ...fields }) as StoredReading;

test('a reading without a value leaves a gap in the chart and does not affect the average', () => {
  const readings = [at(8, { temperatura: -4 }), at(9, {}), at(10, { temperatura: -1 })];
  expect(trendOf(readings, { type: 'freddo', max: null })).toEqual({
    days: ['04/03', '04/03', '04/03'],
    moments: ['04/03, 08:05', '04/03, 09:05', '04/03, 10:05'],
    values: [-4, null, -1],
    limit: null,
    average: -2.5,
    peak: -1,
  });
});

test('the chart of a pool also shows chlorine and pH, with gaps where they were not measured', () => {
  const trend = trendOf([at(8, { temperatura: 28, cloro: 0.9, ph: null })], { type: 'spa', max: 30 });
  expect(trend).toMatchObject({ chlorine: [0.9], ph: [null], limit: 30, average: 28, peak: 28 });
});
