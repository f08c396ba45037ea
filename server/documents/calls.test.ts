/*
 * Runs the Firestore Lite client against a served document store, to check that answers and errors
 * have the form this client expects. One server and one client are shared by all tests, and
 * nothing is cleared in between, so documents written by one test are still there in the next. The
 * guard refuses whatever lies in `secret`, which lets a test provoke refusals. The last test
 * leaves the client out and posts raw requests.
 */
import { deleteApp, initializeApp } from 'firebase/app';
import {
  average,
  collection,
  collectionGroup,
  count,
  doc,
  documentId,
  type Firestore,
  getAggregate,
  getDoc,
  getDocs,
  initializeFirestore,
  orderBy,
  query,
  runTransaction,
  serverTimestamp,
  setDoc,
  setLogLevel,
  sum,
  Timestamp,
  terminate,
  updateDoc,
  where,
} from 'firebase/firestore/lite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PROJECT } from '../project';
import type { Guard } from './model';
import { verdict } from './samples';
import { type ServedDocuments, serveDocuments } from './test-server';

/**
 * A document's path starts with `secret/`, but the path of a query on that collection is just
 * `secret`, hence the two different comparisons.
 */
const guard: Guard = {
  read: (_, path) => verdict(!path.startsWith('secret/')),
  query: (_, { path }) => verdict(path !== 'secret'),
  write: (_, { path }) => verdict(!path.startsWith('secret/')),
};

let server: ServedDocuments;
let db: Firestore;

beforeAll(async () => {
  setLogLevel('silent');
  server = await serveDocuments(guard);
  const app = initializeApp({ projectId: PROJECT, apiKey: 'local' });
  db = initializeFirestore(app, server.place);
});

afterAll(async () => {
  await terminate(db);
  await deleteApp(db.app);
  await server.stop();
});

test('the client package can write, read, query and count documents', async () => {
  // The store's name has a colon, spaces, an accent and a percent sign, because queries carry it
  // in the address, where the call's name also follows a colon.
  const fridges = collection(db, 'stores', 'Bar Centrale: café 100%', 'fridges');
  const content = {
    t: 4,
    at: new Timestamp(1_700_000_000, 123_456_000),
    list: [1, 'è'],
    map: { nothing: null },
  };
  await setDoc(doc(fridges, '1'), content);
  await setDoc(doc(fridges, '2'), { t: 1.5, written: serverTimestamp() });
  await updateDoc(doc(fridges, '1'), { 'map.more': true });

  expect((await getDoc(doc(fridges, '1'))).data()).toEqual({
    ...content,
    map: { nothing: null, more: true },
  });
  expect((await getDoc(doc(fridges, '3'))).exists()).toBe(false);
  const ids = async (...found: Parameters<typeof query>) =>
    (await getDocs(query(...found))).docs.map(({ id }) => id);
  expect(await ids(fridges, orderBy('t'))).toEqual(['2', '1']);
  expect(await ids(fridges, where(documentId(), 'in', ['2', '3']))).toEqual(['2']);
  const everywhere = collectionGroup(db, 'fridges');
  expect(await ids(everywhere)).toEqual(['1', '2']);
  // In a collection group, an ID alone is ambiguous, so documents are named by their full path.
  // The second one does not exist and is left out.
  const named = [doc(fridges, '2').path, 'stores/Other/fridges/1'];
  expect(await ids(everywhere, where(documentId(), 'in', named))).toEqual(['2']);
  expect(await ids(fridges, where('t', '>', 9))).toEqual([]);

  const figures = await getAggregate(fridges, { all: count(), total: sum('t'), mean: average('t') });
  expect(figures.data()).toEqual({ all: 2, total: 5.5, mean: 2.75 });
  // Document 1 has no `written`, so it drops out of all three figures: the count is 1 and the
  // total 1.5. The sum of `written` is 0, since a time is no number.
  const complete = await getAggregate(fridges, { all: count(), total: sum('t'), written: sum('written') });
  expect(complete.data()).toEqual({ all: 1, total: 1.5, written: 0 });
  const none = await getAggregate(collection(db, 'none'), {
    all: count(),
    total: sum('t'),
    mean: average('t'),
  });
  expect(none.data()).toEqual({ all: 0, total: 0, mean: null });
});

test('concurrent transactions are retried until each has increased the counter', async () => {
  const counter = doc(db, 'counters/orders');
  const increase = () =>
    runTransaction(db, async (transaction) => {
      // All three may read the same number. A commit based on an outdated read fails, and the
      // client then runs this function again from the read on, so no increase is lost.
      const present = await transaction.get(counter);
      transaction.set(counter, { n: (present.data()?.n ?? 0) + 1 });
    });
  await Promise.all([increase(), increase(), increase()]);
  expect((await getDoc(counter)).data()).toEqual({ n: 3 });
});

test('the client package reports why a call is refused', async () => {
  const refused = (code: string) => expect.objectContaining({ code });
  const secret = doc(db, 'secret/1');
  await expect(getDoc(secret)).rejects.toEqual(refused('permission-denied'));
  await expect(getDocs(collection(db, 'secret'))).rejects.toEqual(refused('permission-denied'));
  await expect(setDoc(secret, {})).rejects.toEqual(refused('permission-denied'));
  await expect(updateDoc(doc(db, 'none/1'), {})).rejects.toEqual(refused('not-found'));
  // A filter on one field with an order by another needs a composite index, which this collection
  // does not have.
  const unindexed = query(collection(db, 'a'), where('x', '==', 1), orderBy('y'));
  await expect(getDocs(unindexed)).rejects.toEqual(refused('failed-precondition'));
});

test.each([
  ['an unknown call', 'documents:beginTransaction', '{}', 501],
  ['an inherited name for a call', 'documents:constructor', '{}', 501],
  ['a body that is no object', 'documents:commit', '[]', 400],
  ['a body that lacks everything', 'documents:runQuery', '{}', 400],
  ['a broken address', 'documents/%E0%A4%A:runQuery', '{}', 400],
])('%s is refused with the right HTTP status', async (_, path, body, status) => {
  const address = `${server.address}/v1/projects/${PROJECT}/databases/(default)/${path}`;
  expect((await fetch(address, { method: 'POST', body })).status).toBe(status);
});
