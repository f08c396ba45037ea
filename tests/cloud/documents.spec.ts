/*
 * Performs reads and writes inside one or two pages, and checks in the test what their promises
 * returned or their listeners heard. Tests about access need a user with fewer rights: a manager's
 * page hires that user first, and only then is a page opened under the new address. Expected
 * values are worked out by hand, except for the queries, where the cache and the server are
 * compared with each other.
 */
import { expect, expectHeard, test } from './fixture';

// The real client package in real browsers, against the real server and its access rules.

test('a page receives another page’s changes, with the values that the server has computed', async ({
  visit,
}) => {
  const [anna, ben] = await Promise.all([visit(), visit()]);
  // Ben listens before any record exists, so whatever he hears later has reached him as a change.
  await ben.evaluate(() => {
    const { records, query, where, orderBy, limitToLast, follow } = cloud;
    follow('warm', query(records('letture'), where('degrees', '>', 4)));
    follow('last two', query(records('letture'), orderBy('degrees'), limitToLast(2)));
  });
  await anna.evaluate(async () => {
    const { db, records, doc, setDoc, writeBatch, arrayUnion } = cloud;
    const fridge = doc(records('letture'), 'fridge');
    await setDoc(fridge, { degrees: 5, seen: ['a', 'b'], by: { name: 'Anna', role: 'chef' }, note: 'è 👍' });
    const batch = writeBatch(db);
    batch.set(doc(records('letture'), 'oven'), { degrees: 180 });
    batch.set(doc(records('letture'), 'cellar'), { degrees: 3 });
    // `arrayUnion` skips what is already there: a, b joined with b, c gives a, b, c.
    batch.update(fridge, { seen: arrayUnion('b', 'c') });
    await batch.commit();
  });
  const fridge = { degrees: 5, seen: ['a', 'b', 'c'], by: { name: 'Anna', role: 'chef' }, note: 'è 👍' };
  // The cellar's 3 degrees fail `> 4`. Of 3, 5 and 180 in ascending order, `limitToLast(2)` keeps
  // 5 and 180.
  await expectHeard(ben, 'warm', { fridge, oven: { degrees: 180 } });
  await expectHeard(ben, 'last two', { fridge, oven: { degrees: 180 } });

  const written = await anna.evaluate(async () => {
    const {
      records,
      doc,
      updateDoc,
      increment,
      arrayRemove,
      deleteField,
      serverTimestamp,
      getDocFromServer,
    } = cloud;
    const fridge = doc(records('letture'), 'fridge');
    // 5 − 1.5 gives 3.5, and taking a and c from the list leaves b. The dotted path `by.role`
    // removes only that field, so `by.name` stays.
    await updateDoc(fridge, {
      degrees: increment(-1.5),
      seen: arrayRemove('a', 'c'),
      'by.role': deleteField(),
      note: deleteField(),
      at: serverTimestamp(),
    });
    // Read from the server, because the page's own copy might not yet hold the server's time. `at`
    // is split off since its value can't be predicted, and is returned as a plain difference in
    // milliseconds.
    const { at, ...rest } = (await getDocFromServer(fridge)).data()!;
    return { rest, late: Date.now() - at.toMillis() };
  });
  expect(written.rest).toEqual({ degrees: 3.5, seen: ['b'], by: { name: 'Anna' } });
  expect(Math.abs(written.late)).toBeLessThan(10_000);
  // At 3.5 degrees the fridge no longer matches `> 4`, so it must leave the result although it
  // still exists.
  await expectHeard(ben, 'warm', { oven: { degrees: 180 } });

  await anna.evaluate(() => cloud.deleteDoc(cloud.doc(cloud.records('letture'), 'oven')));
  await expectHeard(ben, 'warm', {});
  // With the oven gone, the cellar moves up into the last two. `toMatchObject` is used because the
  // fridge has further fields, among them the unpredictable `at`.
  await expect
    .poll(() => ben.evaluate(() => cloud.heard['last two']))
    .toMatchObject({
      documents: { cellar: { degrees: 3 }, fridge: { degrees: 3.5 } },
    });
});

