import { devices, type Page } from '@playwright/test';
import { ACCOUNTS, STAFF } from './accounts';
import type { Backstage } from './backstage';
import { expect, type Fixtures, STORE, STORE_NAME, signIn, test } from './fixture';
import {
  dialogText,
  enterStore,
  MINIBAR,
  pressDialogButton,
  readOffline,
  till,
  waitUntilCached,
} from './steps';

// Work without a network: cached files, refused records, the offline badge, and full devices.

const cachedFiles = (page: Page) =>
  page.evaluate(async () => {
    const names = await caches.keys();
    const requests = await Promise.all(names.map(async (name) => (await caches.open(name)).keys()));
    return requests
      .flat()
      .map(({ url }) => new URL(url).pathname)
      .sort();
  });

test('after one visit the application starts without a network, lazy-loaded parts included', async ({
  address,
  visit,
  server,
}) => {
  const page = await visit();
  await waitUntilCached(page);
  await server.kill();
  await page.goto(`${address}/index.html?from=home-screen`);
  await expect(page.locator('#btn-login')).toBeEnabled();
  await page.getByRole('button', { name: 'EN' }).click();
  await expect(page.locator('#btn-login')).toHaveText('SYSTEM LOGIN');
});

test('if the server does not answer, the application starts at most 8 seconds later than usual', async ({
  visit,
  server,
}) => {
  const page = await visit();
  await waitUntilCached(page);
  const start = async () => {
    const asked = Date.now();
    await page.reload();
    await expect(page.locator('#btn-login')).toBeEnabled();
    return Date.now() - asked;
  };
  const usual = await start();
  server.freeze();
  expect((await start()) - usual).toBeLessThan(8000);
  server.thaw();
});

test('if loading a part of the application fails, the next use loads it again', async ({
  address,
  backstage,
  browser,
}) => {
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso' });
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  // Block the service worker, so that the page loads each part of the application from the server, not from the cache.
  const page = await (await browser.newContext({ serviceWorkers: 'block' })).newPage();
  let isLost = false;
  await page.route('**/assets/index.esm*', async (route) => {
    const part = await route.fetch();
    if (isLost || !(await part.text()).includes('firestore-lite')) return route.fulfill({ response: part });
    isLost = true;
    await route.abort();
  });
  await page.goto(address);
  await signIn(page, ACCOUNTS.manager);
  await expect.poll(() => isLost).toBe(true);
  await page.getByRole('button', { name: 'VISTA GENERALE' }).click();
  await page.getByRole('button', { name: 'Aggiorna' }).click();
  await expect(page.locator('#park-kpi-active')).toHaveText('0 / 1');
});

test("if an open page's browsing data is deleted, the user can still sign in and open a store", async ({
  address,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MINIBAR);
  await page.locator('#logout-btn').click();
  await expect(page.locator('#login-card')).toBeVisible();
  // The client package reports errors about the deleted database until the page reloads. Ignore them.
  await page.evaluate(() => {
    console.error = () => {};
    addEventListener('unhandledrejection', (event) => event.preventDefault());
  });
  const browser = await page.context().newCDPSession(page);
  await browser.send('Storage.clearDataForOrigin', { origin: address, storageTypes: 'all' });
  // The page does not reload while the user is typing.
  await page.locator('#email').pressSequentially(STAFF.utente, { delay: 300 });
  await expect(page.locator('#email')).toHaveValue(STAFF.utente);
  await signIn(page, STAFF.utente);
  await enterStore(page, STORE_NAME);
  await page.locator('#tab-rilevazione').click();
  await expect(page.getByRole('button', { name: 'Frigobar' })).toBeVisible();
});

test('the service worker never caches records, accounts or failed answers', async ({ visit, address }) => {
  const page = await visit('manager');
  await waitUntilCached(page);
  // Send the failing requests from another tab: from the page itself, they would count as errors of the application.
  const tab = await page.context().newPage();
  await tab.goto(address);
  const before = await cachedFiles(page);
  await page.context().route('**/deployment.json', (route) => route.fulfill({ status: 404, json: {} }));
  const statuses = await tab.evaluate(() =>
    Promise.all(
      ['/deployment.json', '/health', '/nothing-here'].map(async (path) => (await fetch(path)).status),
    ),
  );
  expect(statuses).toEqual([404, 200, 404]);
  expect(await cachedFiles(page)).toEqual(before);
  expect(before.filter((path) => /firestore|googleapis|functions|health/.test(path))).toEqual([]);
  const settings = await page.evaluate(async () => (await caches.match('/deployment.json'))?.status);
  expect(settings).toBe(200);
});

