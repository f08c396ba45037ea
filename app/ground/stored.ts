import type { DocumentData, FirestoreDataConverter, Timestamp } from 'firebase/firestore';
import { dayIn, MIN_EPOCH_MS } from './days';
import { MAX_COUNT, typedCost, typedNumber, typedPrice } from './numbers';

/**
 * For each field of a record, the function that corrects its stored value. A field in which a wrong value does no harm
 * needs no function.
 */
export type Kinds<T> = { [Field in keyof T]?: (stored: unknown) => T[Field] };

/**
 * Returns a converter that corrects unexpected values, such as a number instead of a text: a single one could empty a
 * whole screen.
 */
export const settled = <T extends object>(
  kinds: Kinds<T>,
  ...[always]: Partial<T> extends T ? [] : [always: Always<T>]
): FirestoreDataConverter<T> =>
  readAs((stored) => {
    const record = settle<T>(stored, kinds);
    for (const field in always) Object.assign(record, { [field]: always[field](stored[field]) });
    return record;
  });

/**
 * The functions that read required fields. They also run if the field is missing, as in records from before it was
 * added. The compiler reports a missing function.
 */
type Always<T> = {
  [Field in keyof T as Partial<Pick<T, Field>> extends Pick<T, Field> ? never : Field]: (
    stored: unknown,
  ) => T[Field];
};

/** Returns a converter that reads the whole record with one function, for instance to fill in missing fields. */
export const readAs = <T extends object>(read: (stored: DocumentData) => T): FirestoreDataConverter<T> => ({
  toFirestore: (record: object) => record,
  fromFirestore: (found) => read(found.data()),
});

export function settle<T extends object>(stored: DocumentData, kinds: Kinds<T>): T {
  const record = { ...stored };
  for (const field of Object.keys(stored)) {
    if (stored[field] == null || !Object.hasOwn(kinds, field)) continue;
    const value = kinds[field as keyof T]!(stored[field]);
    // Remove an unreadable field: the record may be written back, and the database refuses `undefined`.
    if (value === undefined) delete record[field];
    else record[field] = value;
  }
  return record as T;
}

/** Converts a record inside a list or a map, field by field. Returns `undefined` if the stored value is no record. */
export function asEntry<T extends object>(stored: unknown, kinds: Kinds<T>): T | undefined {
  const entry = asMap(stored);
  return entry && settle<T>(entry, kinds);
}

/** Removes fields that are `null`, so that they count as missing. */
export function filled(stored: DocumentData): DocumentData {
  const fields: DocumentData = {};
  for (const field in stored) if (stored[field] !== null) fields[field] = stored[field];
  return fields;
}

/** Returns only the fields that have changed: colleagues may be changing the others. */
export const changesOf = <T extends object>(record: T, stored: Partial<T>) =>
  Object.fromEntries(
    Object.entries(record).filter(([field, value]) => stored[field as keyof T] !== value),
  ) as Partial<T>;

export const asText = (stored: unknown): string | undefined =>
  typeof stored === 'string' || typeof stored === 'number' ? String(stored) : undefined;

/** A short text, such as a name. It is cut off after 200 characters. */
export const asLine = (stored: unknown): string | undefined => asText(stored)?.slice(0, 200);

/** A long text, such as a note. The limit is far beyond what people type. */
export const asStory = (stored: unknown): string | undefined => asText(stored)?.slice(0, 20_000);

/**
 * For required text fields: `asName` for short texts, `asWords` for long ones. If the stored text is missing or
 * unreadable, they return an empty text.
 */
export const asName = (stored: unknown): string => asLine(stored) ?? '';
export const asWords = (stored: unknown): string => asStory(stored) ?? '';

/** Reads a stored boolean, also from 1, 0, "true", "false", "1" or "0". Anything else becomes `undefined`. */
export function asBoolean(stored: unknown): boolean | undefined {
  if (typeof stored === 'boolean') return stored;
  const word = asText(stored)?.trim().toLowerCase();
  return word === 'true' || word === '1' ? true : word === 'false' || word === '0' ? false : undefined;
}

