import { devices, type Page } from '@playwright/test';
import { expect, STORE, STORE_NAME, test } from './fixture';
import {
  COMMITS,
  dialogText,
  enterStore,
  loseAnswer,
  press,
  pressAtTill,
  pressDialogButton,
  sendOrder,
  till,
} from './steps';

const dish = (id_catalogo: string, prezzo: number, more = {}) => ({
  id_catalogo,
  nome: id_catalogo,
  prezzo,
  ...more,
});

const MENU = [
  {
    nome: 'Piatti',
    partita: 'cucina',
    prodotti: [
      dish('Pasta', 10),
      dish('Tagliata', 20),
      dish('Tiramisù', 6),
      dish('Aragosta', 50, { scorta_limite: 1 }),
    ],
    extra: [{ id_catalogo: 'parmigiano', nome: 'Parmigiano', prezzo: 1 }],
  },
  {
    nome: 'Bevande',
    partita: 'bar',
    prodotti: [dish('Acqua', 2)],
    extra: [{ id_catalogo: 'arancia', nome: 'Arancia', prezzo: 0.5 }],
  },
  {
    nome: 'Sushi',
    partita: 'speciale_1',
    is_ayce: true,
    prezzo_formula: 25,
    prodotti: [dish('Roll', 5), dish('Tè', 2, { tipo_ayce: 'bibita' })],
  },
];

const RECORDS = {
  'config/comande_menu': { menu: MENU },
  'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['Uno', 'Due', 'Tre'] }] },
  '/allergeni_catalogo/Pasta': { nome: 'Pasta', ingredienti: 'aglio, olio (extravergine), peperoncino' },
};

const line = (page: Page, name: string) => page.locator('.till-line', { hasText: name });
const tap = (page: Page, name: string) =>
  page.locator('#comanda-piatti').getByRole('button', { name }).click();

async function openTable(page: Page, name: string) {
  await page.locator('.table-open', { hasText: name }).click();
  await expect(page.locator('#comanda-titolo')).toHaveText(`Tavolo ${name} - Sala`);
}

const toTables = (page: Page) => page.locator('#tab-comande').click();

