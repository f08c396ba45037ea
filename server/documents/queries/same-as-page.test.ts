import { isDeepStrictEqual } from 'node:util';
import { deleteApp, initializeApp } from 'firebase/app';
import * as page from 'firebase/firestore';
import * as bulk from 'firebase/firestore/lite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openDatabase } from '../../database';
import { PROJECT } from '../../project';
import { openToAll } from '../samples';
import { openDocuments } from '../store';
import { timeText } from '../values/times';
import { wireText } from '../values/wire';
import { parseQuery } from './parse-query';

// Pages run queries on their own cache as well as on the server. If the results differed, lists would flicker. So these
// tests run the same queries on the client package's cache and on our server, and compare the results.

/** The functions that the package's full version (`page`) and its small one without a cache (`bulk`) have in common. */
type Sdk = typeof bulk;
const forms = { page: page as unknown as Sdk, bulk };

/** Values of all types, including those that are easily compared wrongly. */
const valuesFor = ({ Bytes, doc, GeoPoint, Timestamp }: Sdk, db: bulk.Firestore) => [
  ...[null, false, true, Number.NaN, Number.NEGATIVE_INFINITY, -1.5, -1, 0, 0.5, 1, 1e20],
  ...[new Timestamp(-1, 0), new Timestamp(0, 1000), new Timestamp(0, 2000)],
  ...['', '\0', 'B', 'a', 'a b', 'ab', 'è', '\uffee', '😀'],
  ...[[], [0], [0, 1], [255]].map((bytes) => Bytes.fromUint8Array(new Uint8Array(bytes))),
  ...['a/b', 'a/b/c/d', 'a/b c', 'a b/c'].map((path) => doc(db, path)),
  ...[new GeoPoint(-1, 1), new GeoPoint(0, -1), new GeoPoint(0, 0)],
  ...[[], [1], [1, 'a'], ['a'], [null]],
  ...[{}, { a: 1 }, { a: 1, b: 0 }, { a: 'x' }, { b: 0 }],
];

const documents = openDocuments({
  database: openDatabase(':memory:'),
  indexes: { indexes: [], fieldOverrides: [] },
  guard: openToAll,
});

/** Replaces `fetch`: answers the requests of the package's lite client from the documents of this test. */
async function answer(address: string, { body }: { body: string }): Promise<Response> {
  const { writes, structuredQuery } = JSON.parse(body);
  if (writes) {
    const { time, writeResults } = await documents.commit('server', writes);
    return Response.json({ writeResults, commitTime: timeText(time) });
  }
  const parent = decodeURIComponent(new URL(address).pathname).slice('/v1/'.length, -':runQuery'.length);
  const found = await documents.run(parseQuery(parent, structuredQuery));
  return Response.json(
    found.map((document) => ({
      document: JSON.parse(wireText(document)),
      readTime: timeText(documents.time),
    })),
  );
}

let databases: Record<keyof typeof forms, bulk.Firestore>;

beforeAll(async () => {
  vi.stubGlobal('fetch', answer);
  const app = initializeApp({ projectId: PROJECT, apiKey: 'local' });
  databases = {
    page: page.getFirestore(app) as unknown as bulk.Firestore,
    bulk: bulk.getFirestore(app),
  };
  await page.disableNetwork(databases.page as unknown as page.Firestore);
  for (const [form, sdk] of Object.entries(forms)) {
    const db = databases[form as keyof typeof forms];
    const batch = sdk.writeBatch(db);
    for (const [index, x] of valuesFor(sdk, db).entries())
      batch.set(sdk.doc(db, 'values', `${index}`), { x });
    batch.set(sdk.doc(db, 'values', 'without'), {});
    const written = batch.commit();
    if (form === 'bulk') await written;
  }
});

afterAll(async () => {
  await deleteApp(databases.bulk.app);
  vi.unstubAllGlobals();
});

type Constraints = (sdk: Sdk, value: unknown, next: unknown) => bulk.QueryConstraint[];

/** Runs the query with each value of `valuesFor`. Returns the IDs found, or a note if the package refuses the query. */
async function results(form: keyof typeof forms, constraints: Constraints): Promise<string[]> {
  const sdk = forms[form];
  const db = databases[form];
  const read = form === 'page' ? (page.getDocsFromCache as unknown as typeof bulk.getDocs) : bulk.getDocs;
  const values = valuesFor(sdk, db);
  return Promise.all(
    values.map(async (value, index) => {
      let asked: bulk.Query;
      try {
        asked = sdk.query(sdk.collection(db, 'values'), ...constraints(sdk, value, values[index + 1] ?? 1));
      } catch {
        return 'refused by the package';
      }
      return (await read(asked)).docs.map(({ id }) => id).join(' ');
    }),
  );
}

const filters = (['==', '!=', '<', '<=', '>', '>=', 'array-contains'] as const).map(
  (operator): [string, Constraints] => [operator, ({ where }, value) => [where('x', operator, value)]],
);
const listFilters = (['in', 'not-in', 'array-contains-any'] as const).map(
  (operator): [string, Constraints] => [
    operator,
    ({ where }, value, next) => [where('x', operator, [value, next])],
  ],
);
const cursors = (['startAt', 'startAfter', 'endAt', 'endBefore'] as const).flatMap((cursor) =>
  (['asc', 'desc'] as const).map((direction): [string, Constraints] => [
    `${cursor}, ${direction}`,
    (sdk, value) => [sdk.orderBy('x', direction), sdk[cursor](value)],
  ]),
);

/**
 * For each of these operators, a field value that only the page's cache finds: the server leaves out such documents.
 */
const FOUND_BY_PAGE_ALONE: Record<string, unknown> = {
  '<': Number.NaN,
  '<=': Number.NaN,
  in: null,
  'array-contains-any': [null],
};

test.each([...filters, ...listFilters, ...cursors])(
  'server and cache find the same documents, except those with null or NaN: %s',
  async (operator, constraints) => {
    const alone = valuesFor(forms.page, databases.page).findIndex(
      (value) => operator in FOUND_BY_PAGE_ALONE && isDeepStrictEqual(value, FOUND_BY_PAGE_ALONE[operator]),
    );
    const expected = (await results('page', constraints)).map((ids) =>
      ids
        .split(' ')
        .filter((id) => id !== `${alone}`)
        .join(' '),
    );
    expect(new Set(expected).size).toBeGreaterThan(3);
    expect(await results('bulk', constraints)).toEqual(expected);
  },
);
