/*
 * Tests printing from the order screen, and the printed QR cards of the tables. The first test is
 * one long story on shared state: an admin configures two printers, Anna prints through a queue in
 * the database, and Luca prints straight to simulated network printers. Both work on the same
 * table, so totals, tickets and the final archive depend on all earlier steps and their order. The
 * second test decodes the QR codes from the card images and follows one of them as a guest.
 */
import { devices, type Locator, type Page } from '@playwright/test';
import jsQR from 'jsqr';
import { expect, STORE, STORE_NAME, test } from './fixture';
import { dialogText, pressAtTill, pressDialogButton, sendOrder, till } from './steps';

/**
 * Builds a menu category from pairs of name and price. The dish's name also serves as its
 * `id_catalogo`, so names must be unique. `partita` is the station that prepares the category,
 * which decides the printer of its tickets.
 */
const category = (nome: string, partita: string, ...dishes: [name: string, price: number][]) => ({
  nome,
  partita,
  prodotti: dishes.map(([nome, prezzo]) => ({ id_catalogo: nome, nome, prezzo })),
});

const RECORDS = {
  'config/comande_menu': {
    menu: [
      category('Primi', 'cucina', ['Pasta', 10], ['Risotto', 12]),
      category('Pizze', 'pizzeria', ['Margherita', 7]),
      category('Bevande', 'bar', ['Acqua', 2]),
    ],
  },
  'config/comande_sale': { sale: [{ nome: 'Veranda', tavoli: ['Uno', 'Due'] }] },
  'config/comande_prefs': { costo_coperto: 1.5 },
  '/configurazione/azienda': { ragione_sociale: 'Da Gino Srl' },
};

/**
 * Functions that the application defines as globals in the page. The type exists only for the
 * compiler, so that `evaluate` can call them.
 */
interface Configuration {
  configureLocale(store: string): void;
  setMode(mode: string): void;
}

/**
 * The fields of a queued print job that the test reads. `payload_base64` holds the raw bytes for
 * the printer, and `timestamp` gives the order of the jobs.
 */
interface Ticket {
  printerIp: string;
  tipo_stampa: string;
  payload_base64: string;
  timestamp: number;
}

/** The bytes of a ticket, each as a character. */
const bytes = (data: string) => Buffer.from(data, 'base64').toString('latin1');

/**
 * The exact ticket expected for one station, ESC/POS control codes included: `ESC a` aligns, `ESC
 * E` switches bold on and off, `GS !` sets the character size and `GS V` cuts the paper. The date
 * is the word NOW, which the test also puts into the real ticket before it compares.
 */
const kitchenTicket = (dishes: string) =>
  `\x1b@\x1bB\x03\x02\x1ba\x01\x1bE\x01\x1d!\x11TAVOLO Uno\x1bE\x00\x1d!\x00\n\x1ba\x01Sala: Veranda\n${'-'.repeat(32)}\n` +
  `\n\x1ba\x01\x1bE\x01-- PORTATA 1 --\x1bE\x00\n\x1ba\x00\x1d!\x01\x1bE\x01${dishes}\x1bE\x00\x1d!\x00\n` +
  '\n\n\x1ba\x00Data: NOW\nOp: anna\n\n\n\n\n\x1dVA\x03';

async function openTable(page: Page) {
  await page.locator('.table-open', { hasText: 'Uno' }).click();
  await expect(till(page)).toBeVisible();
}

/**
 * Needs an open table. The category is clicked before each dish because the dishes shown depend on
 * it. All dishes go out in a single order.
 */
async function order(page: Page, dishes: [category: string, dish: string][]) {
  for (const [category, dish] of dishes) {
    await page.locator('#comanda-categorie').getByRole('button', { name: category }).click();
    await page.locator('#comanda-piatti').getByRole('button', { name: dish }).click();
  }
  await sendOrder(page);
}