test('a new service worker deletes the caches of earlier releases', async ({ visit }) => {
  const page = await visit();
  await waitUntilCached(page);
  await page.evaluate(async () => {
    await caches.open('haccp-v17_12_01');
    await (await navigator.serviceWorker.ready).unregister();
  });
  await page.reload();
  await expect
    .poll(() => page.evaluate(() => caches.keys()))
    .toEqual([expect.stringMatching(/^haccp-v\w{12}$/)]);
});

test('if the server never answers one write request, later records are still saved', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(
    ['macchinari'],
    {
      'config/turni': { daily_mode: true, daily_h24: true, APERTURA: { start: 0, end: 23 } },
      'config/checklist': { APERTURA: [], HK_FERMATA: [{ text: 'Letto rifatto', type: 'standard' }] },
      'macchinari/1': { name: 'Frigobar', min: 0, max: 8, photoRule: 'NONE' },
      '/anagrafica_locali/Camera 101': {
        guest: 'Maria',
        isCheckedIn: true,
        checkIn: '2026-03-23',
        checkOut: '2026-03-26',
      },
    },
    { store: 'Camera 101', type: 'rooms', at: '2026-03-24T10:00' },
  );
  await page.getByRole('button', { name: 'AVVIA RASSETTO' }).click();
  await page.getByRole('button', { name: 'SI', exact: true }).first().click();
  await page.route(/documents:commit/, () => {}, { times: 1 });
  await page.locator('#btn-save-workflow').click();

  await page.locator('#tab-rilevazione').click();
  await page.getByRole('button', { name: 'Frigobar' }).first().click();
  await page.locator('#res-temp-input').fill('5');
  await page.locator('#btn-save-haccp').click();
  await expect
    .poll(() => backstage.list('anagrafica_locali/Camera 101/registrazioni'), { timeout: 8000 })
    .toHaveLength(1);
});

test('while reservations have not loaded, their list says so instead of showing 0 tables', async ({
  workIn,
}) => {
  const page = await workIn(
    ['comande', 'merci'],
    {
      'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['1'] }] },
      'prenotazioni_tavoli/rossi': {
        ...{ nome_cliente: 'Rossi', data_prenotazione: '2026-03-24', ora_prenotazione: '20:30', coperti: 4 },
        note: 'Allergia alle noci',
      },
    },
    { at: '2026-03-24T12:30' },
  );
  // The browser counts as online, but no data arrives.
  await page.route(/\/channel/, (request) => request.abort());
  await page.context().setOffline(true);
  await page.context().setOffline(false);
  await page.locator('#tab-comande').click();
  await page.getByRole('button', { name: 'PRENOTAZIONI' }).click();
  const book = page.locator('#modal-libro-prenotazioni');
  await expect(book).toContainText('Prenotazioni non ancora ricevute');
  await expect(book).not.toContainText('0 Tavoli');

  await page.unroute(/\/channel/);
  await expect(book).toContainText('Allergia alle noci');
  await expect(book).toContainText('1 Tavoli (4 Persone)');
});

test('a refused record is reported even if the page has been reloaded since', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MINIBAR);
  await waitUntilCached(page);
  await readOffline(page);
  await backstage.write(`ruoli_utenti/${STAFF.utente}`, { role: 'lettore' });
  await page.reload();
  await expect(page.locator('#location-select-card')).toBeVisible();
  await page.context().setOffline(false);
  await expect(dialogText(page)).toContainText(/non ha accettato.*Trattoria · Frigobar/s);
});

test('a refused offline record is reported even if another change has failed meanwhile', async ({
  backstage,
  workIn,
}) => {
  test.slow();
  const page = await workIn(['macchinari', 'smaltimento'], {
    ...MINIBAR,
    'macchinari/2': { name: 'Friggitrice', type: 'olio' },
    'olio_config/fusti': { Fusto: { max_litri: 100, litri_attuali: 0 } },
  });
  await waitUntilCached(page);
  const drums = page.locator('#olio-tanks');
  await page.locator('#tab-smaltimento').click();
  await expect(drums).toContainText('0 / 100');
  await readOffline(page);
  await backstage.write(`ruoli_utenti/${STAFF.utente}`, { role: 'lettore' });

  await page.reload();
  await enterStore(page, 'Trattoria');
  await page.locator('#tab-smaltimento').click();
  await page.locator('#olio-frig').selectOption('Friggitrice');
  await page.locator('#olio-fusto').selectOption('Fusto');
  await page.locator('#olio-litri').fill('5');
  await page.locator('#btn-olio-travaso').click();
  await expect(page.locator('#sys-modal')).toBeVisible();
  await page.waitForTimeout(500);
  await pressDialogButton(page);

  await page.reload();
  await expect(page.locator('#location-select-card')).toBeVisible();
  await page.context().setOffline(false);
  await expect(dialogText(page)).toContainText(/non ha accettato.*Trattoria · Frigobar/s);
});

