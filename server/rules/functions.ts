import type { Run } from './run';
import { Duration, fail, isNumber, type RuleValue, Timestamp } from './values';

export type BuiltIn = (run: Run, ...values: RuleValue[]) => RuleValue;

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

const common: Record<string, BuiltIn> = {
  'duration.value': (_, amount, unit) => new Duration(number(amount) * (MICROS.get(unit!) ?? fail())),
  'timestamp.value': (_, millis) => new Timestamp(number(millis) * 1000),
  'timestamp.date': (_, year, month, day) =>
    new Timestamp(Date.UTC(number(year), number(month) - 1, number(day)) * 1000),
};

export const documentFunctions = new Map<string, BuiltIn>(
  Object.entries({
    ...common,
    get: (run, path) => run.document(path, 'get'),
    exists: (run, path) => run.document(path, 'exists') !== null,
    getAfter: (run, path) => run.document(path, 'getAfter'),
    existsAfter: (run, path) => run.document(path, 'existsAfter') !== null,
  }),
);

/** Rules for files ask the document database under its own name. */
export const fileFunctions = new Map<string, BuiltIn>(
  Object.entries({
    ...common,
    'firestore.get': (run, path) => run.document(path, 'get'),
    'firestore.exists': (run, path) => run.document(path, 'exists') !== null,
  }),
);