test('an order keeps the changes that waiters, a guest and the kitchen make at the same time', async ({
  workIn,
  backstage,
}) => {
  const anna = await workIn(['comande'], RECORDS, { device: devices['Pixel 7'] });
  const luca = await workIn(['comande'], {}, { role: 'admin' });
  for (const waiter of [anna, luca]) await toTables(waiter);
  const stored = async () => (await backstage.list(`${STORE}/comande_attive`)) as never as [Order];

  await openTable(anna, 'Uno');
  await pressAtTill(anna, 'Coperti');
  await anna.getByRole('button', { name: '4', exact: true }).filter({ visible: true }).last().click();
  for (const name of ['Pasta', 'Pasta', 'Tagliata', 'Tiramisù']) await tap(anna, name);
  // On a phone, only one dish of the order shows its buttons: the one added or touched last.
  const touch = (dish: string) => line(anna, dish).locator('header b').first().click();
  await expect(line(anna, 'Tiramisù')).toHaveClass(/is-unfolded/);
  await touch('Pasta');
  await line(anna, 'Pasta').getByTitle('Aggiungi Note').click();
  await anna.locator('li', { hasText: 'Aglio' }).getByRole('button', { name: 'Senza' }).click();
  await anna.getByRole('button', { name: 'Parmigiano' }).click();
  await anna.getByLabel('Note libere').fill('senza sale');
  await anna.getByRole('button', { name: 'Conferma Variazioni' }).click();
  const course = (dish: string, number: string) =>
    line(anna, dish).getByRole('button', { name: number, exact: true });
  await touch('Tagliata');
  // The first tap moves the steak to another course. The second tap of the same double tap then hits the next dish,
  // whose course must not change.
  await course('Tagliata', '2').dblclick();
  await expect(course('Tiramisù', '1')).toHaveAttribute('aria-pressed', 'true');
  await touch('Tiramisù');
  await course('Tiramisù', '3').click();
  await pressAtTill(anna, 'Sushi');
  for (const name of ['Roll', 'Roll', 'Tè']) await tap(anna, name);
  await expect(anna.locator('#comanda-totali')).toContainText('€ 97.00');
  await sendOrder(anna);
  const [first] = await stored();
  expect(first).toMatchObject({
    coperti: 4,
    totale: 97,
    operatore: 'anna',
    ultima_chiamata: 'uscita_1',
    chiamate_uscite: { 1: 5 },
    formula_ayce: { Sushi: { posti: 2, prezzo_unitario: 25, giri_inviati: 1 } },
  });

  // Both waiters have the table open while a guest orders and the kitchen has a dish ready.
  for (const waiter of [anna, luca]) await openTable(waiter, 'Uno');
  const [{ id }] = await orders(luca);
  const water = {
    id: 'Acqua',
    nome: 'Acqua',
    prezzo_base: 2,
    prezzo: 2.7,
    qty: 1,
    note: 'Senza ghiaccio | allergico al limone',
    // The menu does not offer this extra for drinks.
    extra_aggiunti: [{ id_catalogo: 'menta', nome: 'Menta', prezzo: 0.7 }],
  };
  await backstage.write(`${STORE}/comande_attive/${id}`, {
    carrello: [
      ...first.carrello.map((one) => (one.nome === 'Tagliata' ? { ...one, stato_kds: 'pronto' } : one)),
      water,
    ],
  });
  await expect(line(anna, 'Tagliata').getByRole('button', { name: 'RITIRA PIATTO' })).toBeVisible();
  await touch('Pasta');
  await line(anna, 'Pasta').first().getByRole('button', { name: 'Uno in più' }).click();
  await tap(luca, 'Pasta');
  await sendOrder(anna);
  await sendOrder(luca);
  const portions = async () =>
    Object.fromEntries((await stored())[0].carrello.map(({ nome, note, qty }) => [nome + note, qty]));
  expect(await portions()).toMatchObject({
    Pasta: 3,
    'PastaSenza Aglio | senza sale': 1,
    Tagliata: 1,
    'AcquaSenza ghiaccio | allergico al limone': 1,
  });
  expect((await stored())[0].carrello[2]).toMatchObject({ nome: 'Tagliata', stato_kds: 'pronto' });

  // Notes and removed ingredients stay when a waiter adds an extra, or opens the dialog and confirms it unchanged.
  await openTable(anna, 'Uno');
  await touch('senza sale');
  await line(anna, 'senza sale').getByTitle('Aggiungi Note').click();
  await expect(anna.locator('#variazioni-ingredienti li')).toHaveText([/^\s*Aglio/, /Olio/, /Peperoncino/]);
  await anna.getByRole('button', { name: 'Conferma Variazioni' }).click();
  await touch('Acqua');
  await line(anna, 'Acqua').getByTitle('Aggiungi Note').click();
  await anna.getByRole('button', { name: 'Arancia' }).click();
  await anna.getByRole('button', { name: 'Conferma Variazioni' }).click();
  await expect(line(anna, 'Acqua')).toContainText('€ 3.20');
  await expect(line(anna, 'Acqua')).toContainText('Menta');
  await sendOrder(anna);
  expect(await portions()).toHaveProperty(['PastaSenza Aglio | senza sale'], 1);
  expect(await portions()).toHaveProperty(['AcquaSenza ghiaccio | allergico al limone'], 1);

  // After the first course is picked up, new dishes go into the second one.
  await backstage.write(`${STORE}/comande_attive/${id}`, {
    uscite_smarcate: { cucina: [1] },
    uscite_consegnate: { bar: [1] },
  });
  await openTable(anna, 'Uno');
  await pressAtTill(anna, 'RITIRA P. 1');
  await expect(till(anna)).toBeHidden();
  await openTable(anna, 'Uno');
  // More portions of a served dish appear as a separate entry in the order. The "+" button does not move.
  await line(anna, 'Acqua').getByRole('button', { name: 'Uno in più' }).dblclick();
  await expect(line(anna, 'Acqua').last()).toContainText('2 da inviare');
  await tap(anna, 'Pasta');
  // The "-" button removes only the added portions. The served one stays.
  await touch('Acqua');
  for (const _ of [1, 2])
    await line(anna, 'Acqua').first().getByRole('button', { name: 'Uno in meno' }).click();
  await expect(line(anna, 'Acqua')).toHaveCount(1);
  await expect(line(anna, 'Acqua')).toContainText('Preso');
  await expect(anna.locator('#comanda-righe h3', { hasText: 'PORTATA 2' })).toBeVisible();
  await pressAtTill(anna, 'CHIAMA');
  await anna.getByRole('button', { name: 'CHIAMA PORTATA 2' }).click();
  await expect(dialogText(anna)).toContainText('Hai chiamato la Portata 2');
  await pressDialogButton(anna);
  expect((await stored())[0]).toMatchObject({ ultima_chiamata: 'uscita_2', chiamate_uscite: { 1: 5, 2: 1 } });
  await pressAtTill(anna, 'Annulla Esci');
  await expect(dialogText(anna)).toContainText('Uscire annullando queste modifiche?');
  await pressDialogButton(anna, 'Sì, esci');
  await expect(till(anna)).toBeHidden();
});

interface Order {
  id: string;
  carrello: { nome: string; note: string; qty: number }[];
}

/** Returns the open orders that the page has loaded. */
const orders = (page: Page) =>
  page.evaluate(() =>
    Object.values(
      (globalThis as unknown as { COMANDE_ATTIVE_MAP: Record<string, Order> }).COMANDE_ATTIVE_MAP,
    ),
  ) as Promise<[Order]>;

test('a formula that reuses the old name of another formula has its own price', async ({ workIn }) => {
  const [dishes, , dinner] = MENU;
  const lunch = { ...dinner, partita: 'speciale_2', prezzo_formula: 12, prodotti: [dish('Nigiri', 0)] };
  const menu = [dishes, { ...dinner, nome: 'Cena', nomi_precedenti: ['Sushi'] }, lunch];
  const page = await workIn(['comande'], { ...RECORDS, 'config/comande_menu': { menu } });
  await toTables(page);
  await openTable(page, 'Uno');
  await pressAtTill(page, 'Sushi');
  await tap(page, 'Nigiri');
  await expect(till(page)).toContainText('Formula Sushi (1x € 12.00)');
  await sendOrder(page);

  // A formula is charged per seat, and a takeaway has no seats. The dish would be free, so the till refuses it.
  await page.locator('#tab-comande-asporto').click();
  await page.getByRole('button', { name: 'NUOVO ORDINE' }).click();
  await page.getByRole('button', { name: 'Procedi al Menu' }).click();
  await pressAtTill(page, 'Sushi');
  await tap(page, 'Nigiri');
  await expect(dialogText(page)).toContainText('da asporto sarebbe gratis');
});

