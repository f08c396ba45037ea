import { getApp } from 'firebase/app';
import { Bytes, GeoPoint, getDocsFromCache, Timestamp, waitForPendingWrites } from 'firebase/firestore';
import { settings } from './cloud';
import { db, ownPlace } from './database';
import { type Selection, select } from './selection';
import { NoAnswer, pause, soon } from './silence';

export interface Row<T> {
  id: string;
  data: T;
}

/**
 * Reads many records once: a register, a report, all stores of the group. The package's caching client needs
 * seconds for thousands of records, its small sister client a fraction of one. Records written here a moment
 * ago are waited for; without a network the cache answers with what the caching client has read before.
 */
export async function readMany<T>(selection: Selection<T>): Promise<Row<T>[]> {
  if (navigator.onLine) await Promise.race([waitForPendingWrites(db), pause(1500)]);
  return readManyAtOnce(selection);
}

/**
 * The same without the wait, for a view that learns of new records in another way: while the caching client takes in
 * many records, it is late to say that it has nothing left to send.
 */
export async function readManyAtOnce<T>(selection: Selection<T>): Promise<Row<T>[]> {
  if (!navigator.onLine) return readManyKept(selection);
  try {
    return await fromServer<T>(selection);
  } catch (error) {
    if ((error as { code?: string }).code === 'unavailable') return readManyKept(selection);
    throw error;
  }
}

/**
 * `readMany` for what has to be complete, such as an archive or a print: what this device happens to remember would pass
 * for all there is. Without a network it fails.
 */
export async function readManyOnServer<T>(selection: Selection<T>): Promise<Row<T>[]> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  await Promise.race([waitForPendingWrites(db), pause(1500)]);
  return fromServer<T>(selection);
}

/** `readMany` for a screen that is about to open and would rather show what this device knows than wait. */
export const readManySoon = <T>(selection: Selection<T>): Promise<Row<T>[]> =>
  soon(readMany<T>(selection), () => readManyKept<T>(selection));

/** The records among them that this device remembers. */
export async function readManyKept<T>(selection: Selection<T>): Promise<Row<T>[]> {
  const results = await getDocsFromCache(select(selection));
  return results.docs.map((document) => ({ id: document.id, data: document.data() }));
}

let lite: Promise<Awaited<ReturnType<typeof openLite>>> | undefined;

async function openLite() {
  const client = await import('firebase/firestore/lite');
  return { client, database: client.initializeFirestore(getApp(), settings.own ? ownPlace() : {}) };
}

async function fromServer<T>(selection: Selection<T>): Promise<Row<T>[]> {
  lite ??= openLite();
  const { client, database } = await lite;
  const results = await client.getDocs(
    client.query(
      client.collection(database, selection.from.path),
      ...(selection.where ?? []).map(([field, operator, value]) => client.where(field, operator, value)),
      ...(selection.orderBy ?? []).map((order) => client.orderBy(...order)),
      ...(selection.limit ? [client.limit(selection.limit)] : []),
    ),
  );
  const { converter } = selection.from;
  return results.docs.map((document) => {
    const stored = asFullTypes(document.data()) as T;
    const data = converter ? converter.fromFirestore({ data: () => stored } as never) : stored;
    return { id: document.id, data };
  });

  /** The two clients have types of their own for times, places and bytes; the application knows one kind. */
  function asFullTypes(value: unknown): unknown {
    if (value instanceof client.Timestamp) return new Timestamp(value.seconds, value.nanoseconds);
    if (value instanceof client.GeoPoint) return new GeoPoint(value.latitude, value.longitude);
    if (value instanceof client.Bytes) return Bytes.fromUint8Array(value.toUint8Array());
    if (Array.isArray(value)) return value.map(asFullTypes);
    if (value && Object.getPrototypeOf(value) === Object.prototype)
      return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, asFullTypes(part)]));
    return value;
  }
}
