/*
 * Checks that staff can work with their orders however much data has piled up in the store. One
 * test sends thousands of guest requests through `flood`, which goes to the server directly
 * instead of through a page. The other writes very large records through `backstage` until the
 * orders cannot load, then removes them. Both start from `RECORDS`, whose two orders, a table and
 * a takeaway, must be visible at the end.
 */
import type { Page } from '@playwright/test';
import { fields as fieldsOf } from '../../server/documents/samples';
import { expect, STORE, test } from '../fixture';
import { press } from '../steps';
import { nameOf } from './page-stream';

// Anybody can send orders as the guests' menu does, even thousands by script. The staff must still be able to work.

const SALA = 'Sala';
/**
 * Base for both seeded and flooded orders. The times are read once, when the module loads, so all
 * copies share them unless a spread replaces them.
 */
const order = {
  sala: SALA,
  tipo_ordine: 'tavolo',
  stato: 'in_attesa',
  stato_pagamento: 'da_pagare',
  coperti: 2,
  formula_ayce: {},
  timestamp_invio: Date.now(),
  timestamp_modifica: Date.now(),
};
const dish = { id: 'pasta', nome: 'Pasta', prezzo: 10, qty: 1, note: '' };
const RECORDS = {
  'config/comande_prefs': { self_order_attivo: true },
  'config/comande_menu': {
    menu: [
      { nome: 'Piatti', partita: 'cucina', prodotti: [{ id_catalogo: 'pasta', nome: 'Pasta', prezzo: 10 }] },
    ],
  },
  'config/stampanti': { lista: [{ name: 'Cucina', ip: '10.0.0.7', partite: ['cucina'] }] },
  'config/comande_sale': { sale: [{ nome: SALA, tavoli: ['Uno', 'Due', 'Tre'] }] },
  'comande_attive/uno': { ...order, tavolo: 'Uno', operatore: 'anna', carrello: [dish] },
  'comande_attive/away': {
    ...order,
    ...{
      sala: 'ASPORTO',
      tavolo: 'Rossi - 20:00',
      tipo_ordine: 'asporto',
      operatore: 'anna',
      carrello: [dish],
    },
    ...{ cliente_nome: 'Rossi', orario_ritiro: '20:00' },
  },
};

/** Sends this many writes without an account, 20 at a time, and returns how many succeeded. */
async function flood(address: string, count: number, record: (number: number) => [string, object]) {
  // All 20 senders share these two counters. No `await` stands between reading and raising `next`,
  // so each number is sent once: the senders first take 0 to 19, and whichever finishes first
  // takes 20.
  let next = 0;
  let taken = 0;
  const send = async () => {
    for (let number = next++; number < count; number = next++) {
      const [path, content] = record(number);
      const writes = [{ update: { name: nameOf(`${STORE}/${path}`), fields: fieldsOf(content as Plain) } }];
      const body = JSON.stringify({ writes });
      const answer = await fetch(`${address}/v1/${nameOf('').slice(0, -1)}:commit`, { method: 'POST', body });
      // Reading the answer to its end frees the connection for the next request. A refusal is
      // simply not counted, but a failed connection rejects and ends the test.
      await answer.text();
      if (answer.ok) taken++;
    }
  };
  await Promise.all(Array.from({ length: 20 }, send));
  return taken;
}
type Plain = Parameters<typeof fieldsOf>[0];

const LARGE = 'x'.repeat(55_000);
/**
 * Returns the path and content that `flood` expects. The size of an order is set through the note
 * of its only dish.
 */
const ordered = (id: string, tavolo: string, note = ''): [string, object] => [
  `comande_attive/${id}`,
  { ...order, tavolo, operatore: '📱 Cliente QR', totale: 0, carrello: [{ ...dish, note }] },
];

/**
 * Leaves the page on the takeaway tab, so a caller that needs the tables must switch back.
 */
async function expectAll(page: Page) {
  const content = page.locator('#comande-content-area');
  await page.locator('#tab-comande').click();
  await page.locator('#tab-comande-sala').click();
  await expect(content.locator('.table-tile', { hasText: 'Uno' })).toContainText('Occupato');
  await page.locator('#tab-comande-asporto').click();
  await expect(content).toContainText('Rossi');
}

