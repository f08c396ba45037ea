import { cpus, loadavg } from 'node:os';
import type { BrowserContext } from '@playwright/test';
import type { Fields } from './backstage';
import { test } from './fixture';

// How long somebody in front of a phone waits for the sign-in card, and what is loaded for it.

const VISITS = 5;
const PHONE = { viewport: { width: 390, height: 844 } };
const SLOWED = 4;
const MEGABIT = 1_000_000 / 8;
const CONNECTION = {
  offline: false,
  latency: 40,
  downloadThroughput: 10 * MEGABIT,
  uploadThroughput: 5 * MEGABIT,
};

interface Start {
  usable: number;
  files: { name: string; size: number }[];
  /** Milliseconds of work of the page's main thread, by kind. */
  work: Record<string, number>;
}

test('start', async ({ browser, address }) => {
  // The server compresses a file when it is first asked for.
  await (await browser.newPage()).goto(address, { waitUntil: 'load' });

  const first: Start[] = [];
  const again: Start[] = [];
  for (let visit = 0; visit < VISITS; visit++) {
    const context = await browser.newContext(PHONE);
    first.push(await start(context, address, '#btn-login:enabled'));
    // The worker takes the whole application onto the device, for the visits to come.
    await context.pages()[0]!.evaluate(async () => void (await navigator.serviceWorker.ready));
    again.push(await start(context, address, '#btn-login:enabled'));
    await context.close();
  }
  report(
    'Sign-in card',
    first,
    450,
    `from the device     ${figure(middle(again).usable, 'ms')}   aim:  500 ms`,
  );
});

test('menu of the guests', async ({ backstage, browser, address }) => {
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
  const { files, work } = middle(first);
  const size = files.reduce((sum, file) => sum + file.size, 0);
  const largest = files.sort((one, other) => other.size - one.size).slice(0, 4);
  console.log(`
${what} on a phone (processor ${SLOWED} times slowed, 10 Mbit/s; the middle of ${VISITS} visits)
  first visit         ${figure(middle(first).usable, 'ms')}   aim: 1500 ms
  loaded until then   ${figure(size / 1000, 'kB')}   aim:  ${most} kB, compressed
  ${more}
  largest files       ${largest.map(({ name, size }) => `${name} ${Math.round(size / 1000)} kB`).join(', ')}
  processor time      ${Object.entries(work)
    .map(([kind, time]) => `${kind} ${Math.round(time)} ms`)
    .join(', ')}
  this machine        ${loadavg()[0]!.toFixed(1)} busy programs on ${cpus().length} processors; with more than one each the times are too long
`);
}

const middle = (starts: Start[]) =>
  starts.toSorted((one, other) => one.usable - other.usable)[Math.floor(starts.length / 2)]!;

const figure = (value: number, unit: string) => `${Math.round(value)} ${unit}`.padStart(8);

/** Opens a page, and waits until this is there. */
async function start(context: BrowserContext, address: string, wanted: string): Promise<Start> {
  const page = await context.newPage();
  const device = await context.newCDPSession(page);
  await device.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
  await device.send('Network.enable');
  await device.send('Network.emulateNetworkConditions', CONNECTION);
  await device.send('Performance.enable');
  await page.addInitScript((wanted) => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector(wanted)) return;
      performance.mark('usable');
      console.debug('usable');
      observer.disconnect();
    }).observe(document, { subtree: true, childList: true, attributeFilter: ['disabled'] });
  }, wanted);

  // To ask the page again and again would cost its slow processor a third of the time.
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