/** Chooses how a device prints, in its dialog. */
async function printBy(page: Page, way: string) {
  await page.getByTitle('Impostazioni Stampa Dispositivo').click();
  await page.locator('.print-mode', { hasText: way }).click();
  await page.getByRole('button', { name: 'Salva Preferenza' }).click();
}

/** Simulates the Android app with network printers. The printer with the address `off` is switched off. */
async function putPrintersBeside(page: Page, off: string) {
  // The caller gets this same array back, so it keeps growing while the page prints.
  const printed: [address: string, ticket: string][] = [];
  // Must come before the `evaluate` below, which picks `printed` up from the page's globals.
  await page.exposeFunction('printed', (address: string, data: string) => {
    printed.push([address, bytes(data)]);
  });
  await page.evaluate((off) => {
    const { printed } = globalThis as unknown as { printed(address: string, data: string): Promise<void> };
    const connect = async (address: string, port: number) => {
      if (address === off) throw new Error('no route');
      return `${address}:${port}`;
    };
    const sockets = { connect, send: printed, disconnect: async () => {} };
    Object.assign(globalThis, { androidShell: { sockets } });
  }, off);
  return printed;
}

test('tickets and bills are printed, and a table that two waiters free at once is archived once', async ({
  workIn,
  backstage,
}) => {
  const boss = await workIn(['comande'], RECORDS, { role: 'admin' });
  await boss.evaluate((store) => {
    const { configureLocale, setMode } = globalThis as unknown as Configuration;
    configureLocale(store);
    setMode('opzioni');
  }, STORE_NAME);
  const card = boss.locator('#loc-config-stampanti-card');
  await card.locator('summary').click();
  await expect(card).toContainText('Nessuna stampante configurata.');
  const addPrinter = async (name: string, address: string, stations: string[]) => {
    await card.getByLabel('Nome Stampante').fill(name);
    await card.getByLabel('Indirizzo IP').fill(address);
    for (const station of stations) await card.getByLabel(station).check();
    await card.getByRole('button', { name: 'Aggiungi Stampante' }).click();
    // The emptied field shows that the printer was added. Without this wait, the next call could
    // fill in a form that is then cleared.
    await expect(card.getByLabel('Nome Stampante')).toHaveValue('');
  };
  // The address contains stray spaces, which must be gone from the saved record below.
  await addPrinter('Cucina', ' 10.0.0. 1', ['Cucina', 'Bar']);
  // Bar was already given to the first printer. A station belongs to one printer, so it moves here
  // and the first keeps only `cucina`.
  await addPrinter('Banco', '10.0.0.2', ['Bar', 'Cassa']);
  await expect(card.locator('li', { hasText: 'Banco' })).toContainText('Partite: Bar, Cassa (Preconto)');
  // After an edit was cancelled, the form can add a new printer again.
  await card.getByRole('button', { name: /Modifica IP.*Cucina/ }).click();
  await expect(card.getByRole('button', { name: 'Aggiungi Stampante' })).toBeHidden();
  await card.getByRole('button', { name: 'Annulla' }).click();
  await expect(card.getByLabel('Nome Stampante')).toHaveValue('');
  await expect(card.getByRole('button', { name: 'Aggiungi Stampante' })).toBeVisible();
  expect(await backstage.read(`${STORE}/config/stampanti`)).toEqual({
    lista: [
      { name: 'Cucina', ip: '10.0.0.1', partite: ['cucina'] },
      { name: 'Banco', ip: '10.0.0.2', partite: ['bar', 'cassa'] },
    ],
  });

  // A browser prints through the print queue.
  const anna = await workIn(['comande']);
  await anna.locator('#tab-comande').click();
  await expect(anna.locator('#btn-print-mode')).toHaveText('🖨️OFF');
  await printBy(anna, 'Stampa Diretta Nativa');
  // An ordinary browser has no `androidShell`, so direct printing is refused and the mode has to
  // be chosen again.
  await expect(dialogText(anna)).toContainText("solo all'interno dell'App Android");
  await pressDialogButton(anna);
  await anna.locator('#modal-print-mode').getByRole('button', { name: 'Chiudi' }).click();
  await printBy(anna, 'Web Server');
  await expect(anna.locator('#btn-print-mode')).toHaveText('🖨️WEB');
  // Reads the queue from the database, oldest job first, and decodes each ticket. The sort makes
  // positions meaningful: `queue()[3]` is the fourth job.
  const queue = async () =>
    ((await backstage.list(`${STORE}/spooler_stampe`)) as unknown as Ticket[])
      .sort((one, other) => one.timestamp - other.timestamp)
      .map(({ printerIp, tipo_stampa, payload_base64 }) => ({
        to: `${printerIp} ${tipo_stampa}`,
        ticket: bytes(payload_base64),
      }));
  await openTable(anna);
  await order(anna, [
    ['Bevande', 'Acqua'],
    ['Pizze', 'Margherita'],
    ['Primi', 'Pasta'],
  ]);
  await expect.poll(async () => (await queue()).length).toBe(3);
  // The open card still shows the old count although three jobs are waiting. Folding and unfolding
  // it brings the count up to date.
  await expect(card).toContainText('In attesa di stampa adesso: 0');
  for (const _ of ['fold', 'unfold']) await card.locator('summary').click();
  await expect(card).toContainText('In attesa di stampa adesso: 3');
  // The page queues all tickets at once. With pauses, the later ones would have to wait if the phone fell asleep.
  const left = ((await backstage.list(`${STORE}/spooler_stampe`)) as unknown as Ticket[])
    .map(({ timestamp }) => timestamp)
    .sort();
  // Three tickets have two gaps between them, so a pause of 300 after each would put the first and
  // last at least 600 apart.
  expect(left[2]! - left[0]!).toBeLessThan(2 * 300);
  const tickets = await queue();
  // One ticket per station. The pizza's station `pizzeria` is assigned to no printer, and its
  // ticket is expected at the kitchen's.
  expect(tickets.map(({ to }) => to)).toEqual(['10.0.0.2 comanda', '10.0.0.1 comanda', '10.0.0.1 comanda']);
  for (const [position, dish] of ['1x Acqua', '1x Margherita', '1x Pasta'].entries()) {
    const { ticket } = tickets[position]!;
    expect(ticket.replace(/\d+\/\d+\/\d{4} \d\d:\d\d/, 'NOW')).toBe(kitchenTicket(dish));
  }

  await openTable(anna);
  await pressAtTill(anna, 'Pre-Conto');
  const preview = anna.locator('#preconto-print-area');
  await expect(preview).toContainText('DA GINO SRL');
  await expect(preview).toContainText(/1x Coperto \(€1\.50\)\s*€ 1\.50/);
  // 2 + 7 + 10 for the dishes and 1.50 for one cover make 20.50.
  await expect(preview).toContainText(/TOTALE\s*€ 20\.50/);
  await anna.getByRole('button', { name: 'Stampa', exact: false }).filter({ visible: true }).last().click();
  await expect(preview).toBeHidden();
  const bill = (await queue())[3]!;
  expect(bill.to).toBe('10.0.0.2 preconto');
  // A line fills the 32 characters of the paper: 8 for the dish, 16 spaces and 8 for the price.
  expect(bill.ticket).toContain('1x Acqua                Eur 2.00\n');
  expect(bill.ticket).toContain('\x1ba\x02\x1d!\x01\x1bE\x01TOTALE  Eur 20.50\n');

  // Offline, a message says that the bill will print later.
  await anna.context().setOffline(true);
  await pressAtTill(anna, 'Pre-Conto');
  await anna.locator('#btn-print-bill').click();
  await expect(dialogText(anna)).toContainText('La stampa uscirà da sola appena torna la rete.');
  await pressDialogButton(anna);
  // `backstage` doesn't go through Anna's browser, so it still reaches the database and sees that
  // the fifth job hasn't arrived.
  expect(await queue()).toHaveLength(4);
  await anna.context().setOffline(false);
  await expect.poll(queue).toHaveLength(5);

  // The Android app prints directly.
  const luca = await workIn(['comande'], {}, { role: 'admin', device: devices['Pixel 7'] });
  await luca.locator('#tab-comande').click();
  // Has to precede the choice of direct printing, which would otherwise be refused as it was for
  // Anna.
  const printed = await putPrintersBeside(luca, '10.0.0.1');
  await printBy(luca, 'Stampa Diretta Nativa');
  await openTable(luca);
  await pressAtTill(luca, '📝 Comanda');
  await expect(luca.locator('#preconto-print-area')).toContainText("ECCO COS'HAI ORDINATO");
  await luca.locator('#btn-print-bill').click();
  await expect(luca.locator('#preconto-print-area')).toBeHidden();
  // Exactly one ticket went out, to the printer that has the till's station. After the dish only
  // spaces may follow on its line, so this slip shows no price there.
  expect(printed).toEqual([['10.0.0.2:9100', expect.stringMatching(/1x Margherita *\n[^€]*BUON APPETITO!/)]]);
  await order(luca, [
    ['Primi', 'Risotto'],
    ['Bevande', 'Acqua'],
  ]);
  // The risotto goes to the kitchen's printer, which is off. The failure must not stop the water,
  // whose ticket still reaches the other printer.
  await expect(dialogText(luca)).toContainText('Stampante irraggiungibile (10.0.0.1).');
  await pressDialogButton(luca);
  await expect.poll(() => printed.at(-1)?.[1]).toContain('1x Acqua');

  // The bill includes what a colleague has ordered meanwhile.
  await anna.waitForFunction(() =>
    JSON.stringify(Reflect.get(globalThis, 'COMANDE_ATTIVE_MAP')).includes('Risotto'),
  );
  await pressAtTill(anna, 'Pre-Conto');
  // The earlier 20.50 plus 12 for the risotto and 2 for the second water.
  await expect(preview).toContainText(/TOTALE\s*€ 34\.50/);
  await anna.keyboard.press('Escape');

  // The bar's display marks its drinks as ready.
  const id = await anna.evaluate(() => Reflect.get(globalThis, 'ID_COMANDA_ATTUALE'));
  // Marks course 1 as ready at the bar, which is the number that Anna's message shows.
  await backstage.write(`${STORE}/comande_attive/${id}`, { uscite_smarcate: { bar: [1] } });
  await expect(till(anna)).toContainText('RITIRA P. 1');
  await expect(luca.locator('.table-tile', { hasText: 'Uno' })).toContainText('RITIRARE!');

  // Both waiters free the table at the same time.
  for (const waiter of [anna, luca]) {
    // Either waiter may still have the table open from the steps before, so it is opened only
    // where needed.
    if (await till(waiter).isHidden()) await openTable(waiter);
    await pressAtTill(waiter, 'Libera Tavolo');
    // The kitchen works from paper and marks no dish as ready, so there is no warning of unfinished dishes.
    await expect(dialogText(waiter)).not.toContainText('Non ancora pronti');
  }
  // Both confirmation dialogs are already open at this point, so each waiter decides while the
  // order still exists. Confirming one after the other would not test the race.
  await Promise.all([anna, luca].map((waiter) => pressDialogButton(waiter, 'Conferma')));
  for (const waiter of [anna, luca])
    await expect(dialogText(waiter)).toContainText('Tavolo liberato con successo!');
  expect(await backstage.list(`${STORE}/comande_attive`)).toEqual([]);
  const archive = await backstage.list(`${STORE}/storico_comande`);
  // The list must equal one element, so a second archived copy would fail here. Both waiters were
  // nevertheless told that they succeeded.
  expect(archive).toEqual([
    expect.objectContaining({ tavolo: 'Uno', stato: 'chiuso', id: expect.any(String), coperti: 1 }),
  ]);
  // Five dishes were ordered, but water twice, and the cart is expected to hold four entries.
  expect(archive[0]!.carrello).toHaveLength(4);
});

