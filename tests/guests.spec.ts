import { devices, type Locator, type Page, type Route } from '@playwright/test';
import { deleteApp, initializeApp } from 'firebase/app';
import {
  collection,
  connectFirestoreEmulator,
  deleteDoc,
  doc,
  getDoc,
  getDocs,
  getFirestore,
  query,
  setDoc,
  setLogLevel,
  updateDoc,
  where,
} from 'firebase/firestore/lite';
import type { Backstage } from './backstage';
import { expect, STORE, STORE_NAME, test as withServer } from './fixture';
import { holdRequests } from './steps';

// Guests at their table, on their own phones and without an account.

const dish = (id: string, nome: string, prezzo: number, more = {}) => ({
  id_catalogo: id,
  nome,
  prezzo,
  ...more,
});
const choice = (id: string) => ({ id_catalogo: id, nome: id, supplemento: 0 });

const MENU = [
  {
    nome: 'Primi',
    partita: 'cucina',
    prodotti: [
      dish('ragu', 'Tagliatelle al ragù', 11),
      dish('tartufo', 'Tagliolini al tartufo', 24, { scorta_limite: 1 }),
      dish('bowl', 'Bowl', 9, {
        componibile: {
          attivo: true,
          max_inclusi: 1,
          min_obbligatori: 1,
          prezzo_extra_oltre: 1.5,
          gruppi: [{ nome: 'Base', max_scelte: 0, opzioni: [choice('Riso'), choice('Farro')] }],
        },
      }),
    ],
  },
  {
    nome: 'Sushi',
    partita: 'speciale_1',
    is_ayce: true,
    prezzo_formula: 25,
    prodotti: [
      dish('nigiri', 'Nigiri', 0, { tipo_ayce: 'food' }),
      dish('cola', 'Cola', 0, { tipo_ayce: 'bibita' }),
    ],
  },
];

interface Fixtures {
  /** Opens the menu on a guest's phone at a table. */
  sitDown(table?: string): Promise<Page>;
}

const test = withServer.extend<Fixtures>({
  sitDown: async ({ address, backstage, browser }, use) => {
    await Promise.all([
      backstage.write(`${STORE}/config/comande_menu`, { menu: MENU }),
      backstage.write(`${STORE}/config/comande_prefs`, {
        self_order_attivo: true,
        costo_coperto: 2,
        pay_stripe: true,
        stripe_pk: 'pk',
      }),
      backstage.write(`${STORE}/config/stampanti`, {
        lista: [
          { name: 'Cucina', ip: ' 10.0.0.1', partite: ['cucina'] },
          { name: 'Cassa', ip: '10.0.0.2', partite: ['cassa'] },
        ],
      }),
      backstage.write('allergeni_catalogo/ragu', {
        ingredienti: 'Farina, manzo',
        allergeni_list: ['🌾 Glutine'],
      }),
      backstage.write('allergeni_catalogo/Farro', { ingredienti: 'Farro' }),
      // The company's name can be stored as a number.
      backstage.write('configurazione/azienda', { ragione_sociale: 1861 }),
    ]);
    const faults: string[] = [];
    const phones: Page[] = [];
    await use(async (table = '5') => {
      const context = await browser.newContext({ ...devices['iPhone 13'], locale: 'it-IT' });
      const page = await context.newPage();
      phones.push(page);
      page.on('pageerror', ({ message }) => faults.push(message));
      await page.goto(`${address}/menu_digitale?locale=${STORE_NAME}&sala=Interna&tavolo=${table}`);
      await expect(page.locator('.dish').first()).toBeVisible();
      return page;
    });
    await Promise.all(phones.map((page) => page.context().close()));
    expect(faults).toEqual([]);
  },
});

/** Adds a dish to the cart, after pressing the given options. */
async function choose(page: Page, name: string, ...options: string[]) {
  await page.getByRole('button', { name: `: ${name}` }).click();
  for (const option of options) await page.locator('#cust-modal-body').getByText(option).click();
  await page.locator('#btn-confirm-customize').click();
  await expect(page.locator('#md-modal-customize')).toBeHidden();
}

/** Sends the cart with a double tap, as some guests do. */
async function send(page: Page) {
  if (await page.locator('#md-modal-cart').isHidden()) await page.locator('#btn-open-cart').click();
  await page.locator('#btn-send-self-order').dblclick();
}

/** Returns the title of the top notice, and closes it. */
async function read(page: Page) {
  const notice = page.locator('.notice').last();
  const title = await notice.getByRole('heading').textContent();
  await notice.getByRole('button', { name: 'Perfetto' }).click();
  return title;
}

const orders = (backstage: Backstage) =>
  backstage.list(`${STORE}/comande_attive`) as Promise<
    { carrello: { id: string; qty: number; uscita: number; pagato_online?: boolean }[]; totale: number }[]
  >;

