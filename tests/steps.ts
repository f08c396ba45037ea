import type { Page } from '@playwright/test';
import { expect } from './fixture';

// Steps that many journeys share.

/** Waits until the service worker has cached the application: without a network, it could not start before that. */
export const waitUntilCached = (page: Page) =>
  page.evaluate(async () => void (await navigator.serviceWorker.ready));

/** Opens a store from the picker, and waits for its home screen. */
export async function enterStore(page: Page, store: string) {
  await pickStore(page, store);
  await expect(page.locator('#mode-dashboard')).toBeVisible();
}

/** Unfolds the group of a store in the picker, unless it is open. */
export async function unfoldGroup(page: Page, store: string) {
  const group = page.locator('#location-buttons-list details', { hasText: store });
  if ((await group.getAttribute('open')) === null) await group.locator('summary').click();
  return group;
}

/** Taps a store in the picker, which may then ask for its PIN. */
export async function pickStore(page: Page, store: string) {
  const group = await unfoldGroup(page, store);
  await group.locator('.store-body', { hasText: store }).first().click();
}

/**
 * Returns all that the page's databases store on this device, as one text. The next user of the device could read it.
 */
export const readDatabases = (page: Page) =>
  page.evaluate(async () => {
    const settle = <T>(request: IDBRequest<T>) =>
      new Promise<T>((done, failed) => {
        request.onsuccess = () => done(request.result);
        request.onerror = () => failed(request.error);
      });
    const contents: unknown[] = [];
    for (const { name } of await indexedDB.databases()) {
      const database = await settle(indexedDB.open(name!));
      for (const store of database.objectStoreNames)
        contents.push(await settle(database.transaction(store).objectStore(store).getAll()));
      database.close();
    }
    return JSON.stringify(contents);
  });

/** The text in the application's message dialog. */
export const dialogText = (page: Page) => page.locator('#sys-modal-msg');

/** Presses a button of the shared dialog. */
export const pressDialogButton = (page: Page, button = 'OK') =>
  page.locator('#sys-modal').getByRole('button', { name: button, exact: true }).click();

/** Waits for the next question. Returns whether a tap could answer it the moment it appears. */
export const wouldAnswerNextQuestion = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<boolean>((tell) => {
        const yes = document.getElementById('sys-btn-confirm')!;
        const meet = () => {
          const { x, y } = yes.getBoundingClientRect();
          if (x) tell(document.elementFromPoint(x + 9, y + 9) === yes);
        };
        new MutationObserver(meet).observe(document.getElementById('sys-modal')!, { attributes: true });
      }),
  );

/** Presses the visible button with this name. */
export const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name }).filter({ visible: true }).click();

/** The dialog in which orders are taken, and its buttons. */
export const till = (page: Page) => page.locator('#modal-presa-comanda');
export const pressAtTill = (page: Page, name: string | RegExp) =>
  till(page).getByRole('button', { name }).click();

/** Sends the order, and waits until its dialog has closed. */
export async function sendOrder(page: Page) {
  await pressAtTill(page, /INVIA|AGGIORNA/);
  await expect(till(page)).toBeHidden();
}

/** Write requests that bypass the queue of pending writes. */
export const COMMITS = /documents:commit/;

/** Holds back a page's `requests` until the returned function is called. */
export async function holdRequests(page: Page, requests = COMMITS) {
  let letGo = () => {};
  const isLetGo = new Promise<void>((done) => {
    letGo = done;
  });
  await page.route(requests, async (request) => {
    await isLetGo;
    await request.continue();
  });
  return letGo;
}

/** Sends the order, or makes another change: the server saves it, but its answer gets lost. */
export async function loseAnswer(page: Page, change = () => pressAtTill(page, /INVIA|AGGIORNA/)) {
  await page.route(COMMITS, async (request) => {
    await request.fetch();
    await page.context().setOffline(true);
    await request.abort();
  });
  await change();
  const alert = page.locator('#sys-modal').filter({ visible: true });
  await expect(alert).toContainText('Non si sa ancora');
  await page.unroute(COMMITS);
  await page.context().setOffline(false);
  await pressDialogButton(page);
}

/** Sets the language of a page. */
export const setPageLanguage = (page: Page, language: 'it' | 'en') =>
  page.evaluate(
    (code) =>
      (globalThis as unknown as { applicaTraduzioni(code: string): Promise<void> }).applicaTraduzioni(code),
    language,
  );

/** The fridge whose temperature `readOffline` saves. The test has to add it to the store first. */
export const MINIBAR = {
  'macchinari/1': { name: 'Frigobar', min: 0, max: 8, photoRule: 'NONE' },
};

/** Saves a reading without a network, so that it stays pending on the device. */
export async function readOffline(page: Page) {
  await page.locator('#tab-rilevazione').click();
  await page.getByRole('button', { name: 'Frigobar' }).first().click();
  await page.context().setOffline(true);
  await page.locator('#res-temp-input').fill('5');
  await page.locator('#btn-save-haccp').click();
  await expect(dialogText(page)).toContainText('Salvato');
}
