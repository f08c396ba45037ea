/*
 * Measures waiting times in a browser while simulated devices save readings, and prints them
 * beside their aims. The test fills the server's folder while the server is stopped, then measures
 * the store's screens under the rush load, and after that the head office under the calmer load.
 * `startDevices` produces each load and hands back a function that ends it. `openOffice` passes
 * its steps to `time`, which adds a line to `officeLines` for the final report. A slow screen does
 * not fail the test by its time alone, but a failed save of a device does.
 */
import { cpus, loadavg } from 'node:os';
import type { Page } from '@playwright/test';
import { fields } from '../server/documents/samples';
import { ACCOUNTS, STAFF } from './accounts';
import { expect, test } from './fixture';
import { follow, openWriter, signIn } from './load/client';
import { createCompany, each, MODULES, storeAt } from './load/company';
import { nameOf } from './load/page-stream';
import { PHONE, SLOWNESS, slowDown, timeFixedWork, timeText } from './load/phone';
import { openScreen, SCREENS } from './load/screens';
import type { Server } from './server';

// One large company with everybody at work: 300 stores, 1,000 users, 3,000 machines, a million records, and 200 devices
// that follow their store and save readings. How long does another user wait?

const DEVICES = 200;
/** Pause between two readings of a device, in ms. The shorter pause tests the server's limits. */
const RUSH_INTERVAL = 4000;
/**
 * With 200 devices, this makes about 2 saves per second, against about 50 per second with the
 * pause of the rush.
 */
const BUSY_DAY_INTERVAL = 100_000;
const MAX_WAIT = 60_000;
/** Time without input after which a page starts to listen for changes, in ms. */
const FOLLOW_DELAY = 15_000;

/**
 * Makes all devices follow their store and save readings. The returned function stops them, and returns how long each
 * save took.
 */
async function startDevices(address: string, pause: number): Promise<() => number[]> {
  // All devices share this one sign-in, so the load does not include 200 sign-ins.
  const token = await signIn(address, STAFF.utente);
  const answers: number[] = [];
  const faults: unknown[] = [];
  let isOver = false;
  // Resolves once each device has its two listeners and its writer. The saving itself goes on in
  // the background.
  const streams = await Promise.all(
    each(DEVICES, async (device) => {
      const store = storeAt(device + 1);
      const place = `anagrafica_locali/${store}`;
      const followed = ['registrazioni', 'comande_attive'].map((name) =>
        follow(address, token, place, name, () => {}),
      );
      const writer = await openWriter(address, token);
      const work = async () => {
        // Spreads the first saves over one pause. Otherwise all devices would save at the same
        // moment, again and again.
        await new Promise((next) => setTimeout(next, Math.random() * pause));
        while (!isOver) {
          const sent = performance.now();
          const reading = { macchinario: 'Frigo 1', is_edited: false, url_immagine: null };
          const words = '✅ CONFORME';
          // One commit holds both documents, the store's own record and its copy in the group
          // register, so one measured answer stands for two writes.
          await writer.commit([
            {
              update: {
                name: nameOf(`${place}/registrazioni/${crypto.randomUUID()}`),
                fields: fields({
                  ...reading,
                  email: STAFF.utente,
                  temperatura: 3.5,
                  stato: words,
                  timestamp: new Date(),
                }),
              },
            },
            {
              update: {
                name: nameOf(`registri_haccp/${crypto.randomUUID()}`),
                fields: fields({
                  ...reading,
                  type: 'temperature',
                  locale: store,
                  operatore: 'anna',
                  esito: words,
                  valore: 3.5,
                  timestamp: Date.now(),
                }),
              },
            },
          ]);
          answers.push(performance.now() - sent);
          // The pause starts after the answer. If a save takes 500 ms and the pause is 4000 ms,
          // the device saves every 4.5 s, so a slow server receives fewer saves.
          await new Promise((next) => setTimeout(next, pause));
        }
      };
      // Not awaited, because the loop runs until the devices are stopped. An error ends the loop
      // of this device and is kept, so that the check at the end can report it.
      work().catch((error) => faults.push(error));
      return [...(await Promise.all(followed)), writer];
    }),
  );
  // Sets `isOver` before it closes the streams, so that a device waking from its pause leaves its
  // loop and does not use a closed writer.
  return () => {
    isOver = true;
    for (const { close } of streams.flat()) close();
    expect(faults).toEqual([]);
    // Sorts by number, because the report takes the median from the middle and the slowest from
    // the end. Without a comparison function, 1000 would come before 30.
    return answers.sort((one, other) => one - other);
  };
}