test('two guests who order at the same time share one order, and only one gets the last portion', async ({
  backstage,
  sitDown,
}) => {
  const guests = await Promise.all([sitDown(), sitDown()]);
  await Promise.all(
    guests.map(async (page, place) => {
      await choose(page, 'Tagliolini al tartufo');
      await choose(page, ['Tagliatelle al ragù', 'Bowl'][place]!, ...[[], ['Riso', 'Farro']][place]!);
    }),
  );
  await Promise.all(guests.map(send));
  const outcomes = await Promise.all(guests.map(read));
  expect(outcomes.toSorted()).toEqual(['Ordine Inviato!', 'Piatto Esaurito']);

  const late = guests[outcomes.indexOf('Piatto Esaurito')]!;
  await late
    .getByRole('group', { name: 'Quantità di Tagliolini' })
    .getByRole('button', { name: 'Uno in meno' })
    .click();
  await send(late);
  expect(await read(late)).toBe('Ordine Inviato!');
  const [order, ...others] = await orders(backstage);
  expect(others).toEqual([]);
  expect(order!.carrello.map(({ id }) => id).toSorted()).toEqual(['bowl', 'ragu', 'tartufo']);
  // The total includes the cover charge for two guests, and the extra charge for a second ingredient in the bowl.
  expect(order!.totale).toBe(11 + 24 + 10.5 + 4);
  expect(await backstage.list(`${STORE}/spooler_stampe`)).toHaveLength(4);

  // The kitchen has finished the first course, and a guest has paid for a dish: both must survive a new order.
  const [{ comanda }] = (await backstage.list(`${STORE}/tavoli_aperti`)) as [{ comanda: string }];
  const [first, ...rest] = order!.carrello;
  await backstage.write(`${STORE}/comande_attive/${comanda}`, {
    carrello: [{ ...first, pagato_online: true }, ...rest],
    uscite_smarcate: { cucina: [1] },
  });
  await late.locator('#md-btn-conto-live').click();
  await expect(late.locator('#conto-live-modal-body')).toContainText('Già pagati');
  await expect(late.locator('#conto-live-modal-body')).toContainText('🔔 Pronto');
  await late.locator('#btn-close-conto').click();
  await choose(late, 'Tagliatelle al ragù');
  await send(late);
  expect(await read(late)).toBe('Ordine Inviato!');
  const [grown] = await orders(backstage);
  expect(grown!.carrello[0]).toMatchObject({ pagato_online: true });
  expect(grown!.carrello.at(-1)).toMatchObject({ id: 'ragu', uscita: 2 });

  await late.locator('#md-btn-chiama-servizio').click();
  await late.locator('#btn-req-conto').click();
  expect(await read(late)).toBe('Richiesta Inviata!');
  expect((await orders(backstage))[0]).toMatchObject({ richiesta_cliente: 'conto' });
});

test('a guest orders a formula in rounds, and pays online', async ({ address, backstage, sitDown }) => {
  const page = await sitDown();
  // Excluding gluten hides the tagliatelle, and also single options of other dishes.
  const truffle = page.locator('.dish', { hasText: 'Tagliolini' });
  await expect(truffle).not.toContainText('non dichiarati');
  await page.locator('#btn-toggle-allergeni').click();
  await page.getByRole('button', { name: '🌾 Glutine' }).click();
  await expect(truffle).toContainText('Allergeni non dichiarati: chiedi al personale');
  await expect(page.locator('#md-content')).not.toContainText('Tagliatelle');
  await expect(page.locator('#md-content')).toContainText('Base: Riso');
  await expect(page.locator('#md-content')).not.toContainText('Farro');

  await page.getByRole('button', { name: '⭐ Seleziona Formula' }).first().click();
  await choose(page, 'Nigiri');
  await choose(page, 'Cola');
  await page.getByRole('button', { name: ': Nigiri' }).click();
  expect(await read(page)).toBe('Limite Giro Raggiunto');

  // Simulates the payment service, which sends the guest back at once.
  let asked: { data?: object } = {};
  await page.route('**/createStripeCheckoutSession', (route) => {
    asked = route.request().postDataJSON();
    const url = `${address}/menu_digitale.html?locale=${STORE_NAME}&sala=Interna&tavolo=5&pagamento=completato`;
    return route.fulfill({ json: { result: { url } } });
  });
  // Anybody can write nonsense into the table's public record: it must not block the order.
  await backstage.write(`${STORE}/tavoli_aperti/Interna%7C5`, {
    comanda: 'gone',
    invii: { a: 1, b: 'z'.repeat(65_396) },
  });
  await page.locator('#btn-open-cart').click();
  await page.getByLabel('Paga Ora Online').check();
  await send(page);
  await expect(page.locator('.notice')).toContainText('Pagamento Ricevuto!');
  expect(await read(page)).toBe('Pagamento Ricevuto!');
  expect(asked.data).toMatchObject({ localeId: STORE_NAME, importo: 29, baseUrl: `${address}/` });
  expect(page.url()).not.toContain('pagamento');

  await page.getByRole('button', { name: '⏳ Attendi consegna' }).waitFor();
  const [{ comanda }] = (await backstage.list(`${STORE}/tavoli_aperti`)) as [{ comanda: string }];
  await backstage.write(`${STORE}/comande_attive/${comanda}`, { uscite_consegnate: { speciale_1: [1] } });
  // The menu opens the next round without any action of the guest.
  await expect(page.getByRole('button', { name: '➕ Aggiungi: Nigiri' })).toBeVisible();
  await page.locator('#md-search').fill('nigiri');
  await page.getByRole('button', { name: '➕ Aggiungi: Nigiri' }).click();

  // The menu shows the sent round without a reload.
  await page.locator('#btn-confirm-customize').click();
  await send(page);
  expect(await read(page)).toBe('Ordine Inviato!');
  await expect(page.getByRole('button', { name: '⏳ Attendi consegna' })).toBeVisible();

  // In automatic mode, no waiter confirms that the round was served.
  await backstage.write(`${STORE}/config/comande_prefs`, { metodo: 'automatico' });
  await backstage.write(`${STORE}/comande_attive/${comanda}`, {
    uscite_smarcate: { speciale_1: [1, 2] },
    timestamp_modifica: Date.now() - 60_000,
  });
  await expect(page.getByRole('button', { name: '➕ Aggiungi: Nigiri' })).toBeVisible();
});

