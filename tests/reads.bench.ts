import type { Page } from '@playwright/test';
import { ACCOUNTS, STAFF } from './accounts';
import type { Backstage } from './backstage';
import { expect, STORE_NAME, test } from './fixture';
import { type Reads, startCounting, sumOf } from './load/charges';
import { createCompany, each, MODULES, storeAt, TODAY } from './load/company';
import { passTime } from './load/hours';
import { openScreen, SCREENS } from './load/screens';
import { pickStore } from './steps';

// What a day costs a large company on a cloud project, which charges for each document that is read: 300 stores that
// together make 10,000 records a day, 1,000 allergen sheets, and 2,000 products.

const RECORDS = 100_000;
const HOUR = 3_600_000;
const IDLE_TIME = 6000;
const STEP = 30_000;

/** How many batches of the company's records the test writes in each simulated hour. */
const PORTIONS = 12;
const PORTION = Math.round(TODAY / 12 / PORTIONS);

const begin = Date.now();

/** Lets an hour pass on an idle page, while others go on recording. */
async function leaveOpen(page: Page, backstage: Backstage, what: string) {
  for (let passed = 0; passed < HOUR; passed += STEP) {
    if (passed % (HOUR / PORTIONS) === 0) {
      await backstage.writeMany(
        each(PORTION, (number) => [
          `registri_haccp/${what} ${passed} ${number}`,
          {
            type: number % 10 ? 'temperature' : 'checklist',
            locale: storeAt(number + passed / STEP),
            macchinario: 'Frigo 1',
            valore: 3,
            esito: '✅ CONFORME',
            operatore: 'anna',
            timestamp: begin + passed,
          },
        ]),
      );
    }
    await passTime(page, STEP, begin + passed);
    await new Promise((next) => setTimeout(next, 20));
  }
  // Set the page's clock back to the real time, which the next queries need.
  await page.clock.setFixedTime(Date.now());
}

interface Cost {
  what: string;
  first: Reads;
  again: Reads;
  hour: Reads;
}

/** How the company uses each part of the application on one day. Repeats and hours are per person. */
const DAY: Record<string, [people: number, again: number, hours: number]> = {
  'a guest’s phone': [6000, 3, 1],
  'the front desk': [60, 20, 10],
  'a room attendant': [120, 3, 1],
  'the control room': [20, 10, 8],
  'entering a store': [600, 0, 0],
};
/** How a screen of a store is used on one day: two devices in each of the 300 stores open it. */
const SCREEN: (typeof DAY)[string] = [600, 4, 0.6];

const AIM = 10_000_000;

/** A store with a menu of 80 dishes. */
const USUAL_STORE = storeAt(1);

