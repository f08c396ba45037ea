import { getApp } from 'firebase/app';
import {
  Bytes,
  type DocumentData,
  type DocumentReference,
  type FirestoreDataConverter,
  GeoPoint,
  getDocsFromCache,
  Timestamp,
} from 'firebase/firestore';
import { settings } from './cloud';
import { type Selection, select } from './selection';
import { ownPlace } from './settings';
import { inTime, NoAnswer } from './timeouts';
import { inBatches, MAX_BATCH_SIZE, writesAreSent } from './writing';

export interface Row<T> {
  id: string;
  data: T;
}

/** A record with its path and the time of its last change on the server. */
export interface ServerRow<T> extends Row<T> {
  path: string;
  changed: Timestamp;
}

interface Answer<T> {
  rows: ServerRow<T>[];
  /**
   * The time from which a listener has to continue, so that it misses no change. `undefined` if no records were found.
   */
  asOf?: Timestamp;
}

/**
 * Reads thousands of records once, as for a chart. It uses the lite client, which has no cache: the caching client
 * would need seconds to store them. If the server does not answer, returns what the cache has.
 */
export const readMany = <T>(selection: Selection<T>): Promise<Row<T>[]> =>
  readManyOnServer(selection).catch((error) => {
    if (error instanceof NoAnswer) return readFromCache(selection);
    throw error;
  });

/**
 * Reads thousands of records that must be complete, as for an archive. Fails without a network, since the cache may
 * lack some.
 */
export const readManyOnServer = async <T>(selection: Selection<T>): Promise<ServerRow<T>[]> =>
  (await readAsOf(selection)).rows;

/** Like `readManyOnServer`, but also returns the time from which a listener can continue. */
export async function readAsOf<T>(selection: Selection<T>): Promise<Answer<T>> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  await writesAreSent();
  return fromServer<T>(selection);
}

async function readFromCache<T>(selection: Selection<T>): Promise<Row<T>[]> {
  const results = await getDocsFromCache(select(selection));
  return results.docs.map((document) => ({ id: document.id, data: document.data() }));
}

type Lite = typeof import('firebase/firestore/lite');
type Firestore = import('firebase/firestore/lite').Firestore;
type QueryConstraint = import('firebase/firestore/lite').QueryConstraint;
type QueryDocumentSnapshot = import('firebase/firestore/lite').QueryDocumentSnapshot;

let lite: Promise<Awaited<ReturnType<typeof openLite>>> | undefined;
const liteClient = () => {
  lite ??= openLite();
  // If the module could not be downloaded, the next call tries again.
  lite.catch(() => {
    lite = undefined;
  });
  return lite;
};

async function openLite() {
  const client = await import('firebase/firestore/lite');
  return { client, database: client.initializeFirestore(getApp(), settings.own ? ownPlace() : {}) };
}

/**
 * Timeout for reading many records, in ms. A slow connection needs time for a month of records, but a button must not
 * stay busy for ever.
 */
const READ_TIMEOUT = 45_000;
const withReadTimeout = <T>(answer: Promise<T>) =>
  inTime(answer.catch(rethrowNetworkError), 'nothing changed', READ_TIMEOUT);

/** The lite client's error codes for a lost network. The last one occurs when the client renews its access token. */
const NETWORK_ERRORS = ['unknown', 'unavailable', 'auth/network-request-failed'];

function rethrowNetworkError(error: { code?: string }): never {
  throw NETWORK_ERRORS.includes(error.code ?? '') ? new NoAnswer('nothing changed') : error;
}

/**
 * Maximum number of records per request, when a result is too large for one answer. No record is larger than 1 MB, so
 * this many always fit.
 */
const PAGE_SIZE = 90;

async function fromServer<T>(selection: Selection<T>): Promise<Answer<T>> {
  const { client, database } = await liteClient();
  const question = queryOf(client, database, selection);
  const ask = async (...further: QueryConstraint[]): Promise<QueryDocumentSnapshot[]> =>
    (await withReadTimeout(client.getDocs(client.query(question, ...further)))).docs;
  const asRow = (found: QueryDocumentSnapshot): ServerRow<T> => ({
    id: found.id,
    path: found.ref.path,
    data: asRecord(client, found.data(), selection.from.converter),
    changed: changeTimeOf(found),
  });
  try {
    const rows = (await ask()).map(asRow);
    return { rows, asOf: latestChange(rows) };
  } catch (error) {
    const isTooMuch = (error as { code?: string }).code === 'resource-exhausted';
    const isSlow = async () =>
      error instanceof NoAnswer && (await inTime(ask(client.limit(1))).then(Boolean, () => false));
    if (!isTooMuch && !(await isSlow())) throw error;
  }
  // Records with photos can be too much for one answer, or too slow for the timeout: read them in several requests.
  const rows: ServerRow<T>[] = [];
  const wanted = selection.limit ?? Number.POSITIVE_INFINITY;
  for (let after: QueryConstraint[] = []; ; ) {
    const size = Math.min(PAGE_SIZE, wanted - rows.length);
    const page = size > 0 ? await ask(...after, client.limit(size)) : [];
    for (const found of page) rows.push(asRow(found));
    // Use the time of the first request: its records may have changed while the later requests were running.
    if (page.length < PAGE_SIZE) return { rows, asOf: latestChange(rows.slice(0, PAGE_SIZE)) };
    after = [client.startAfter(page.at(-1))];
  }
}

