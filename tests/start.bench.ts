import { cpus, loadavg } from 'node:os';
import type { BrowserContext, Page } from '@playwright/test';
import { PASSWORD, STAFF } from './accounts';
import type { Fields } from './backstage';
import { test } from './fixture';
import { PHONE, SLOWNESS, slowDown, timeFixedWork, timeText } from './load/phone';

// How long a phone user waits for the sign-in card, the first screen and the guests' menu, and what is loaded until
// then.

const VISITS = 5;

interface Start {
  usable: number;
  files: { name: string; size: number }[];
  /** Work of the page's main thread in ms, by kind. */
  work: Record<string, number>;
}

test.beforeEach(async ({ browser, address }) => {
  const page = await browser.newPage(PHONE);
  await page.goto(address);
  await slowDown(page);
  await timeFixedWork(page);
  await page.close();
});

test('measures how soon the sign-in card is usable on a phone', async ({ browser, address }) => {
  // Load the page once: the server compresses a file on its first request.
  await (await browser.newPage()).goto(address, { waitUntil: 'load' });

  const first: Start[] = [];
  const again: Start[] = [];
  for (let visit = 0; visit < VISITS; visit++) {
    const context = await browser.newContext(PHONE);
    first.push(await start(context, address, '#btn-login:enabled'));
    // The service worker caches the whole application for later visits.
    await context.pages()[0]!.evaluate(async () => void (await navigator.serviceWorker.ready));
    again.push(await start(context, address, '#btn-login:enabled'));
    await context.close();
  }
  report('Sign-in card', first, 450, `from the device     ${timeText(median(again).usable)}   aim:  500 ms`);
});

test('measures how soon the first screen is usable on a phone', async ({ backstage, browser, address }) => {
  await backstage.write('anagrafica_locali/Trattoria', { type: 'fisso', features: { macchinari: true } });
  await backstage.hire(STAFF.utente, { role: 'utente' });

  const waits: Record<string, number[]> = {
    'at once': [],
    'after 3 s': [],
    later: [],
    'still signed in': [],
    'and what is pressed happens': [],
  };
  for (let visit = 0; visit < VISITS; visit++) {
    for (const typing of ['at once', 'after 3 s']) {
      const context = await browser.newContext(PHONE);
      await start(context, address, '#btn-login:enabled');
      const page = context.pages()[0]!;
      if (typing !== 'at once') await page.waitForTimeout(3000);
      waits[typing]!.push(await signIn(page));
      if (typing !== 'at once') {
        await page.evaluate(async () => void (await navigator.serviceWorker.ready));
        // Wait until the page has saved a copy of its first screen, which the next start shows at once.
        await page.waitForFunction(() => localStorage.getItem('zelu_first_screen'));
        await page.close();
        waits['still signed in']!.push((await start(context, address, FIRST_SCREEN)).usable);
        const [signedIn] = context.pages();
        waits['and what is pressed happens']!.push(await signedIn!.evaluate(untilItWorks));
        await signedIn!.evaluate(() => void (globalThis as unknown as SignedIn).auth.signOut());
        await signedIn!.locator('#btn-login:enabled').waitFor();
        await signedIn!.close();
        await start(context, address, '#btn-login:enabled');
        const [later] = context.pages();
        await later!.waitForTimeout(3000);
        waits.later!.push(await signIn(later!));
      }
      await context.close();
    }
  }
  const medianOf = (what: string) =>
    timeText(waits[what]!.toSorted((one, other) => one - other)[Math.floor(VISITS / 2)]!);
  console.log(`
First screen on a phone, from the press on the button (the middle of ${VISITS} visits)
  first visit, password filled in by the browser at once  ${medianOf('at once')}
  first visit, password typed in 3 s                      ${medianOf('after 3 s')}   aim: 1500 ms
  a later visit                                           ${medianOf('later')}   aim:  800 ms
  still signed in, from the start of the page             ${medianOf('still signed in')}   aim:  800 ms
  ... until what is pressed there happens                 ${medianOf('and what is pressed happens')}
`);
});

const FIRST_SCREEN = '#location-buttons-list summary';

/**
 * Waits for the real list of stores, which replaces a saved copy. Resolves with the time since the page started, in ms.
 */
const untilItWorks = () =>
  new Promise<number>((done) => {
    const look = () => {
      if (document.querySelector('#location-buttons-list:not([data-picture]) summary'))
        done(performance.now());
      else setTimeout(look, 10);
    };
    look();
  });

interface SignedIn {
  auth: { signOut(): Promise<void> };
}

/** Signs in, and returns the time until the stores are displayed. */
async function signIn(page: Page): Promise<number> {
  await page.locator('#email').fill(STAFF.utente);
  await page.locator('#password').fill(PASSWORD);
  return page.evaluate(
    (wanted) =>
      new Promise<number>((done) => {
        const began = performance.now();
        new MutationObserver(() => {
          if (document.querySelector(wanted)) done(performance.now() - began);
        }).observe(document, { subtree: true, childList: true });
        document.querySelector<HTMLElement>('#btn-login')!.click();
      }),
    FIRST_SCREEN,
  );
}