test('guests at one table share its formula seats, and the next guests can choose a formula', async ({
  backstage,
  sitDown,
}) => {
  const [first, second] = [await sitDown(), await sitDown()];
  for (const page of [first, second]) {
    await page.getByRole('button', { name: '⭐ Seleziona Formula' }).first().click();
    await page.getByRole('group', { name: 'Persone per Sushi' }).getByLabel('Uno in più').click();
    await choose(page, 'Nigiri');
    await page.locator('#btn-open-cart').click();
    await expect(page.locator('#cart-modal-body .sum-total')).toContainText('€ 54.00');
  }
  await send(first);
  expect(await read(first)).toBe('Ordine Inviato!');
  await expect(second.locator('#cart-modal-body .sum-total')).toContainText('€ 0.00');
  await send(second);
  expect(await read(second)).toBe('Ordine Inviato!');
  expect(await orders(backstage)).toMatchObject([{ totale: 54, formula_ayce: { Sushi: { posti: 2 } } }]);

  // Formula seats that the table has already bought cost nothing in the next round.
  const [{ comanda }] = (await backstage.list(`${STORE}/tavoli_aperti`)) as [{ comanda: string }];
  await backstage.write(`${STORE}/comande_attive/${comanda}`, { uscite_consegnate: { speciale_1: [1] } });
  await choose(second, 'Nigiri');
  await expect(second.locator('#md-cart-total')).toHaveText('€ 0.00');

  // If the staff remove the table's formula seats, this phone offers the formula again.
  const choice = first.getByRole('button', { name: '⭐ Seleziona Formula' });
  const sold = async (posti: number) => {
    await backstage.write(`${STORE}/comande_attive/${comanda}`, {
      formula_ayce: { Sushi: { posti, prezzo_unitario: 25 } },
    });
    await expect(async () => {
      for (const words of ['', 'nigiri']) await first.locator('#md-search').fill(words);
      await expect(choice).toBeVisible({ visible: posti === 0, timeout: 500 });
    }).toPass();
  };
  await sold(0);
  await sold(2);

  // After the order is closed, a tablet at the table offers the formula to the next guests.
  await backstage.remove(`${STORE}/comande_attive/${comanda}`);
  await expect(first.locator('#md-btn-conto-live')).toBeHidden();
  for (const words of ['', 'nigiri']) await first.locator('#md-search').fill(words);
  await expect(choice).toBeVisible();
  await expect(second.locator('#md-cart-total')).toHaveText('€ 29.00');
});

test('if a guest excludes an allergen later, the cart warns of dishes that contain it', async ({
  backstage,
  sitDown,
}) => {
  const page = await sitDown();
  // If the guest searches for an allergen, the menu shows a warning. English names work as well.
  await page.locator('#md-search').fill('wheat');
  await expect(page.locator('#md-content')).toContainText('Allergie o intolleranze?');
  await page.locator('#btn-toggle-allergeni').click();
  await page.getByRole('button', { name: '🌾 Glutine' }).click();
  // The filter also applies to the results of a search.
  await expect(page.locator('#md-search')).toHaveValue('wheat');
  await expect(page.locator('.dish')).toHaveCount(0);
  await page.locator('#md-search').fill('sushi');
  await expect(page.locator('#md-content')).toHaveText('Nessun piatto disponibile con i filtri selezionati.');
  // The warning also appears for an allergen in Italian: "noci" are nuts.
  await page.locator('#md-search').fill('noci');
  await expect(page.locator('#md-content')).toContainText('Allergie o intolleranze?');
  await page.locator('#md-search').fill('');
  await page.locator('#btn-reset-allergeni').click();
  await page.locator('#btn-toggle-allergeni').click();
  await choose(page, 'Tagliatelle al ragù');
  await choose(page, 'Bowl', 'Farro');
  await choose(page, 'Bowl', 'Riso');
  await page.locator('#btn-toggle-allergeni').click();
  await page.getByRole('button', { name: '🌾 Glutine' }).click();
  await page.locator('#btn-open-cart').click();
  await expect(page.locator('.cart-line')).toContainText([
    'Contiene (anche in tracce): 🌾 Glutine',
    'Contiene (anche in tracce): 🌾 Glutine',
    'Allergeni non dichiarati',
  ]);
  // When the guest looks at the phone again, the allergens in the cart are refreshed, too.
  await backstage.write('allergeni_catalogo/Riso', { is_digital: true, tracce: 'Glutine' });
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(page.locator('.cart-line').last()).toContainText('Contiene (anche in tracce): 🌾 Glutine');
});