/** The lite client knows when a record was last changed, but only in a private field. */
const changeTimeOf = (found: QueryDocumentSnapshot) =>
  (
    found as unknown as { _document: { version: { toTimestamp(): Timestamp } } }
  )._document.version.toTimestamp();

export const laterOf = (one: Timestamp, other: Timestamp) =>
  (one.seconds - other.seconds || one.nanoseconds - other.nanoseconds) < 0 ? other : one;

const latestChange = (rows: ServerRow<unknown>[]) =>
  rows.length ? rows.map(({ changed }) => changed).reduce(laterOf) : undefined;

const queryOf = <T>(
  client: Lite,
  database: Firestore,
  { from, everywhere, places, where = [], orderBy = [], limit }: Selection<T>,
) =>
  client.query(
    everywhere ? client.collectionGroup(database, from.id) : client.collection(database, from.path),
    ...where.map(([field, operator, value]) => client.where(field, operator, value)),
    ...(places ? [client.where(client.documentId(), 'in', places)] : []),
    ...orderBy.map((order) => client.orderBy(...order)),
    ...(limit ? [client.limit(limit)] : []),
  );

/**
 * Reads one record with the lite client, since the caching client may be busy with thousands of others. Fails without a
 * network.
 */
export async function readWithoutCache<T>(record: DocumentReference<T>): Promise<T | undefined> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  const { client, database } = await liteClient();
  const found = (await withReadTimeout(client.getDoc(client.doc(database, record.path)))).data();
  return found && asRecord(client, found, record.converter);
}

/** Counts the records on the server, without downloading them. */
export async function countOnServer<T>(selection: Selection<T>): Promise<number> {
  const { client, database } = await liteClient();
  const answer = client.getCount(queryOf(client, database, selection));
  return (await withReadTimeout(answer)).data().count;
}

/**
 * Maximum number of records per request when deleting. They arrive with their photos: more could be too much for one
 * answer.
 */
const DELETE_PAGE_SIZE = 4 * MAX_BATCH_SIZE;

/** How many commits are sent in parallel. More of them would delay the writes of other users. */
const PARALLEL_COMMITS = 2;

/**
 * Deletes the selected records on the server, and reports the size of each batch to `tell`. Fails without a network.
 * After an interruption, the same call deletes the rest.
 */
export async function deleteManyOnServer<T>(
  selection: Selection<T>,
  tell: (deleted: number) => void = () => {},
): Promise<number> {
  const { client, database } = await liteClient();
  let count = 0;
  for (;;) {
    const limit = Math.min(DELETE_PAGE_SIZE, (selection.limit ?? Number.POSITIVE_INFINITY) - count);
    const found = limit > 0 ? (await fromServer({ ...selection, limit })).rows : [];
    const portions = inBatches(found);
    const deleteNext = async () => {
      for (let portion = portions.shift(); portion; portion = portions.shift()) {
        const batch = client.writeBatch(database);
        for (const { path } of portion) batch.delete(client.doc(database, path));
        try {
          await withReadTimeout(batch.commit());
        } catch (error) {
          portions.length = 0;
          throw error;
        }
        count += portion.length;
        tell(portion.length);
      }
    };
    await Promise.all(Array.from({ length: PARALLEL_COMMITS }, deleteNext));
    if (found.length < DELETE_PAGE_SIZE) return count;
  }
}

/** Converts a record from the lite client for the rest of the application. */
export function asRecord<T>(
  client: Lite,
  read: DocumentData,
  converter: FirestoreDataConverter<T> | null,
): T {
  const stored = asFullTypes(read) as T;
  return converter ? converter.fromFirestore({ data: () => stored } as never) : stored;

  /**
   * Converts timestamps, coordinates and bytes: Firestore's lite client, which has no cache, uses other classes for
   * them than the full client.
   */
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
