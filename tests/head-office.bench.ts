import { cpus, loadavg } from 'node:os';
import type { Page } from '@playwright/test';
import { ACCOUNTS } from './accounts';
import type { Fields } from './backstage';
import { expect, test } from './fixture';
import type { Server } from './server';

// How long the head office waits for its two screens: 300 stores with 3,000 machines, 10,000 records of today, and
// 50,000 of a month. Other programs slow both down: so it also tells what server and page had to do.

const STORES = 300;
const TODAY = 10_000;
const MONTH = 50_000;

const each = <T>(many: number, make: (number: number) => T) =>
  Array.from({ length: many }, (_, number) => make(number));

const nameOf = (number: number) => `Store ${String(number % STORES).padStart(3, '0')}`;

/** A day as it comes: most are readings, the others belong to every part of the house. */
function record(number: number, timestamp: number): Fields {
  const locale = nameOf(number);
  const basics = {
    locale,
    timestamp,
    operatore: 'anna',
    esito: number % 50 ? '✅ CONFORME' : '⚠️ FUORI RANGE',
  };
  const store = Math.floor(number / STORES);
  if (store % 10 === 1)
    return {
      ...basics,
      type: 'checklist',
      fase: ['APERTURA', 'TURNO', 'CHIUSURA'][store % 3],
      esito: 'COMPLETED',
      dati: each(8, (check) => ({ task: `Controllo ${check}`, esito: 1, valore: '', tipo: 'check' })),
    };
  if (store % 10 === 2) return { ...basics, type: 'merci', fornitore: 'Rossi', ddt: '12' };
  if (store % 10 === 3)
    return {
      ...basics,
      type: 'lavanderia',
      esito: 'SPORCO INVIATO',
      mittente: locale,
      destinatario: 'Hub',
      valore: 4,
    };
  return { ...basics, type: 'temperature', macchinario: `Frigo ${store % 10}`, valore: 3, azione: '' };
}

const lines: string[] = [];

