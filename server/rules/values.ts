import type { Fields, Value } from '../documents/model';
import { formatFieldPath } from '../documents/values/field-paths';
import { microsOf } from '../documents/values/times';

/**
 * A value inside a rule. Integers are of type bigint, floats of type number, so that `is int`, `is float` and division
 * work as on the real service.
 */
export type RuleValue =
  | null
  | boolean
  | bigint
  | number
  | string
  | Timestamp
  | Duration
  | Bytes
  | GeoPoint
  | Path
  | RuleMap
  | RuleSet
  | Difference
  | PartlyKnownList
  | readonly RuleValue[];

export class Timestamp {
  constructor(readonly micros: number) {}
}

export class Duration {
  constructor(readonly micros: number) {}
}

export class Bytes {
  constructor(readonly base64: string) {}
}

export class GeoPoint {
  constructor(
    readonly latitude: number,
    readonly longitude: number,
  ) {}
}

export class Path {
  constructor(readonly segments: readonly string[]) {}
}

/** A set: no two of its values are equal. */
export class RuleSet {
  constructor(readonly values: readonly RuleValue[]) {}
}

export abstract class RuleMap {
  abstract get(name: string): RuleValue | undefined;
  abstract names(): string[];

  has(name: string): boolean {
    return this.get(name) !== undefined;
  }
}

/** A map that converts a value only when a rule reads it: most rules look at one field of many. */
export class LazyMap<T> extends RuleMap {
  constructor(
    private readonly source: Readonly<Record<string, T>>,
    private readonly convert: (value: T) => RuleValue,
  ) {
    super();
  }

  get(name: string): RuleValue | undefined {
    return this.has(name) ? this.convert(this.source[name]!) : undefined;
  }

  override has(name: string): boolean {
    return Object.hasOwn(this.source, name);
  }

  names(): string[] {
    return Object.keys(this.source);
  }
}

export const mapOf = (entries: Readonly<Record<string, RuleValue>>) => new LazyMap(entries, (value) => value);

/** The fields that are known from a query alone, by dotted path. Reading any other field fails. */
export class PartlyKnownMap extends RuleMap {
  constructor(
    private readonly known: ReadonlyMap<string, RuleValue>,
    private readonly above = '',
  ) {
    super();
  }

  get(name: string): RuleValue {
    const path = this.above + formatFieldPath([name]);
    const value = this.known.get(path);
    if (value !== undefined) return value;
    const holdsMore = [...this.known.keys()].some((field) => field.startsWith(`${path}.`));
    return holdsMore ? new PartlyKnownMap(this.known, `${path}.`) : fail();
  }

  names(): never {
    return fail();
  }
}

/** A list of which only one member is known: the one that a query looks for. */
export class PartlyKnownList {
  constructor(readonly member: RuleValue) {}
}

/** The differences between two maps: the result of `after.diff(before)` in the access rules. */
export class Difference {
  readonly added: string[] = [];
  readonly removed: string[] = [];
  readonly changed: string[] = [];
  readonly unchanged: string[] = [];

  constructor(after: RuleMap, before: RuleMap) {
    for (const name of after.names()) {
      const earlier = before.get(name);
      if (earlier === undefined) this.added.push(name);
      else if (equals(after.get(name)!, earlier)) this.unchanged.push(name);
      else this.changed.push(name);
    }
    for (const name of before.names()) if (!after.has(name)) this.removed.push(name);
  }
}

/** One object for all failures: creating an error with its stack each time would be slow. */
const FAILURE = new Error('The rule cannot be worked out.');

/** Stops evaluating an expression that has no valid result, for example because a field is missing. */
export function fail(): never {
  throw FAILURE;
}

/** Ignores the error that `fail` throws if an expression in the rules has no value. Rethrows all others. */
export function expectFailure(error: unknown) {
  if (error !== FAILURE) throw error;
}

export const fromFields = (fields: Fields): RuleMap => new LazyMap(fields, fromStored);

export function fromStored(value: Value): RuleValue {
  if ('stringValue' in value) return value.stringValue;
  if ('booleanValue' in value) return value.booleanValue;
  if ('integerValue' in value) return BigInt(value.integerValue);
  if ('doubleValue' in value) return Number(value.doubleValue);
  if ('timestampValue' in value) return new Timestamp(microsOf(value.timestampValue));
  if ('arrayValue' in value) return (value.arrayValue.values ?? []).map(fromStored);
  if ('mapValue' in value) return fromFields(value.mapValue.fields ?? {});
  if ('bytesValue' in value) return new Bytes(value.bytesValue);
  if ('referenceValue' in value) return new Path(value.referenceValue.split('/').slice(2));
  if ('geoPointValue' in value) {
    return new GeoPoint(value.geoPointValue.latitude ?? 0, value.geoPointValue.longitude ?? 0);
  }
  return null;
}

