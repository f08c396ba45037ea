import { nameOf } from './page-stream';

// What anybody can send without an account, small or at least not large, that would be hard work to answer.

const STORE = nameOf('anagrafica_locali/Bar');
const order = (id: string) => `${STORE}/comande_attive/${id}`;

const ITEMS = 39_000;
const numbers = Array.from({ length: ITEMS }, (_, index) => ({ integerValue: String(index) }));
const manyFields = Object.fromEntries(numbers.map((_, index) => [`f${index}`, { nullValue: null }]));

/** What the requests below are about. A visitor may write this too. */
export const DEAR_DOCUMENTS = [
  { update: { name: order('text'), fields: { text: { stringValue: 'x'.repeat(900_000) } } } },
  { update: { name: order('fields'), fields: manyFields } },
  ...Array.from({ length: 30 }, (_, index) => ({
    update: { name: order(`list${index}`), fields: { list: { arrayValue: { values: numbers } } } },
  })),
];

interface DearRequest {
  what: string;
  address: string;
  content: object;
}

const correction = { update: { name: order('fields'), fields: {} }, updateMask: { fieldPaths: ['f1'] } };
const now = { fieldPath: 'f1', setToServerValue: 'REQUEST_TIME' };
const append = { fieldPath: 'list', appendMissingElements: { values: [{ nullValue: null }] } };
const contains = (value: object) => ({
  fieldFilter: { field: { fieldPath: 'list' }, op: 'ARRAY_CONTAINS', value },
});
const orders = { from: [{ collectionId: 'comande_attive' }] };
const commit = (what: string, writes: object[]): DearRequest => ({
  what,
  address: `/v1/${nameOf('').slice(0, -1)}:commit`,
  content: { writes },
});

export const DEAR_REQUESTS: DearRequest[] = [
  {
    what: 'the same large document ten thousand times',
    address: `/v1/${nameOf('').slice(0, -1)}:batchGet`,
    content: { documents: Array(10_000).fill(order('text')) },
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