test('extras show their allergens, as dishes do', async ({ backstage, sitDown }) => {
  const extra = (id_catalogo: string, nome: string) => ({ id_catalogo, nome, prezzo: 1 });
  const pasta = { ...MENU[0], extra: [extra('pesto', 'Pesto'), extra('custom_1', 'Pasta fresca')] };
  await Promise.all([
    backstage.write(`${STORE}/config/comande_menu`, { menu: [pasta] }),
    backstage.write('allergeni_catalogo/ragu', { is_digital: true, ingredienti: 'Farina, manzo' }),
    backstage.write('allergeni_catalogo/pesto', {
      is_digital: true,
      allergeni_list: ['🥛 Latte'],
      tracce: 'Frutta a guscio',
    }),
  ]);
  const page = await sitDown();
  await page.getByRole('button', { name: ': Tagliatelle al ragù' }).click();
  await expect(page.locator('#cust-modal-body')).toContainText('Pesto 🥛 (tracce: 🌰) (+€1.00)');
  await page.locator('#cust-modal-body').getByText('Pasta fresca').click();
  await page.locator('#btn-confirm-customize').click();

  // The fresh pasta has no allergen sheet.
  await page.locator('#btn-toggle-allergeni').click();
  await page.getByRole('button', { name: 'Uova' }).click();
  await page.locator('#btn-open-cart').click();
  await expect(page.locator('.cart-line')).toContainText('Allergeni non dichiarati');
});

/** Simulates how Safari translates a page: it replaces the texts, and removes lit-html's comments between them. */
const translate = (page: Page) =>
  page.evaluate(() => {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const found: Text[] = [];
    while (texts.nextNode()) found.push(texts.currentNode as Text);
    for (const text of found.filter(({ data }) => data.trim())) {
      const between = text.previousSibling;
      if (between instanceof Comment && between.previousSibling) between.remove();
      text.replaceWith(`${text.data} (en)`);
    }
  });

test('the allergen filter works on a page that the browser has translated', async ({
  backstage,
  sitDown,
}) => {
  const page = await sitDown();
  await translate(page);
  await page.locator('#btn-toggle-allergeni').click();
  await page.locator('#md-allergeni-chips').getByText('Glutine').click();
  await expect(page.locator('.dish-name strong')).toHaveText([
    'Tagliolini al tartufo',
    'Bowl',
    'Nigiri',
    'Cola',
  ]);

  await page.getByRole('button', { name: ': Bowl' }).click();
  await page.locator('#cust-note-libere').fill('allergic to nuts');
  await translate(page);
  await page.locator('#cust-modal-body').getByText('Riso').click();
  await expect(page.locator('#cust-modal-body')).toContainText('✔️ Riso');
  await page.locator('#btn-confirm-customize').click();
  await send(page);
  expect(await read(page)).toBe('Ordine Inviato!');
  expect(await orders(backstage)).toMatchObject([{ carrello: [{ id: 'bowl', note: 'allergic to nuts' }] }]);
});

test('with large text, the question about the number of guests breaks no words', async ({ sitDown }) => {
  const page = await sitDown();
  await choose(page, 'Tagliatelle al ragù');
  await page.locator('#btn-open-cart').click();
  await page.addStyleTag({ content: 'html { font-size: 150% !important; }' });
  const torn = await page.getByText('Quante persone siete al tavolo?').evaluate((question) => {
    const text = document.createTreeWalker(question, NodeFilter.SHOW_TEXT).nextNode()!;
    return [...text.textContent!.matchAll(/\p{L}+/gu)]
      .filter(({ index, 0: word }) => {
        const range = document.createRange();
        range.setStart(text, index);
        range.setEnd(text, index + word.length);
        return range.getClientRects().length > 1;
      })
      .map(([word]) => word);
  });
  expect(torn).toEqual([]);
});

test("a guest's order arrives only once, even if the server's answer is lost", async ({
  backstage,
  sitDown,
}) => {
  const page = await sitDown();
  await choose(page, 'Tagliatelle al ragù');

  // The back button first closes the message, and then the dish's options. The cart does not change.
  await page.getByRole('button', { name: ': Bowl' }).click();
  await page.locator('#btn-confirm-customize').click();
  await expect(page.locator('.notice')).toContainText('Scelta Incompleta');
  await page.goBack();
  await expect(page.locator('.notice')).toHaveCount(0);
  await expect(page.locator('#md-modal-customize')).toBeVisible();
  await page.goBack();
  await expect(page.locator('#md-modal-customize')).toBeHidden();
  await expect(page.locator('#md-cart-count')).toHaveText('1 piatto selezionato');

  await page.context().setOffline(true);
  await send(page);
  expect(await read(page)).toBe('Errore di Rete');
  expect(await orders(backstage)).toEqual([]);

  await page.context().setOffline(false);
  let commits = 0;
  await page.route(/documents:commit/, async (route) => {
    const answer = await route.fetch();
    if (++commits === 1) await route.abort();
    else await route.fulfill({ response: answer });
  });
  await send(page);
  expect(await read(page)).toBe('Ordine Inviato!');
  expect(commits).toBeGreaterThan(0);
  const [order, ...others] = await orders(backstage);
  expect(others).toEqual([]);
  expect(order!.carrello).toHaveLength(1);
  expect(await backstage.list(`${STORE}/spooler_stampe`)).toHaveLength(2);

  // If loading is interrupted, the page continues by itself, and shows a warning until it has the allergens.
  await page.route('**/deployment.json', (route) => route.abort(), { times: 1 });
  await page.route(/documents:runQuery/, (route) => route.abort(), { times: 2 });
  await page.route('**/assets/visitor-*', (route) => route.abort(), { times: 1 });
  await page.reload();
  await expect(page.locator('#md-content')).toContainText('Allergeni non disponibili');
  await expect(page.locator('#md-content')).toContainText('🌾 Glutine');
  await expect(page.locator('#md-content')).not.toContainText('Allergeni non disponibili');
  const cake = { nome: 'Dolci', partita: 'cucina', prodotti: [dish('torta', 'Torta', 6)] };
  await backstage.write(`${STORE}/config/comande_menu`, { menu: [...MENU, cake] });
  await expect(page.locator('#md-content')).toContainText('Torta');

  // If the server does not answer the request for allergens, the menu appears after a timeout.
  await page.clock.install();
  let held: Route | undefined;
  await page.route(/documents:runQuery/, (route) => {
    if (!route.request().postData()?.includes('allergeni_catalogo')) return route.fallback();
    held = route;
  });
  await page.reload();
  await expect.poll(() => held).toBeTruthy();
  await page.clock.fastForward(8000);
  await expect(page.locator('#md-content')).toContainText('Allergeni non disponibili');
  await held!.continue();
  await expect(page.locator('#md-content')).toContainText('🌾 Glutine');
});