/** Takes the time until each of some things is on the screen, and what server and page did in between. */
async function time(
  what: string,
  { page, server }: { page: Page; server: Server },
  press: () => Promise<unknown>,
  seen: Record<string, string>,
) {
  const client = await page.context().newCDPSession(page);
  await client.send('Performance.enable', { timeDomain: 'threadTicks' });
  const workOfPage = async () =>
    (await client.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value;
  let requests = 0;
  const count = () => void requests++;
  page.on('request', count);
  const before = { page: await workOfPage(), server: server.work() };
  const began = Date.now();
  await press();
  const waits = await Promise.all(
    Object.entries(seen).map(async ([name, condition]) => {
      // The page itself may not run texts.
      const isThere = async () =>
        (await client.send('Runtime.evaluate', { expression: condition })).result.value;
      await expect.poll(isThere, { intervals: [50], timeout: 120_000 }).toBe(true);
      return `${name} ${Date.now() - began} ms`;
    }),
  );
  await page.waitForTimeout(500);
  page.off('request', count);
  lines.push(
    `  ${what.padEnd(34)}${waits.join(', ')}; page ${((await workOfPage()) - before.page).toFixed(1)} s, server ${(server.work() - before.server).toFixed(1)} s, ${requests} requests`,
  );
  await client.detach();
}

const says = (id: string, pattern: RegExp) =>
  `${pattern}.test(document.getElementById('${id}')?.textContent)`;

test('the head office of a large company', async ({ backstage, server, visit }) => {
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const documents = each(STORES, nameOf).flatMap((store, number): [string, Fields][] => {
    const place = `anagrafica_locali/${store}`;
    return [
      [
        place,
        {
          type: number % 5 ? 'fisso' : 'rooms',
          features: { macchinari: true },
          creato_il: new Date(2020, 0),
        },
      ],
      [`${place}/config/turni`, { APERTURA: { start: 0, end: 1 }, CHIUSURA: { start: 18, end: 23 } }],
      [
        `${place}/config/checklist`,
        { APERTURA: each(30, (check) => ({ text: `Controllo ${check}`, type: 'standard' })) },
      ],
      [`${place}/gas_config/giacenze`, { CO2: { is_bulk: true, current_kg: 10 } }],
      [`${place}/gas_config/in_uso`, { Spina: { tipo_gas: 'CO2', lotto: 'A' } }],
      [`${place}/olio_config/fusti`, { Fusto: { max_litri: 200, litri_attuali: 100 } }],
      ...each(10, (machine): [string, Fields] => [
        `${place}/macchinari/${machine}`,
        { name: `Frigo ${machine}`, type: 'freddo', min: 0, max: 4, active: true },
      ]),
    ];
  });
  await backstage.writeMany(documents);
  const midnight = new Date().setHours(0, 0, 0, 0);
  await backstage.writeMany(
    each(TODAY, (number) => [`registri_haccp/today ${number}`, record(number, midnight + number)]),
  );
  const yesterday = midnight - 1;
  const days = 29 * 86_400_000;
  await backstage.writeMany(
    each(MONTH - TODAY, (number) => [
      `registri_haccp/earlier ${number}`,
      record(number, yesterday - Math.floor((number * days) / (MONTH - TODAY))),
    ]),
  );

  const page = await visit('manager');
  await page.locator('#superadmin-menu-card').waitFor();
  const office = { page, server };
  const headline = {
    'stores and deliveries': says('park-kpi-merci', /\d/),
    alarms: says('park-kpi-alarms', /\d/),
    phases: says('park-kpi-phasestatus', /OK|Rit/),
    gas: says('park-gas-bulk', /^[1-9]/),
    linen: says('park-laundry-sporco', /OFF|\d/),
    'all cards': `document.querySelectorAll('#park-fridges-grid article').length > 100 && document.querySelectorAll('#park-phases-grid article').length > 100`,
  };
  await time(
    'control room, first',
    office,
    () => page.getByRole('button', { name: 'VISTA GENERALE' }).click(),
    headline,
  );
  await page.evaluate(
    (ids) => {
      for (const id of ids) document.getElementById(id)!.textContent = '--';
    },
    ['park-kpi-merci', 'park-kpi-alarms', 'park-kpi-phasestatus', 'park-gas-bulk', 'park-laundry-sporco'],
  );
  await time(
    'control room, again',
    office,
    () => page.locator('.park-head button').evaluate((refresh: HTMLElement) => refresh.click()),
    headline,
  );

  const rows = `document.querySelectorAll('#list li').length > 0`;
  const isWhole = `${rows} && !document.getElementById('group-register-end')?.textContent.trim()`;
  await time('register, today', office, () => page.locator('#tab-registro').click(), {
    first: rows,
    whole: isWhole,
  });
  const start = new Date(midnight - 29 * 86_400_000);
  const day = `${start.getFullYear()}-${String(start.getMonth() + 1).padStart(2, '0')}-${String(start.getDate()).padStart(2, '0')}`;
  await time(
    'register, a month of 50,000',
    office,
    () =>
      page.evaluate((day) => {
        const field = document.querySelector<HTMLInputElement>('#sa-reg-start')!;
        field.value = day;
        field.dispatchEvent(new Event('change', { bubbles: true }));
      }, day),
    { first: rows, whole: isWhole },
  );
  await time('filter by kind', office, () => page.locator('#btn-sa-merci').click(), {
    all: `/MERCI/.test(document.querySelector('#list li')?.textContent)`,
  });
  await time(
    'filter by store',
    office,
    () =>
      page.evaluate(() => {
        const field = document.querySelector<HTMLSelectElement>('#sa-filter-locale')!;
        field.value = 'Store 007';
        field.dispatchEvent(new Event('change', { bubbles: true }));
      }),
    { all: `/Store 007/.test(document.querySelector('#list li')?.textContent)` },
  );
  expect(lines).toHaveLength(6);

  const busy = `${loadavg()[0]!.toFixed(1)} busy programs on ${cpus().length} processors`;
  console.log(`\nThe head office of a large company (${busy})\n${lines.join('\n')}\n`);
});
