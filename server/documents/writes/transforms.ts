import { Refusal } from '../../refusal';
import type { Micros, Value } from '../model';
import { parseFieldPath } from '../values/field-paths';
import { add, isNumber, numberIn } from '../values/numbers';
import { keyOf } from '../values/order';
import { asObject, readList, readValue } from '../values/parse-value';
import { timeText } from '../values/times';

/** A change of one field that depends on its present value, or on the time. */
export interface Transform {
  field: string[];
  apply: (present: Value | undefined, now: Micros) => Value;
  /** Whether the field is a list. The new value of a list is not sent back to the page. */
  isList: boolean;
}

export function parseTransform(input: unknown): Transform {
  const { fieldPath, ...change } = asObject(input);
  const [[kind, operand] = [], ...others] = Object.entries(change);
  const field = parseFieldPath(fieldPath);
  if (others.length === 0) {
    switch (kind) {
      case 'setToServerValue':
        if (operand !== 'REQUEST_TIME') break;
        return {
          field,
          isList: false,
          apply: (_, now) => ({ timestampValue: timeText(now) }),
        };
      case 'increment':
        return numeric(field, readValue(operand), add);
      case 'maximum':
        return numeric(field, readValue(operand), (present, given) => furthest(present, given, 1));
      case 'minimum':
        return numeric(field, readValue(operand), (present, given) => furthest(present, given, -1));
      case 'appendMissingElements':
        return list(field, readList(asObject(operand).values), withMissing);
      case 'removeAllFromArray':
        return list(field, readList(asObject(operand).values), without);
    }
  }
  throw new Refusal('INVALID_ARGUMENT', 'Not a valid transform.');
}

/** Changes a number in a field. If the field holds no number yet, it gets the given one. */
function numeric(field: string[], given: Value, combine: (present: Value, given: Value) => Value): Transform {
  if (!isNumber(given)) throw new Refusal('INVALID_ARGUMENT', 'A number was expected.');
  return {
    field,
    isList: false,
    apply: (present) => (isNumber(present) ? combine(present, given) : given),
  };
}

function list(
  field: string[],
  given: Value[],
  combine: (items: Value[], given: Value[]) => Value[],
): Transform {
  return {
    field,
    isList: true,
    apply: (present) => {
      const items = present && 'arrayValue' in present ? (present.arrayValue.values ?? []) : [];
      return { arrayValue: { values: combine(items, given) } };
    },
  };
}

/**
 * Returns the larger number or, if `direction` is -1, the smaller one. If both are equal, returns `present`. If either
 * is NaN, returns NaN.
 */
function furthest(present: Value, given: Value, direction: 1 | -1): Value {
  if (Number.isNaN(numberIn(present)) || Number.isNaN(numberIn(given))) return { doubleValue: 'NaN' };
  return (numberIn(given) - numberIn(present)) * direction > 0 ? given : present;
}

const without = (items: Value[], given: Value[]): Value[] => {
  const removed = new Set(given.map(fingerprint));
  return items.filter((item) => !removed.has(fingerprint(item)));
};

/** Adds the given items that the list lacks. If several of them are equal, adds only one. */
const withMissing = (items: Value[], given: Value[]): Value[] => {
  const missing = new Map(given.map((item) => [fingerprint(item), item]));
  for (const item of items) missing.delete(fingerprint(item));
  return [...items, ...missing.values()];
};

const fingerprints = new WeakMap<Value, string>();

/** Returns the same text for equal values. Cached, as one commit may compare a long list repeatedly. */
function fingerprint(value: Value): string {
  const known = fingerprints.get(value) ?? keyOf(value).toString('latin1');
  fingerprints.set(value, known);
  return known;
}
