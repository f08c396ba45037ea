import type { DocumentData, FirestoreDataConverter, Timestamp } from 'firebase/firestore';
import { dayIn, FIRST_MILLISECOND } from './days';
import { MOST_COUNTED, typedCost, typedNumber, typedPrice } from './numbers';

/** What the fields of a record are meant to hold; a field that can do no harm needs no mention. */
export type Kinds<T> = { [Field in keyof T]?: (stored: unknown) => T[Field] };

/**
 * Reads the records of a place as they are meant to be. A stored record may hold anything, a number in place of a text
 * for one: it is settled here, once, so that one odd record never empties a screen.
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
 * The fields without which no record is whole. Older ones lack each field that is added: so these readers are asked also
 * where nothing is stored, and the compiler misses the one that was forgotten.
 */
type Always<T> = {
  [Field in keyof T as Partial<Pick<T, Field>> extends Pick<T, Field> ? never : Field]: (
    stored: unknown,
  ) => T[Field];
};

/** The same where a record gets more than that from its reader: what it lacks, for instance. */
export const readAs = <T extends object>(read: (stored: DocumentData) => T): FirestoreDataConverter<T> => ({
  toFirestore: (record: object) => record,
  fromFirestore: (found) => read(found.data()),
});

export function settle<T extends object>(stored: DocumentData, kinds: Kinds<T>): T {
  const record = { ...stored };
  for (const field of Object.keys(stored)) {
    if (stored[field] == null || !Object.hasOwn(kinds, field)) continue;
    const value = kinds[field as keyof T]!(stored[field]);
    // What makes no sense is missing: the record may be written back, and the database refuses `undefined`.
    if (value === undefined) delete record[field];
    else record[field] = value;
  }
  return record as T;
}

/** The same of a record that lies in a list or a map. Where something else stands there, it is none. */
export function asEntry<T extends object>(stored: unknown, kinds: Kinds<T>): T | undefined {
  const entry = asMap(stored);
  return entry && settle<T>(entry, kinds);
}

/** A stored record without what somebody has left empty: many keep `null` there, others have no such field. */
export function filled(stored: DocumentData): DocumentData {
  const fields: DocumentData = {};
  for (const field in stored) if (stored[field] !== null) fields[field] = stored[field];
  return fields;
}

/** Where a record differs from a stored one. Nothing else is written: the rest is for whoever else is at work. */
export const changesOf = <T extends object>(record: T, stored: Partial<T>) =>
  Object.fromEntries(
    Object.entries(record).filter(([field, value]) => stored[field as keyof T] !== value),
  ) as Partial<T>;

export const asText = (stored: unknown): string | undefined =>
  typeof stored === 'string' || typeof stored === 'number' ? String(stored) : undefined;

/** A short text: a name, an outcome. One that is longer than that keeps its beginning. */
export const asLine = (stored: unknown): string | undefined => asText(stored)?.slice(0, 200);

/** What somebody tells at length: a note, a reason. Nothing that a person writes is cut. */
export const asStory = (stored: unknown): string | undefined => asText(stored)?.slice(0, 20_000);

/** Both where a record always has them: they may be empty. */
export const asName = (stored: unknown): string => asLine(stored) ?? '';
export const asWords = (stored: unknown): string => asStory(stored) ?? '';

/**
 * Whether something holds. Others may have stored the word or a digit: "false" is no. What says neither is missing, and the
 * record's own rule for that counts.
 */
export function asTruth(stored: unknown): boolean | undefined {
  if (typeof stored === 'boolean') return stored;
  const word = asText(stored)?.trim().toLowerCase();
  return word === 'true' || word === '1' ? true : word === 'false' || word === '0' ? false : undefined;
}

/** A number that is only shown: one that cannot be read is left out. */
export const asNumber = (stored: unknown): number | undefined => readable(stored, typedNumber);

/** The same where a record always has one. */
export const asCount = (stored: unknown): number => asNumber(stored) ?? 0;

/**
 * A number on which something depends: a limit, a stock. Where something stands that nobody can read, it is unknown:
 * `NaN`, which no comparison finds in order and no sum takes for nothing. Ask with `isUnknown`.
 */
export const asMeasure = (stored: unknown): number | undefined => known(stored, typedNumber);

