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

/** This device may be wrong about the server's hour by a little. */
const DOUBT = 10_000;

const LONG_AGO = new Timestamp(1, 0);

/**
 * Reads a collection, or its records since a moment, with the quick client, for who is going to follow the same. What
 * `handOver` gives to the client that follows nobody reads a second time: it hears only what has changed since.
 */
export async function readAhead<T>(from: CollectionReference<T>, since?: number) {
  const now = clockState() === 'unknown' ? LONG_AGO : Timestamp.fromMillis(+serverNow() - DOUBT);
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
  const lined = (part: object) => {
    // Each part begins with its length in bytes. Of plain letters that is their number.
    const text = JSON.stringify(part).replace(/[^\0-\x7f]/g, escaped);
    return encoder.encode(`${text.length}${text}`);
  };
  const lines = parts.map(lined);
  const metadata = {
    // At a plain http address browsers make no UUID.
    id: doc(from).id,
    createTime: readTime,
    version: 1,
    totalDocuments: rows.length,
    totalBytes: lines.reduce((sum, { length }) => sum + length, 0),
  };
  return inPieces([lined({ metadata }), ...lines]);
}

const escaped = (letter: string) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`;

/** The package copies all that it has received each time it takes a part out of it: so it gets them one by one. */
function inPieces(lines: Uint8Array[]) {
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
 * The package drops what the server says of a record when it has stored the same version, but shows the records of a bundle
 * only some time after it has stored them. Whoever asked the server in between would hear that there is no such record.
 */
const justBefore = ({ seconds, nanoseconds }: Timestamp) =>
  nanoseconds ? new Timestamp(seconds, nanoseconds - 1) : new Timestamp(seconds - 1, 999_999_999);

const wireTime = ({ seconds, nanoseconds }: Timestamp) => ({ seconds: String(seconds), nanos: nanoseconds });

const wireFields = (fields: DocumentData) =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, wireValue(value)]));

/** A value as it travels between client and server. */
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
