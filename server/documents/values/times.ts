import { Refusal, shown } from '../../refusal';
import type { Micros } from '../model';

const EARLIEST = Date.parse('0001-01-01T00:00:00Z');
const LATEST = Date.parse('9999-12-31T23:59:59Z');

/**
 * Parses a time from a client (up to nine decimals, any offset) into the one form that is stored: UTC with six
 * decimals. In this form times sort as text, since all years have four digits.
 */
export function readTime(input: unknown): string {
  const text = typeof input === 'string' ? input : '';
  const [, second, decimals = '', offset] =
    /^(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)(?:\.(\d{1,9}))?(Z|[+-]\d\d:\d\d)$/.exec(text) ?? [];
  const time = Date.parse(`${second}${offset}`);
  if (!(time >= EARLIEST && time <= LATEST))
    throw new Refusal('INVALID_ARGUMENT', `Not a time: ${shown(input)}`);
  return `${new Date(time).toISOString().slice(0, 19)}.${decimals.padEnd(6, '0').slice(0, 6)}Z`;
}

export const timeText = (time: Micros): string =>
  `${new Date(Math.floor(time / 1000)).toISOString().slice(0, -1)}${String(time % 1000).padStart(3, '0')}Z`;

/** Converts a time in the form of `timeText` to microseconds. */
export const microsOf = (text: string): Micros =>
  Date.parse(`${text.slice(0, 23)}Z`) * 1000 + Number(text.slice(23, 26));