/** The same of an amount of money: "€ 1.250,00". One without end is none: every sum with it would be lost. */
export function asPrice(stored: unknown): number | undefined {
  const price = known(stored, typedPrice);
  return price !== undefined && Math.abs(price) > MOST_MONEY ? Number.NaN : price;
}
const MOST_MONEY = 1e9;

/** The same of what a kilogram or a piece costs the company: there "1.250" is 1.25. */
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

/** How many pieces or people there are. What nobody can have counted is left out. */
export function asPieces(stored: unknown): number | undefined {
  const number = asNumber(stored);
  return number === undefined || number > MOST_COUNTED ? undefined : Math.max(0, Math.trunc(number));
}

/** Epoch milliseconds, within what a date can say. */
export const asMoment = (stored: unknown): number | undefined =>
  Number.isFinite(new Date(asNumber(stored) ?? Number.NaN).getTime()) ? asNumber(stored) : undefined;

/** The same where a record always has one; 0 where it does not say when. */
export const asWhen = (stored: unknown): number => asMoment(stored) ?? 0;

/** The same where time is counted from then on: nobody has kept anything since the year 1970. */
export function asBeginning(stored: unknown): number | undefined {
  const moment = asMoment(stored);
  return moment !== undefined && moment >= FIRST_MILLISECOND ? moment : undefined;
}

/** A calendar day, YYYY-MM-DD, that is only shown: one that cannot be read is left out. */
export const asDay = (stored: unknown): string | undefined => dayIn(stored) ?? undefined;

/**
 * A day on which something depends, such as the end of a paper. What stands there and is no day stays as it is, for
 * whoever can make sense of it: ask with `isDay`.
 */
export const asDeadline = (stored: unknown): string | undefined =>
  isMissing(stored) ? undefined : (dayIn(stored) ?? asText(stored)?.trim() ?? '?');

export const isDay = (text: string) => dayIn(text) === text;

/** Known by what it can do: the guests' page reads records before the package that has the type is there. */
export const asTime = (stored: unknown): Timestamp | undefined =>
  typeof (stored as Timestamp | null)?.toMillis === 'function' ? (stored as Timestamp) : undefined;

/**
 * A list, also one that was stored as a map: its values, in their order. What is missing is an empty list, and what is none
 * at all its only entry: nothing is lost when the list is written back.
 */
export function asList(stored: unknown): unknown[] {
  if (isMissing(stored)) return [];
  if (Array.isArray(stored)) return stored;
  return typeof stored === 'object' && !asTime(stored) ? Object.values(stored!) : [stored];
}

export const asTexts = (stored: unknown): string[] =>
  asList(stored).filter((text): text is string => typeof text === 'string');

/** The entries of a list that can be read. */
export const asEntries = <T>(stored: unknown, read: (entry: unknown) => T | undefined): T[] =>
  asList(stored)
    .map(read)
    .filter((entry) => entry !== undefined);

/** The same of entries that are records themselves. A single one may stand there without a list around it. */
export function asRecords<T extends object>(stored: unknown): T[] {
  const values = Object.values(asMap(stored) ?? {});
  const isOne = values.length > 0 && !values.some((value) => asMap(value));
  return asEntries(isOne ? [stored] : stored, asMap<T>);
}

/** Why something is not changed: nobody can read the number that stands there, and the change would write over it. */
export class Unreadable extends Error {}

/** How a record is written back. It goes with the record through all changes, and is never stored itself. */
const AS_STORED = Symbol('as it is stored');

/** How the entries of the lists that a record holds are read, by field. */
type Lists = Record<string, (entry: unknown) => unknown>;

/**
 * A stored record as it was read, and how it is stored after a change: what the change has left alone stays exactly as it
 * was, whether it can be read or not.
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
 * The entries of a list that can be read, and how the list is stored after they were changed: those that cannot be read stay
 * at their place, and what the change hands on untouched stays exactly as it was, in an entry as in the list.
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

/** What can be read of a map, by its names. A list in its place is an older form, and counts as empty. */
export const asMapOf = <T>(stored: unknown, read: (entry: unknown) => T | undefined): Record<string, T> =>
  Object.fromEntries(
    Object.entries(asMap(stored) ?? {}).flatMap(([name, value]) => {
      const entry = read(value);
      return entry === undefined || name in {} ? [] : [[name, entry]];
    }),
  );
