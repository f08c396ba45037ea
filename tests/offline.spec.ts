import type { Page } from '@playwright/test';
import { expect, test } from './fixture';

// The service worker: what a device keeps of the application, and when that is used.

/** Waits until a first visit has left the whole application on the device. */
const installed = (page: Page) => page.evaluate(async () => void (await navigator.serviceWorker.ready));

const kept = (page: Page) =>
  page.evaluate(async () => {
    const names = await caches.keys();
    const requests = await Promise.all(names.map(async (name) => (await caches.open(name)).keys()));
    return requests
      .flat()
      .map(({ url }) => new URL(url).pathname)
      .sort();
  });

test('one visit is enough to start without a network, with what is only loaded later', async ({
  address,
  visit,
  server,
}) => {
  const page = await visit();
  await installed(page);
  await server.kill();
  await page.goto(`${address}/index.html?from=home-screen`);
  await expect(page.locator('#btn-login')).toBeEnabled();
  await page.getByRole('button', { name: 'EN' }).click();
  await expect(page.locator('#btn-login')).toHaveText('SYSTEM LOGIN');
});

test('a silent network holds the start up for a moment only', async ({ visit, server }) => {
  const page = await visit();
  await installed(page);
  server.freeze();
  const asked = Date.now();
  await page.reload();
  await expect(page.locator('#btn-login')).toBeEnabled();
  expect(Date.now() - asked).toBeLessThan(8000);
  server.thaw();
});

test('records, accounts and failed answers are never kept with the application', async ({
  visit,
  address,
}) => {
  const page = await visit('manager');
  await installed(page);
  // In a tab beside it: a request of the page itself that fails counts as a fault of the application.
  const tab = await page.context().newPage();
  await tab.goto(address);
  const before = await kept(page);
  await page.context().route('**/deployment.json', (route) => route.fulfill({ status: 404, json: {} }));
  const statuses = await tab.evaluate(() =>
    Promise.all(
      ['/deployment.json', '/health', '/nothing-here'].map(async (path) => (await fetch(path)).status),
    ),
  );
  expect(statuses).toEqual([404, 200, 404]);
  expect(await kept(page)).toEqual(before);
  expect(before.filter((path) => /firestore|googleapis|functions|health/.test(path))).toEqual([]);
  const settings = await page.evaluate(async () => (await caches.match('/deployment.json'))?.status);
  expect(settings).toBe(200);
});

test('a new worker clears away what earlier releases have left on the device', async ({ visit }) => {
  const page = await visit();
  await installed(page);
  await page.evaluate(async () => {
    await caches.open('haccp-v17_12_01');
    await (await navigator.serviceWorker.ready).unregister();
  });
  await page.reload();
  await expect
    .poll(() => page.evaluate(() => caches.keys()))
    .toEqual([expect.stringMatching(/^haccp-v\w{12}$/)]);
});