test('a user who has lost access is told that their offline records were refused, too', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MINIBAR);
  await readOffline(page);
  await pressDialogButton(page);
  await backstage.fire(STAFF.utente);
  await page.context().setOffline(false);
  await expect(dialogText(page)).toContainText(/revocato.*senza rete non sono stati accettati/s);
  await pressDialogButton(page);
  await expect(page.locator('#login-card')).toBeVisible();
  await expect(page.locator('#login-unsent')).toBeHidden();
});

test('the offline badge says that an order cannot be sent until the network is back', async ({ workIn }) => {
  const page = await workIn(
    ['comande'],
    {
      'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['Uno'] }] },
      'config/comande_menu': {
        menu: [{ nome: 'Bar', prodotti: [{ id: 'caffe', nome: 'Caffè', prezzo: 1 }] }],
      },
    },
    { device: devices['Pixel 7'] },
  );
  const badge = page.locator('#offline-badge');
  await page.context().setOffline(true);
  await expect(badge).toContainText('verranno sincronizzati appena tornerà la rete');
  await page.context().setOffline(false);
  await page.locator('#tab-comande').tap();
  await page.locator('.table-open').tap();
  await page.context().setOffline(true);
  // Orders are not queued, so the badge must not promise to send them.
  await expect(badge).toContainText('potrà essere salvato solo quando torna la rete');
  // A trial tap succeeds only if nothing covers the badge.
  await badge.tap({ trial: true });
  await till(page).getByRole('button', { name: 'Esci' }).tap();
  await expect(badge).toBeVisible();
  await page.context().setOffline(false);
  await expect(badge).toBeHidden();
});

test('when the offline badge appears, a tap hits no wrong dish, and the send button stays put', async ({
  workIn,
}) => {
  const prodotti = ['Acqua', 'Birra', 'Cola', 'Vino'].map((nome) => ({ id_catalogo: nome, nome, prezzo: 3 }));
  const page = await workIn(
    ['comande'],
    {
      'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['Uno'] }] },
      'config/comande_menu': { menu: [{ nome: 'Bar', prodotti }] },
    },
    { device: devices['Pixel 7'] },
  );
  await page.locator('#tab-comande').tap();
  await page.locator('.table-open').tap();
  await till(page).getByRole('button', { name: 'Acqua' }).tap();
  const met = await till(page).evaluateHandle((order) => {
    const middles = ['Vino', 'INVIA'].map((name) => {
      const button = [...order.querySelectorAll('button')].find((button) =>
        button.textContent.includes(name),
      )!;
      const { x, y, width, height } = button.getBoundingClientRect();
      return [x + width / 2, y + height / 2] as const;
    });
    const meet = () =>
      middles.map(([x, y]) => document.elementFromPoint(x, y)?.closest('button')?.textContent ?? 'nothing');
    const badge = document.getElementById('offline-badge')!;
    const told = new Promise((tell) => {
      new ResizeObserver(() => badge.offsetHeight && tell(meet())).observe(badge);
    });
    return { told };
  });
  await page.context().setOffline(true);
  expect(await met.evaluate(({ told }) => told)).toEqual(['nothing', expect.stringContaining('INVIA')]);
  await page.context().setOffline(false);
});

const [waits, needsNetwork] = ['verranno sincronizzati', 'solo quando torna la rete'];

test('the offline badge says that a laboratory report cannot be sent until the network is back', async ({
  workIn,
}) => {
  const kitchen = await workIn(['tamponi']);
  await kitchen.locator('#tab-tamponi').click();
  await kitchen.context().setOffline(true);
  await expect(kitchen.locator('#offline-badge')).toContainText(waits);
  const report = { name: 'referto.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') };
  await kitchen.locator('#tamp-file').setInputFiles(report);
  await expect(kitchen.locator('#offline-badge')).toContainText(needsNetwork);
  await kitchen.locator('#tamp-file').setInputFiles([]);
  await expect(kitchen.locator('#offline-badge')).toContainText(waits);
});

