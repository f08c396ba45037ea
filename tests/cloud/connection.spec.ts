/*
 * Cuts or slows the link between page and server in several ways, then compares what the page's
 * listeners have heard with the records that must result. `follow` starts a listener under a name,
 * and `cloud.heard` holds its latest result under that name. Two tests share `expectOrderKept`,
 * one through a proxy and one over HTTP/2.
 */
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { expect, expectHeard, test } from './fixture';

// What happens when the server is out of reach for a while, or when messages are delayed or overtake each other.

test('changes made without a network survive a reload, and are synchronised afterwards', async ({
  visit,
}) => {
  const [anna, ben] = await Promise.all([visit(), visit()]);
  // Runs inside the page, so it can use only the global `cloud` and no variable of this file. A
  // reload ends the listeners, which is why Anna needs it a second time.
  const listen = () => {
    const { records, query, where, orderBy, limit, follow } = cloud;
    follow('all', records('letture'));
    follow('open', query(records('letture'), where('open', '==', true)));
    follow('newest', query(records('letture'), orderBy('number', 'desc'), limit(2)));
  };
  await anna.evaluate(async () => {
    const { db, records, doc, writeBatch } = cloud;
    const batch = writeBatch(db);
    for (const number of [1, 2, 3, 4])
      batch.set(doc(records('letture'), `r${number}`), { number, open: true });
    await batch.commit();
    // Without an active service worker, the later reload without a network would find no page to
    // load.
    await navigator.serviceWorker.register('/worker.js');
    await navigator.serviceWorker.ready;
  });
  await anna.reload(); // During this reload, the service worker caches the page.
  await anna.waitForFunction(() => globalThis.cloud);
  await anna.evaluate(listen);
  const record = (number: number, open = true) => ({ number, open });
  // These results must arrive before the network goes, since they are what the cache can show
  // offline.
  await expectHeard(anna, 'newest', { r4: record(4), r3: record(3) });
  await expectHeard(anna, 'open', { r1: record(1), r2: record(2), r3: record(3), r4: record(4) });

  await anna.context().setOffline(true);
  // The promise of `setDoc` settles only when the server has answered. Waiting for it here would
  // block the test, so it is dropped with `void`.
  await anna.evaluate(() => {
    void cloud.setDoc(cloud.doc(cloud.records('letture'), 'r9'), { number: 9, open: true });
  });
  // Each change takes a record out of one of Anna's queries while she can't hear of it: r4 leaves
  // `newest`, and r1 leaves `open`.
  await ben.evaluate(async () => {
    const { records, doc, deleteDoc, updateDoc } = cloud;
    await deleteDoc(doc(records('letture'), 'r4'));
    await updateDoc(doc(records('letture'), 'r1'), { open: false });
  });

  await anna.reload();
  // The user is restored from the browser's storage some time after the page loads. Listeners
  // started earlier would ask without a user.
  await anna.waitForFunction(() => globalThis.cloud?.auth.currentUser);
  await anna.evaluate(listen);
  // Offline, the two highest numbers are 9, which still waits to be sent, and 4, which Ben has
  // deleted without Anna knowing.
  await expect
    .poll(() => anna.evaluate(() => cloud.heard.newest))
    .toEqual({
      documents: { r9: record(9), r4: record(4) },
      pending: true,
      cached: true,
    });

  await anna.context().setOffline(false);
  // Once r4 is gone, r3 must move up into the second place of the limit.
  await expectHeard(anna, 'newest', { r9: record(9), r3: record(3) });
  await expectHeard(anna, 'open', { r2: record(2), r3: record(3), r9: record(9) });
  await expectHeard(anna, 'all', { r1: record(1, false), r2: record(2), r3: record(3), r9: record(9) });
  await ben.evaluate(listen);
  await expectHeard(ben, 'newest', { r9: record(9), r3: record(3) });

  // While Anna is offline, Ben writes so much that the server can't send her each change afterwards.
  const awayWhile = async (open: Record<string, boolean>) => {
    // Six records of 900,000 characters make 5.4 million, each still below Firestore's limit of 1
    // MiB per document. They have `open: false` and no `number`, so they appear in neither `open`
    // nor `newest`.
    await anna.context().setOffline(true);
    await ben.evaluate(async (open) => {
      const { records, doc, setDoc, updateDoc } = cloud;
      for (let place = 0; place < 6; place++)
        await setDoc(doc(records('letture')), { open: false, text: 'x'.repeat(900_000) });
      for (const id in open) await updateDoc(doc(records('letture'), id), { open: open[id] });
    }, open);
    await anna.context().setOffline(false);
  };
  await awayWhile({ r1: true });
  await expectHeard(anna, 'open', { r1: record(1), r2: record(2), r3: record(3), r9: record(9) });
  // Here records leave the query. The page must drop r2 and r3 although it may never receive the
  // changes that removed them.
  await awayWhile({ r2: false, r3: false });
  await expectHeard(anna, 'open', { r1: record(1), r9: record(9) });
});

