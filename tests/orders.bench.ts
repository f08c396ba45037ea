/*
 * Fills a store with 130 tables, 120 of them with an open order, and prints two sets of times. The
 * first test slows one browser down and clocks single presses inside the page. The second sends
 * ten orders and clocks how long 3 real screens and 17 bare connections take to get them. Both
 * hand their lists of times to the same printer, which shows them beside an aim without comparing
 * the two, so a slow run does not fail.
 */
import { loadavg } from 'node:os';
import type { Page } from '@playwright/test';
import { STAFF } from './accounts';
import type { Fields } from './backstage';
import { expect, STORE, STORE_NAME, test } from './fixture';
import { follow, signIn } from './load/client';
import { timeFixedWork, timeText } from './load/phone';
import { enterStore } from './steps';

// In a full restaurant: how fast the till reacts on a slow tablet, and how fast an order reaches all devices.

const numbers = (many: number) => Array.from({ length: many }, (_, number) => number);

const TABLES = 130;
const OPEN = 120;
const DISHES = 400;
const CATEGORIES = 10;
const SLOWED = 4;

/**
 * The same number gives the same id in the menu and in the carts. The highest number in a cart is
 * 119 + 11 = 130, which is below DISHES, so each ordered dish is on the menu.
 */
const dish = (number: number) => ({
  id_catalogo: `dish${number}`,
  nome: `Piatto della casa numero ${number}`,
  prezzo: 9.5,
});

const FULL_HOUSE: Record<string, Fields> = {
  'config/comande_menu': {
    menu: numbers(CATEGORIES).map((category) => ({
      nome: `Categoria ${category}`,
      partita: 'cucina',
      prodotti: numbers(DISHES / CATEGORIES).map((place) => dish(category * (DISHES / CATEGORIES) + place)),
    })),
  },
  'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: numbers(TABLES).map(String) }] },
  ...Object.fromEntries(
    numbers(OPEN).map((table) => [
      `comande_attive/${table}`,
      {
        sala: 'Sala',
        tavolo: String(table),
        tipo_ordine: 'tavolo',
        stato: 'in_attesa',
        stato_pagamento: 'da_pagare',
        operatore: 'anna',
        coperti: 4,
        carrello: numbers(12).map((line) => ({
          ...dish(table + line),
          id: `dish${table + line}`,
          qty: 2,
          uscita: 1 + (line % 3),
          note: line % 4 ? '' : 'Senza Aglio',
        })),
        timestamp_invio: Date.now(),
        timestamp_modifica: Date.now(),
      },
    ]),
  ),
};

/** Presses a button, and returns the time until the page is redrawn, in ms. */
async function press(page: Page, button: string) {
  // This wait is not part of the measured time. It also fails if the selector matches several
  // elements, where querySelector below would quietly take the first.
  await page.locator(button).waitFor();
  return page.evaluate(async (button) => {
    const pressed = document.querySelector<HTMLElement>(button)!;
    // The clock runs inside the page, so messages between test and browser are not counted. The
    // frame is requested before the click, so its callback comes ahead of those that the click
    // requests.
    const began = performance.now();
    // The page draws the visible part first, and the rest after the next frame. Measure only the visible part.
    const inSight = new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
    pressed.click();
    await inSight;
    return performance.now() - began;
  }, button);
}

function print(title: string, figures: [what: string, times: number[], aim: number][]) {
  const lines = figures.map(([what, times, aim]) => {
    // The caller's list keeps its order. With an even count the upper middle is taken: of 10
    // times, index 5, the sixth shortest. An empty list has no middle, so at least one time is
    // needed.
    const sorted = times.toSorted((one, other) => one - other);
    const [middle, longest] = [sorted[Math.floor(sorted.length / 2)]!, sorted.at(-1)!].map((time) =>
      timeText(time),
    );
    return `  ${what.padEnd(32)}${middle}, at most ${longest}   aim: ${aim} ms`;
  });
  console.log(`\n${title} (load of the machine: ${loadavg()[0]!.toFixed(1)})\n${lines.join('\n')}`);
}

