import { dayAndMonthText, timeText } from '../../shell/dates';
import type { Equipment } from '../equipment-record';
import type { StoredReading } from '../reading-record';

/** A machine's readings for a chart. Each list has one element per reading. */
export interface Trend {
  days: string[];
  moments: string[];
  values: (number | null)[];
  /** The chlorine values. Like `ph`, only for pools. */
  chlorine?: (number | null)[];
  ph?: (number | null)[];
  limit: number | null;
  average: number | null;
  peak: number | null;
}

export function trendOf(readings: StoredReading[], { max, type }: Pick<Equipment, 'max' | 'type'>): Trend {
  const values = readings.map(({ temperatura }) => temperatura ?? null);
  const known = values.filter((value) => value !== null);
  const days = readings.map(({ timestamp }) => dayAndMonthText(timestamp));
  return {
    days,
    moments: readings.map(({ timestamp }, index) => `${days[index]}, ${timeText(timestamp)}`),
    values,
    ...(type === 'spa' && {
      chlorine: readings.map(({ cloro }) => cloro ?? null),
      ph: readings.map(({ ph }) => ph ?? null),
    }),
    limit: max,
    average: known.length ? known.reduce((sum, value) => sum + value, 0) / known.length : null,
    peak: known.length ? known.reduce((highest, value) => Math.max(highest, value)) : null,
  };
}