/**
 * Filled by `time` in the order of its calls, and printed once at the end of the test.
 */
const officeLines: string[] = [];

/**
 * Calls `press`, and measures how long it takes until each condition is true. Also measures the processor time of page
 * and server.
 */
async function time(
  what: string,
  aim: string,
  { page, server }: { page: Page; server: Server },
  press: () => Promise<unknown>,
  seen: Record<string, string>,
) {
  const client = await page.context().newCDPSession(page);
  // With `threadTicks`, the durations count processor time of the page's thread, not the time that
  // passes while it waits.
  await client.send('Performance.enable', { timeDomain: 'threadTicks' });
  const workOfPage = async () =>
    (await client.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value;
  let requests = 0;
  const count = () => void requests++;
  page.on('request', count);
  // Read before the clock starts, so that asking the debugger for its figures does not lengthen
  // the measured waits.
  const before = { page: await workOfPage(), server: server.work() };
  const began = Date.now();
  await press();
  // The conditions are polled side by side, so each gets its own time from the same start. That
  // start lies before `press`, so the click counts too. A time can be too long by one polling
  // pause of 50 ms or a little more.
  const waits = await Promise.all(
    Object.entries(seen).map(async ([name, condition]) => {
      // The page's security policy forbids `eval`, so the debugger evaluates the condition.
      const isThere = async () =>
        (await client.send('Runtime.evaluate', { expression: condition })).result.value;
      // After the time limit, do not fail the test: the other measurements are still needed.
      while (!(await isThere()) && Date.now() - began < MAX_WAIT) await page.waitForTimeout(50);
      const taken = Date.now() - began;
      return `${name} ${taken < MAX_WAIT ? timeText(taken).trim() : `NOT within ${MAX_WAIT / 1000} s`}`;
    }),
  );
  // Requests and work that follow shortly after the last condition still count for the page, the
  // server and the number of requests, but not for the waits.
  await page.waitForTimeout(500);
  page.off('request', count);
  officeLines.push(
    `  ${what.padEnd(24)}${waits.join(', ')}   aim: ${aim}; page ${((await workOfPage()) - before.page).toFixed(1)} s, server ${(server.work() - before.server).toFixed(1)} s, ${requests} requests`,
  );
  await client.detach();
}

/**
 * Builds the condition as source text for the debugger, such as
 * `/\d/.test(document.getElementById('park-kpi-alarms')?.textContent)`. For a missing element the
 * pattern is tested against the word "undefined", so a pattern must not match that.
 */
const says = (id: string, pattern: RegExp) =>
  `${pattern}.test(document.getElementById('${id}')?.textContent)`;

/** Opens the control room, and a month of the group register. */
async function openOffice(office: { page: Page; server: Server }) {
  const { page } = office;
  await page.locator('#superadmin-menu-card').waitFor();
  // The patterns must not match a placeholder. Gas needs a first digit from 1 to 9, so a figure
  // that starts with 0 does not count as loaded.
  const headline = {
    'stores and deliveries': says('park-kpi-merci', /\d/),
    alarms: says('park-kpi-alarms', /\d/),
    phases: says('park-kpi-phasestatus', /OK|Rit|Perse/),
    gas: says('park-gas-bulk', /^[1-9]/),
    linen: says('park-laundry-sporco', /OFF|\d/),
    'all cards': `document.querySelectorAll('#park-fridges-grid article').length > 100 && document.querySelectorAll('#park-phases-grid article').length > 100`,
  };
  const aims = 'figures 1000 ms, all cards 3000 ms';
  await time(
    'control room, first',
    aims,
    office,
    () => page.getByRole('button', { name: 'VISTA GENERALE' }).click(),
    headline,
  );
  // Refresh the control room twice: before the page starts to listen for changes, and after.
  for (const again of ['again at once', 'again later']) {
    // Overwrites the old figures with a text that none of their patterns match. Otherwise they
    // would count as the new ones at once.
    await page.evaluate(
      (ids) => {
        for (const id of ids) document.getElementById(id)!.textContent = '--';
      },
      ['park-kpi-merci', 'park-kpi-alarms', 'park-kpi-phasestatus', 'park-gas-bulk', 'park-laundry-sporco'],
    );
    await time(
      `... ${again}`,
      aims,
      office,
      () => page.locator('.park-head button').evaluate((refresh: HTMLElement) => refresh.click()),
      headline,
    );
    await page.waitForTimeout(FOLLOW_DELAY);
  }

  const rows = `document.querySelectorAll('#list li').length > 0`;
  // The register is whole when it has rows and the element at its end is empty or absent.
  const isWhole = `${rows} && !document.getElementById('group-register-end')?.textContent.trim()`;
  await time('register, today', '3000 ms', office, () => page.locator('#tab-registro').click(), {
    first: rows,
    whole: isWhole,
  });
  // Setting a value by script fires no event, so the change event that the page listens for is
  // sent by hand.
  const choose = (field: string, value: string) =>
    page.evaluate(
      ([id, value]) => {
        const field = document.getElementById(id) as HTMLInputElement;
        field.value = value;
        field.dispatchEvent(new Event('change', { bubbles: true }));
      },
      [field, value] as const,
    );
  // 29 days back plus today makes 30 days. The Swedish format used below writes a date as
  // year-month-day, such as 2026-03-02.
  const monthAgo = new Date();
  monthAgo.setDate(monthAgo.getDate() - 29);
  await time(
    'register, a month',
    '3000 ms',
    office,
    () => choose('sa-reg-start', monthAgo.toLocaleDateString('sv')),
    { first: rows, whole: isWhole },
  );
  await time('... of one kind', '1000 ms', office, () => page.locator('#btn-sa-merci').click(), {
    all: `/MERCI/.test(document.querySelector('#list li')?.textContent)`,
  });
  await time('... of one store', '1000 ms', office, () => choose('sa-filter-locale', 'Store 007'), {
    all: `/Store 007/.test(document.querySelector('#list li')?.textContent)`,
  });
}

test('how long screens take to load while all devices of a large company save readings', async ({
  address,
  backstage,
  server,
  visit,
  workIn,
}) => {
  test.setTimeout(900_000);
  // The company's data goes straight into the server's folder, so the server must not run
  // meanwhile.
  await server.stop();
  await createCompany(server.folder);
  await server.start();
  await backstage.hire(STAFF.utente, { role: 'utente' });
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const endRush = await startDevices(address, RUSH_INTERVAL);

  // Each tab collects four times, in the order of the report's columns: desk first, desk again,
  // phone first, phone again.
  const times = new Map<string, string[]>(Object.keys(SCREENS).map((tab) => [tab, []]));
  for (const device of [undefined, PHONE]) {
    const page = await workIn(MODULES, {}, { role: 'admin', device });
    if (device) await slowDown(page);
    await timeFixedWork(page);
    for (const _ of ['first', 'again']) {
      for (const [tab, taken] of times) {
        await page.waitForTimeout(1000);
        taken.push(timeText(await openScreen(page, tab)));
      }
    }
    await page.context().close();
  }
  const screens = [...times].map(
    ([tab, taken]) => `  ${tab.slice(4).padEnd(14)}${taken.join('')}   aim: 1000 ms`,
  );
  console.log(`
A store's screens (${busy()}): at a desk, first and again; on a phone (${SLOWNESS}), first and again
${screens.join('\n')}
`);

  // Ends the rush before the calmer load starts, so that the two never overlap. The report shows
  // the answer times of the rush.
  const answers = endRush();
  const sendHome = await startDevices(address, BUSY_DAY_INTERVAL);
  // Another manager opens the control room first, as on every day. This stores the linen totals for all later users.
  const colleague = await visit('manager');
  await colleague.getByRole('button', { name: 'VISTA GENERALE' }).click();
  await expect
    .poll(() => backstage.read('sys_config/giacenze_lavanderia'), { timeout: MAX_WAIT })
    .toBeTruthy();
  await colleague.context().close();
  const office = await visit('manager');
  await timeFixedWork(office);
  await openOffice({ page: office, server });
  // The times of the calmer load are not used, but this call also checks that no save failed.
  sendHome();

  // `answers.length >> 1` halves and rounds down: of 5 sorted answers it picks index 2, the middle
  // one, and of 4 the upper of the two middle ones.
  const figure = (time: number) => String(Math.round(time));
  console.log(`
A large company at work (${busy()})
  ${DEVICES} devices that save a reading every ${RUSH_INTERVAL / 1000} s: ${answers.length} answers, median ${figure(answers[answers.length >> 1]!)} ms, slowest ${figure(answers.at(-1)!)} ms   aim: 30 ms, 1000 ms
The head office
${officeLines.join('\n')}
`);
});

const busy = () => `${loadavg()[0]!.toFixed(1)} busy programs on ${cpus().length} processors`;
