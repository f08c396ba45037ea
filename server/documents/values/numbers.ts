/*
 * Tests, reads, builds and adds numeric values, which hold either an integer or a double.
 */
import type { Value } from '../model';

const MAX_INTEGER = 2n ** 63n - 1n;
const MIN_INTEGER = -(2n ** 63n);

export const isNumber = (value: Value | undefined): value is Value =>
  value !== undefined && ('integerValue' in value || 'doubleValue' in value);

export const numberIn = (value: Value): number =>
  Number(
    'integerValue' in value ? value.integerValue : 'doubleValue' in value ? value.doubleValue : Number.NaN,
  );

export const double = (number: number): Value => ({
  doubleValue: Number.isFinite(number) ? number : (String(number) as 'NaN' | 'Infinity' | '-Infinity'),
});

/** The sum of integers is an integer, and stays within 64 bits. */
export function add(a: Value, b: Value): Value {
  // One double makes the sum a double: integer 1 plus double 0.5 gives double 1.5.
  if (!('integerValue' in a && 'integerValue' in b)) return double(numberIn(a) + numberIn(b));
  // BigInt keeps the digits beyond 2^53 that a double would round.
  const sum = BigInt(a.integerValue) + BigInt(b.integerValue);
  // Clamps instead of wrapping around: 9223372036854775807 plus 1 stays 9223372036854775807.
  return { integerValue: String(sum > MAX_INTEGER ? MAX_INTEGER : sum < MIN_INTEGER ? MIN_INTEGER : sum) };
}