/** Converts a JSON value, such as a claim in a token, to a value for the access rules. */
export function fromJson(value: unknown): RuleValue {
  if (Array.isArray(value)) return value.map(fromJson);
  if (typeof value === 'object' && value !== null) return new LazyMap({ ...value }, fromJson);
  if (typeof value === 'number') return Number.isInteger(value) ? BigInt(value) : value;
  if (typeof value === 'string' || typeof value === 'boolean') return value;
  return null;
}

const TYPES = {
  bool: (value) => typeof value === 'boolean',
  int: (value) => typeof value === 'bigint',
  float: (value) => typeof value === 'number',
  number: (value) => typeof value === 'bigint' || typeof value === 'number',
  string: (value) => typeof value === 'string',
  list: (value) => Array.isArray(value) || value instanceof PartlyKnownList,
  map: (value) => value instanceof RuleMap,
  set: (value) => value instanceof RuleSet,
  path: (value) => value instanceof Path,
  timestamp: (value) => value instanceof Timestamp,
  duration: (value) => value instanceof Duration,
  bytes: (value) => value instanceof Bytes,
  latlng: (value) => value instanceof GeoPoint,
} satisfies Record<string, (value: RuleValue) => boolean>;

export type TypeName = keyof typeof TYPES;

export const isTypeName = (name: string): name is TypeName => Object.hasOwn(TYPES, name);

export const isOfType = (value: RuleValue, type: TypeName): boolean => TYPES[type](value);

export function equals(left: RuleValue, right: RuleValue): boolean {
  if (left === right) return true;
  if (isNumber(left) && isNumber(right)) return left <= right && left >= right;
  if (Array.isArray(left) && Array.isArray(right)) {
    return left.length === right.length && left.every((value, index) => equals(value, right[index]));
  }
  if (left instanceof RuleMap && right instanceof RuleMap) {
    const names = left.names();
    return (
      names.length === right.names().length &&
      names.every((name) => right.has(name) && equals(left.get(name)!, right.get(name)!))
    );
  }
  if (left instanceof RuleSet && right instanceof RuleSet) {
    return left.values.length === right.values.length && left.values.every(isAmong(right.values));
  }
  if (left instanceof Path && right instanceof Path)
    return left.segments.join('/') === right.segments.join('/');
  if (left instanceof Bytes && right instanceof Bytes) return left.base64 === right.base64;
  if (left instanceof GeoPoint && right instanceof GeoPoint) {
    return left.latitude === right.latitude && left.longitude === right.longitude;
  }
  if (left instanceof PartlyKnownList || right instanceof PartlyKnownList) return fail();
  return (
    isTime(left) && isTime(right) && left.constructor === right.constructor && left.micros === right.micros
  );
}

export function isBefore(left: RuleValue, right: RuleValue): boolean {
  if (isNumber(left) && isNumber(right)) return left < right;
  if (typeof left === 'string' && typeof right === 'string') return left < right;
  if (isTime(left) && isTime(right) && left.constructor === right.constructor)
    return left.micros < right.micros;
  return fail();
}

export const includes = (values: readonly RuleValue[], wanted: RuleValue): boolean =>
  values.some((value) => equals(value, wanted));

/** Drops repeated values. */
export function setOf(values: readonly RuleValue[]): RuleSet {
  const distinct = new Map<string, RuleValue>();
  for (const value of values) {
    const key = keyOf(value);
    if (!distinct.has(key)) distinct.set(key, value);
  }
  return new RuleSet([...distinct.values()]);
}

/**
 * Returns a function that tells whether the list `values` contains a value. It compares keys, which are the same for
 * equal values: comparing two lists of thousands value by value would take too long.
 */
export function isAmong(values: readonly RuleValue[]): (wanted: RuleValue) => boolean {
  const keys = new Set(values.map(keyOf));
  return (wanted) => keys.has(keyOf(wanted));
}

function keyOf(value: RuleValue): string {
  if (typeof value === 'string') return JSON.stringify(value);
  if (typeof value === 'number') return Number.isInteger(value) ? `${BigInt(value)}` : `${value}`;
  if (typeof value !== 'object' || value === null) return `${value}`;
  if (Array.isArray(value)) return `[${value.map(keyOf)}]`;
  if (value instanceof RuleMap)
    return `{${value
      .names()
      .sort()
      .map((name) => `${JSON.stringify(name)}:${keyOf(value.get(name)!)}`)}}`;
  if (value instanceof RuleSet) return `set ${value.values.map(keyOf).sort()}`;
  if (value instanceof PartlyKnownList || value instanceof Difference) return fail();
  return `${value.constructor.name} ${JSON.stringify(value)}`;
}

export const isNumber = (value: RuleValue): value is bigint | number =>
  typeof value === 'bigint' || typeof value === 'number';

export const isTime = (value: RuleValue): value is Timestamp | Duration =>
  value instanceof Timestamp || value instanceof Duration;
