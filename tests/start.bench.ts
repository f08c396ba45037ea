import { cpus, loadavg } from 'node:os';
import type { BrowserContext } from '@playwright/test';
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
    first.push(await start(context, address));
    again.push(await start(context, address));
    await context.close();
  }

  const { files, work } = middle(first);
  const size = files.reduce((sum, file) => sum + file.size, 0);
  const largest = files.sort((one, other) => other.size - one.size).slice(0, 4);
  console.log(`
Sign-in card on a phone (processor ${SLOWED} times slowed, 10 Mbit/s; the middle of ${VISITS} visits)
  first visit         ${figure(middle(first).usable, 'ms')}   aim: 1500 ms
  from the device     ${figure(middle(again).usable, 'ms')}   aim:  500 ms
  loaded until then   ${figure(size / 1000, 'kB')}   aim:  450 kB, compressed
  largest files       ${largest.map(({ name, size }) => `${name} ${Math.round(size / 1000)} kB`).join(', ')}
  processor time      ${Object.entries(work)
    .map(([kind, time]) => `${kind} ${Math.round(time)} ms`)
    .join(', ')}
  this machine        ${loadavg()[0]!.toFixed(1)} busy programs on ${cpus().length} processors; with more than one each the times are too long
`);
});

const middle = (starts: Start[]) =>
  starts.toSorted((one, other) => one.usable - other.usable)[Math.floor(starts.length / 2)]!;

const figure = (value: number, unit: string) => `${Math.round(value)} ${unit}`.padStart(8);

async function start(context: BrowserContext, address: string): Promise<Start> {
  const page = await context.newPage();
  const device = await context.newCDPSession(page);
  await device.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
  await device.send('Network.enable');
  await device.send('Network.emulateNetworkConditions', CONNECTION);
  await device.send('Performance.enable');
  await page.addInitScript(() => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector('#btn-login:enabled')) return;
      performance.mark('usable');
      console.debug('usable');
      observer.disconnect();
    }).observe(document, { subtree: true, childList: true, attributeFilter: ['disabled'] });
  });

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

  // The worker takes the whole application onto the device, for the visits to come.
  await page.evaluate(async () => void (await navigator.serviceWorker.ready));
  await page.close();
  return {
    ...loaded,
    work: {
      scripts: spent('ScriptDuration'),
      layout: spent('LayoutDuration') + spent('RecalcStyleDuration'),
    },
  };
}