test('once a "ready" mark has expired, the waiter can send the next round of a formula', async ({
  workIn,
  backstage,
}) => {
  const page = await workIn(['comande'], { ...RECORDS, 'config/comande_prefs': { metodo: 'automatico' } });
  await toTables(page);
  await openTable(page, 'Uno');
  await pressAtTill(page, 'Sushi');
  await tap(page, 'Roll');
  await sendOrder(page);
  const [{ id }] = await orders(page);
  await backstage.write(`${STORE}/comande_attive/${id}`, {
    uscite_smarcate: { speciale_1: [1] },
    timestamp_modifica: Date.now() - 60_000,
  });
  await expect.poll(() => orders(page)).toMatchObject([{ uscite_smarcate: { speciale_1: [1] } }]);
  await expect(page.locator('.table-tile', { hasText: 'Uno' })).toContainText('Occupato');
  await openTable(page, 'Uno');
  await pressAtTill(page, 'Sushi');
  await tap(page, 'Roll');
  await sendOrder(page);
  expect(await backstage.read(`${STORE}/comande_attive/${id}`)).toMatchObject({
    carrello: [{ uscita: 1 }, { uscita: 2 }],
    formula_ayce: { Sushi: { posti: 1, giri_inviati: 2 } },
  });
});

test('without a kitchen display, the waiter confirms a served round and calls only the next one', async ({
  workIn,
  backstage,
}) => {
  const printer = { name: 'Cucina', ip: '10.0.0.1', partite: ['cucina'] };
  const page = await workIn(['comande'], { ...RECORDS, 'config/stampanti': { lista: [printer] } });
  await toTables(page);
  await page.locator('#btn-print-mode').click();
  await page.locator('.print-mode', { hasText: 'Web Server' }).click();
  await page.getByRole('button', { name: 'Salva Preferenza' }).click();
  for (const round of [1, 2]) {
    await openTable(page, 'Uno');
    await pressAtTill(page, 'Sushi');
    if (round > 1) {
      await pressAtTill(page, 'È già al tavolo');
      await expect(dialogText(page)).toContainText('È già tutto al tavolo? 1x Roll');
      await pressDialogButton(page, 'Sì, è al tavolo');
      await expect(till(page)).not.toContainText('Giro in corso');
    }
    await tap(page, 'Roll');
    await sendOrder(page);
  }
  await expect
    .poll(() => orders(page))
    .toMatchObject([
      {
        carrello: [
          { qty: 1, stato_kds: 'consegnato' },
          { qty: 1, uscita: 1 },
        ],
        formula_ayce: { Sushi: { posti: 1, giri_inviati: 2 } },
      },
    ]);
  await openTable(page, 'Uno');
  await pressAtTill(page, 'CHIAMA');
  // The ticket must be printed even if the answer is lost. The course already counts as called, so nobody would call it
  // again.
  await loseAnswer(page, () => page.getByRole('button', { name: 'CHIAMA PORTATA 1' }).click());
  const called = async () => {
    const queue = (await backstage.list(`${STORE}/spooler_stampe`)) as Record<string, string>[];
    const ticket = queue.find(({ tipo_stampa }) => tipo_stampa === 'chiamata');
    return Buffer.from(ticket?.payload_base64 ?? '', 'base64')
      .toString()
      .match(/1x Roll/g);
  };
  await expect.poll(called).toEqual(['1x Roll']);
});

test('formula seats removed by one waiter stay removed when another one sends the order', async ({
  workIn,
}) => {
  const anna = await workIn(['comande'], RECORDS);
  const luca = await workIn(['comande'], {}, { role: 'admin' });
  for (const waiter of [anna, luca]) await toTables(waiter);
  await openTable(anna, 'Uno');
  await tap(anna, 'Pasta');
  await pressAtTill(anna, 'Sushi');
  await tap(anna, 'Roll');
  await sendOrder(anna);
  for (const waiter of [luca, anna]) await openTable(waiter, 'Uno');
  await expect(luca.locator('#comanda-totali')).toContainText('€ 35.00');
  await line(anna, 'Roll').getByRole('button', { name: 'Uno in meno' }).click();
  await sendOrder(anna);
  await expect(luca.locator('#comanda-totali')).toContainText('€ 10.00');
  await tap(luca, 'Pasta');
  await sendOrder(luca);
  expect(await orders(luca)).toMatchObject([{ totale: 20, formula_ayce: { Sushi: { posti: 0 } } }]);
});