test("queries return the same results from the server as from the page's cache", async ({ visit }) => {
  const page = await visit();
  const answers = await page.evaluate(async () => {
    // `lite` is the variant of the package without a cache, so its queries are answered by the
    // server.
    const { db, liteDb, lite, records, doc, Timestamp, Bytes, GeoPoint } = cloud;
    const all = records('letture');
    // biome-ignore format: one list of values, in their order
    const values = [
      null, false, true, Number.NaN, -1, 0, 0.5, 1, 2 ** 53, Timestamp.fromMillis(0), Timestamp.now(), '', 'Z', 'a',
      'è', '\uffff', '👍', Bytes.fromUint8Array(new Uint8Array([1])), doc(all, 'x'), new GeoPoint(1, 2),
      [], [1, 'a'], [2], {}, { a: 1 },
    ];
    // The index becomes the name: `null` is v0 and `{ a: 1 }` is v24. The record `without` has no
    // `value`, so it must be absent wherever a query sorts or filters by that field.
    await Promise.all([
      ...values.map((value, index) => cloud.setDoc(doc(all, `v${index}`), { value, even: index % 2 === 0 })),
      cloud.setDoc(doc(all, 'without'), { even: true }),
    ]);
    // Lies in another store, so of these queries only the one in all stores may find it.
    await cloud.setDoc(doc(db, 'anagrafica_locali', 'Hotel', 'letture', 'elsewhere'), { value: 1 });
    // Brings the records of both stores into the cache, from which `getDocsFromCache` must answer
    // later.
    await cloud.getDocsFromServer(cloud.collectionGroup(db, 'letture'));

    // Takes the functions and the database as parameters, because the objects of the two packages
    // can't be mixed. Both sides thus get the same queries under the same names.
    const queries = (
      {
        and,
        collection,
        collectionGroup,
        endAt,
        endBefore,
        limit,
        limitToLast,
        or,
        orderBy,
        query,
        startAfter,
        startAt,
        where,
      }: typeof lite,
      database: typeof db,
    ) => {
      // Hides the outer `all`, which belongs to the full package's database.
      const all = collection(database, 'anagrafica_locali', 'Bar Centrale', 'letture');
      return {
        'every type in order': query(all, orderBy('value')),
        'every type backwards': query(all, orderBy('value', 'desc')),
        equal: query(all, where('value', '==', 1)),
        'equal to null': query(all, where('value', '==', null)),
        'not a number': query(all, where('value', '==', Number.NaN)),
        different: query(all, where('value', '!=', 1)),
        among: query(all, where('value', 'in', [1, 'a', true, [2]])),
        'not among': query(all, where('value', 'not-in', [1, 'a'])),
        'holding one': query(all, where('value', 'array-contains', 1)),
        'holding one of several': query(all, where('value', 'array-contains-any', ['a', 2])),
        'a range of texts': query(all, where('value', '>=', ''), where('value', '<', '👍')),
        'above a number': query(all, where('value', '>', 0)),
        'one or the other': query(
          all,
          or(where('value', '==', 0), and(where('even', '==', true), where('value', '==', ''))),
        ),
        'the first three': query(all, orderBy('value'), limit(3)),
        'the last three': query(all, orderBy('value'), limitToLast(3)),
        'from here until there': query(all, orderBy('value'), startAt(0), endBefore('a')),
        'after here, with there': query(all, orderBy('value'), startAfter(0), endAt('a')),
        'the last ones before': query(all, orderBy('value'), endBefore('a'), limitToLast(2)),
        'in all stores': query(collectionGroup(database, 'letture')),
        'in order of their names': query(all, orderBy('__name__'), startAfter('v2'), limit(4)),
      };
    };

    const served = queries(lite, liteDb);
    const answers: Record<string, { cached: string[]; served: string[]; counted: number }> = {};
    for (const [name, query] of Object.entries(queries(cloud, db))) {
      answers[name] = {
        cached: (await cloud.getDocsFromCache(query)).docs.map(({ id }) => id),
        served: (await lite.getDocs(served[name as keyof typeof served])).docs.map(({ id }) => id),
        counted: (await cloud.getCountFromServer(query)).data().count,
      };
    }
    return answers;
  });
  for (const [name, { cached, served, counted }] of Object.entries(answers)) {
    // The lists of names are compared in order, so a different sorting fails too. `soft` lets the
    // remaining queries be checked after a failure.
    expect.soft({ served, counted }, name).toEqual({ served: cached, counted: cached.length });
    // Two empty results would agree without proving anything.
    expect.soft(cached, name).not.toEqual([]);
  }
});

