import type { Fields, Value } from '../model';
import { pathOf } from './names';

/**
 * A value as bytes, which sort like the values themselves. Filters, cursors and indexes all compare these keys, so that
 * they never disagree. Integers beyond 2^53 are rounded.
 *
 * No key is the beginning of another one. So several keys can be joined, and still sort correctly.
 */
export type Key = Buffer;

/** The first byte of a sort key. It stands for the value's type, and so decides the order of different types. */
const TYPE = {
  null: 1,
  boolean: 2,
  number: 3,
  timestamp: 4,
  text: 5,
  bytes: 6,
  reference: 7,
  geoPoint: 8,
  array: 9,
  map: 10,
} as const;

/** The byte that ends a path, an array or a map in a sort key. It sorts before everything that could follow there. */
const END = Buffer.of(0);

export function keyOf(value: Value): Key {
  if ('nullValue' in value) return Buffer.of(TYPE.null);
  if ('booleanValue' in value) return Buffer.of(TYPE.boolean, value.booleanValue ? 1 : 0);
  if ('integerValue' in value) return numberKey(Number(value.integerValue));
  if ('doubleValue' in value) return numberKey(Number(value.doubleValue));
  if ('timestampValue' in value) return typed(TYPE.timestamp, [Buffer.from(value.timestampValue, 'latin1')]);
  if ('stringValue' in value && value.stringValue.length < LONG_TEXT) return keyOfText(value.stringValue);
  if ('referenceValue' in value) return pathKey(pathOf(value.referenceValue));
  if ('geoPointValue' in value) {
    const { latitude = 0, longitude = 0 } = value.geoPointValue;
    return typed(TYPE.geoPoint, [numberKey(latitude), numberKey(longitude)]);
  }
  let key = longKeys.get(value);
  if (!key) {
    key = longKeyOf(value);
    longKeys.set(value, key);
  }
  return key;
}

/** Minimum length of a text whose sort key is cached, in characters. */
const LONG_TEXT = 200;

/** Cached keys of long texts, bytes, arrays and maps: queries may compare the same value hundreds of times. */
const longKeys = new WeakMap<Value, Key>();

type LongValue = Extract<
  Value,
  { stringValue: string } | { bytesValue: string } | { arrayValue: object } | { mapValue: object }
>;

function longKeyOf(value: LongValue): Key {
  if ('stringValue' in value) return keyOfText(value.stringValue);
  if ('bytesValue' in value) {
    const bytes = Buffer.from(value.bytesValue, 'base64').toString('latin1');
    return typed(TYPE.bytes, [Buffer.from(terminated(bytes), 'latin1')]);
  }
  return 'arrayValue' in value
    ? typed(TYPE.array, [...(value.arrayValue.values ?? []).map(keyOf), END])
    : typed(TYPE.map, [...mapKey(value.mapValue.fields ?? {}), END]);
}

const keyOfText = (text: string): Key => typed(TYPE.text, [textKey(text)]);

export const typeOf = (key: Key): number => key[0]!;

/** Returns the sort key of a document's path. A reference to this document has the same key. */
export const pathKey = (path: string): Key => typed(TYPE.reference, [...path.split('/').map(textKey), END]);

/** Inverts a sort key, for descending order. */
export const descending = (key: Key): Key => Buffer.from(key.map((byte) => 255 - byte));

const typed = (type: number, parts: Buffer[]): Key => Buffer.concat([Buffer.of(type), ...parts]);

/**
 * Key of a number. The bits of a double sort like its value once the sign bit is flipped or, if it is negative, all
 * bits.
 */
function numberKey(number: number): Key {
  const key = Buffer.alloc(9);
  key[0] = TYPE.number;
  if (Number.isNaN(number)) return key;
  key.writeDoubleBE(number + 0, 1);
  if (key[1]! < 128) key[1]! += 128;
  else for (let at = 1; at < 9; at++) key[at] = 255 - key[at]!;
  return key;
}

const textKey = (text: string): Key => Buffer.from(terminated(text));

/** Ends a text with a zero, and escapes zeros inside the text. This keeps the sort order. */
const terminated = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these two are escaped
  `${text.replace(/[\0\x01]/g, (low) => (low === '\0' ? '\x01\x01' : '\x01\x02'))}\0`;

function mapKey(fields: Fields): Key[] {
  return Object.entries(fields)
    .map(([name, value]) => ({ name: typed(TYPE.text, [textKey(name)]), value }))
    .sort((a, b) => Buffer.compare(a.name, b.name))
    .flatMap(({ name, value }) => [name, keyOf(value)]);
}