test('every table has a card whose QR code opens its menu', async ({ workIn, visit }) => {
  // The names contain `&`, `=`, a space and accents, which break a link unless they are encoded.
  // Tables can be a list of names or a number: 2 stands for tables 1 and 2, which makes four cards
  // in all.
  const rooms = [
    { nome: 'Sala & Città', tavoli: ['1=A', 'Nonnò'] },
    { nome: 'Veranda', tavoli: 2 },
  ];
  const boss = await workIn(
    ['comande'],
    { ...RECORDS, 'config/comande_sale': { sale: rooms } },
    { role: 'admin' },
  );
  await boss.locator('#tab-comande').click();
  await boss.locator('#btn-comande-opzioni').click();
  const options = boss.locator('#modal-comande-opzioni');
  await options.locator('#option-menu_digitale_attivo').check();
  await options.locator('#option-self_order_attivo').check();
  // The wait starts before the click, since a popup that opens earlier would be missed.
  const opened = boss.waitForEvent('popup');
  await options.getByRole('button', { name: 'Stampa QR Code Tavoli' }).click();
  const cards = await opened;
  await expect(cards).toHaveTitle('Segnatavoli QR Code - DA GINO SRL');
  await expect(cards.locator('article')).toHaveCount(4);
  await expect(cards.locator('article').first()).toContainText(
    /DA GINO SRL\s*Sala & Città\s*TAVOLO 1=A\s*📱 MENU & ORDINA QUI/,
  );
  await expect(cards.getByRole('alert')).toContainText('portano a localhost');
  // On paper the buttons must disappear, so the page is checked with its print styles.
  await cards.emulateMedia({ media: 'print' });
  await expect(cards.getByRole('button')).toBeHidden();

  const addresses = await Promise.all((await cards.locator('img').all()).map(read));
  // `searchParams` decodes the values, so the comparison is with the plain names and fails if an
  // unencoded `&` has cut one short.
  const tables = addresses.map((address) => Object.fromEntries(new URL(address).searchParams));
  expect(tables).toEqual(
    [
      ['Sala & Città', '1=A'],
      ['Sala & Città', 'Nonnò'],
      ['Veranda', '1'],
      ['Veranda', '2'],
    ].map(([sala, tavolo]) => ({ locale: STORE_NAME, sala, tavolo })),
  );
  const guest = await visit();
  // The second card is the one for `Nonnò`; its link must lead a visitor without an account to the
  // menu.
  await guest.goto(addresses[1]!);
  await expect(guest.locator('body')).toContainText('Nonnò');
  await expect(guest.locator('body')).toContainText('Margherita');

  const preview = boss.waitForEvent('popup');
  await options.getByRole('button', { name: 'Anteprima', exact: false }).first().click();
  // The preview opens with a room and table of its own, not with one of the rooms above.
  expect((await preview).url()).toMatch(/\/menu_digitale\?locale=Trattoria&sala=Sala%20Test&tavolo=1$/);
});

/** Decodes a QR code. */
async function read(code: Locator) {
  // The page draws the image at 200 × 200 pixels and returns four values per pixel, 160,000 in
  // all, as a plain array. `jsQR` runs in the test process and needs them as a `Uint8ClampedArray`
  // again.
  const { dots, size } = await code.evaluate(async (picture: HTMLImageElement) => {
    await picture.decode();
    const size = 200;
    const canvas = new OffscreenCanvas(size, size).getContext('2d')!;
    canvas.drawImage(picture, 0, 0, size, size);
    return { dots: [...canvas.getImageData(0, 0, size, size).data], size };
  });
  // `jsQR` returns null when it finds no code, so an unreadable card ends the test with an error
  // here.
  return jsQR(Uint8ClampedArray.from(dots), size, size)!.data;
}
