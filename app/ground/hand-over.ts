import {
  Bytes,
  type CollectionReference,
  type DocumentData,
  type Firestore,
  GeoPoint,
  loadBundle,
  Timestamp,
} from 'firebase/firestore';
import { laterOf, type Row, readAsOf, type ServerRow } from './bulk';
import { clockState, serverNow } from './clock';

/** This device may be wrong about the server's hour by a little. */
const DOUBT = 10_000;

const LONG_AGO = new Timestamp(1, 0);

/**
 * Reads a collection, or its records since a moment, with the quick client, for who is going to follow the same. What
 * `handOver` gives to the client that follows nobody reads a second time: it hears only what has changed since.
 */
export async function readAhead<T>(from: CollectionReference<T>, since?: number) {
  const asked = clockState() === 'unknown' ? LONG_AGO : Timestamp.fromMillis(+serverNow() - DOUBT);
  const all = from.withConverter(null) as CollectionReference<{ timestamp: number }>;
  const { rows: stored, asOf = asked } = await readAsOf({
    from: all,
    where: since === undefined ? [] : [['timestamp', '>=', since]],
  });
  const settled = (data: DocumentData): T =>
    from.converter ? from.converter.fromFirestore({ data: () => data } as never) : (data as T);
  return {
    rows: stored.map(({ id, data }): Row<T> => ({ id, data: settled(data) })),
    /**
     * While the client takes records in, it answers nobody: it gets a few at a time, each time when `mayGoOn` has settled,
     * and no more after a no.
     */
    async handOver(database: Firestore, mayGoOn: () => Promise<boolean>) {
      const asBundle = bundlesFor(database, from, since, laterOf(asOf, asked));
      for (let taken = 0; ; taken += PORTION) {
        if (!(await mayGoOn())) return;
        const isLast = taken + PORTION >= stored.length;
        await loadBundle(
          database,
          asBundle(stored.slice(taken, taken + PORTION), isLast ? stored.slice(0, taken) : undefined),
        );
        if (isLast) return;
      }
    },
  };
}

/** A slow phone takes in so many records within a tenth of a second. */
const PORTION = 50;

let count = 0;

/**
 * Bundles of records. Only the last one says what the question was that they answer, and names those that came before it:
 * as missing long ago, which the client knows better by then.
 */
function bundlesFor(
  database: Firestore,
  from: CollectionReference<unknown>,
  since: number | undefined,
  at: Timestamp,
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
  const question = {
    namedQuery: { name, bundledQuery: { parent, structuredQuery, limitType: 'FIRST' }, readTime },
  };
  const placeOf = ({ id }: Row<unknown>) => `${root}/${from.path}/${id}`;

  return (rows: ServerRow<DocumentData>[], before?: ServerRow<DocumentData>[]) => {
    const queries = before ? [name] : [];
    const named = (row: Row<unknown>) => ({
      documentMetadata: { name: placeOf(row), readTime: wireTime(LONG_AGO), exists: false, queries },
    });
    const parts = [
      ...(before ? [question, ...before.map(named)] : []),
      ...rows.flatMap((row) => {
        const updateTime = wireTime(row.changed);
        return [
          { documentMetadata: { name: placeOf(row), readTime, exists: true, queries } },
          {
            document: {
              name: placeOf(row),
              fields: wireFields(row.data),
              createTime: updateTime,
              updateTime,
            },
          },
        ];
      }),
    ];
    const content = parts.map(lined).join('');
    const metadata = {
      id: `${name} ${crypto.randomUUID()}`,
      createTime: readTime,
      version: 1,
      totalDocuments: rows.length + (before?.length ?? 0),
      totalBytes: encoder.encode(content).length,
    };
    return lined({ metadata }) + content;
  };
}

const encoder = new TextEncoder();

const lined = (part: object) => {
  const text = JSON.stringify(part);
  return `${encoder.encode(text).length}${text}`;
};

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
