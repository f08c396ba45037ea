import type { Page } from '@playwright/test';
import { expect, STORE, STORE_NAME, signIn, test } from './fixture';
import { dialogText, enterStore, press, pressAtTill, sendOrder } from './steps';

// A page's listeners when the network comes and goes, or when an iPad loses its storage.

interface Checklists {
  CURRENT_LOCALE: string;
  checklistLoaded: boolean;
  CONFIG_CHECKLISTS: Record<string, unknown[]>;
  loadChecklistSafe(): void;
}

const followChecklist = (page: Page, store: string) =>
  page.evaluate((name) => {
    const shared = globalThis as unknown as Checklists;
    shared.CURRENT_LOCALE = name;
    shared.loadChecklistSafe();
  }, store);

/** The number of items in the opening phase, or `null` if the checklist has not loaded. */
const items = (page: Page) =>
  page.evaluate(() => {
    const { checklistLoaded, CONFIG_CHECKLISTS } = globalThis as unknown as Checklists;
    return checklistLoaded ? CONFIG_CHECKLISTS.APERTURA?.length : null;
  });

test('without a network, a document that the device has never read does not count as missing', async ({
  backstage,
  visit,
}) => {
  for (const store of ['Bar', 'Mensa'])
    await backstage.write(`anagrafica_locali/${store}`, { type: 'fisso' });
  await backstage.write('anagrafica_locali/Bar/config/checklist', { APERTURA: [{ text: 'Luci' }] });
  await backstage.hire('anna@example.com', { role: 'utente' });
  const page = await visit('anna@example.com');
  await expect(page.locator('#location-buttons-list summary')).toBeVisible();

  for (const [store, count] of [
    ['Bar', 1],
    ['Mensa', 0],
  ] as const) {
    await page.context().setOffline(true);
    await followChecklist(page, store);
    await page.waitForTimeout(1000);
    expect(await items(page)).toBeNull();
    await page.context().setOffline(false);
    await expect.poll(() => items(page)).toBe(count);
  }

  // A document that the server has reported as missing also counts as missing without a network.
  await page.context().setOffline(true);
  await followChecklist(page, 'Mensa');
  await expect.poll(() => items(page)).toBe(0);
});

test('a record can be read while a slow device is still storing the list that contains it', async ({
  workIn,
}) => {
  // A list of more than 300 records is stored when the user pauses, or after a minute at the latest.
  const sheets = Array.from({ length: 301 }, (_, n) => [
    `/allergeni_catalogo/Piatto-${n}`,
    { nome: `Piatto ${n}`, categoria: 'Singolo Piatto', ingredienti: 'farina, acqua' },
  ]);
  const menu = [{ nome: 'Primi', prodotti: [{ id_catalogo: 'Piatto-7', nome: 'Piatto', prezzo: 9 }] }];
  const records = { ...Object.fromEntries(sheets), 'config/comande_menu': { menu } };
  const page = await workIn(['comande'], records, { role: 'admin' });
  await page.evaluate(() => {
    const shared = globalThis as unknown as { apriGestioneRicettaMenu(...dish: number[]): void };
    const { get, put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.get = function (key) {
      // The client package begins to store the allergen sheets. At this moment, open the recipe of a dish.
      if (this.name === 'bundles') shared.apriGestioneRicettaMenu(0, 0);
      return get.call(this, key);
    };
    IDBObjectStore.prototype.put = function (value, key) {
      if (value.documentId === 'Piatto-0') {
        // Simulate a slow device, which needs a second to store this record.
        const end = performance.now() + 1000;
        const goOn = () => {
          if (performance.now() < end) get.call(this, ['']).onsuccess = goOn;
        };
        this.transaction.commit = () => {};
        goOn();
      }
      return put.call(this, value, key);
    };
  });
  await page.locator('#tab-comande').click();
  for (const name of ['Opzioni', '🍔 Menu'])
    await page.getByRole('button', { name }).filter({ visible: true }).last().click();
  await expect(page.locator('#recipe-ingredients')).toContainText('Farina');
});

test('on a new device, a sign-in that loses the network continues once the network is back', async ({
  backstage,
  visit,
}) => {
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso' });
  await backstage.hire('anna@example.com', { role: 'utente' });
  const page = await visit();
  const database = /google\.firestore/;
  await page.route(database, (request) => request.abort());
  const [problem] = await Promise.all([
    page.waitForEvent('dialog').then(async (dialog) => {
      await dialog.accept();
      return dialog.message();
    }),
    signIn(page, 'anna@example.com'),
  ]);
  expect(problem).toContain('Errore accesso database');
  await expect(dialogText(page)).toContainText('In attesa del server');
  await page.unroute(database);
  await expect(page.locator('#location-buttons-list summary')).toBeVisible();
  await expect(dialogText(page)).toBeHidden();
});

test('offline, a device that has never read the list of stores does not show it as empty', async ({
  backstage,
  visit,
}) => {
  await backstage.hire('fixer@example.com', { role: 'manutentore' });
  const page = await visit('fixer@example.com');
  await expect(page.locator('#maintenance-dashboard')).toBeVisible();
  const stores = page.locator('#admin-locales-list');

  await page.context().setOffline(true);
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso' });
  await page.evaluate(() => {
    const shared = globalThis as unknown as { CURRENT_ROLE: string; _finalizeUserLogin(role: string): void };
    shared.CURRENT_ROLE = 'superadmin';
    shared._finalizeUserLogin('superadmin');
  });
  await page.getByRole('button', { name: 'GESTIONE TOTALE' }).click();
  await page.locator('#btn-back-sa-app').click();
  await page.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
  await expect(page.locator('#location-buttons-list')).toContainText('Errore di connessione');
  // The list of stores in "Full management" still shows that it is loading, not that it is empty.
  await expect(stores).toContainText('Caricamento');
  await expect(dialogText(page)).toBeHidden();

  await page.context().setOffline(false);
  await expect(page.locator('#location-buttons-list summary')).toBeVisible();
  await expect(stores).toContainText('Bar');
});

test('an iPad that wakes up without access to its cache reloads once the network is back', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['macchinari', 'pulizie'], { 'macchinari/1': { name: 'Frigobar' } });
  await page.locator('#tab-rilevazione').click();
  await expect(page.getByRole('button', { name: 'Frigobar' })).toBeVisible();
  await page.context().setOffline(true);
  await page.evaluate(async () => {
    // Without https there is no service worker, and the page comes from the server alone.
    await (await navigator.serviceWorker.ready).unregister();
    Object.defineProperty(navigator, 'serviceWorker', { value: undefined });
    const open = performance.now();
    performance.now = () => open + 3_600_000;
    console.error = (...said: unknown[]) => {
      if (said.join().includes('INTERNAL UNHANDLED ERROR')) document.title = 'given up';
    };
    // Until the page reloads, the client package reports errors about the broken cache. Ignore them.
    for (const refusal of ['unhandledrejection', 'error'])
      addEventListener(refusal, (event) => event.preventDefault());
    IDBObjectStore.prototype.get = () => {
      throw new DOMException('Attempt to get a record from database without an in-progress transaction');
    };
  });
  await page.locator('#tab-pulizie').click();
  await expect(page).toHaveTitle('given up');
  await backstage.write(`${STORE}/macchinari/2`, { name: 'Cella' });
  // The iPad's network only comes back some time after the page has woken up.
  await page.waitForTimeout(1500);
  const begunAnew = page.waitForEvent('load');
  await page.context().setOffline(false);
  await begunAnew;
  await enterStore(page, STORE_NAME);
  await page.locator('#tab-rilevazione').click();
  await expect(page.getByRole('button', { name: 'Cella' })).toBeVisible();
});

