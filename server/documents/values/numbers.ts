import type { Value } from '../model';

const LARGEST = 2n ** 63n - 1n;
const SMALLEST = -(2n ** 63n);

export const isNumber = (value: Value | undefined): value is Value =>
  value !== undefined && ('integerValue' in value || 'doubleValue' in value);

export const numberIn = (value: Value): number =>
  Number(
    'integerValue' in value ? value.integerValue : 'doubleValue' in value ? value.doubleValue : Number.NaN,
  );

export const double = (number: number): Value => ({
  doubleValue: Number.isFinite(number) ? number : (String(number) as 'NaN' | 'Infinity' | '-Infinity'),
});

/** Whole numbers stay whole, and stop at the ends of their range. */
export function add(a: Value, b: Value): Value {
  if (!('integerValue' in a && 'integerValue' in b)) return double(numberIn(a) + numberIn(b));
  const sum = BigInt(a.integerValue) + BigInt(b.integerValue);
  return { integerValue: String(sum > LARGEST ? LARGEST : sum < SMALLEST ? SMALLEST : sum) };
}