test('the order stays readable on a phone in portrait and landscape, and on a tablet', async ({ workIn }) => {
  const device = { viewport: { width: 740, height: 360 }, isMobile: true, hasTouch: true };
  const page = await workIn(['comande'], RECORDS, { device });
  await toTables(page);
  await openTable(page, 'Uno');
  await tap(page, 'Pasta');
  await expect(line(page, 'Pasta').locator('header')).toBeInViewport({ ratio: 1 });

  for (const name of ['Tagliata', 'Tagliata', 'Tiramisù', 'Aragosta']) await tap(page, name);
  await pressAtTill(page, 'Bevande');
  await tap(page, 'Acqua');
  const water = line(page, 'Acqua');
  await water.getByTitle('Aggiungi Note').click();
  await page.getByLabel('Note libere').fill('Senza ghiaccio | allergico al limone');
  await page.getByRole('button', { name: 'Conferma Variazioni' }).click();
  await sendOrder(page);

  await page.setViewportSize({ width: 1024, height: 768 });
  await openTable(page, 'Uno');
  await expect(line(page, 'Aragosta')).toBeInViewport({ ratio: 1 });
  const more = (dish: string) => line(page, dish).getByRole('button', { name: 'Uno in più' });
  // The text that appears after the first tap does not move the "+" button.
  await more('Pasta').dblclick();
  await expect(line(page, 'Pasta')).toContainText('2 da inviare');

  await page.setViewportSize({ width: 360, height: 640 });
  for (const touched of [line(page, 'Pasta'), water]) await touched.locator('header b').click();
  for (const part of [water.locator('header b'), more('Acqua')])
    await expect(part).toBeInViewport({ ratio: 1 });
  // A portion that gets a note becomes a separate entry in the order, which shows its buttons at once.
  await line(page, 'Pasta').locator('header b').tap();
  await line(page, 'Pasta').getByTitle('Aggiungi Note').tap();
  await page.getByLabel('Note libere').pressSequentially('senza pepe');
  await page.getByRole('button', { name: 'Conferma Variazioni' }).tap();
  await more('senza pepe').tap();
  await expect(line(page, 'senza pepe')).toContainText('2 da inviare');
});