test('an order from a phone with a clock three hours ahead gets the correct time', async ({
  backstage,
  sitDown,
}) => {
  const page = await sitDown();
  await page.clock.setFixedTime(Date.now() + 3 * 3_600_000);
  const heard = page.waitForResponse('**/health');
  await page.reload();
  await heard;
  await choose(page, 'Tagliatelle al ragù');
  await send(page);
  expect(await read(page)).toBe('Ordine Inviato!');
  const [order] = (await backstage.list(`${STORE}/comande_attive`)) as { timestamp_invio: number }[];
  expect(Math.abs(order!.timestamp_invio - Date.now())).toBeLessThan(60_000);
});

test('a large order that is sent in parts arrives completely or not at all', async ({
  backstage,
  sitDown,
}) => {
  // This order changes the stock of too many categories for one request, so it is sent in parts.
  const names = ['Arrosto', 'Branzino', 'Carbonara', 'Dentice', 'Erbette', 'Faraona', 'Gelato'];
  const stations = ['cucina', 'griglia', 'dolci'];
  const menuWith = (last: number) => [
    MENU[1]!,
    ...names.map((name, place) => ({
      nome: `Carta ${name}`,
      partita: stations[place % 3],
      prodotti: [dish(name, name, 10, { scorta_limite: place === 5 ? last : 3 })],
    })),
  ];
  const page = await sitDown();
  await backstage.write(`${STORE}/config/comande_menu`, { menu: menuWith(1) });
  await page.getByRole('button', { name: '⭐ Seleziona Formula' }).first().click();
  await choose(page, 'Nigiri');
  for (const name of names.slice(0, 6)) await choose(page, name);
  await backstage.write(`${STORE}/config/comande_menu`, { menu: menuWith(0) });
  await send(page);
  expect(await read(page)).toBe('Scorte Insufficienti');
  await expect(page.locator('.cart-line')).toHaveCount(7);
  expect(await orders(backstage)).toEqual([]);
  expect(await backstage.list(`${STORE}/spooler_stampe`)).toEqual([]);

  await page
    .getByRole('group', { name: 'Quantità di Faraona' })
    .getByRole('button', { name: 'Uno in meno' })
    .click();
  await page.locator('#md-modal-cart').getByRole('button', { name: 'Chiudi' }).click();
  await choose(page, 'Gelato');
  await send(page);
  expect(await read(page)).toBe('Ordine Inviato!');
  const [order, ...others] = await orders(backstage);
  expect(others).toEqual([]);
  expect(order).toMatchObject({ formula_ayce: { Sushi: { giri_inviati: 1 } }, chiamate_uscite: { 1: 7 } });
  expect(order!.carrello.map(({ id }) => id)).toEqual([
    'nigiri',
    ...names.filter((name) => name !== 'Faraona'),
  ]);
  const tickets = (await backstage.list(`${STORE}/spooler_stampe`)) as { tipo_stampa: string }[];
  expect(tickets.filter(({ tipo_stampa }) => tipo_stampa === 'comanda_cliente_qr')).toHaveLength(1);
});

test('after a lost confirmation, the cart keeps only unsent dishes, but the guest pays for all', async ({
  address,
  backstage,
  sitDown,
}) => {
  const page = await sitDown();
  let asked: { data?: { importo: number } } = {};
  await page.route('**/createStripeCheckoutSession', (route) => {
    asked = route.request().postDataJSON();
    const url = `${address}/menu_digitale.html?locale=${STORE_NAME}&sala=Interna&tavolo=5&pagamento=completato`;
    return route.fulfill({ json: { result: { url } } });
  });
  await choose(page, 'Tagliatelle al ragù');
  await choose(page, 'Tagliolini al tartufo');
  await page.locator('#btn-open-cart').click();
  await page.getByLabel('Paga Ora Online').check();

  // The order arrives, and then the network fails.
  await page.clock.install();
  let isGone = false;
  await page.route(/documents:(commit|batchGet)/, async (route) => {
    if (isGone) return route.abort();
    if (route.request().url().includes('commit')) {
      isGone = true;
      await route.fetch();
      return route.abort();
    }
    await route.fallback();
  });
  await send(page);
  await expect.poll(() => orders(backstage)).toHaveLength(1);
  await expect(async () => {
    await page.clock.fastForward(21_000);
    await expect(page.locator('.notice')).toContainText('Errore di Rete', { timeout: 500 });
  }).toPass();
  await read(page);

  // The guest removes a dish, and adds another.
  await page
    .getByRole('group', { name: 'Quantità di Tagliolini' })
    .getByRole('button', { name: 'Uno in meno' })
    .click();
  await page.locator('#md-modal-cart').getByRole('button', { name: 'Chiudi' }).click();
  await choose(page, 'Bowl', 'Riso');
  isGone = false;
  await page.unroute(/documents:(commit|batchGet)/);
  await page.clock.fastForward(4000);
  expect(await read(page)).toBe('Piatti Già Arrivati');
  await expect(page.locator('#md-cart-count')).toHaveText('1 piatto selezionato');
  await page.locator('#btn-open-cart').click();
  // The total includes the cover charge for two guests, and the dishes sent before.
  await expect(page.locator('#cart-modal-body')).toContainText('Piatti già in cucina');
  await expect(page.locator('.sum-total')).toContainText('€ 48.00');
  await send(page);
  await expect(page.locator('.notice')).toContainText('Pagamento Ricevuto!');
  expect(asked.data!.importo).toBe(48);
  const [order, ...others] = await orders(backstage);
  expect(others).toEqual([]);
  expect(order!.carrello.map(({ id }) => id)).toEqual(['ragu', 'tartufo', 'bowl']);
});

