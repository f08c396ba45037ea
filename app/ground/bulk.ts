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
import { inTime, NoAnswer } from './silence';
import { inPortions, MOST_TOGETHER, writesAreSent } from './writing';

export interface Row<T> {
  id: string;
  data: T;
}

/** A record as the server has it: where, and since when. */
export interface ServerRow<T> extends Row<T> {
  path: string;
  changed: Timestamp;
}

interface Answer<T> {
  rows: ServerRow<T>[];
  /** A moment after which none of them can have changed unheard. There is none where nothing was found. */
  asOf?: Timestamp;
}

/**
 * Reads many records once: a register, a chart, all stores of the group. The package's caching client needs
 * seconds for thousands of records, its small sister client a fraction of one. Without a network the cache answers
 * with what the caching client has read before.
 */
export const readMany = <T>(selection: Selection<T>): Promise<Row<T>[]> =>
  readManyOnServer(selection).catch((error) => {
    if (error instanceof NoAnswer) return allKept(selection);
    throw error;
  });

/**
 * The same for what has to be complete, such as an archive or a print: what this device happens to remember would pass
 * for all there is. Without a network it fails. Records written here a moment ago are waited for.
 */
export const readManyOnServer = async <T>(selection: Selection<T>): Promise<ServerRow<T>[]> =>
  (await readAsOf(selection)).rows;

/** The same for who wants to hear what has changed since. */
export async function readAsOf<T>(selection: Selection<T>): Promise<Answer<T>> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  await writesAreSent();
  return fromServer<T>(selection);
}

async function allKept<T>(selection: Selection<T>): Promise<Row<T>[]> {
  const results = await getDocsFromCache(select(selection));
  return results.docs.map((document) => ({ id: document.id, data: document.data() }));
}

type Lite = typeof import('firebase/firestore/lite');
type Firestore = import('firebase/firestore/lite').Firestore;
type QueryConstraint = import('firebase/firestore/lite').QueryConstraint;
type QueryDocumentSnapshot = import('firebase/firestore/lite').QueryDocumentSnapshot;

let lite: Promise<Awaited<ReturnType<typeof openLite>>> | undefined;
const quickClient = () => {
  lite ??= openLite();
  // A part of the application that was lost on its way is fetched again when it is needed next.
  lite.catch(() => {
    lite = undefined;
  });
  return lite;
};

async function openLite() {
  const client = await import('firebase/firestore/lite');
  return { client, database: client.initializeFirestore(getApp(), settings.own ? ownPlace() : {}) };
}

/** A slow line needs its time for a month of records; a silent one must not keep a button working for ever. */
const LONGEST_READ = 45_000;
const unlessSilent = <T>(answer: Promise<T>) =>
  inTime(answer.catch(tellLostNetwork), 'nothing changed', LONGEST_READ);

/** To the quick client a network that is lost on the way is a reason unknown; or it could not even renew its sign-in. */
const WITHOUT_NETWORK = ['unknown', 'unavailable', 'auth/network-request-failed'];

function tellLostNetwork(error: { code?: string }): never {
  throw WITHOUT_NETWORK.includes(error.code ?? '') ? new NoAnswer('nothing changed') : error;
}

/** So many records are never too much for one answer: none is larger than a megabyte. */
const A_PAGE = 90;

async function fromServer<T>(selection: Selection<T>): Promise<Answer<T>> {
  const { client, database } = await quickClient();
  const question = questionOf(client, database, selection);
  const ask = async (...further: QueryConstraint[]): Promise<QueryDocumentSnapshot[]> =>
    (await unlessSilent(client.getDocs(client.query(question, ...further)))).docs;
  const asRow = (found: QueryDocumentSnapshot): ServerRow<T> => ({
    id: found.id,
    path: found.ref.path,
    data: asRecord(client, found.data(), selection.from.converter),
    changed: changeOf(found),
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
  // Photos lie inside some records: a month of them can be more than the server puts into one answer, or than a slow line
  // carries in time.
  const rows: ServerRow<T>[] = [];
  const wanted = selection.limit ?? Number.POSITIVE_INFINITY;
  for (let after: QueryConstraint[] = []; ; ) {
    const size = Math.min(A_PAGE, wanted - rows.length);
    const page = size > 0 ? await ask(...after, client.limit(size)) : [];
    for (const found of page) rows.push(asRow(found));
    // What has changed while others were read is not known of the first.
    if (page.length < A_PAGE) return { rows, asOf: latestChange(rows.slice(0, A_PAGE)) };
    after = [client.startAfter(page.at(-1))];
  }
}

/** The quick client knows when a record was last changed, and has no public word for it. */
const changeOf = (found: QueryDocumentSnapshot) =>
  (
    found as unknown as { _document: { version: { toTimestamp(): Timestamp } } }
  )._document.version.toTimestamp();

export const laterOf = (one: Timestamp, other: Timestamp) =>
  (one.seconds - other.seconds || one.nanoseconds - other.nanoseconds) < 0 ? other : one;

const latestChange = (rows: ServerRow<unknown>[]) =>
  rows.length ? rows.map(({ changed }) => changed).reduce(laterOf) : undefined;

const questionOf = <T>(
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

/** Reads one record past the caching client, which may be busy with thousands of others. Without a network it fails. */
export async function readPast<T>(record: DocumentReference<T>): Promise<T | undefined> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  const { client, database } = await quickClient();
  const found = (await unlessSilent(client.getDoc(client.doc(database, record.path)))).data();
  return found && asRecord(client, found, record.converter);
}

/** How many records a selection has. The server counts them; none is sent. */
export async function countOnServer<T>(selection: Selection<T>): Promise<number> {
  const { client, database } = await quickClient();
  const answer = client.getCount(questionOf(client, database, selection));
  return (await unlessSilent(answer)).data().count;
}

/**
 * So many records are looked up at once to be deleted. They come with all that they hold: with photos, more of them would
 * be too much for one answer, or for a slow line.
 */
const PASS = 4 * MOST_TOGETHER;

/** So many commits are on their way together: the work of everybody else goes on between them. */
const AT_ONCE = 2;

/**
 * Deletes all records of a selection on the server, or as many as its limit says, and tells of every portion. It is done
 * now or fails. After an interruption, whoever asks for the same again deletes what is left.
 */
export async function deleteManyOnServer<T>(
  selection: Selection<T>,
  tell: (deleted: number) => void = () => {},
): Promise<number> {
  const { client, database } = await quickClient();
  let count = 0;
  for (;;) {
    const limit = Math.min(PASS, (selection.limit ?? Number.POSITIVE_INFINITY) - count);
    const found = limit > 0 ? (await fromServer({ ...selection, limit })).rows : [];
    const portions = inPortions(found);
    const deleteNext = async () => {
      for (let portion = portions.shift(); portion; portion = portions.shift()) {
        const batch = client.writeBatch(database);
        for (const { path } of portion) batch.delete(client.doc(database, path));
        try {
          await unlessSilent(batch.commit());
        } catch (error) {
          portions.length = 0;
          throw error;
        }
        count += portion.length;
        tell(portion.length);
      }
    };
    await Promise.all(Array.from({ length: AT_ONCE }, deleteNext));
    if (found.length < PASS) return count;
  }
}

/** What the quick client has read, as the application knows it. */
export function asRecord<T>(
  client: Lite,
  read: DocumentData,
  converter: FirestoreDataConverter<T> | null,
): T {
  const stored = asFullTypes(read) as T;
  return converter ? converter.fromFirestore({ data: () => stored } as never) : stored;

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