test('a refused write is undone, but the writes sent before and after it are saved', async ({ visit }) => {
  const manager = await visit();
  await manager.evaluate(() => cloud.hire('ben@example.com', 'utente'));
  const ben = await visit('ben@example.com');
  const outcomes = await ben.evaluate(async () => {
    const { records, doc, setDoc, updateDoc, increment, follow } = cloud;
    const sum = doc(records('letture'), 'sum');
    follow('all', records('letture'));
    // All fifteen writes start without waiting for each other, so the refused ones stand in the
    // middle of the queue. They fail for three reasons: the access rules, a missing record, and a
    // text of 1,100,000 characters, above Firestore's limit of 1,048,576 bytes per document.
    const writes = [
      setDoc(sum, { value: 0 }),
      ...Array.from({ length: 5 }, () => updateDoc(sum, { value: increment(1) })),
      setDoc(doc(records('macchinari'), 'fridge'), { forbidden: true }),
      updateDoc(doc(records('letture'), 'missing'), { value: 1 }),
      setDoc(doc(records('letture'), 'large'), { text: 'x'.repeat(1_100_000) }),
      ...Array.from({ length: 5 }, () => updateDoc(sum, { value: increment(1) })),
      // This write changes no value, but the server must confirm it, too.
      updateDoc(sum, { value: increment(0) }),
    ];
    // `Promise.all` would stop at the first refusal. `allSettled` keeps one outcome per write, in
    // the order of `writes`.
    const settled = await Promise.allSettled(writes);
    return settled.map((one) => (one.status === 'fulfilled' ? 'done' : one.reason.code));
  });
  const done = Array(5).fill('done');
  expect(outcomes).toEqual([
    'done',
    ...done,
    'permission-denied',
    'not-found',
    'invalid-argument',
    ...done,
    'done',
  ]);
  // 0 + 5 + 5 + 0 = 10: no increment is lost or applied twice. The refused record `large`, which
  // the page had shown at first, must have vanished again.
  await expectHeard(ben, 'all', { sum: { value: 10 } });
});

test('transactions of two pages on the same record lose no change', async ({ visit }) => {
  const pages = await Promise.all([visit(), visit()]);
  await pages[0].evaluate(() => cloud.setDoc(cloud.doc(cloud.records('letture'), 'stock'), { left: 12 }));
  // Both pages take five at the same time, so 12 − 10 = 2 must remain. If both read 12 and both
  // saved 11, one change would be lost.
  await Promise.all(
    pages.map((page) =>
      page.evaluate(async () => {
        const { db, records, doc, runTransaction } = cloud;
        const stock = doc(records('letture'), 'stock');
        for (let taken = 0; taken < 5; taken++) {
          // The package runs this function again if the other page has changed the record in the
          // meantime. It must therefore read `left` anew through the transaction and do nothing
          // else; `taken` is counted outside, so a repetition isn't counted.
          await runTransaction(db, async (transaction) => {
            const { left } = (await transaction.get(stock)).data()!;
            transaction.update(stock, { left: left - 1 });
          });
        }
      }),
    ),
  );
  await pages[0].evaluate(() => cloud.follow('all', cloud.records('letture')));
  await expectHeard(pages[0], 'all', { stock: { left: 2 } });
});

test('a listener ends when its user may no longer read the data', async ({ visit }) => {
  const manager = await visit();
  await manager.evaluate(() => cloud.hire('ben@example.com', 'utente'));
  const ben = await visit('ben@example.com');
  // Three listeners on one page: the first depends on Ben's role, the second must outlive it, and
  // the third is refused from the start.
  await ben.evaluate(() => {
    const { db, records, collection, follow } = cloud;
    follow('readings', records('letture'));
    follow('free to all', collection(db, 'allergeni_catalogo'));
    follow('never allowed', collection(db, 'ruoli_utenti'));
  });
  await expectHeard(ben, 'readings', {});
  await expectHeard(ben, 'free to all', {});
  // Read once, without polling, so the refusal must be there by the time the other two listeners
  // have answered.
  expect(await ben.evaluate(() => cloud.heard['never allowed'])).toEqual({ error: 'permission-denied' });

  await manager.evaluate(async () => {
    const { db, doc, deleteDoc, setDoc } = cloud;
    // Removes the record that gives Ben his role. Nothing is written to `letture` in this test, so
    // the change of rights alone must end that listener.
    await deleteDoc(doc(db, 'ruoli_utenti', 'ben@example.com'));
    await setDoc(doc(db, 'allergeni_catalogo', 'milk'), { code: 7 });
  });
  await expect.poll(() => ben.evaluate(() => cloud.heard.readings)).toEqual({ error: 'permission-denied' });
  // The end of one listener must not disturb the others on the page: this one still receives a
  // record written after the role was removed.
  await expectHeard(ben, 'free to all', { milk: { code: 7 } });
});
