import type { DocumentData, FirestoreDataConverter } from 'firebase/firestore';

/** What the fields of a record are meant to hold; a field that can do no harm needs no mention. */
type Kinds<T> = { [Field in keyof T]?: (stored: unknown) => T[Field] };

/**
 * Reads the records of a place as they are meant to be. A stored record may hold anything, a number in place of a text
 * for one: it is settled here, once, so that one odd record never empties a screen.
 */
export const settled = <T extends object>(kinds: Kinds<T>): FirestoreDataConverter<T> => ({
  toFirestore: (record: object) => record,
  fromFirestore: (found) => settle(found.data(), kinds),
});

export function settle<T extends object>(stored: DocumentData, kinds: Kinds<T>): T {
  const known = Object.entries(kinds as Record<string, (stored: unknown) => unknown>);
  const mended = known.flatMap(([field, kind]) =>
    stored[field] == null ? [] : [[field, kind(stored[field])]],
  );
  return { ...stored, ...Object.fromEntries(mended) } as T;
}

export const asText = (stored: unknown): string | undefined =>
  typeof stored === 'string' || typeof stored === 'number' ? String(stored) : undefined;

export const asTexts = (stored: unknown): string[] =>
  [stored].flat().filter((text): text is string => typeof text === 'string');

export const asMap = <T extends object>(stored: unknown): T | undefined =>
  typeof stored === 'object' && !Array.isArray(stored) ? (stored as T) : undefined;
