/*
 * Checks that sort keys order values of different types and sizes correctly, by comparing the
 * bytes that `keyOf` returns. One list in strictly ascending order drives the first test, which
 * compares its pairs both plainly and inverted. The second test covers values that are written
 * differently but must share a key.
 */
import { expect, test } from 'vitest';
import type { Value } from '../model';
import { reference, value } from '../samples';
import { descending, keyOf } from './order';

const compare = (a: Value, b: Value) => Buffer.compare(keyOf(a), keyOf(b));
const bytes = (...content: number[]): Value => ({ bytesValue: Buffer.from(content).toString('base64') });
const place = (latitude: number, longitude: number): Value => ({ geoPointValue: { latitude, longitude } });

/**
 * Position is the expectation here: a new value must go exactly where it sorts, and one equal to
 * another entry would fail.
 */
const ASCENDING: Value[] = [
  value(null),
  value(false),
  value(true),
  value(Number.NaN),
  { doubleValue: '-Infinity' },
  value(-1e300),
  value(-2),
  value(-1.5),
  value(-1),
  value(0),
  { doubleValue: 5e-324 },
  value(1),
  value(1.5),
  value(2),
  { integerValue: '9007199254740991' },
  { doubleValue: 'Infinity' },
  value(new Date('1969-12-31T23:59:59Z')),
  { timestampValue: '2026-01-01T00:00:00.000001Z' },
  { timestampValue: '2026-01-01T00:00:00.000002Z' },
  value(''),
  value('\0'),
  value('\0\0'),
  value('\0a'),
  value('\x01'),
  value('A'),
  value('a'),
  value('a\0'),
  value('a b'),
  value('aa'),
  value('è'),
  value('\uffee'),
  value('😀'),
  bytes(),
  bytes(0),
  bytes(0, 1),
  bytes(1),
  bytes(255),
  reference('a/b'),
  reference('a/b/c/d'),
  reference('a/b c'),
  reference('a b/a'),
  place(-90, 0),
  place(0, -1),
  place(0, 1),
  value([]),
  value([1]),
  value([1, 2]),
  value([2]),
  value(['a']),
  value({}),
  value({ a: 1 }),
  value({ a: 1, b: 1 }),
  value({ a: 2 }),
  value({ b: 0 }),
];

test('values of all types have one sort order, which can be reversed', () => {
  for (const [place, lower] of ASCENDING.entries()) {
    expect(compare(lower, lower)).toBe(0);
    for (const higher of ASCENDING.slice(place + 1)) {
      const pair = `${JSON.stringify(lower)} < ${JSON.stringify(higher)}`;
      expect(compare(lower, higher), pair).toBe(-1);
      // Inverting bytes reverses the order only if no key is the beginning of another: the shorter
      // one would still sort first. Pairs such as 'a' and 'a\0' exercise this.
      expect(Buffer.compare(descending(keyOf(lower)), descending(keyOf(higher))), pair).toBe(1);
    }
  }
});

test('numbers with the same value are equal, and so are maps with the same fields in any order', () => {
  expect(compare({ integerValue: '3' }, { doubleValue: 3 })).toBe(0);
  // Negative zero has its sign bit set, so its key would differ if `keyOf` did not normalize it.
  expect(compare({ doubleValue: -0 }, { integerValue: 0 })).toBe(0);
  expect(compare(value({ a: 1, b: [2] }), value({ b: [2], a: 1 }))).toBe(0);
});