test('measures how many database documents a large company reads in a day', async ({
  backstage,
  server,
  visit,
  address,
  workIn,
}) => {
  test.setTimeout(1_500_000);
  await server.stop();
  await createCompany(server.folder, RECORDS);
  const log = await startCounting(server);
  const device = { at: begin, isDriven: true };
  const costs: Cost[] = [];

  /** Counts the documents read when a part of the application is opened, opened again, and left open for an hour. */
  async function measure(
    what: string,
    open: () => Promise<Page>,
    openAgain: (page: Page) => Promise<unknown>,
  ) {
    let page!: Page;
    const first = await log.after(async () => {
      page = await open();
      // Long lists are stored on the device once the page has been idle for a while.
      await page.waitForTimeout(IDLE_TIME);
    });
    const again = await log.after(() => openAgain(page));
    const hour = await log.after(() => leaveOpen(page, backstage, what));
    costs.push({ what, first, again, hour });
    return page;
  }

  // The first store has 400 dishes to test the screens; most menus have fewer.
  const menu = [
    { nome: 'Piatti', prodotti: each(80, (number) => ({ id_catalogo: `piatto${number}`, prezzo: 9 })) },
  ];
  await backstage.write(`anagrafica_locali/${USUAL_STORE}/config/comande_menu`, { menu });
  const guest = await measure(
    'a guest’s phone',
    async () => {
      const page = await visit(undefined, device);
      await page.goto(`${address}/menu_digitale?locale=${USUAL_STORE}&sala=Veranda&tavolo=50`);
      await page.locator('.dish').first().waitFor();
      return page;
    },
    reopenPage,
  );
  await closePage(guest);

  await backstage.hire(STAFF.receptionist, { role: 'receptionist' });
  const openRooms = async (page: Page) => {
    await page.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
    await page.locator('#location-buttons-list summary').click();
    await page.locator('#location-buttons-list .store .chip').first().waitFor();
  };
  const desk = await measure(
    'the front desk',
    async () => {
      const page = await visit(STAFF.receptionist, device);
      await openRooms(page);
      return page;
    },
    async (page) => {
      await page.locator('#btn-back-sa-list').click();
      await openRooms(page);
    },
  );
  await closePage(desk);

  const rooms = each(5, (number) => storeAt(number * 5 + 5));
  await backstage.hire(STAFF.utente, { role: 'utente', locali_assegnati: rooms });
  const attendant = await measure(
    'a room attendant',
    async () => {
      const page = await visit(STAFF.utente, device);
      await page.locator('#location-buttons-list summary').click();
      await page.locator('#location-buttons-list .store .chip').first().waitFor();
      return page;
    },
    (page) => page.reload(),
  );
  await closePage(attendant);

  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const openControlRoom = async (page: Page) => {
    await page.getByRole('button', { name: 'VISTA GENERALE' }).click();
    await expect(page.locator('#park-laundry-sporco')).toHaveText(/OFF|\d/, { timeout: 60_000 });
  };
  // The head office opens the control room on the same computer every day. So measure a later visit, not the first.
  const known = await visit('manager', device);
  await openControlRoom(known);
  await known.waitForTimeout(IDLE_TIME);
  await known.goto(`${address}/health`);
  await known.evaluate(forgetFollowed);
  const office = await measure(
    'the control room',
    async () => {
      await known.goto(address);
      await openControlRoom(known);
      return known;
    },
    (page) => page.locator('.park-head button').click(),
  );
  await closePage(office);

  // Most users have only one store. Count what the page reads when they enter it.
  await backstage.hire(STAFF.utente, { role: 'utente', locali_assegnati: [STORE_NAME] });
  const entering = await log.after(async () => {
    const page = await visit(STAFF.utente, device);
    await pickStore(page, STORE_NAME);
    await expect(page.locator('#mode-dashboard')).toBeVisible();
    await page.waitForTimeout(IDLE_TIME);
    await closePage(page);
  });
  costs.push({ what: 'entering a store', first: entering, again: new Map(), hour: new Map() });
  const store = await workIn(MODULES, {}, { role: 'admin', at: begin, device });
  const open = async (tab: string) => {
    await openScreen(store, tab);
    return store;
  };
  for (const tab of Object.keys(SCREENS))
    await measure(
      tab.slice(4),
      () => open(tab),
      async () => {
        await open(tab === 'tab-dashboard' ? 'tab-rilevazione' : 'tab-dashboard');
        await open(tab);
      },
    );
  log.end();

  const day = costs.reduce((sum, cost) => sum + ofDay(cost), 0);
  console.log(`
Documents read, as a cloud project charges for them (access rules included)
  ${''.padEnd(18)}${['first', 'again', 'in an hour', 'in a day'].map((title) => title.padStart(12)).join('')}
${costs.map(lineOf).join('\n')}
  A day of 300 stores  ${figure(day)}   aim: ${figure(AIM).trim()}
`);
});

function ofDay({ what, first, again, hour }: Cost) {
  const [people, times, hours] = DAY[what] ?? SCREEN;
  return people * (sumOf(first) + times * sumOf(again) + hours * sumOf(hour));
}

const figure = (reads: number) => Math.round(reads).toLocaleString('en').padStart(12);

/** The collections with the most reads. */
const mostRead = (reads: Reads) =>
  [...reads]
    .sort(([, one], [, other]) => other - one)
    .slice(0, 3)
    .map(([kind, count]) => `${kind} ${count}`)
    .join(', ');

const lineOf = (cost: Cost) =>
  `  ${cost.what.padEnd(18)}${[sumOf(cost.first), sumOf(cost.again), sumOf(cost.hour), ofDay(cost)].map(figure).join('')}   ${mostRead(cost.first)}${cost.again.size ? `; again ${mostRead(cost.again)}` : ''}`;

/**
 * Deletes the client package's cache: half an hour after a page was closed, a cloud project charges for all documents
 * again.
 */
async function forgetFollowed() {
  const stored = (await indexedDB.databases()).filter(({ name }) => name?.startsWith('firestore'));
  await Promise.all(
    stored.map(
      ({ name }) =>
        new Promise((done) =>
          Object.assign(indexedDB.deleteDatabase(name!), { onsuccess: done, onerror: done }),
        ),
    ),
  );
}

/** Closes a page like a user, so that its listeners end. */
async function closePage(page: Page) {
  await page.goto(new URL('/health', page.url()).href);
  await page.context().close();
}

/** The guest puts the phone away, and takes it out again. */
const reopenPage = (page: Page) =>
  page.evaluate(() => {
    for (const isHidden of [true, false]) {
      Object.defineProperty(document, 'hidden', { value: isHidden, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }
  });