test('the offline badge says that a room’s checklist cannot be signed until the network is back', async ({
  workIn,
}) => {
  const records = {
    'config/turni': { daily_mode: true, daily_h24: true, APERTURA: { start: 0, end: 23 } },
    'config/checklist': { HK_FERMATA: [{ text: 'Letto rifatto', type: 'standard' }] },
    '/anagrafica_locali/Camera 101': {
      guest: 'Maria Bianchi',
      isCheckedIn: true,
      checkIn: '2026-03-23',
      checkOut: '2026-03-26',
    },
  };
  const room = await workIn([], records, { store: 'Camera 101', type: 'rooms', at: '2026-03-24T10:00' });
  await room.getByRole('button', { name: 'AVVIA RASSETTO' }).click();
  await expect(room.locator('#workflow-list')).toContainText('Letto rifatto');
  await room.context().setOffline(true);
  await expect(room.locator('#offline-badge')).toContainText(needsNetwork);
  // Chat messages are queued, so the badge may promise to send them.
  await room.locator('#chat-fab').click();
  await expect(room.locator('#offline-badge')).toContainText(waits);
});

test('a click on a notification opens the application, even if the guests’ menu is open', async ({
  address,
  visit,
}) => {
  const page = await visit();
  await waitUntilCached(page);
  await page.context().grantPermissions(['notifications']);
  const menu = await page.context().newPage();
  await menu.goto(`${address}/menu_digitale`);
  const [worker] = page.context().serviceWorkers();
  const inFront = await worker!.evaluate(async () => {
    let inFront = '';
    const { WindowClient } = globalThis as unknown as { WindowClient: { prototype: { focus(): void } } };
    // The click on the notification is simulated, so the browser would not focus any window. Only note which window
    // would get the focus.
    WindowClient.prototype.focus = function (this: { url: string }) {
      inFront = this.url;
    };
    let work: unknown;
    dispatchEvent(
      Object.assign(new Event('notificationclick'), {
        notification: { close() {} },
        waitUntil: (begun: unknown) => {
          work = begun;
        },
      }),
    );
    await work;
    return inFront;
  });
  expect(inFront).toBe(`${address}/`);
});

/**
 * Simulates an iPad that is full or falls asleep: it aborts transactions in which Firestore stores data. A full iPad
 * has space again once the page deletes the database `zelu_reserve`.
 */
function simulateFullStorage() {
  Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' });
  const { abort, commit } = IDBTransaction.prototype;
  const { add, delete: remove, put } = IDBObjectStore.prototype;
  const { deleteDatabase } = IDBFactory.prototype;
  const storing = new WeakSet<IDBTransaction>();
  IDBObjectStore.prototype.add = function (...what) {
    storing.add(this.transaction);
    return add.apply(this, what);
  };
  IDBObjectStore.prototype.put = function (...what) {
    storing.add(this.transaction);
    return put.apply(this, what);
  };
  IDBObjectStore.prototype.delete = function (key) {
    const asked = remove.call(this, key);
    if (this.transaction.db.name === 'firebaseLocalStorageDb' && localStorage.getItem('isFull'))
      asked.addEventListener('success', () => abort.call(this.transaction));
    return asked;
  };
  IDBFactory.prototype.deleteDatabase = function (name) {
    if (name === 'zelu_reserve') localStorage.removeItem('isFull');
    return deleteDatabase.call(this, name);
  };
  IDBTransaction.prototype.commit = function () {
    const isBrokenOff =
      storing.has(this) && (localStorage.getItem('isFull') ?? localStorage.getItem('fallsAsleep'));
    if (isBrokenOff) localStorage.removeItem('fallsAsleep');
    (isBrokenOff ? abort : commit).call(this);
  };
}

/** Opens a store on an iPad whose storage the journey can fill. */
async function openIpad(workIn: Fixtures['workIn']) {
  const page = await workIn(['macchinari', 'comande'], {
    ...MINIBAR,
    'config/comande_sale': { sale: [{ nome: 'Interna', tavoli: ['1'] }] },
  });
  await page.addInitScript(simulateFullStorage);
  await waitUntilCached(page);
  await reloadStore(page);
  return page;
}

async function reloadStore(page: Page) {
  await page.reload();
  await enterStore(page, STORE_NAME);
}

const fillStorage = async (page: Page) => {
  await page.evaluate(() => localStorage.setItem('isFull', 'true'));
  await expect(page.locator('#offline-badge')).toContainText('MEMORIA PIENA');
};

const takeOrder = (backstage: Backstage) =>
  backstage.write(`${STORE}/comande_attive/1`, {
    ...{ sala: 'Interna', tavolo: '1', tipo_ordine: 'tavolo', stato: 'in_attesa', coperti: 3 },
    ...{ carrello: [], timestamp_invio: Date.now() },
  });