test('a double tap does not press the button that appears in the same place', async ({
  backstage,
  sitDown,
}) => {
  const page = await sitDown();
  // iPhones report each tap of a double tap as a single tap: `detail` is 1.
  await page.evaluate(() =>
    Object.defineProperty(UIEvent.prototype, 'detail', {
      get(this: UIEvent) {
        return this.isTrusted ? 1 : 0;
      },
    }),
  );
  const tap = async (button: Locator, times: number) => {
    await button.scrollIntoViewIfNeeded();
    const { x, y, width, height } = (await button.boundingBox())!;
    for (let time = 0; time < times; time++) await page.touchscreen.tap(x + width * 0.7, y + height / 2);
  };

  // After adding a dish, the guest taps twice more in the same place. This must neither open the cart nor send the
  // order.
  for (const name of ['Tagliatelle', 'Tagliolini']) {
    await page.getByRole('button', { name: `: ${name}` }).click();
    await tap(page.locator('#btn-confirm-customize'), 3);
    await expect(page.locator('#md-modal-customize')).toBeHidden();
  }
  await expect(page.locator('#md-modal-cart')).toBeHidden();
  await expect(page.locator('#md-cart-count')).toHaveText('2 piatti selezionati');

  // The first tap removes a dish from the cart, and the next dish moves up under the finger. The second tap must not
  // remove that one, too.
  await page.locator('#btn-open-cart').click();
  await page.getByLabel('Paga Ora Online').check();
  await tap(page.locator('.cart-line').first().getByRole('button', { name: 'Uno in meno' }), 2);
  await expect(page.locator('.cart-line')).toHaveCount(1);
  await expect(page.locator('.cart-line')).toContainText('Tagliolini');

  // The focus stays within the open cart.
  await page.locator('#btn-send-self-order').press('Tab');
  await expect(page.locator('#md-modal-cart').getByRole('button', { name: 'Chiudi' })).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(page.locator('#md-modal-cart')).toBeHidden();

  // The store stops online payments: guests who had chosen them now pay at the till.
  await backstage.write(`${STORE}/config/comande_prefs`, { pay_stripe: false });
  await expect(async () => {
    await page.locator('#btn-open-cart').click();
    await page.locator('#md-modal-cart').getByRole('button', { name: 'Chiudi' }).click();
    await expect(page.getByLabel('Paga Ora Online')).toHaveCount(0, { timeout: 100 });
  }).toPass();
  await page.locator('#btn-open-cart').click();
  await expect(page.getByLabel('Paga alla Cassa')).toBeChecked();
  await send(page);
  expect(await read(page)).toBe('Ordine Inviato!');
  expect(await orders(backstage)).toMatchObject([
    { metodo_pagamento_qr: 'cassa', carrello: [{ id: 'tartufo' }] },
  ]);
});

test("a guest's cart stays as it is if the store switches off guest orders meanwhile", async ({
  backstage,
  sitDown,
}) => {
  const page = await sitDown();
  await choose(page, 'Tagliatelle');
  await page.locator('#btn-open-cart').click();
  await backstage.write(`${STORE}/config/comande_prefs`, { self_order_attivo: false });
  // The phone may not know yet that guest orders are off.
  await page.locator('#btn-send-self-order').click();
  expect(await read(page)).toBe('Ordine Non Inviato');
  await expect(page.locator('.cart-line')).toHaveCount(1);
  expect(await orders(backstage)).toEqual([]);
});

test('if the staff close the table while a guest orders, the guest first sees the new total', async ({
  backstage,
  sitDown,
}) => {
  const table = { sala: 'Interna', tavolo: '5', stato: 'in_attesa', coperti: 4 };
  await backstage.write(`${STORE}/comande_attive/first`, {
    ...table,
    formula_ayce: { Sushi: { posti: 4, prezzo_unitario: 25, partita: 'speciale_1' } },
  });
  const page = await sitDown();
  const total = page.locator('#cart-modal-body .sum-total');
  await choose(page, 'Nigiri');
  await page.locator('#btn-open-cart').click();
  await expect(total).toContainText('€ 8.00');
  const letGo = await holdRequests(page, /documents:(batchGet|commit)/);
  await page.locator('#btn-send-self-order').click();
  await backstage.remove(`${STORE}/comande_attive/first`);
  await letGo();
  expect(await read(page)).toBe('Conto Già Chiuso');
  expect(await orders(backstage)).toEqual([]);
  // The formula seats that the table had bought ended with its order. So the guest now pays for a new seat.
  await expect(total).toContainText('€ 29.00');
  await send(page);
  expect(await read(page)).toBe('Ordine Inviato!');
  expect(await orders(backstage)).toMatchObject([{ totale: 29 }]);
});

