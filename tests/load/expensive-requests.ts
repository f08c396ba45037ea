import { nameOf } from './page-stream';

// Requests that anybody can send without an account. Each has a few MB at most, but could keep the server busy for
// long.

const STORE = nameOf('anagrafica_locali/Bar');
const order = (id: string) => `${STORE}/comande_attive/${id}`;

const ITEMS = 39_000;
const numbers = Array.from({ length: ITEMS }, (_, index) => ({ integerValue: String(index) }));
const manyFields = Object.fromEntries(numbers.map((_, index) => [`f${index}`, { nullValue: null }]));

/** Large documents, which some of the requests below read or change. */
export const EXPENSIVE_DOCUMENTS = [
  { update: { name: order('text'), fields: { text: { stringValue: 'x'.repeat(900_000) } } } },
  { update: { name: order('fields'), fields: manyFields } },
  ...Array.from({ length: 30 }, (_, index) => ({
    update: { name: order(`list${index}`), fields: { list: { arrayValue: { values: numbers } } } },
  })),
];

interface ExpensiveRequest {
  what: string;
  address: string;
  content: object | string;
  /** How many copies of the request are sent at the same time. */
  times?: number;
}

const BRACKETS = `${'['.repeat(480_000)}${']'.repeat(480_000)}`;
const LISTEN = '/google.firestore.v1.Firestore/Listen/channel?VER=8';
/** A large request without any useful content. */
const large = (what: string, address: string, content: string): ExpensiveRequest => ({
  what,
  address,
  content,
  times: 20,
});

const correction = { update: { name: order('fields'), fields: {} }, updateMask: { fieldPaths: ['f1'] } };
const now = { fieldPath: 'f1', setToServerValue: 'REQUEST_TIME' };
const append = { fieldPath: 'list', appendMissingElements: { values: [{ nullValue: null }] } };
const contains = (value: object) => ({
  fieldFilter: { field: { fieldPath: 'list' }, op: 'ARRAY_CONTAINS', value },
});
const orders = { from: [{ collectionId: 'comande_attive' }] };
const COMMIT = `/v1/${nameOf('').slice(0, -1)}:commit`;
const commit = (what: string, writes: object[]): ExpensiveRequest => ({
  what,
  address: COMMIT,
  content: { writes },
});

export const EXPENSIVE_REQUESTS: ExpensiveRequest[] = [
  large('a million brackets', COMMIT, BRACKETS),
  large('a million brackets for a function', '/functions/analyzeImage', BRACKETS),
  large('a million brackets in a stream', LISTEN, `ofs=0&req0___data__=${BRACKETS}`),
  large('half a million parts of a form', LISTEN, 'a&'.repeat(480_000)),
  large(
    'half a million fields to change',
    COMMIT,
    JSON.stringify({
      writes: [{ ...correction, updateMask: { fieldPaths: Array(480_000).fill('a') } }],
    }),
  ),
  {
    what: 'the same large document hundreds of times',
    address: `/v1/${nameOf('').slice(0, -1)}:batchGet`,
    content: { documents: Array(500).fill(order('text')) },
  },
  {
    what: 'ten thousand sums',
    address: `/v1/${STORE}:runAggregationQuery`,
    content: {
      structuredAggregationQuery: {
        structuredQuery: orders,
        aggregations: Array(10_000).fill({ alias: 'a', sum: { field: { fieldPath: 'list' } } }),
      },
    },
  },
  {
    what: 'many members looked for in long lists',
    address: `/v1/${STORE}:runQuery`,
    content: {
      structuredQuery: {
        ...orders,
        where: { compositeFilter: { op: 'OR', filters: Array(30).fill(contains({ nullValue: null })) } },
      },
    },
  },
  commit('hundreds of corrections of a document with thousands of fields', Array(500).fill(correction)),
  commit('thousands of changes of such a document in one write after the other', [
    ...Array(50).fill({ ...correction, updateTransforms: Array(500).fill(now) }),
  ]),
  commit('hundreds of changes of a long list', [
    {
      ...correction,
      update: { name: order('list1'), fields: {} },
      updateTransforms: Array(500).fill(append),
    },
  ]),
  {
    what: 'an address too long for anybody',
    address: '/identitytoolkit.googleapis.com/v1/accounts:signInWithPassword',
    content: { email: `${'x'.repeat(900_000)}@example.com`, password: 'x' },
  },
  {
    what: 'a file with a description that is longer than the file',
    address: '/v0/b/local/o?name=photo',
    content: { metadata: 'x'.repeat(900_000) },
  },
];