test('open pages receive changes again within 4 s after the server’s return', async ({ server, visit }) => {
  const [anna, ben] = await Promise.all([visit(), visit()]);
  await ben.evaluate(() => void cloud.follow('all', cloud.records('letture')));
  await anna.evaluate(() => cloud.setDoc(cloud.doc(cloud.records('letture'), 'before'), { n: 1 }));
  await expectHeard(ben, 'all', { before: { n: 1 } });

  await server.kill();
  // Sent to a dead server, this write has to wait in the page and arrive after the restart.
  await anna.evaluate(() => {
    void cloud.setDoc(cloud.doc(cloud.records('letture'), 'meanwhile'), { n: 2 });
  });
  // Both pages must have noticed the failure before the server returns. Otherwise the test could
  // pass without any reconnecting.
  await Promise.all(
    [anna, ben].map((page) => page.waitForEvent('requestfailed', (asked) => /health/.test(asked.url()))),
  );
  // When the server is gone, the page soon uses its cache. The client package alone would first wait ten seconds.
  const isCached = () => cloud.heard.all && 'cached' in cloud.heard.all && cloud.heard.all.cached;
  await ben.waitForFunction(isCached, null, { timeout: 4000 });
  await server.start();
  // Measured from the moment `start` has finished, so the server's own starting time doesn't
  // count.
  const back = Date.now();
  await expectHeard(ben, 'all', { before: { n: 1 }, meanwhile: { n: 2 } });
  // The client package alone may take up to half a minute to reconnect.
  expect(Date.now() - back).toBeLessThan(4000);
});

const NUMBERS = Array.from({ length: 40 }, (_, number) => number);

/** Sends forty changes at once, and expects the server to apply them in this order. */
async function expectOrderKept(page: Page) {
  // `arrayUnion` appends a new number at the end, so the array records the order of arrival: if 7
  // overtook 6, it would read 5, 7, 6. The empty `setDoc` goes first because `updateDoc` fails on
  // a missing document.
  await page.evaluate(async (numbers) => {
    const { records, doc, setDoc, updateDoc, arrayUnion, follow } = cloud;
    const table = doc(records('comande_attive'), 'table 4');
    follow('orders', records('comande_attive'));
    await Promise.all([
      setDoc(table, {}),
      ...numbers.map((number) => updateDoc(table, { dishes: arrayUnion(number) })),
    ]);
  }, NUMBERS);
  await expectHeard(page, 'orders', { 'table 4': { dishes: NUMBERS } });
}

test('changes reach the page even if a proxy holds back incomplete answers', async ({ server, visit }) => {
  const { port } = new URL(server.address);
  // Passes an answer on only when the server has ended it. An answer that is kept open to send
  // changes bit by bit therefore delivers nothing until it closes.
  const proxy = createServer((asked, answer) => {
    const passed = request({ port, method: asked.method, path: asked.url, headers: asked.headers });
    passed.on('error', () => answer.destroy());
    passed.on('response', (given) => {
      const parts: Buffer[] = [];
      given.on('data', (part) => parts.push(part));
      given.on('end', () => answer.writeHead(given.statusCode!, given.headers).end(Buffer.concat(parts)));
      given.on('error', () => answer.destroy());
    });
    // When the page gives up a request, the server's side must end as well, or it would stay open
    // behind the proxy.
    answer.on('close', () => passed.destroy());
    asked.pipe(passed);
  });
  await new Promise<void>((ready) => proxy.listen(0, ready));
  await expectOrderKept(await visit(undefined, `http://localhost:${(proxy.address() as AddressInfo).port}`));
  // `close` alone doesn't end requests that are still in progress.
  proxy.closeAllConnections();
  proxy.close();
});

test('messages keep their order over HTTP/2, where requests can overtake each other', async ({
  server,
  visit,
}) => {
  const certificate = join(import.meta.dirname, 'localhost.pem');
  await server.kill();
  // Browsers speak HTTP/2 only over TLS, so the server restarts with a certificate before the page
  // is opened. The one file serves as both certificate and key.
  await server.start({ TLS_CERT: certificate, TLS_KEY: certificate });
  const waiter = await visit();
  await expectOrderKept(waiter);
  const [page] = await waiter.evaluate(() =>
    performance.getEntriesByType('navigation').map((entry) => entry.toJSON()),
  );
  // Over HTTP/1.1 the test would pass without showing anything about HTTP/2.
  expect(page.nextHopProtocol).toBe('h2');
});
