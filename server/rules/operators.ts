/*
 * Computes the binary operators of the rules language, and the access to items and ranges in
 * brackets. `operators` maps each sign to a function that gets two values already evaluated, which
 * is why `&&` and `||`, where one side may fail, are not in the table. Ints are bigints and floats
 * are numbers, and this difference decides how arithmetic works. Operands of a wrong type make the
 * evaluation fail instead of being converted.
 */
import type { Operator } from './syntax';
import {
  Duration,
  equals,
  fail,
  includes,
  isBefore,
  isNumber,
  isTime,
  PartlyKnownList,
  Path,
  RuleMap,
  RuleSet,
  type RuleValue,
  Timestamp,
} from './values';

type Sign = '+' | '-' | '*' | '/' | '%';

/**
 * Division of bigints cuts off the fraction: `7 / 2` is 3 and `-7 / 2` is -3.
 */
const whole: Record<Sign, (left: bigint, right: bigint) => bigint> = {
  '+': (left, right) => left + right,
  '-': (left, right) => left - right,
  '*': (left, right) => left * right,
  '/': (left, right) => left / notZero(right),
  '%': (left, right) => left % notZero(right),
};

/**
 * Unlike ints, floats can be divided by zero: the result is then infinite or NaN, as in
 * JavaScript.
 */
const decimal: Record<Sign, (left: number, right: number) => number> = {
  '+': (left, right) => left + right,
  '-': (left, right) => left - right,
  '*': (left, right) => left * right,
  '/': (left, right) => left / right,
  '%': (left, right) => left % right,
};

/**
 * Turns a zero divisor into a failure of the rule; a bigint division by zero would throw a
 * RangeError.
 */
const notZero = (value: bigint) => (value === 0n ? fail() : value);

/** The result is an `int` if both numbers are, and otherwise a `float`. */
function calculate(left: RuleValue, sign: Sign, right: RuleValue): RuleValue {
  // With one float, both sides become numbers: `7 / 2.0` is 3.5.
  if (typeof left === 'bigint' && typeof right === 'bigint') return whole[sign](left, right);
  return isNumber(left) && isNumber(right) ? decimal[sign](Number(left), Number(right)) : fail();
}

export const operators: Record<
  Exclude<Operator, '&&' | '||'>,
  (left: RuleValue, right: RuleValue) => RuleValue
> = {
  '==': equals,
  '!=': (left, right) => !equals(left, right),
  '<': isBefore,
  '>': (left, right) => isBefore(right, left),
  '<=': (left, right) => isBefore(left, right) || equals(left, right),
  '>=': (left, right) => isBefore(right, left) || equals(left, right),
  in: isIn,
  '+': add,
  '-': subtract,
  '*': (left, right) => calculate(left, '*', right),
  '/': (left, right) => calculate(left, '/', right),
  '%': (left, right) => calculate(left, '%', right),
};

function add(left: RuleValue, right: RuleValue): RuleValue {
  if (typeof left === 'string' && typeof right === 'string') return left + right;
  // The duration has to be on the right. With a timestamp on the right, the sum goes on to
  // `calculate`, which accepts numbers.
  if (isTime(left) && right instanceof Duration) return moved(left, right.micros);
  return calculate(left, '+', right);
}

function subtract(left: RuleValue, right: RuleValue): RuleValue {
  if (isTime(left) && right instanceof Duration) return moved(left, -right.micros);
  // The difference of two timestamps is a duration, while a timestamp minus a duration is again a
  // timestamp.
  if (left instanceof Timestamp && right instanceof Timestamp)
    return new Duration(left.micros - right.micros);
  return calculate(left, '-', right);
}

const moved = (time: Timestamp | Duration, micros: number) =>
  time instanceof Timestamp ? new Timestamp(time.micros + micros) : new Duration(time.micros + micros);

function isIn(wanted: RuleValue, values: RuleValue): boolean {
  if (Array.isArray(values)) return includes(values, wanted);
  // For a map, `in` looks for a name and not for a value.
  if (values instanceof RuleMap) return typeof wanted === 'string' ? values.has(wanted) : fail();
  if (values instanceof RuleSet) return includes(values.values, wanted);
  // Other members of the list are unknown, so the answer is true or a failure, but not false.
  if (values instanceof PartlyKnownList) return equals(values.member, wanted) || fail();
  return fail();
}

/** `holder[index]` */
export function itemOf(holder: RuleValue, index: RuleValue): RuleValue {
  // A missing name fails, while a stored null is a normal result.
  if (holder instanceof RuleMap && typeof index === 'string') return present(holder.get(index));
  const items: RuleValue | readonly string[] = holder instanceof Path ? holder.segments : holder;
  if (typeof index !== 'bigint') return fail();
  // Spreading makes the index count characters as `size` does: `'Ragù'[3]` is 'ù'. An index below
  // zero or beyond the end finds undefined, and `present` fails on it.
  if (typeof items === 'string') return present([...items][Number(index)]);
  return Array.isArray(items) ? present(items[Number(index)]) : fail();
}

/** Returns a part of a list or string, written as `holder[from:to]` in the rules. Fails if `to` is beyond the end. */
export function rangeOf(holder: RuleValue, from: RuleValue, to: RuleValue): RuleValue {
  const items = typeof holder === 'string' ? [...holder] : holder;
  if (!Array.isArray(items) || typeof from !== 'bigint' || typeof to !== 'bigint') return fail();
  // `from` may equal `to`, which gives an empty part. As `to` is within the length and `from` is
  // not above `to`, `from` needs no check of its own against the end.
  if (from < 0n || to < from || to > items.length) return fail();
  const part = items.slice(Number(from), Number(to));
  return typeof holder === 'string' ? part.join('') : part;
}

/** Returns the value, and fails if it is undefined. */
export const present = (value: RuleValue | undefined): RuleValue => (value === undefined ? fail() : value);