test('the last portion is sold only once, and a bad network neither loses nor repeats an order', async ({
  workIn,
  backstage,
}) => {
  const printers = ['cucina', 'bar'].map((station) => ({ ip: `10.0.0.${station}`, partite: [station] }));
  const anna = await workIn(['comande'], { ...RECORDS, 'config/stampanti': { lista: printers } });
  const luca = await workIn(['comande'], {}, { role: 'admin' });
  for (const waiter of [anna, luca]) await toTables(waiter);
  await anna.evaluate(() => {
    localStorage.setItem('zelu_print_mode', 'web');
    Object.assign(globalThis, { CURRENT_PRINT_MODE: 'web' });
  });
  /** The dishes of each ticket in the print queue. */
  const printed = async () =>
    (await backstage.list(`${STORE}/spooler_stampe`))
      .map(({ printerIp, payload_base64 }) => {
        const ticket = Buffer.from(payload_base64 as string, 'base64').toString();
        return `${printerIp}: ${ticket.match(/\d+x \p{L}+/gu)}`;
      })
      .sort();
  const served = async () =>
    Object.fromEntries(
      (await backstage.list(`${STORE}/comande_attive`)).map(({ tavolo, carrello }) => [
        tavolo,
        (carrello as Order['carrello']).map(({ nome, qty }) => `${qty} ${nome}`).join(', '),
      ]),
    );

  await openTable(anna, 'Uno');
  await openTable(luca, 'Due');
  for (const waiter of [anna, luca]) await tap(waiter, 'Aragosta');
  await sendOrder(luca);
  await pressAtTill(anna, 'INVIA');
  await expect(dialogText(anna)).toContainText('Un collega ha appena esaurito la scorta di "Aragosta"');
  await pressDialogButton(anna);
  await line(anna, 'Aragosta').getByRole('button', { name: 'Uno in meno' }).click();
  await tap(anna, 'Pasta');

  await anna.context().setOffline(true);
  await pressAtTill(anna, 'INVIA');
  await expect(dialogText(anna)).toContainText("Errore di connessione durante l'invio. Riprova.");
  await pressDialogButton(anna);
  await anna.context().setOffline(false);
  expect(await served()).toEqual({ Due: '1 Aragosta' });

  // The order arrives, but its answer is lost. Then another dish is added.
  await loseAnswer(anna);
  await tap(anna, 'Tagliata');
  await sendOrder(anna);
  expect(await served()).toEqual({ Due: '1 Aragosta', Uno: '1 Pasta, 1 Tagliata' });
  expect(await printed()).toEqual(['10.0.0.cucina: 1x Pasta', '10.0.0.cucina: 1x Tagliata']);

  // The server's answer is lost again. After a reload, a message tells the waiter that the order has arrived.
  await openTable(anna, 'Uno');
  await tap(anna, 'Tiramisù');
  await loseAnswer(anna);
  await anna.reload();
  await enterStore(anna, STORE_NAME);
  await toTables(anna);
  await expect(dialogText(anna)).toContainText("L'ordine di Uno (Sala), inviato senza risposta, è arrivato");
  await pressDialogButton(anna);

  // A guest orders at a table that a waiter has just opened.
  await openTable(luca, 'Tre');
  await tap(luca, 'Pasta');
  await backstage.write(`${STORE}/comande_attive/guest`, {
    sala: 'Sala',
    tavolo: 'Tre',
    stato: 'in_attesa',
    operatore: '📱 Cliente QR',
    carrello: [{ id: 'Acqua', nome: 'Acqua', prezzo: 2, qty: 2, note: '' }],
  });
  await expect.poll(() => orders(luca)).toHaveLength(3);
  await sendOrder(luca);
  expect(await served()).toMatchObject({ Tre: '2 Acqua, 1 Pasta' });

  // A colleague closes the order while a waiter adds dishes: these become a new order, with the covers that the waiter
  // has entered.
  await openTable(anna, 'Tre');
  await tap(anna, 'Tiramisù');
  await pressAtTill(anna, 'Coperti');
  await anna.locator('#modal-coperti-comanda').getByRole('button', { name: '3', exact: true }).click();
  await backstage.remove(`${STORE}/comande_attive/guest`);
  await pressAtTill(anna, 'CHIAMA');
  await anna.getByRole('button', { name: 'CHIAMA PORTATA 1' }).click();
  await expect(dialogText(anna)).toContainText('un collega ha chiuso questo ordine');
  await pressDialogButton(anna);
  await expect(anna.locator('#comanda-righe')).toContainText(/Non più nell'ordine\s*€ -/);
  await pressAtTill(anna, 'AGGIORNA');
  await expect(dialogText(anna)).toContainText('Un collega ha chiuso questo ordine');
  await pressDialogButton(anna);
  await expect(anna.locator('#comanda-coperti-numero')).toHaveText('3');
  // If the page cannot load the list of printers while it saves the order, it queues the ticket afterwards.
  await anna.route(/documents:batchGet/, (request) =>
    request.request().postData()?.includes('config/stampanti') ? request.abort() : request.continue(),
  );
  await sendOrder(anna);
  expect(await served()).toMatchObject({ Tre: '1 Tiramisù' });
  const before = ['Pasta', 'Tagliata', 'Tiramisu', 'Tiramisu'].map((dish) => `10.0.0.cucina: 1x ${dish}`);
  await expect.poll(printed).toEqual(before);
  await anna.unroute(/documents:batchGet/);

  // This list of printers is invalid, so the access rules refuse the ticket. The order is saved nevertheless.
  await backstage.write(`${STORE}/config/stampanti`, { lista: null, printers });
  await openTable(anna, 'Tre');
  await tap(anna, 'Pasta');
  await sendOrder(anna);
  await expect(dialogText(anna)).toContainText('Errore di connessione al Cloud Print.');
  await pressDialogButton(anna);
  expect(await served()).toMatchObject({ Tre: '1 Tiramisù, 1 Pasta' });
  await backstage.write(`${STORE}/config/stampanti`, { lista: printers });

  // The page closes as soon as the order has arrived. The bar and the kitchen still get their tickets.
  await openTable(anna, 'Tre');
  await pressAtTill(anna, 'Bevande');
  await tap(anna, 'Acqua');
  await pressAtTill(anna, 'Sushi');
  await tap(anna, 'Roll');
  await anna.route(COMMITS, async (request) => {
    await request.fetch();
    await anna.close();
  });
  await Promise.all([anna.waitForEvent('close'), pressAtTill(anna, 'AGGIORNA')]);
  expect(await printed()).toEqual(['10.0.0.bar: 1x Acqua', '10.0.0.cucina: 1x Roll', ...before].sort());
});

test("the till marks items of a guest's order that are not on the menu, or have too low a price", async ({
  workIn,
}) => {
  const page = await workIn(['comande'], {
    ...RECORDS,
    'config/comande_prefs': { costo_coperto: 2 },
    'comande_attive/guest': {
      ...{ sala: 'Sala', tavolo: 'Uno', stato: 'in_attesa', operatore: '📱 Cliente QR', coperti: 0 },
      carrello: [
        { id: 'Tagliata', nome: 'Tagliata', prezzo: 20, qty: 1 },
        { id: 'Acqua', nome: 'Aragosta', prezzo: 2, qty: 1 },
        { id: 'x', nome: 'Caviale', prezzo: 1, qty: 1 },
        { id: 'Roll', nome: 'Roll', prezzo: 0, qty: 3, is_ayce_item: true, ayce_formula: 'Regalo' },
      ],
      formula_ayce: { Regalo: { posti: 2, prezzo_unitario: 0 } },
    },
  });
  await toTables(page);
  await openTable(page, 'Uno');
  const mark = (text: string) => page.locator('#comanda-righe > *', { hasText: text }).locator('.chip.warn');
  await expect(mark('Aragosta')).toContainText('Nel menu: € 50.00');
  await expect(mark('Caviale')).toContainText('Non è nel menu');
  await expect(mark('Roll')).toContainText('Nel menu: € 5.00');
  await expect(mark('Formula Regalo')).toContainText('Non è nel menu');
  await expect(mark('Coperto')).toContainText('Nel menu: € 2.00');
  await expect(mark('Tagliata')).toHaveCount(0);
});

test("a guest's dish stays unchanged if a waiter opens its extras and confirms them as they are", async ({
  workIn,
}) => {
  const [ham, mushrooms] = [
    { id_catalogo: 'speck', nome: 'Speck', prezzo: 0.1 },
    { id_catalogo: 'funghi', nome: 'Funghi', prezzo: 0.7 },
  ];
  const pizza = dish('Pizza', 8.1);
  const rice = { id_catalogo: 'Riso', nome: 'Riso', prezzo: 0, gruppo: 'Base', is_componibile_opt: true };
  const componibile = { attivo: true, max_inclusi: 1, gruppi: [{ nome: 'Base', opzioni: [rice] }] };
  const prodotti = [pizza, dish('Poke', 9, { componibile })];
  const page = await workIn(['comande'], {
    ...RECORDS,
    'config/comande_menu': { menu: [{ nome: 'Pizze', prodotti, extra: [mushrooms, ham] }] },
    'comande_attive/uno': {
      ...{ sala: 'Sala', tavolo: 'Uno', stato: 'in_attesa', operatore: '📱 Cliente QR', coperti: 2 },
      carrello: [
        { ...pizza, id: 'Pizza', prezzo_base: 8.1, prezzo: 8.9, qty: 2, extra_aggiunti: [ham, mushrooms] },
        { id: 'Poke', nome: 'Poke', prezzo: 9.1, qty: 1, note: 'Senza sale', extra_aggiunti: [ham, rice] },
      ],
    },
  });
  await toTables(page);
  await openTable(page, 'Uno');
  await line(page, 'Pizza').getByTitle('Aggiungi Note').click();
  await page.getByRole('button', { name: 'Conferma Variazioni' }).click();
  await expect(page.locator('#variazioni-note')).toBeHidden();
  await expect(line(page, 'Pizza')).toHaveCount(1);
  await expect(line(page, 'Pizza')).not.toContainText('da inviare');
  await line(page, 'Poke').getByTitle('Aggiungi Note').click();
  await press(page, 'Aggiorna Piatto');
  await pressAtTill(page, 'Esci');
  await expect(till(page)).toBeHidden();
});

test('a dish in several categories takes its price and extras from the chosen category', async ({
  backstage,
  workIn,
}) => {
  const category = (nome: string, prezzo: number, extra: number) => ({
    nome,
    prodotti: [dish('Pizza', prezzo)],
    extra: extra ? [{ id_catalogo: 'bufala', nome: 'Bufala', prezzo: extra }] : [],
  });
  const menu = [category('Bambini', 5, 0), category('Pizze', 8, 2), category('Gourmet', 12, 3)];
  const page = await workIn(['comande'], { ...RECORDS, 'config/comande_menu': { menu } });
  await toTables(page);
  await openTable(page, 'Uno');
  for (const [name, cost] of [
    ['Pizze', '€ 10.00'],
    ['Gourmet', '€ 15.00'],
  ] as const) {
    await page.locator('#comanda-categorie').getByRole('button', { name }).click();
    await tap(page, 'Pizza');
    await line(page, 'Pizza').last().getByTitle('Aggiungi Note').click();
    await page.locator('#variazioni-extra').getByRole('button', { name: 'Bufala' }).click();
    await page.getByRole('button', { name: 'Conferma Variazioni' }).click();
    await expect(line(page, 'Pizza').last()).toContainText(cost);
  }
  // Two categories have a new price for the dish. It is unclear which one applies, so the old price stays.
  const dearer = [category('Bambini', 5, 0), category('Pizze', 9, 2), category('Gourmet', 14, 3)];
  await backstage.write(`${STORE}/config/comande_menu`, { menu: dearer });
  await page.waitForFunction(() => JSON.stringify(Reflect.get(globalThis, 'CONFIG_MENU')).includes('14'));
  await page.locator('#comanda-categorie').getByRole('button', { name: 'Bambini' }).click();
  await line(page, 'Pizza').last().getByRole('button', { name: 'Uno in più' }).click();
  await expect(line(page, 'Pizza').last()).toContainText('€ 30.00');
});

test('a dish replaced by the same one from a cheaper category gets the lower price', async ({ workIn }) => {
  const menu = [MENU[0], { nome: 'Bambini', prodotti: [dish('Pasta', 7)] }];
  const page = await workIn(['comande'], { ...RECORDS, 'config/comande_menu': { menu } });
  await toTables(page);
  await openTable(page, 'Uno');
  await tap(page, 'Pasta');
  await sendOrder(page);
  await openTable(page, 'Uno');
  await page.locator('#comanda-categorie').getByRole('button', { name: 'Bambini' }).click();
  await tap(page, 'Pasta');
  await line(page, '€ 10.00').getByRole('button', { name: 'Uno in meno' }).click();
  await expect(page.locator('#comanda-totali')).toContainText('€ 7.00');
  await expect(line(page, 'Pasta')).toContainText('1 da inviare');
  await sendOrder(page);
  await openTable(page, 'Uno');
  await expect(line(page, 'Pasta')).toContainText('€ 7.00');
});

test('a takeaway charges formula dishes at their own price, and refuses those without a price', async ({
  workIn,
}) => {
  const opzioni = [{ id_catalogo: 'Riso', nome: 'Riso', supplemento: 0 }];
  const componibile = { attivo: true, max_inclusi: 1, gruppi: [{ nome: 'Base', opzioni }] };
  const [sushi] = MENU.slice(-1);
  const menu = [
    { nome: 'Alla carta', prodotti: [dish('Roll', 7)] },
    { ...sushi, prodotti: [...sushi!.prodotti, dish('Poke', 0, { componibile })] },
  ];
  const page = await workIn(['comande'], { ...RECORDS, 'config/comande_menu': { menu } });
  await toTables(page);
  await page.locator('#tab-comande-asporto').click();
  await press(page, 'NUOVO ORDINE');
  await press(page, 'Procedi al Menu');
  await page.locator('#comanda-categorie').getByRole('button', { name: 'Sushi' }).click();
  await tap(page, 'Roll');
  await line(page, 'Roll').getByRole('button', { name: 'Uno in più' }).click();
  await expect(line(page, 'Roll')).toHaveCount(1);
  await expect(line(page, 'Roll')).toContainText('€ 10.00');
  await tap(page, 'Poke');
  await press(page, 'Riso');
  await press(page, 'Aggiungi al Carrello');
  await expect(dialogText(page)).toContainText('da asporto sarebbe gratis');
  await pressDialogButton(page);
  await expect(line(page, 'Poke')).toHaveCount(0);
});

test('after a guest orders a switched-off formula, the waiter can still add dishes to the table', async ({
  backstage,
  workIn,
}) => {
  const menu = MENU.map((category) => ({ ...category, is_ayce: false }));
  const page = await workIn(['comande'], { ...RECORDS, 'config/comande_menu': { menu } });
  await toTables(page);
  await openTable(page, 'Uno');
  await backstage.write(`${STORE}/comande_attive/uno`, {
    ...{ sala: 'Sala', tavolo: 'Uno', stato: 'in_attesa', operatore: '📱 Cliente QR', coperti: 2 },
    carrello: [{ ...dish('Roll', 0), id: 'Roll', qty: 1, is_ayce_item: true, ayce_formula: 'Sushi' }],
    formula_ayce: { Sushi: { posti: 1, prezzo_unitario: 25, partita: 'speciale_1' } },
  });
  await page.waitForFunction(() =>
    JSON.stringify(Reflect.get(globalThis, 'COMANDE_ATTIVE_MAP')).includes('Roll'),
  );
  await page.locator('#comanda-categorie').getByRole('button', { name: 'Sushi' }).click();
  await tap(page, 'Roll');
  await expect(line(page, 'Roll')).toContainText('€ 5.00');
});

test('unsent dishes survive updates from the kitchen, and kitchen tickets show later changes', async ({
  workIn,
  backstage,
}) => {
  const place = `${STORE}/comande_attive/uno`;
  const stored = () =>
    backstage.read(place) as Promise<Record<string, unknown> & { carrello: Order['carrello'] }>;
  const sold = {
    ...{ sala: 'Sala', tavolo: 'Uno', stato: 'in_attesa', operatore: 'anna', coperti: 1 },
    totale: 36,
  };
  const page = await workIn(['comande'], {
    ...RECORDS,
    'config/stampanti': { lista: [{ name: 'Cucina', ip: '10.0.0.1', partite: ['cucina'] }] },
    'comande_attive/uno': {
      ...sold,
      carrello: [
        { ...dish('Tagliata', 20), id: 'Tagliata', qty: 1, uscita: 1 },
        { ...dish('Pasta', 10), id: 'Pasta', qty: 1, uscita: 2 },
        { ...dish('Tiramisù', 6), id: 'Tiramisù', qty: 2, uscita: 3 },
      ],
    },
  });
  await page.evaluate(() => Object.assign(globalThis, { CURRENT_PRINT_MODE: 'web' }));
  await toTables(page);
  await openTable(page, 'Uno');
  await tap(page, 'Pasta');
  const unsent = page.locator('.till-line', { hasText: 'da inviare' });
  await expect(unsent).toHaveCount(1);
  await expect(unsent).toContainText('1 da inviare');

  // The cook finishes the first course. When the waiter picks it up, the unsent dish stays in the order.
  await backstage.write(place, { uscite_smarcate: { cucina: [1] } });
  await expect(till(page).getByRole('button', { name: 'RITIRA' })).toBeVisible();
  await pressAtTill(page, 'RITIRA P. 1');
  await expect(till(page).getByRole('button', { name: 'RITIRA' })).toBeHidden();
  await expect(unsent).toHaveCount(1);
  await pressAtTill(page, 'Pre-Conto');
  await expect(page.locator('#preconto-note')).toContainText('Non ancora inviati: 1x Pasta');
  await page.locator('#modal-preconto').getByRole('button', { name: 'Annulla' }).click();
  await pressAtTill(page, 'Libera Tavolo');
  await expect(dialogText(page)).toContainText('Non ancora inviati: 1x Pasta');
  await expect(dialogText(page)).toContainText('Non ancora pronti: 1x Pasta, 2x Tiramisù');
  await pressDialogButton(page, "Torna all'ordine");

  // The waiter changes and removes sent dishes, and adds a dish to the second course. Meanwhile, the kitchen finishes
  // that course.
  await line(page, 'Tiramisù').getByRole('button', { name: 'Uno in meno' }).click();
  await line(page, 'Tiramisù').getByRole('button', { name: '4', exact: true }).click();
  await tap(page, 'Tagliata');
  await line(page, 'Tagliata').last().getByRole('button', { name: '2', exact: true }).click();
  await backstage.write(place, { uscite_smarcate: { cucina: [1, 2] }, uscite_consegnate: { cucina: [1] } });
  await pressAtTill(page, 'AGGIORNA');
  await expect(dialogText(page)).toContainText('1x Tagliata esce con la portata 3, che aspetta "🔔 CHIAMA".');
  await pressDialogButton(page);
  await openTable(page, 'Uno');
  await pressAtTill(page, 'CHIAMA');
  await page.getByRole('button', { name: 'CHIAMA PORTATA 3' }).click();
  await expect(dialogText(page)).toContainText('Hai chiamato la Portata 3');
  await pressDialogButton(page);
  expect(await stored()).toMatchObject({ ultima_chiamata: 'uscita_3' });
  // The message about the called course can appear before the kitchen's ticket is in the print queue.
  await expect.poll(() => backstage.list(`${STORE}/spooler_stampe`)).toHaveLength(4);
  const tickets = (await backstage.list(`${STORE}/spooler_stampe`))
    .sort((one, other) => Number(one.timestamp) - Number(other.timestamp))
    .map(({ payload_base64 }) => {
      const ticket = Buffer.from(payload_base64 as string, 'base64').toString();
      return [/>>> (\w+) <<</.exec(ticket)?.[1], ...ticket.match(/PORTATA \d|\d+x \w+/g)!].join(' ').trim();
    });
  expect(tickets).toEqual([
    'ANNULLATO PORTATA 3 1x Tiramisu',
    'MODIFICA PORTATA 4 PORTATA 3 1x Tiramisu 1x Tiramisu',
    'PORTATA 3 1x Pasta 1x Tagliata',
    'CHIAMATA PORTATA 3 1x Pasta 1x Tagliata',
  ]);
});

test('before the till clears a table, it warns of unsent, unfinished and newly ordered dishes', async ({
  workIn,
  backstage,
}) => {
  const place = `${STORE}/comande_attive/uno`;
  const sent = (nome: string, prezzo: number) => ({ ...dish(nome, prezzo), id: nome, qty: 1, uscita: 1 });
  const order = {
    ...{ sala: 'Sala', tavolo: 'Uno', stato: 'in_attesa', operatore: 'anna', coperti: 1 },
    totale: 30,
  };
  const carrello = [sent('Pasta', 10), sent('Tagliata', 20)];
  const page = await workIn(['comande'], {
    ...RECORDS,
    'comande_attive/uno': {
      ...order,
      carrello,
      uscite_smarcate: { cucina: [1] },
      uscite_consegnate: { cucina: [1] },
    },
  });
  await toTables(page);
  await openTable(page, 'Uno');
  await line(page, 'Pasta').getByRole('button', { name: 'Uno in meno' }).click();
  await page.locator('#comanda-coperti').click();
  await page.locator('#modal-coperti-comanda').getByRole('button', { name: '3', exact: true }).click();
  await pressAtTill(page, 'Libera Tavolo');
  await expect(dialogText(page)).toContainText(/Non ancora inviati:\s*Coperti: 3\s*1x Pasta/);
  await pressDialogButton(page, "Torna all'ordine");
  await pressAtTill(page, 'AGGIORNA');
  await expect(till(page)).toBeHidden();

  // If the table has an order, the till also asks before it discards a new number of guests.
  await openTable(page, 'Uno');
  await page.locator('#comanda-coperti').click();
  await page.locator('#modal-coperti-comanda').getByRole('button', { name: '4', exact: true }).click();
  await pressAtTill(page, 'Annulla Esci');
  await expect(dialogText(page)).toContainText('Hai cambiato i coperti');
  await pressDialogButton(page, 'Sì, esci');
  await expect(till(page)).toBeHidden();

  // The waiter changes only the number of guests at a free table. The till then closes without a question.
  await openTable(page, 'Due');
  await page.locator('#comanda-coperti').click();
  await page.locator('#modal-coperti-comanda').getByRole('button', { name: '4', exact: true }).click();
  await pressAtTill(page, 'Annulla Esci');
  await expect(till(page)).toBeHidden();

  // A dish is ordered while the till asks whether to clear the table.
  await openTable(page, 'Uno');
  await pressAtTill(page, 'Libera Tavolo');
  await backstage.write(place, { carrello: [carrello[1], { ...sent('Tiramisù', 6), uscita: 2 }] });
  await pressDialogButton(page, 'Conferma');
  await expect(dialogText(page)).toContainText('Nel frattempo è stato ordinato altro.');
  await expect(dialogText(page)).toContainText('Non ancora pronti: 1x Tiramisù');
  await pressDialogButton(page, 'Annulla');

  // A colleague closes the order. Only the new dish becomes a new order, not the one that was already sent.
  await line(page, 'Tagliata').getByRole('button', { name: '2', exact: true }).click();
  await tap(page, 'Pasta');
  await backstage.remove(place);
  await pressAtTill(page, 'AGGIORNA');
  await expect(dialogText(page)).toContainText('aprono un nuovo ordine, senza coperti.');
  await pressDialogButton(page);
  await expect(page.locator('.till-line header b')).toHaveText(['Pasta']);
  await expect(page.locator('#comanda-coperti-numero')).toHaveText('0');

  // The dishes join another order. Its cover charge stays paid, although the price per guest has changed since.
  const now = Date.now();
  await backstage.write(`${STORE}/config/comande_prefs`, { costo_coperto: 1 });
  await backstage.write(`${STORE}/comande_attive/due`, {
    ...order,
    timestamp_invio: now - 3_600_000,
    carrello: [{ ...sent('Pasta', 10), pagato_online: true }],
    incassato: {
      righe: [{ online: 10, cassa: 0, segnato: true }],
      formule: {},
      coperti: { online: 2, cassa: 0 },
      credito: { online: 0, cassa: 0 },
      costo_coperto: 2,
    },
  });
  await backstage.write(`${STORE}/tavoli_aperti/Sala%7CUno`, { comanda: 'due' });
  await pressAtTill(page, 'INVIA');
  await pressDialogButton(page, 'Sì, al loro conto');
  await expect(till(page)).toBeHidden();
  expect(await backstage.read(`${STORE}/comande_attive/due`)).toMatchObject({
    incassato: { coperti: { online: 2 } },
  });

  // The till remembers that the kitchen has a display, so it still warns of unfinished dishes.
  await openTable(page, 'Uno');
  await pressAtTill(page, 'Libera Tavolo');
  await expect(dialogText(page)).toContainText('Non ancora pronti:');
  await expect(dialogText(page)).toContainText(/Da saldare: € \d/);
});