/** A number that is only displayed: `undefined` if it cannot be read. */
export const asNumber = (stored: unknown): number | undefined => readable(stored, typedNumber);

/** Reads a number that is only displayed. Returns 0 if it is missing or cannot be read. */
export const asCount = (stored: unknown): number => asNumber(stored) ?? 0;

/** A number that decides something, such as a limit: `NaN` if it cannot be read, so that it never passes for 0. */
export const asMeasure = (stored: unknown): number | undefined => known(stored, typedNumber);

/**
 * An amount of money, such as "€ 1.250,00". `NaN` if it cannot be read, or is absurdly large: it would ruin every
 * total.
 */
export function asPrice(stored: unknown): number | undefined {
  const price = known(stored, typedPrice);
  return price !== undefined && Math.abs(price) > MAX_AMOUNT ? Number.NaN : price;
}
const MAX_AMOUNT = 1e9;

/** What the company pays per kilogram or piece. "1.250" is 1.25, and an unreadable text is `NaN`. */
export const asCost = (stored: unknown): number | undefined => known(stored, typedCost);

export const isUnknown = (number: number | null | undefined) => Number.isNaN(number);

type NumberReader = (text: string) => number | null;

function readable(stored: unknown, read: NumberReader): number | undefined {
  const number = typeof stored === 'string' ? read(stored) : stored;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

const known = (stored: unknown, read: NumberReader) =>
  isMissing(stored) ? undefined : (readable(stored, read) ?? Number.NaN);

const isMissing = (stored: unknown) => stored == null || (typeof stored === 'string' && !stored.trim());

/** A number of pieces or people: `undefined` if it cannot be read, or is impossibly large. */
export function asPieces(stored: unknown): number | undefined {
  const number = asNumber(stored);
  return number === undefined || number > MAX_COUNT ? undefined : Math.max(0, Math.trunc(number));
}

/** A time in epoch ms; `undefined` if it cannot be read, or is outside the range of a `Date`. */
export const asMoment = (stored: unknown): number | undefined =>
  Number.isFinite(new Date(asNumber(stored) ?? Number.NaN).getTime()) ? asNumber(stored) : undefined;

/** Epoch ms in a required field: 0 if the time is missing or cannot be read. */
export const asWhen = (stored: unknown): number => asMoment(stored) ?? 0;

/** The start of a duration, in epoch ms. `undefined` for a small number, which would make the duration decades long. */
export function asStartTime(stored: unknown): number | undefined {
  const moment = asMoment(stored);
  return moment !== undefined && moment >= MIN_EPOCH_MS ? moment : undefined;
}

/** A calendar day (`YYYY-MM-DD`) that is only displayed: `undefined` if it cannot be read. */
export const asDay = (stored: unknown): string | undefined => dayIn(stored) ?? undefined;

/**
 * Reads a day on which something depends, such as an expiry date. If the stored text is no date, returns the text
 * itself: check the result with `isDay`.
 */
export const asDeadline = (stored: unknown): string | undefined =>
  isMissing(stored) ? undefined : (dayIn(stored) ?? asText(stored)?.trim() ?? '?');

export const isDay = (text: string) => dayIn(text) === text;

/** Recognises a timestamp by its method, not its class: the guests' page reads records before the class is loaded. */
export const asTime = (stored: unknown): Timestamp | undefined =>
  typeof (stored as Timestamp | null)?.toMillis === 'function' ? (stored as Timestamp) : undefined;

/**
 * The entries of a list, or the values of a map. Any other value becomes the only entry, so that nothing is lost when
 * the list is written back.
 */
export function asList(stored: unknown): unknown[] {
  if (isMissing(stored)) return [];
  if (Array.isArray(stored)) return stored;
  return typeof stored === 'object' && !asTime(stored) ? Object.values(stored!) : [stored];
}

export const asTexts = (stored: unknown): string[] =>
  asList(stored).filter((text): text is string => typeof text === 'string');

/** Converts each entry of a list with `read`, and leaves out those for which it returns `undefined`. */
export const asEntries = <T>(stored: unknown, read: (entry: unknown) => T | undefined): T[] =>
  asList(stored)
    .map(read)
    .filter((entry) => entry !== undefined);

/** Returns the records in a list or a map. If the value is itself a record, returns a list with only this record. */
export function asRecords<T extends object>(stored: unknown): T[] {
  const values = Object.values(asMap(stored) ?? {});
  const isOne = values.length > 0 && !values.some((value) => asMap(value));
  return asEntries(isOne ? [stored] : stored, asMap<T>);
}

/** Thrown instead of changing a stored number that cannot be read: the change would overwrite it. */
export class Unreadable extends Error {}

/**
 * Under this key, a list entry holds the function that converts it back for storing. As a symbol, the key is copied
 * with the entry, but never stored.
 */
const AS_STORED = Symbol('as it is stored');

/** For each field that contains a list, the function that reads its entries. */
type Lists = Record<string, (entry: unknown) => unknown>;

/**
 * Returns a record, and a function that converts it back after changes. Unchanged fields are stored exactly as they
 * were, even if they cannot be read.
 */
export function changeableRecord<T extends object>(stored: object, read: T, lists: Lists = {}) {
  const fields = stored as DocumentData;
  const inner = new Map(
    Object.keys(lists)
      .filter((field) => read[field as keyof T] !== undefined)
      .map((field) => [field, changeable(fields[field], lists[field]!)]),
  );
  const record = { ...read } as T & DocumentData;
  for (const [field, { entries }] of inner) Object.assign(record, { [field]: entries });
  const storedAs = (after: T): DocumentData => {
    const isLeft = (field: string) => Object.hasOwn(after, field) || !Object.hasOwn(record, field);
    const isChanged = ([field, value]: [string, unknown]) => !Object.is(value, record[field]);
    const changed = Object.entries(after)
      .filter(isChanged)
      .map(([field, value]) => [
        field,
        Array.isArray(value) ? (inner.get(field)?.storedAs(value) ?? value) : value,
      ]);
    return {
      ...Object.fromEntries(Object.entries(fields).filter(([field]) => isLeft(field))),
      ...Object.fromEntries(changed),
    };
  };
  return { record: record as T, storedAs };
}

/**
 * Returns the entries of a list, and a function that converts them back after changes. Unreadable entries keep their
 * place, and unchanged ones are stored exactly as they were.
 */
export function changeable<T>(stored: unknown, read: (entry: unknown) => T | undefined, lists?: Lists) {
  const list = asList(stored);
  const known = list.map((original) => withOrigin(original, read(original), lists));
  const originals = new Map(known.map((entry, place) => [entry, list[place]]));
  const entries = known.filter((entry) => entry !== undefined);
  const isUntouched = (after: T[]) =>
    after.length === entries.length && after.every((entry, place) => entry === entries[place]);
  const storedAs = (after: T[]): unknown => {
    if (isUntouched(after)) return stored ?? [];
    const all = after.map((entry) => (originals.has(entry) ? originals.get(entry) : writtenBack(entry)));
    for (const [place, entry] of known.entries()) if (entry === undefined) all.splice(place, 0, list[place]);
    return all;
  };
  return { entries, storedAs };
}

function withOrigin<T>(original: unknown, entry: T, lists?: Lists): T {
  if (!asMap(original) || !asMap(entry)) return entry;
  const { record, storedAs } = changeableRecord(original as object, entry as object, lists);
  return { ...record, [AS_STORED]: storedAs } as T;
}

const writtenBack = (entry: unknown) =>
  asMap<{ [AS_STORED]?: (after: unknown) => unknown }>(entry)?.[AS_STORED]?.(entry) ?? entry;

export const asMap = <T extends object>(stored: unknown): T | undefined =>
  typeof stored === 'object' && stored && !Array.isArray(stored) ? (stored as T) : undefined;

/**
 * Converts each value of a map with `read`, and leaves out those for which it returns `undefined`. A list is an older
 * format, and counts as empty.
 */
export const asMapOf = <T>(stored: unknown, read: (entry: unknown) => T | undefined): Record<string, T> =>
  Object.fromEntries(
    Object.entries(asMap(stored) ?? {}).flatMap(([name, value]) => {
      const entry = read(value);
      return entry === undefined || name in {} ? [] : [[name, entry]];
    }),
  );