test('measures how fast a slow tablet reacts in a full restaurant', async ({ workIn }) => {
  const page = await workIn(['comande'], FULL_HOUSE, { role: 'admin' });
  await page.locator('#tab-comande').click();
  await expect(page.locator('.table-tile')).toHaveCount(TABLES);
  // CDP sessions exist in Chromium only. The slowing starts once the map is complete, so the
  // loading runs at full speed, and before timeFixedWork, so that this runs slowed.
  const device = await page.context().newCDPSession(page);
  await device.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
  await timeFixedWork(page);

  const [tables, categories, dishes, rooms]: number[][] = [[], [], [], []];
  for (const time of numbers(10)) {
    // Goes through tiles 1, 12, 23 and so on up to 100, so each round opens another table.
    tables!.push(await press(page, `.table-tile:nth-child(${1 + time * 11}) .table-open`));
    // The pauses let the part that is drawn later finish, or its work would count towards the next
    // press.
    await page.waitForTimeout(300);
    categories!.push(await press(page, `#comanda-categorie button:nth-child(${2 + (time % 8)})`));
    await page.waitForTimeout(300);
    dishes!.push(await press(page, `.dish:nth-child(${1 + time})`));
    await page.evaluate(() =>
      (globalThis as unknown as { chiudiModaleComanda(forced: boolean): void }).chiudiModaleComanda(true),
    );
    rooms!.push(
      await page.evaluate(async () => {
        // There is no button press here, so the function is called directly. The frame is
        // requested after the call returns, and the work of the call itself is included.
        const began = performance.now();
        (globalThis as unknown as { openConfiguraTavoli(): void }).openConfiguraTavoli();
        await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
        return performance.now() - began;
      }),
    );
    await page.keyboard.press('Escape');
    await page.waitForTimeout(300);
  }
  print(`${OPEN} open tables and ${DISHES} dishes on a tablet with a ${SLOWED} times slowed processor`, [
    ['open a table', tables!, 100],
    ['choose a category', categories!, 100],
    ['add a dish', dishes!, 100],
    ['open the editor of the rooms', rooms!, 300],
  ]);
});

test('measures how soon a new order appears on all devices', async ({ address, workIn, visit }) => {
  // Twenty browsers on one machine would slow each other down: most devices are simulated by a connection only.
  const [SCREENS, CONNECTIONS] = [3, 17];
  const waiter = await workIn(['comande'], FULL_HOUSE, { role: 'admin' });
  await timeFixedWork(waiter);
  const screens: Page[] = [];
  for (const _ of numbers(SCREENS)) {
    const page = await visit(STAFF.admin);
    await enterStore(page, STORE_NAME);
    screens.push(page);
  }
  for (const page of [waiter, ...screens]) await page.locator('#tab-comande').click();
  // The callbacks push to the list that this variable holds at that moment, so assigning a new
  // list restarts the count for all connections.
  let heard: number[] = [];
  const token = await signIn(address, STAFF.admin);
  for (const _ of numbers(CONNECTIONS))
    await follow(address, token, STORE, 'comande_attive', () => heard.push(Date.now()));
  // Each connection first reports the orders that exist already, 17 * 120 = 2040 calls. They must
  // be in before the first round, or they would be taken for news.
  await expect.poll(() => heard.length).toBe(CONNECTIONS * OPEN);

  const [received, shown]: number[][] = [[], []];
  for (const table of numbers(TABLES).slice(OPEN)) {
    await expect(screens.at(-1)!.locator('.table-tile')).toHaveCount(TABLES);
    // The observers must be in place before the waiter touches the table, or a quick change could
    // be missed.
    const taken = await Promise.all(screens.map((page) => whenTaken(page, table)));
    await waiter.locator('.table-open').nth(table).click();
    await waiter.locator('.dish').first().click();
    heard = [];
    const sent = await waiter.getByRole('button', { name: 'INVIA' }).evaluate((button) => {
      (button as HTMLButtonElement).click();
      return Date.now();
    });
    const moments = await Promise.all(taken.map((one) => one.evaluate(({ moment }) => moment)));
    await expect.poll(() => heard.length).toBe(CONNECTIONS);
    // The slowest device counts. Date.now() can be compared between the pages and the test, while
    // performance.now() starts from a different zero in each page.
    received!.push(Math.max(...heard) - sent);
    shown!.push(Math.max(...moments) - sent);
    await expect(waiter.locator('#modal-presa-comanda')).toBeHidden();
  }
  print(`An order on ${SCREENS + CONNECTIONS} other devices, from the press on the button`, [
    ['the last device has it', received!, 200],
    ['the last screen shows it', shown!, 200],
  ]);
});

/** The moment at which a device shows that a free table is taken. */
const whenTaken = (page: Page, table: number) =>
  page.evaluateHandle((table) => {
    const tile = document.querySelectorAll('.table-tile')[table]!;
    const moment = new Promise<number>((taken) => {
      new MutationObserver(() => taken(Date.now())).observe(tile, { attributeFilter: ['data-table'] });
    });
    // A promise returned directly would be awaited by evaluateHandle, and the order that settles
    // it would never be sent. Inside an object it can stay pending.
    return { moment };
  }, table);
