import type { DocumentData, FirestoreDataConverter, Timestamp } from 'firebase/firestore';

/** What the fields of a record are meant to hold; a field that can do no harm needs no mention. */
export type Kinds<T> = { [Field in keyof T]?: (stored: unknown) => T[Field] };

/**
 * Reads the records of a place as they are meant to be. A stored record may hold anything, a number in place of a text
 * for one: it is settled here, once, so that one odd record never empties a screen.
 */
export const settled = <T extends object>(kinds: Kinds<T>): FirestoreDataConverter<T> =>
  readAs((stored) => settle(stored, kinds));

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

/** The same where a record always has one: it may be empty. */
export const asWords = (stored: unknown): string => asStory(stored) ?? '';

export function asNumber(stored: unknown): number | undefined {
  const number = typeof stored === 'string' ? Number.parseFloat(stored.replace(',', '.')) : stored;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** Epoch milliseconds, within what a date can say. */
export const asMoment = (stored: unknown): number | undefined =>
  Number.isFinite(new Date(asNumber(stored) ?? Number.NaN).getTime()) ? asNumber(stored) : undefined;

/** A calendar day, YYYY-MM-DD, also of one that was stored with an hour. */
export function asDay(stored: unknown): string | undefined {
  const [day] = /^\d{4}-\d\d-\d\d/.exec(asText(stored) ?? '') ?? [];
  return day && !Number.isNaN(Date.parse(day)) ? day : undefined;
}

/** Known by what it can do: the guests' page reads records before the package that has the type is there. */
export const asTime = (stored: unknown): Timestamp | undefined =>
  typeof (stored as Timestamp | null)?.toMillis === 'function' ? (stored as Timestamp) : undefined;

export const asTexts = (stored: unknown): string[] =>
  [stored].flat().filter((text): text is string => typeof text === 'string');

export const asMap = <T extends object>(stored: unknown): T | undefined =>
  typeof stored === 'object' && !Array.isArray(stored) ? (stored as T) : undefined;
