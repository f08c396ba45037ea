/*
 * Builds sample requests as plain data and sends none of them. A document name, a write and a
 * query are made once, and small builders put such content under the address of a service. The
 * finished requests share these objects: the same write stands in a commit and in a stream, and
 * its list is also a value in the query. A test that damages a request must therefore work on a
 * copy, or it changes others too.
 */
import { nameOf } from './page-stream';

/** A request as a page sends it. The tests make damaged requests from it. */
export interface Request {
  /**
   * Each request in the list that leaves this out has content to send; the others name their
   * method.
   */
  method?: string;
  address: string;
  headers?: Record<string, string>;
  /**
   * The content of the request, which is sent as JSON. If `wrapping` is set, it is only a part of the request's body.
   */
  content?: unknown;
  /**
   * If unset, the content is the whole body. Two requests carry a file's metadata and differ in
   * this: one wraps it, the other sends it alone and announces the file's length in a header.
   */
  wrapping?: 'stream' | 'upload';
}

/**
 * Cuts the final slash that an empty path leaves, because the name of a call follows directly, as
 * in documents:commit.
 */
const ROOT = nameOf('').slice(0, -1);
const document = nameOf('anagrafica_locali/Bar/merci/1');

/**
 * Mixes many kinds of value, some of them nested, with several transforms. The mask puts one name
 * in backticks because of its space, and the fields have no value for it. The last condition makes
 * the write depend on a document that already exists.
 */
const write = {
  update: {
    name: document,
    fields: {
      text: { stringValue: 'x' },
      whole: { integerValue: '1' },
      decimal: { doubleValue: 1.5 },
      time: { timestampValue: '2026-01-01T00:00:00Z' },
      list: { arrayValue: { values: [{ booleanValue: true }, { nullValue: null }] } },
      map: {
        mapValue: {
          fields: {
            place: { geoPointValue: { latitude: 1, longitude: 2 } },
            bytes: { bytesValue: 'AAAA' },
            reference: { referenceValue: document },
          },
        },
      },
    },
  },
  updateMask: { fieldPaths: ['text', 'map.place', '`odd name`'] },
  updateTransforms: [
    { fieldPath: 'time', setToServerValue: 'REQUEST_TIME' },
    { fieldPath: 'whole', increment: { integerValue: '1' } },
    { fieldPath: 'whole', maximum: { doubleValue: 2 } },
    { fieldPath: 'list', appendMissingElements: { values: [{ stringValue: 'a' }] } },
    { fieldPath: 'list', removeAllFromArray: { values: [{ stringValue: 'a' }] } },
  ],
  currentDocument: { exists: true },
};

const by = (fieldPath: string) => ({ field: { fieldPath }, direction: 'ASCENDING' });
/**
 * The values in startAt belong to the entries of orderBy by position: 1 for whole, the reference
 * for __name__. Whoever adds or moves a sort field must change both.
 */
const structuredQuery = {
  from: [{ collectionId: 'merci' }],
  where: {
    compositeFilter: {
      op: 'AND',
      filters: [
        { fieldFilter: { field: { fieldPath: 'whole' }, op: 'GREATER_THAN', value: { integerValue: '0' } } },
        { fieldFilter: { field: { fieldPath: 'whole' }, op: 'IN', value: write.update.fields.list } },
        { unaryFilter: { field: { fieldPath: 'text' }, op: 'IS_NOT_NULL' } },
      ],
    },
  },
  orderBy: [by('whole'), by('__name__')],
  startAt: { values: [{ integerValue: '1' }, { referenceValue: document }], before: true },
  limit: 10,
};
/**
 * A listener's message carries the parent itself. The runQuery request sends only the structured
 * query, and its address names the root of the documents.
 */
const query = { parent: nameOf('anagrafica_locali/Bar'), structuredQuery };

const accountCall = (name: string, content: object): Request => ({
  address: `/identitytoolkit.googleapis.com/v1/accounts:${name}?key=local`,
  content,
});
const documentCall = (name: string, content: object): Request => ({
  address: `/v1/${ROOT}:${name}`,
  content,
});
/**
 * The address has no SID, so each of these requests asks for a new session.
 */
const stream = (service: string, content: object): Request => ({
  address: `/google.firestore.v1.Firestore/${service}/channel?VER=8`,
  content,
  wrapping: 'stream',
});
/**
 * The address follows /o directly, so it must bring its own ? or slash. The slash inside a file's
 * name is encoded, as in /photos%2F1.
 */
const file = (method: string, address: string, more: Partial<Request> = {}): Request => ({
  method,
  address: `/v0/b/local/o${address}`,
  ...more,
});

/** At least one request for each service of the server. */
export const REQUESTS: Request[] = [
  accountCall('signUp', { email: 'a@example.com', password: 'a long password' }),
  accountCall('signInWithPassword', { email: 'b@example.com', password: 'a long password' }),
  accountCall('lookup', { idToken: 'none' }),
  accountCall('update', { idToken: 'none', displayName: 'Anna', photoUrl: null }),
  accountCall('delete', { idToken: 'none' }),
  { address: '/securetoken.googleapis.com/v1/token', content: 'none' },
  documentCall('batchGet', { documents: [document] }),
  documentCall('commit', { writes: [write, { delete: document }] }),
  documentCall('commit', {
    writes: [{ verify: document, currentDocument: { updateTime: '2026-01-01T00:00:00Z' } }],
  }),
  documentCall('runQuery', { structuredQuery }),
  documentCall('runAggregationQuery', {
    structuredAggregationQuery: {
      structuredQuery: { from: structuredQuery.from },
      aggregations: [
        { alias: 'a', count: {} },
        { alias: 'b', sum: { field: { fieldPath: 'whole' } } },
        { alias: 'c', avg: { field: { fieldPath: 'whole' } } },
      ],
    },
  }),
  stream('Write', { streamToken: 'any', writes: [write] }),
  stream('Listen', { addTarget: { targetId: 2, query, resumeToken: 'MTIz' } }),
  stream('Listen', { addTarget: { targetId: 2, documents: { documents: [document] } } }),
  stream('Listen', { removeTarget: 2 }),
  { method: 'GET', address: '/google.firestore.v1.Firestore/Listen/channel?SID=none&AID=1' },
  file('POST', '?name=photos%2F1', {
    content: { contentType: 'text/plain', metadata: { a: 'b' } },
    wrapping: 'upload',
  }),
  file('POST', '?name=photos%2F1', {
    content: { contentType: 'text/plain' },
    headers: { 'X-Goog-Upload-Command': 'start', 'X-Goog-Upload-Header-Content-Length': '10' },
  }),
  file('POST', '?upload_id=none', {
    headers: { 'X-Goog-Upload-Command': 'upload, finalize', 'X-Goog-Upload-Offset': '0' },
  }),
  file('GET', '?prefix=photos%2F&delimiter=%2F&maxResults=10'),
  file('GET', '/photos%2F1'),
  file('GET', '/photos%2F1?alt=media', { headers: { Range: 'bytes=0-3' } }),
  file('DELETE', '/photos%2F1'),
  { address: '/functions/analyzeImage', content: { data: { image: 'AAAA' } } },
  { method: 'GET', address: '/__/firebase/init.json' },
  { method: 'GET', address: '/deployment.json' },
  { method: 'GET', address: '/health' },
  { method: 'GET', address: '/' },
];