test("new guests do not see last night's order if the staff have never freed the table", async ({
  backstage,
  sitDown,
  workIn,
}) => {
  const lastNight = Date.now() - 26 * 3_600_000;
  await backstage.write(`${STORE}/comande_attive/zzz`, {
    ...{ sala: 'Interna', tavolo: '5', stato: 'in_attesa', coperti: 4, timestamp_modifica: lastNight },
    ...{ operatore: '📱 Cliente QR', carrello: [{ id: 'vino', nome: 'Barolo', qty: 1, prezzo: 54 }] },
  });
  // In the morning, a waiter marks the order as paid.
  const waiter = await workIn(['comande']);
  await waiter.locator('#tab-comande').click();
  await waiter.getByRole('button', { name: 'DA PAGARE' }).click();
  await expect(waiter.getByRole('button', { name: 'PAGATO' })).toBeVisible();
  const page = await sitDown();
  await choose(page, 'Tagliatelle al ragù');
  await send(page);
  expect(await read(page)).toBe('Ordine Inviato!');
  await page.locator('#md-btn-conto-live').click();
  await expect(page.locator('#conto-live-modal-body')).toContainText('ragù');
  await expect(page.locator('#conto-live-modal-body')).not.toContainText('Barolo');
  expect(await orders(backstage)).toHaveLength(2);
});

test('the server allows requests without a sign-in only for what guests do, such as ordering', async ({
  backstage,
  server,
}) => {
  const options = await (await fetch(`${server.address}/__/firebase/init.json`)).json();
  const app = initializeApp(options, `visitor ${server.address}`);
  const db = getFirestore(app);
  setLogLevel('silent');
  const { hostname, port } = new URL(server.address);
  connectFirestoreEmulator(db, hostname, Number(port));

  const line = { id: 'ragu', nome: 'Ragù', qty: 1, prezzo: 11 };
  const order = {
    sala: 'Interna',
    tavolo: '5',
    tipo_ordine: 'tavolo',
    stato: 'in_attesa',
    operatore: '📱 Cliente QR',
    stato_pagamento: 'da_pagare',
    carrello: [line],
    formula_ayce: {},
  };
  await backstage.write(`${STORE}/comande_attive/open`, order);
  await backstage.write(`${STORE}/comande_attive/away`, {
    ...order,
    sala: 'ASPORTO',
    cliente_telefono: '333',
  });
  await backstage.write(`${STORE}/config/comande_menu`, { menu: MENU });
  await backstage.write(`${STORE}/config/comande_prefs`, { self_order_attivo: true });
  await backstage.write(`${STORE}/config/stampanti`, { lista: [{ ip: ' 10.0.0.1 ' }] });

  const at = (path: string) => doc(db, `${STORE}/${path}`);
  const all = collection(db, `${STORE}/comande_attive`);
  const menu = (id: string, change: object) => ({
    menu: MENU.map((category) => ({
      ...category,
      prodotti: category.prodotti.map((one) => (one.id_catalogo === id ? { ...one, ...change } : one)),
    })),
  });
  const cases: [allowed: boolean, what: string, attempt: () => Promise<unknown>][] = [
    [true, 'read an order of a table', () => getDoc(at('comande_attive/open'))],
    [true, 'ask for one that is closed', () => getDoc(at('comande_attive/gone'))],
    [
      true,
      'find the order of a table',
      () => getDocs(query(all, where('sala', '==', 'Interna'), where('tavolo', '==', '5'))),
    ],
    [false, 'read takeaway', () => getDoc(at('comande_attive/away'))],
    [false, 'find takeaway', () => getDocs(query(all, where('sala', '==', 'ASPORTO')))],
    [false, 'read all orders', () => getDocs(all)],
    [true, 'order', () => setDoc(at('comande_attive/new'), order)],
    [
      false,
      'order what is paid',
      () => setDoc(at('comande_attive/paid'), { ...order, carrello: [{ ...line, pagato_online: true }] }),
    ],
    [false, 'order as a waiter', () => setDoc(at('comande_attive/anna'), { ...order, operatore: 'anna' })],
    [true, 'add a dish', () => updateDoc(at('comande_attive/open'), { carrello: [line, line] })],
    [false, 'take one away', () => updateDoc(at('comande_attive/open'), { carrello: [line] })],
    [false, 'pay', () => updateDoc(at('comande_attive/open'), { stato_pagamento: 'pagato' })],
    [true, 'call', () => updateDoc(at('comande_attive/open'), { richiesta_cliente: 'conto' })],
    [false, 'clear a table', () => deleteDoc(at('comande_attive/open'))],
    [
      false,
      'take a dish off the menu',
      () => updateDoc(at('config/comande_menu'), menu('ragu', { esaurito: true })),
    ],
    [
      true,
      'sell a portion',
      () => updateDoc(at('config/comande_menu'), menu('tartufo', { scorta_limite: 0 })),
    ],
    [
      false,
      'change a price',
      () => updateDoc(at('config/comande_menu'), menu('tartufo', { scorta_limite: 0, prezzo: 1 })),
    ],
    [true, 'print', () => setDoc(at('spooler_stampe/a-0'), { printerIp: '10.0.0.1' })],
    [false, 'print elsewhere', () => setDoc(at('spooler_stampe/b-0'), { printerIp: '10.0.0.9' })],
    [false, 'read what is printed', () => getDoc(at('spooler_stampe/a-0'))],
    [true, 'name the order of a table', () => setDoc(at('tavoli_aperti/a'), { comanda: 'open' })],
    [false, 'name one that is not there', () => setDoc(at('tavoli_aperti/a'), { comanda: 'gone' })],
  ];
  for (const [allowed, what, attempt] of cases) {
    const outcome = await attempt().then(
      () => true,
      ({ code }) => code !== 'permission-denied',
    );
    expect(outcome, what).toBe(allowed);
  }
  await deleteApp(app);
});