test('measures how soon guests see a menu of 400 dishes', async ({ backstage, browser, address }) => {
  await backstage.writeMany(largeMenu());
  const menu = `${address}/menu_digitale?locale=Trattoria&sala=Interna&tavolo=5`;
  await (await browser.newPage()).goto(menu, { waitUntil: 'load' });

  const visits: Start[] = [];
  for (let visit = 0; visit < VISITS; visit++) {
    const context = await browser.newContext(PHONE);
    visits.push(await start(context, menu, '.dish'));
    await context.close();
  }
  report('Menu of 400 dishes', visits, 250);
});

const INGREDIENTS = 'Farina di grano, Pomodoro, Mozzarella, Basilico, Olio, Sale, Uova, Pepe';

/** Twenty categories of twenty dishes, each with its allergen sheet. */
function largeMenu(): [path: string, fields: Fields][] {
  const dishes = Array.from({ length: 400 }, (_, number) => ({
    id_catalogo: `sheet${number}`,
    nome: `Piatto della casa numero ${number}`,
    prezzo: 9.5,
    descrizione_menu: 'Come lo faceva la nonna, con gli ingredienti del mercato.',
  }));
  const menu = Array.from({ length: 20 }, (_, category) => ({
    nome: `Categoria ${category}`,
    partita: 'cucina',
    prodotti: dishes.slice(category * 20, category * 20 + 20),
  }));
  const sheet = {
    categoria: 'Singolo Piatto',
    is_digital: true,
    timestamp_modifica: Date.now(),
    deleted: false,
    ingredienti: INGREDIENTS,
    tracce: 'soia, sesamo',
    allergeni_list: ['🌾 Glutine/Cereali', '🥚 Uova', '🥛 Latte/Lattosio'],
    stati_lavorazione: [],
  };
  return [
    ['anagrafica_locali/Trattoria/config/comande_menu', { menu }],
    ['anagrafica_locali/Trattoria/config/comande_prefs', { self_order_attivo: true }],
    ...dishes.map(({ id_catalogo, nome }): [string, Fields] => [
      `allergeni_catalogo/${id_catalogo}`,
      { ...sheet, nome },
    ]),
  ];
}

function report(what: string, first: Start[], most: number, more = '') {
  const { files, work } = median(first);
  const size = files.reduce((sum, file) => sum + file.size, 0);
  const largest = files.sort((one, other) => other.size - one.size).slice(0, 4);
  console.log(`
${what} on a phone (${SLOWNESS}; the middle of ${VISITS} visits)
  first visit         ${timeText(median(first).usable)}   aim: 1500 ms
  loaded until then   ${figure(size / 1000, 'kB')}   aim:  ${most} kB, compressed
  ${more}
  largest files       ${largest.map(({ name, size }) => `${name} ${Math.round(size / 1000)} kB`).join(', ')}
  processor time      ${Object.entries(work)
    .map(([kind, time]) => `${kind} ${Math.round(time)} ms`)
    .join(', ')}
  this machine        ${loadavg()[0]!.toFixed(1)} busy programs on ${cpus().length} processors; with more than one each the times are too long
`);
}

const median = (starts: Start[]) =>
  starts.toSorted((one, other) => one.usable - other.usable)[Math.floor(starts.length / 2)]!;

const figure = (value: number, unit: string) => `${Math.round(value)} ${unit}`.padStart(8);

/** Opens a page, and waits until an element matches `wanted`. */
async function start(context: BrowserContext, address: string, wanted: string): Promise<Start> {
  const page = await context.newPage();
  const device = await slowDown(page);
  await device.send('Performance.enable');
  await page.addInitScript((wanted) => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector(wanted)) return;
      performance.mark('usable');
      console.debug('usable');
      observer.disconnect();
    }).observe(document, { subtree: true, childList: true, attributeFilter: ['disabled'] });
  }, wanted);

  // The page logs "usable" once it is ready. Wait for that message: polling the page would slow it down.
  const usable = page.waitForEvent('console', (message) => message.text() === 'usable');
  await page.goto(address, { waitUntil: 'commit' });
  await usable;
  const { metrics } = await device.send('Performance.getMetrics');
  const spent = (name: string) => (metrics.find((metric) => metric.name === name)?.value ?? 0) * 1000;
  const loaded = await page.evaluate(() => {
    const usable = performance.getEntriesByName('usable')[0]!.startTime;
    const entries = [
      ...performance.getEntriesByType('navigation'),
      ...performance.getEntriesByType('resource'),
    ];
    const files = (entries as PerformanceResourceTiming[])
      .filter((entry) => entry.responseEnd < usable)
      .map((entry) => ({ name: entry.name.split('/').at(-1) || 'page', size: entry.encodedBodySize }));
    return { usable, files };
  });

  return {
    ...loaded,
    work: {
      scripts: spent('ScriptDuration'),
      layout: spent('LayoutDuration') + spent('RecalcStyleDuration'),
    },
  };
}
