import type { Page } from '@playwright/test';
import { expect } from './fixture';

// Steps that many journeys take, in the words of whoever takes them.

/** Waits until a first visit has left the whole application on the device: a network that is cut before that cuts it off. */
export const installed = (page: Page) =>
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

/** All that the databases of a page's browser remember, in one text: what whoever comes next could read. */
export const remembered = (page: Page) =>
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

/** What the shared dialog says. */
export const told = (page: Page) => page.locator('#sys-modal-msg');

/** Presses a button of the shared dialog. */
export const answer = (page: Page, button = 'OK') =>
  page.locator('#sys-modal').getByRole('button', { name: button, exact: true }).click();

/** Whether a tap that is on its way when the next question comes up would answer it. */
export const meetsNextQuestion = (page: Page) =>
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

/** Presses the button of this name that is in sight. */
export const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name }).filter({ visible: true }).click();

/** Where an order is taken, and what is pressed there. */
export const till = (page: Page) => page.locator('#modal-presa-comanda');
export const pressAtTill = (page: Page, name: string | RegExp) =>
  till(page).getByRole('button', { name }).click();

/** Sends what has been entered, and leaves the order. */
export async function sendOrder(page: Page) {
  await pressAtTill(page, /INVIA|AGGIORNA/);
  await expect(till(page)).toBeHidden();
}

/** By these the server is asked for a change. */
export const COMMITS = /documents:commit/;

/** Keeps what a page asks the server for on its way, until the function is called that it gives back. */
export async function hold(page: Page, requests = COMMITS) {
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

/** Sends what has been entered, or changes something else: it arrives, its answer does not. */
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
  await answer(page);
}

/** Has a page speak a language. */
export const speak = (page: Page, language: 'it' | 'en') =>
  page.evaluate(
    (code) =>
      (globalThis as unknown as { applicaTraduzioni(code: string): Promise<void> }).applicaTraduzioni(code),
    language,
  );

/** The minibar that `readOffline` reads. */
export const MINIBAR = {
  'macchinari/1': { name: 'Frigobar', min: 0, max: 8, photoRule: 'NONE' },
};

/** Loses the network and saves a reading, which waits on the device from then on. */
export async function readOffline(page: Page) {
  await page.locator('#tab-rilevazione').click();
  await page.getByRole('button', { name: 'Frigobar' }).first().click();
  await page.context().setOffline(true);
  await page.locator('#res-temp-input').fill('5');
  await page.locator('#btn-save-haccp').click();
  await expect(told(page)).toContainText('Salvato');
}