test("guests' menus in other tabs do not use up the browser's connections", async ({
  address,
  backstage,
  workIn,
}) => {
  await backstage.write(`${STORE}/config/comande_menu`, { menu: MENU });
  const staff = await workIn([]);
  // In a headless browser, opening a tab does not hide the others, so the test simulates this.
  const turn = (page: Page, isHidden: boolean) =>
    page.evaluate((hidden) => {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, isHidden);
  const openMenu = async (table: number) => {
    const menu = await staff.context().newPage();
    await menu.goto(`${address}/menu_digitale?locale=${STORE_NAME}&sala=Interna&tavolo=${table}`);
    await expect(menu.locator('.dish').first()).toBeVisible();
    return menu;
  };

  // A browser has six connections to a plain http address. The staff's page holds one.
  const menus: Page[] = [];
  for (const table of [1, 2, 3, 4, 5]) {
    const follows = staff
      .context()
      .waitForEvent('request', (request) => /Listen\/channel.*TYPE=xmlhttp/.test(request.url()));
    menus.push(await openMenu(table));
    await follows;
  }
  for (let look = 0; look < 2; look++) await staff.waitForResponse('**/health');

  for (const menu of menus) await turn(menu, true);
  for (const table of [6, 7]) await turn(await openMenu(table), true);

  // A menu that becomes visible again shows recent changes.
  await backstage.write(`${STORE}/config/comande_menu`, {
    menu: [{ nome: 'Dolci', prodotti: [dish('tiramisu', 'Tiramisù', 6)] }],
  });
  await turn(menus[0]!, false);
  await expect(menus[0]!.getByText('Tiramisù')).toBeVisible();
});

test("a guest's phone reads only the allergens of dishes on the menu, and later refreshes them", async ({
  backstage,
  sitDown,
}) => {
  await backstage.write('allergeni_catalogo/altrove', { allergeni_list: ['🥜 Arachidi'] });
  await backstage.write('allergeni_catalogo/uova', { allergeni_list: ['🥚 Uova'] });
  const page = await sitDown();
  const asked: string[] = [];
  page.on('request', (request) => asked.push(request.postData() ?? ''));
  const dishes = page.locator('#md-content');
  await expect(dishes).toContainText('🌾 Glutine');
  await expect(dishes).not.toContainText('🥚 Uova');

  // Head office adds an ingredient, without noting the date of the change.
  await backstage.write('allergeni_catalogo/ragu', { componenti_ricetta: [{ id: 'uova', nome: 'Pasta' }] });
  await page.evaluate(() => {
    for (const isHidden of [true, false]) {
      Object.defineProperty(document, 'hidden', { value: isHidden, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }
  });
  await expect(dishes).toContainText('🥚 Uova');

  // The page on a table's tablet is never hidden. So a tap also refreshes the allergens, if they are old.
  await page.clock.install();
  await page.reload();
  await expect(dishes).toContainText('🥚 Uova');
  await backstage.write('allergeni_catalogo/uova', { allergeni_list: ['🥚 Uova', '🥜 Arachidi'] });
  await page.clock.fastForward('10:00');
  await page.locator('body').tap();
  await expect(dishes).toContainText('🥜 Arachidi');

  // A phone that wakes up may have no network yet.
  await backstage.write('allergeni_catalogo/uova', { tracce: 'Senape' });
  await page.route(/runQuery/, (request) => request.abort(), { times: 1 });
  const isCutOff = page.waitForEvent('requestfailed');
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await isCutOff;
  await expect(async () => {
    await page.locator('body').tap();
    await expect(dishes).toContainText('Tracce: Senape', { timeout: 1000 });
  }).toPass();

  // A new dish appears with its allergens.
  await backstage.write('allergeni_catalogo/nuovo', { allergeni_list: ['🐟 Pesce'] });
  const menu = [{ ...MENU[0], prodotti: [dish('nuovo', 'Branzino', 20)] }, ...MENU.slice(1)];
  await backstage.write(`${STORE}/config/comande_menu`, { menu });
  await expect(dishes).toContainText('Branzino');
  await expect(dishes).toContainText('🐟 Pesce');
  const sheets = asked.filter((question) => question.includes('allergeni_catalogo'));
  expect(sheets.length).toBeGreaterThan(0);
  expect(sheets.every((question) => question.includes('__name__'))).toBe(true);
});
