import { readFileSync } from 'node:fs';
import { deleteApp, initializeApp } from 'firebase/app';
import * as client from 'firebase/firestore/lite';
import { afterAll, beforeAll, test, vi } from 'vitest';
import { openDatabase } from '../../database';
import { PROJECT } from '../../project';
import { openToAll } from '../samples';
import { openDocuments } from '../store';
import { parseQuery } from './parse-query';

// Without its composite index, a query fails only when a user opens the screen. So this test runs every query that it
// finds in the application's code.

interface Selection {
  from: { path: string };
  everywhere?: true;
  where?: [field: string, operator: client.WhereFilterOp, value: unknown][];
  orderBy?: [field: string, direction: 'asc' | 'desc'][];
}

/**
 * Placeholder for the values that a query gets from other modules. The test also runs the query without these values,
 * since it may then have other conditions.
 */
const caller = vi.hoisted(() => {
  const caller = { asked: 0, missing: 0 };
  const anything: unknown = new Proxy(() => {}, {
    get(_, name) {
      if (name === Symbol.toPrimitive) return () => 1;
      if (name === Symbol.iterator)
        throw new Error('Conditions from another module cannot be checked: write them here.');
      return name === 'then' ? undefined : anything;
    },
    apply: () => anything,
    construct: () => anything as object,
  });
  vi.stubGlobal('fromCaller', () => (caller.missing & (1 << caller.asked++) ? null : anything));
  for (const name of ['answer', 'document', 'location', 'localStorage', 'navigator', 'window'])
    vi.stubGlobal(name, anything);
  return caller;
});

vi.mock('firebase/firestore', async (original) => {
  const place = (_above: unknown, ...names: unknown[]) => ({
    path: names.map((name) => (typeof name === 'string' && name ? name : 'any')).join('/'),
    withConverter() {
      return this;
    },
  });
  return { ...(await original<object>()), collection: place, doc: place };
});

const modules = import.meta.glob<(() => Selection)[]>(
  ['/app/**/*.ts', '!/app/ground/**', '!/app/**/*.test.ts'],
  { query: '?selections', import: 'selections' },
);

const documents = openDocuments({
  database: openDatabase(':memory:'),
  indexes: JSON.parse(readFileSync('firestore.indexes.json', 'utf8')),
  guard: openToAll,
});
const app = initializeApp({ projectId: PROJECT, apiKey: 'local' });

beforeAll(() => {
  // Replaces the network for the client package.
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    const parent = decodeURIComponent(new URL(address).pathname).slice('/v1/'.length, -':runQuery'.length);
    await documents.run(parseQuery(parent, JSON.parse(body).structuredQuery));
    return Response.json([]);
  });
});
afterAll(async () => {
  await deleteApp(app);
  vi.unstubAllGlobals();
});

function* variantsOf(make: () => Selection): Generator<Selection> {
  Object.assign(caller, { asked: 0, missing: 0 });
  yield make();
  for (const last = 2 ** caller.asked - 1; caller.missing < last; ) {
    caller.asked = 0;
    caller.missing++;
    try {
      yield make();
    } catch {
      // Without this value, the query cannot be created, so the application always passes it: skip this case.
    }
  }
}

async function ask({ from, everywhere, where = [], orderBy = [] }: Selection) {
  const constraints = [
    ...where.map(([field, operator]) =>
      client.where(field, operator, /(^|-)(in|any)$/.test(operator) ? [1] : 1),
    ),
    ...orderBy.map((order) => client.orderBy(...order)),
  ];
  const database = client.getFirestore(app);
  const source = everywhere
    ? client.collectionGroup(database, from.path.split('/').at(-1)!)
    : client.collection(database, from.path);
  await client.getDocs(client.query(source, ...constraints));
}

const written = await Promise.all(
  Object.entries(modules).map(async ([file, load]) =>
    (await load()).map((one, index) => [file, index + 1, one] as const),
  ),
);

test.each(written.flat())('%s: query %i has the index it needs', async (_file, _number, selection) => {
  for (const variant of variantsOf(selection)) await ask(variant);
});