test("staff see all their orders even after a visitor's script has sent thousands of requests", async ({
  backstage,
  server,
  workIn,
}) => {
  test.slow();
  const waiter = await workIn(['comande'], RECORDS);
  await waiter.locator('#tab-comande').click();
  const taken = (count: number, record: (number: number) => [string, object]) =>
    flood(server.address, count, record);
  // The numbers give 1,900 different records but only 40 table names. The 498 accepted orders and
  // the two from `RECORDS` make 500.
  expect(await taken(1_900, (number) => ordered(`b${number}`, `${number % 40}`, LARGE))).toBe(498);
  const ticket = { printerIp: '10.0.0.7', timestamp: 1, timestamp_modifica: LARGE };
  expect(await taken(1_900, (number) => [`spooler_stampe/${number}-0`, ticket])).toBeLessThan(1_000);
  const named = { comanda: 'uno', invii: Array(20).fill('x'.repeat(40)) };
  expect(await taken(1_900, (number) => [`tavoli_aperti/${number}`, named])).toBeLessThan(1_000);
  // All 1,000 requests go to one order, each with another `timestamp_modifica`, so no two of them
  // have the same content.
  const [path, mine] = ordered('b1', '1', LARGE);
  const call = (timestamp_modifica: number) => ({ ...mine, richiesta_cliente: 'conto', timestamp_modifica });
  expect(await taken(1_000, (number) => [path, call(number)])).toBeLessThan(200);
  // The program that prints the tickets must still be able to read the whole print queue.
  expect(await backstage.list(`${STORE}/spooler_stampe`)).toContainEqual(ticket);
  await expectAll(waiter);
  await waiter.locator('#tab-comande-sala').click();
  // The three configured tables, plus one tile for each accepted order, although many share a
  // table name.
  await expect(waiter.locator('.table-tile')).toHaveCount(3 + 498);
  // Open the orders on a device with an empty cache, too.
  const page = await workIn(['comande'], {}, { role: 'admin' });
  await page.locator('#tab-comande').click();
  // The long wait covers the first load; the checks in `expectAll` have only the usual time.
  await expect(page.locator('#comande-content-area .table-tile', { hasText: 'Uno' })).toBeVisible({
    timeout: 120_000,
  });
  await expectAll(page);
  await expect(page.getByRole('alert')).toHaveCount(0);
});

test('a page that cannot load the orders shows a warning, and later the orders', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['comande'], RECORDS);
  // 115 records of a million characters each, about 115 MB in total.
  const large = Array.from({ length: 115 }, (_, number) => `${STORE}/comande_attive/large${number}`);
  await Promise.all(
    large.map((path) => backstage.write(path, { ...order, tavolo: 'Due', nota: 'x'.repeat(1_000_000) })),
  );
  const unheard = page.getByRole('alert').filter({ hasText: 'Comande non ancora ricevute' });
  const missed = page.getByRole('alert').filter({ hasText: 'Le comande non si caricano' });
  // The connection must be gone before the tab opens, because the first warning is about orders
  // not yet received.
  await page.context().setOffline(true);
  await page.locator('#tab-comande').click();
  await expect(unheard).toBeVisible();
  await page.context().setOffline(false);
  for (const tab of ['sala', 'asporto']) {
    await page.locator(`#tab-comande-${tab}`).click();
    await expect(missed).toBeVisible();
    // While the orders are unknown, no table may be called free and no list empty: Uno is in fact
    // occupied.
    await expect(page.locator('#comande-content-area')).not.toContainText(/Libero|Nessun ordine/);
  }
  await page.locator('#tab-comande-kds').click();
  await press(page, 'AVVIA KDS');
  await expect(page.locator('#kds').getByRole('alert')).toBeVisible();
  await press(page, '❌ ESCI');

  await Promise.all(large.map((path) => backstage.remove(path)));
  await page.locator('#tab-comande-sala').click();
  // The page must recover without a reload once the large records are gone.
  await expect(page.locator('.table-tile', { hasText: 'Uno' })).toContainText('Occupato', {
    timeout: 30_000,
  });
  await expect(missed).toBeHidden();
});
