import { Refusal, shown } from '../../refusal';
import type { Fields, Value } from '../model';
import { validFieldName } from './field-paths';
import { documentPathOf, hasLoneSurrogate } from './names';
import { readTime } from './times';

const MAX_NESTING = 20;

/**
 * Validates the fields from a client and brings each value into the one form that is stored, so that all later code can
 * rely on it.
 */
export function readFields(input: unknown, depth = 0): Fields {
  if (depth > MAX_NESTING) throw malformed(`Maps and lists can be nested ${MAX_NESTING} deep at most.`);
  const fields: Fields = {};
  for (const [name, value] of Object.entries(asObject(input ?? {}))) {
    fields[validFieldName(name)] = readValue(value, depth);
  }
  return fields;
}

export function readValue(input: unknown, depth = 0): Value {
  const entries = Object.entries(asObject(input));
  const [type, content] = entries[0] ?? [];
  if (entries.length !== 1) throw malformed('A value has exactly one type.');

  switch (type) {
    case 'nullValue':
      return { nullValue: null };
    case 'booleanValue':
      if (typeof content !== 'boolean') break;
      return { booleanValue: content };
    case 'integerValue':
      if (!isInteger(content)) break;
      return { integerValue: String(content) };
    case 'doubleValue':
      return { doubleValue: readDouble(content) };
    case 'timestampValue':
      return { timestampValue: readTime(content) };
    case 'stringValue':
      if (typeof content !== 'string') break;
      return { stringValue: hasLoneSurrogate(content) ? Buffer.from(content).toString() : content };
    case 'bytesValue':
      if (typeof content !== 'string' || !/^[\w+/-]*={0,2}$/.test(content)) break;
      return { bytesValue: Buffer.from(content, 'base64').toString('base64') };
    case 'referenceValue':
      documentPathOf(content);
      return { referenceValue: String(content) };
    case 'geoPointValue':
      return { geoPointValue: readGeoPoint(asObject(content)) };
    case 'arrayValue': {
      const values = readList(asObject(content).values, depth + 1);
      if (values.some((item) => 'arrayValue' in item)) throw malformed('A list cannot hold another list.');
      return { arrayValue: { values } };
    }
    case 'mapValue':
      return { mapValue: { fields: readFields(asObject(content).fields, depth + 1) } };
  }
  throw malformed(`Not a valid value: ${shown(type)}`);
}

export function readList(input: unknown, depth = 0): Value[] {
  if (depth > MAX_NESTING) throw malformed(`Maps and lists can be nested ${MAX_NESTING} deep at most.`);
  return asArray(input).map((item) => readValue(item, depth));
}

/** Throws if the input is not an object. */
export function asObject(input: unknown): Record<string, unknown> {
  if (typeof input === 'object' && input !== null && !Array.isArray(input))
    return input as Record<string, unknown>;
  throw malformed('An object was expected.');
}

export function asArray(input: unknown = []): unknown[] {
  if (Array.isArray(input)) return input;
  throw malformed('A list was expected.');
}

export function asText(input: unknown): string {
  if (typeof input === 'string') return input;
  throw malformed('A text was expected.');
}

const malformed = (message: string) => new Refusal('INVALID_ARGUMENT', message);

const isInteger = (input: unknown): boolean =>
  (typeof input === 'string' || typeof input === 'number') &&
  /^-?\d{1,19}$/.test(String(input)) &&
  BigInt.asIntN(64, BigInt(String(input))) === BigInt(String(input));

function readDouble(input: unknown): number | 'NaN' | 'Infinity' | '-Infinity' {
  if (input === 'NaN' || input === 'Infinity' || input === '-Infinity') return input;
  const number = typeof input === 'string' && input.trim() ? Number(input) : input;
  if (typeof number !== 'number' || !Number.isFinite(number)) throw malformed('Not a valid number.');
  return number;
}

function readGeoPoint({ latitude = 0, longitude = 0 }: Record<string, unknown>) {
  const within = (degrees: unknown, limit: number): degrees is number =>
    typeof degrees === 'number' && Math.abs(degrees) <= limit;
  if (!within(latitude, 90) || !within(longitude, 180)) throw malformed('Not a place on earth.');
  return { latitude, longitude };
}