/**
 * Simulates what an iPad does to pages in the background: until they reload, they cannot use its storage any more.
 */
const loseStorage = (page: Page) =>
  page.evaluate(() => {
    // The client package logs each query that it cannot store.
    console.error = () => {};
    const error = new DOMException('Connection to Indexed Database server lost', 'UnknownError');
    IDBDatabase.prototype.transaction = () => {
      throw error;
    };
    indexedDB.open = () => {
      const asked = { error, onerror(_: object) {} };
      setTimeout(() => asked.onerror({ target: asked }));
      return asked as unknown as IDBOpenDBRequest;
    };
    const { signOfStorage } = globalThis as unknown as { signOfStorage: IDBDatabase };
    signOfStorage.dispatchEvent(new Event('close'));
  });

test('if an iPad loses its browser storage, the page reloads once any open order has been sent', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['macchinari', 'comande'], {
    'macchinari/1': { name: 'Frigobar', min: 0, max: 8, photoRule: 'NONE' },
    'config/comande_sale': { sale: [{ nome: 'Interna', tavoli: ['1'] }] },
    'config/comande_menu': {
      menu: [
        { nome: 'Primi', partita: 'cucina', prodotti: [{ id_catalogo: '1', nome: 'Risotto', prezzo: 9 }] },
      ],
    },
  });
  await page.addInitScript(() =>
    Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' }),
  );
  const expectReload = async (lose: () => Promise<unknown>) => {
    const begun = page.waitForEvent('load');
    await lose();
    await begun;
    await enterStore(page, STORE_NAME);
  };
  await expectReload(() => page.reload());

  // The typed reading cannot be saved any more, so it does not delay the reload.
  await page.locator('#tab-rilevazione').click();
  await page.getByRole('button', { name: 'Frigobar' }).first().click();
  await page.locator('#res-temp-input').fill('5');
  await page.locator('#tab-comande').click();
  await page.locator('#tab-comande-kds').click();
  await press(page, 'AVVIA KDS');
  await expect(page.locator('#kds')).toBeVisible();
  await expectReload(() => loseStorage(page));

  await page.locator('#tab-comande').click();
  await page.locator('.table-open').click();
  await pressAtTill(page, 'Risotto');
  await loseStorage(page);
  await page.waitForTimeout(1500);
  await expectReload(() => sendOrder(page));
  expect(await backstage.list(`${STORE}/comande_attive`)).toHaveLength(1);
});