test('an iPad that has slept still stores records without a network', async ({ backstage, workIn }) => {
  const page = await openIpad(workIn);
  await page.locator('#tab-rilevazione').click();
  await page.getByRole('button', { name: 'Frigobar' }).first().click();
  await page.evaluate(() => localStorage.setItem('fallsAsleep', 'true'));
  await expect.poll(() => page.evaluate(() => localStorage.getItem('fallsAsleep'))).toBeNull();

  await page.context().setOffline(true);
  await page.locator('#res-temp-input').fill('4');
  await page.locator('#btn-save-haccp').click();
  await expect(dialogText(page)).toContainText('Salvato!');
  await expect(page.locator('#offline-badge')).toContainText('SEI OFFLINE');
  await page.reload();
  await page.context().setOffline(false);
  await expect.poll(() => backstage.list(`${STORE}/registrazioni`)).toMatchObject([{ temperatura: 4 }]);
});

test('a user can sign out on an iPad whose storage is full', async ({ workIn }) => {
  const page = await openIpad(workIn);
  await fillStorage(page);
  await page.locator('#logout-btn').click();
  await expect(page.locator('#login-card')).toBeVisible();
  await page.reload();
  await expect(page.locator('#btn-login')).toBeEnabled();
});

test("if an iPad's storage fills up, it still saves a reading and shows colleagues' orders", async ({
  backstage,
  workIn,
}) => {
  const page = await openIpad(workIn);
  const table = page.locator('.table-tile');
  await page.locator('#tab-comande').click();
  await expect(table).toContainText('Libero');
  await page.locator('#tab-rilevazione').click();
  await page.getByRole('button', { name: 'Frigobar' }).first().click();
  await page.locator('#res-temp-input').fill('5');

  await fillStorage(page);
  await page.locator('#btn-save-haccp').click();
  await expect(dialogText(page)).toContainText('Salvato!');
  expect(await backstage.list(`${STORE}/registrazioni`)).toMatchObject([{ temperatura: 5 }]);
  // The page already listened to the orders when the device became full. It must still show new ones.
  await takeOrder(backstage);
  await page.locator('#tab-comande').click();
  await expect(table).toContainText('3 Cop');
});

test('a device with full storage saves and sends records online, and refuses new ones offline', async ({
  backstage,
  server,
  workIn,
}) => {
  const page = await openIpad(workIn);
  const badge = page.locator('#offline-badge');
  const read = async (temperature: string, says: string) => {
    await page.locator('#tab-rilevazione').click();
    await page.getByRole('button', { name: 'Frigobar' }).first().click();
    await page.locator('#res-temp-input').fill(temperature);
    await page.locator('#btn-save-haccp').click();
    await expect(dialogText(page)).toContainText(says);
    await pressDialogButton(page);
  };
  const arrived = async () =>
    (await backstage.list(`${STORE}/registrazioni`)).map(({ temperatura }) => temperatura).sort();

  await read('3', 'Salvato!');
  await expect.poll(arrived).toEqual([3]);
  await page.context().setOffline(true);
  await read('4', 'Salvato!');
  await page.evaluate(() => localStorage.setItem('isFull', 'true'));
  await reloadStore(page);
  await expect(badge).toContainText('MEMORIA PIENA');
  await read('5', 'Non è stato salvato niente');
  expect(await arrived()).toEqual([3]);

  await page.context().setOffline(false);
  await expect.poll(arrived).toEqual([3, 4]);
  await page.locator('#tab-comande').click();
  await takeOrder(backstage);
  await expect(page.locator('.table-tile')).toContainText('3 Cop');
  await backstage.write(`${STORE}/macchinari/1`, { max: 6 });
  await read('6', 'Salvato!');

  server.freeze();
  await read('7', 'non ha ancora risposto');
  server.thaw();
  await expect(dialogText(page)).toContainText('La registrazione è arrivata');
  expect(await arrived()).toEqual([3, 4, 6, 7]);
  await page.context().setOffline(true);
  await read('8', 'Non è stato salvato niente');
  await page.context().setOffline(false);

  await page.evaluate(() => localStorage.removeItem('isFull'));
  await reloadStore(page);
  await page.locator('#tab-rilevazione').click();
  await expect(page.getByRole('button', { name: 'Frigobar' })).toContainText('6°');
  await expect(badge).toBeHidden();
  expect(await arrived()).toEqual([3, 4, 6, 7]);
});
