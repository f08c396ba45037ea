import {
  Bytes,
  type CollectionReference,
  type DocumentData,
  doc,
  type Firestore,
  GeoPoint,
  loadBundle,
  Timestamp,
} from 'firebase/firestore';
import { laterOf, readAsOf, type ServerRow } from './bulk';
import { clockState, serverNow } from './clock';

/** How far the estimate of the server's time may be wrong, in ms. */
const CLOCK_TOLERANCE = 10_000;

const LONG_AGO = new Timestamp(1, 0);

/**
 * Reads a collection, or its records since a moment, with the fast lite client. `handOver` gives them to the client
 * that will listen to the collection, so that it downloads only later changes.
 */
export async function readAhead<T>(from: CollectionReference<T>, since?: number) {
  const now = clockState() === 'unknown' ? LONG_AGO : Timestamp.fromMillis(+serverNow() - CLOCK_TOLERANCE);
  const all = from.withConverter(null) as CollectionReference<{ timestamp: number }>;
  const { rows: stored, asOf = now } = await readAsOf({
    from: all,
    where: since === undefined ? [] : [['timestamp', '>=', since]],
  });
  const settled = (data: DocumentData): T =>
    from.converter ? from.converter.fromFirestore({ data: () => data } as never) : (data as T);
  return {
    rows: stored.map(({ id, path, data }) => ({ id, path, data: settled(data) })),
    async handOver(database: Firestore) {
      await loadBundle(database, asBundle(database, from, since, laterOf(asOf, now), stored));
    },
  };
}

let count = 0;

function asBundle(
  database: Firestore,
  from: CollectionReference<unknown>,
  since: number | undefined,
  at: Timestamp,
  rows: ServerRow<DocumentData>[],
) {
  const root = `projects/${database.app.options.projectId}/databases/(default)/documents`;
  const parent = from.parent ? `${root}/${from.parent.path}` : root;
  const readTime = wireTime(at);
  const name = `ahead ${++count}`;
  const order = (fieldPath: string) => ({ field: { fieldPath }, direction: 'ASCENDING' });
  const structuredQuery = {
    from: [{ collectionId: from.id }],
    ...(since !== undefined && {
      where: {
        fieldFilter: {
          field: { fieldPath: 'timestamp' },
          op: 'GREATER_THAN_OR_EQUAL',
          value: wireValue(since),
        },
      },
    }),
    orderBy: [...(since === undefined ? [] : [order('timestamp')]), order('__name__')],
  };
  const parts = [
    { namedQuery: { name, bundledQuery: { parent, structuredQuery, limitType: 'FIRST' }, readTime } },
    ...rows.flatMap(({ path, data, changed }) => {
      const document = `${root}/${path}`;
      const updateTime = wireTime(justBefore(changed));
      return [
        { documentMetadata: { name: document, readTime, exists: true, queries: [name] } },
        { document: { name: document, fields: wireFields(data), createTime: updateTime, updateTime } },
      ];
    }),
  ];
  const encoder = new TextEncoder();
  const encodeLine = (part: object) => {
    // Each part of the bundle begins with its length in bytes. In pure ASCII, that is the number of characters.
    const text = JSON.stringify(part).replace(/[^\0-\x7f]/g, escaped);
    return encoder.encode(`${text.length}${text}`);
  };
  const lines = parts.map(encodeLine);
  const metadata = {
    // A random ID: browsers offer no `crypto.randomUUID` over plain http.
    id: doc(from).id,
    createTime: readTime,
    version: 1,
    totalDocuments: rows.length,
    totalBytes: lines.reduce((sum, { length }) => sum + length, 0),
  };
  return asStream([encodeLine({ metadata }), ...lines]);
}

const escaped = (letter: string) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`;

/**
 * Streams a Firestore bundle part by part: for each part, the package copies its whole buffer, which must stay small.
 */
function asStream(lines: Uint8Array[]) {
  let next = 0;
  return new ReadableStream<Uint8Array>({
    pull(stream) {
      const line = lines[next++];
      if (line) stream.enqueue(line);
      else stream.close();
    },
  });
}

/**
 * Returns a time just before the given one, for a record that goes into the cache. If the server sends the same record
 * meanwhile, the server's copy then counts as newer.
 */
const justBefore = ({ seconds, nanoseconds }: Timestamp) =>
  nanoseconds ? new Timestamp(seconds, nanoseconds - 1) : new Timestamp(seconds - 1, 999_999_999);

const wireTime = ({ seconds, nanoseconds }: Timestamp) => ({ seconds: String(seconds), nanos: nanoseconds });

const wireFields = (fields: DocumentData) =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, wireValue(value)]));

/** Converts a value to the format of the Firestore protocol. */
function wireValue(value: unknown): object {
  if (value === null) return { nullValue: null };
  if (typeof value === 'boolean') return { booleanValue: value };
  if (typeof value === 'string') return { stringValue: value };
  if (typeof value === 'number')
    return Number.isSafeInteger(value) && !Object.is(value, -0)
      ? { integerValue: String(value) }
      : { doubleValue: Number.isFinite(value) ? value : String(value) };
  if (Array.isArray(value)) return { arrayValue: { values: value.map(wireValue) } };
  if (value instanceof Timestamp) return { timestampValue: wireTime(value) };
  if (value instanceof GeoPoint) return { geoPointValue: value.toJSON() };
  if (value instanceof Bytes) return { bytesValue: value.toBase64() };
  return { mapValue: { fields: wireFields(value as DocumentData) } };
}
