/*
 * Supplies the functions that rule expressions can call, as one table for documents and one for
 * files. Both share the conversions, maths, durations and timestamps, and add lookups that go
 * through the run passed as first argument. Whole results are bigint and floats are number, and an
 * unsuitable argument ends in `fail()`.
 */
import type { Run } from './run';
import { Duration, fail, isNumber, type RuleValue, Timestamp } from './values';

export type BuiltIn = (run: Run, ...values: RuleValue[]) => RuleValue;

/**
 * Microseconds in each unit, so 2 of 'm' make 120e6. Any other unit makes `duration.value` fail.
 */
const MICROS = new Map<RuleValue, number>([
  ['w', 604_800e6],
  ['d', 86_400e6],
  ['h', 3_600e6],
  ['m', 60e6],
  ['s', 1e6],
  ['ms', 1e3],
]);

const number = (value: RuleValue | undefined) =>
  value !== undefined && isNumber(value) ? Number(value) : fail();

/**
 * `BigInt` throws a RangeError on NaN and infinity, so these must fail here first.
 */
const finite = (value: number) => (Number.isFinite(value) ? value : fail());

const whole =
  (round: (value: number) => number): BuiltIn =>
  (_, value) =>
    BigInt(round(finite(number(value))));

/**
 * The form must match the whole text, because `Number` alone would also accept ' 12 ' or '1e3'.
 */
const written = (value: RuleValue | undefined, form: RegExp) =>
  typeof value === 'string' && form.test(value) ? Number(value) : number(value);

const common: Record<string, BuiltIn> = {
  // Drops the fraction towards zero: -2.7 gives -2, while the text '2.7' fails.
  int: (_, value) => BigInt(Math.trunc(finite(written(value, /^-?\d+$/)))),
  float: (_, value) => written(value, /^-?\d+(\.\d+)?$/),
  string: (_, value) => {
    if (typeof value === 'object' && value !== null) return fail();
    // `Number.isInteger` is false for a bigint, so the float 5 gives '5.0' and the integer 5 gives
    // '5'.
    return Number.isInteger(value) ? `${value}.0` : `${value}`;
  },
  'math.abs': (_, value) => (number(value) < 0 ? -(value as bigint | number) : value!),
  'math.ceil': whole(Math.ceil),
  'math.floor': whole(Math.floor),
  'math.round': whole(Math.round),
  'duration.value': (_, amount, unit) => new Duration(number(amount) * (MICROS.get(unit!) ?? fail())),
  'timestamp.value': (_, millis) => new Timestamp(number(millis) * 1000),
  'timestamp.date': (_, year, month, day) =>
    new Timestamp(Date.UTC(number(year), number(month) - 1, number(day)) * 1000),
};

/** Returns a function for the rules that reads a document, and fails if the document does not exist. */
const read =
  (method: 'get' | 'getAfter'): BuiltIn =>
  (run, path) =>
    run.document(path, method) ?? fail();

export const documentFunctions = new Map<string, BuiltIn>(
  Object.entries({
    ...common,
    get: read('get'),
    exists: (run, path) => run.document(path, 'exists') !== null,
    getAfter: read('getAfter'),
    existsAfter: (run, path) => run.document(path, 'existsAfter') !== null,
  }),
);

/** Rules for files call the document database `firestore`. */
export const fileFunctions = new Map<string, BuiltIn>(
  Object.entries({
    ...common,
    'firestore.get': read('get'),
    'firestore.exists': (run, path) => run.document(path, 'exists') !== null,
  }),
);
