import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { expect, STORE, test } from './fixture';
import { dialogText, enterStore, pressDialogButton, setPageLanguage } from './steps';

// Allergen sheets: written by head office, and used by stores, prints and allergic guests.

const rowOf = (page: Page, name: string) =>
  page.locator('#alg-list .group-record', { has: page.getByText(name, { exact: true }) });
const pressIn = (page: Page, name: string, button: string) =>
  rowOf(page, name)
    .getByRole('button', { name: `${button}: ${name}` })
    .click();

/** Returns the icons of the allergens that are ticked in the form. */
const ticked = (page: Page) =>
  page
    .locator('#alg-eu-allergens label:has(:checked)')
    .allTextContents()
    .then((names) => names.map((name) => name.trim().split(' ')[0]).join(''));

/** Opens an allergen sheet in the form, and waits until it has loaded. */
async function edit(page: Page, name: string) {
  await pressIn(page, name, 'Modifica');
  await expect(page.getByLabel('Nome Prodotto / Piatto')).toHaveValue(name);
}

const raw = (nome: string, allergeni_list: string[], rest = {}) => ({
  nome,
  categoria: 'Materia Prima',
  is_digital: true,
  deleted: false,
  allergeni_list,
  timestamp_modifica: 1,
  timestamp_creazione: new Date(),
  ...rest,
});

test("a recipe's allergens are the same in each language, on paper and in the store", async ({
  backstage,
  openOffice,
  workIn,
}) => {
  await backstage.write(STORE, { type: 'fisso' });
  await backstage.write(
    'allergeni_catalogo/farina',
    raw('Farina', ['🌾 Glutine/Cereali'], { ingredienti: 'Grano\nMalto' }),
  );
  await backstage.write('allergeni_catalogo/uova', raw('Uova fresche', ['🥚 Eggs']));
  await backstage.write(
    'allergeni_catalogo/mascarpone',
    raw('Mascarpone', ['🥛 Milk/Lactose'], { tracce: 'Può contenere tracce di: soia, lupini' }),
  );
  await backstage.write(
    'allergeni_catalogo/riso',
    raw('Riso', [], { tracce: `arachidi (${'花生'.repeat(150)})` }),
  );
  // An almost empty allergen sheet must not prevent the list from showing the others.
  await backstage.write('allergeni_catalogo/odd', { categoria: 'Materia Prima', allergeni_list: null });
  const manager = await openOffice('GESTIONE TOTALE');
  await setPageLanguage(manager, 'en');
  await manager.getByRole('button', { name: 'Global Allergen Catalogue' }).click();
  await expect(rowOf(manager, 'Farina')).toBeVisible();

  // The manager works in English. Ticked ingredients stay ticked during further searches.
  await manager.getByRole('button', { name: 'Create in App' }).click();
  await manager.getByLabel('Product / Dish Name').fill('Tiramisu');
  await manager.getByText('Build Recipe').click();
  for (const name of ['Farina', 'Uova fresche', 'Mascarpone']) {
    await manager.getByPlaceholder('Search ingredient...').fill(name.slice(0, 4));
    await manager.locator('#alg-recipe-list').getByLabel(name).check();
  }
  // The button "Merge Ingredients" removes sesame and nuts from the form, since no ingredient declares them.
  await manager.locator('#alg-eu-allergens').getByText('Sesame').click();
  await manager.locator('#alg-traces').fill('Nuts, lupini');
  // Enter moves to the first checkbox below, and does not save.
  await manager.locator('#alg-traces').press('Enter');
  await expect(manager.locator('#alg-processing input').first()).toBeFocused();
  await manager.getByRole('button', { name: 'Merge Ingredients' }).click();
  await expect(dialogText(manager)).toContainText('declares them: 🧆 Sesame, traces of nuts.');
  await pressDialogButton(manager);
  expect(await ticked(manager)).toBe('🌾🥚🥛');
  await manager.locator('#btn-save-allergene').click();
  await expect(rowOf(manager, 'Tiramisu')).toBeVisible();

  // Now the manager works in Italian. An ingredient that is withdrawn meanwhile stays in the recipe.
  await backstage.write('allergeni_catalogo/mascarpone', { deleted: true });
  await expect(rowOf(manager, 'Mascarpone')).toBeHidden();
  await setPageLanguage(manager, 'it');
  await manager.evaluate(() =>
    (globalThis as unknown as { openAllergeniManagement(): void }).openAllergeniManagement(),
  );
  await edit(manager, 'Tiramisu');
  expect(await ticked(manager)).toBe('🌾🥚🥛');
  await manager.getByLabel('Nome Prodotto / Piatto').fill('Tiramisù');
  await manager.locator('#btn-save-allergene').click();
  await expect(dialogText(manager)).toContainText('Scheda aggiornata');
  const stored = (await backstage.list('allergeni_catalogo')).find(({ nome }) => nome === 'Tiramisù')!;
  expect(stored).toMatchObject({
    ingredienti: 'Grano, Malto, Mascarpone, Uova fresche',
    tracce: 'soia, lupini',
    allergeni_list: ['🌾 Glutine/Cereali', '🥚 Uova', '🥛 Latte/Lattosio'],
    deleted: false,
  });
  expect(stored.componenti_ricetta).toHaveLength(3);

  const printed = async (name: string) => {
    const download = manager.waitForEvent('download');
    await pressIn(manager, name, 'Stampa Singola');
    expect((await download).suggestedFilename()).toBe(`Scheda_Singola_${name}.pdf`);
    return readFileSync(await (await download).path(), 'latin1');
  };
  expect(await printed('Tiramisù')).toContain('soia, lupini');
  // A line with Chinese letters, which the PDF's font lacks, is printed as a picture: it may name an allergen.
  const drawn = await printed('Riso');
  expect(drawn).toContain('/Subtype /Image');
  expect(drawn).not.toMatch(/\?\?.*\) Tj/);
  // A long line with Chinese letters is printed as several pictures. None is wider than a paragraph.
  const widths = [...drawn.matchAll(/^([\d.]+) 0 0 [\d.]+ [\d.]+ [\d.]+ cm$/gm)].map(([, width]) =>
    Number(width),
  );
  expect(widths.length).toBeGreaterThan(1);
  expect(Math.max(...widths)).toBeLessThan(515);

  // The store adds the dish's allergen sheet, and finds it with the filter for milk.
  const boss = await workIn(['allergeni'], {}, { role: 'admin' });
  await boss.locator('#tab-allergeni').click();
  await boss.getByText('Aggiungi Scheda a questo Locale').click();
  await boss.locator('#local-alg-select').selectOption({ label: '📱 Tiramisù (Singolo Piatto)' });
  await boss.getByRole('button', { name: 'Assegna' }).click();
  const sheet = boss.locator('.alg-record', { hasText: 'Tiramisù' });
  // The search finds allergen sheets by name or category. If the user types an allergen, a notice says that the search
  // does not look for allergens.
  const search = boss.locator('#local-alg-search');
  const byName = boss.locator('#local-alg-by-name');
  await search.fill('latte');
  await expect(byName).toBeVisible();
  await search.fill('tiram');
  await expect(byName).toBeHidden();
  await search.fill('lupini');
  const lupins = boss.locator('.alg-dangers').getByText('Lupini');
  await lupins.click();
  await expect(search).toHaveValue('lupini');
  await expect(boss.locator('#local-alg-traces-in')).toHaveText('Tiramisù');
  await lupins.click();
  await boss.locator('.alg-dangers').getByText('Latte').click();
  // A filter for milk is on. If the user also types an allergen, the notice still says that the search only finds
  // names.
  await search.fill('noci');
  await expect(byName).toBeVisible();
  await search.fill('');
  await expect(sheet).toBeVisible();
  await expect(boss.locator('#local-alg-unknown')).toBeHidden();
  // With the filter for milk, a notice names the menu items without an allergen sheet: they may contain milk.
  const linked = await boss
    .locator('#local-alg-select option', { hasText: 'Tiramisù' })
    .getAttribute('value');
  const prodotti = [
    { id_catalogo: linked, nome: 'Tiramisù', prezzo: 6 },
    { id_catalogo: 'panna', nome: 'Panna cotta', prezzo: 5 },
  ];
  const extra = [{ id_catalogo: 'granella', nome: 'Granella', prezzo: 1 }];
  await backstage.write(`${STORE}/config/comande_menu`, { menu: [{ nome: 'Dolci', prodotti, extra }] });
  await expect(boss.locator('#local-alg-unknown-names')).toHaveText('Granella, Panna cotta');
  await expect(boss.locator('#local-alg-alert')).toBeVisible();
  await expect(boss.locator('#local-alg-add')).toBeVisible();
  await expect(boss.locator('#local-alg-ask')).toBeHidden();
  await boss.locator('.alg-dangers').getByText('Latte').click();
  await expect(boss.locator('#local-alg-unknown')).toBeHidden();
  await boss.locator('.alg-dangers').getByText('Latte').click();

  // Head office turns the dish into a raw material, which removes its recipe. The store gets the update.
  await edit(manager, 'Tiramisù');
  await manager.locator('#alg-category').selectOption('Materia Prima');
  await manager.locator('#alg-eu-allergens').getByText('Frutta a guscio').click();
  await manager.locator('#btn-save-allergene').click();
  await expect(sheet).toContainText('AGGIORNAMENTO DISPONIBILE');
  await sheet.getByRole('button', { name: 'Leggi' }).click();
  const page = boss.getByRole('dialog').filter({ hasText: 'SCHEDA INGREDIENTI' });
  await expect(page).toContainText('Questa ricetta è stata aggiornata');
  await expect(page.locator('.alg-pills')).toContainText('Frutta a guscio');
  await expect(sheet).not.toContainText('AGGIORNAMENTO DISPONIBILE');
  const fieldsOfCopy = () => backstage.list(`${STORE}/allergeni_attivi`).then(([copy]) => Object.keys(copy!));
  await expect.poll(fieldsOfCopy).not.toContain('componenti_ricetta');

  await pressIn(manager, 'Tiramisù', 'Elimina');
  await pressDialogButton(manager, 'Conferma');
  await expect(sheet).toContainText('RITIRATA');

  // A misspelt allergen could be milk, so the page shows a warning.
  const unclear = boss.locator('#local-alg-files');
  await expect(unclear).toBeHidden();
  await backstage.write(`${STORE}/allergeni_attivi/salsa`, raw('Salsa', ['Late']));
  await expect(unclear).toBeVisible();
});

test('an allergen sheet keeps its allergens when a manager switches it to a file and back', async ({
  backstage,
  openOffice,
}) => {
  await backstage.write(STORE, { type: 'fisso' });
  await backstage.write(
    'allergeni_catalogo/burro',
    raw('Burro', ['🥛 Latte/Lattosio'], { magazzino_ref: 'LAT-1' }),
  );
  const manager = await openOffice('GESTIONE TOTALE');
  await manager.getByRole('button', { name: 'Catalogo Allergeni' }).click();
  await edit(manager, 'Burro');
  await manager.getByRole('button', { name: 'Usa PDF' }).click();
  await manager.locator('#btn-save-allergene').click();
  await expect(dialogText(manager)).toContainText('Devi caricare un file');
  await pressDialogButton(manager);
  const photo = {
    name: 'burro.png',
    mimeType: 'image/png',
    buffer: readFileSync('app/public/icona_app_192.png'),
  };
  await manager.locator('#alg-file').setInputFiles(photo);
  await manager.locator('#btn-save-allergene').click();
  await expect(dialogText(manager)).toContainText('Scheda aggiornata');
  expect(await backstage.read('allergeni_catalogo/burro')).toMatchObject({
    is_digital: false,
    file_path: expect.stringMatching(/^allergeni_pdfs\/allergeni_\d+\.png$/),
    allergeni_list: ['🥛 Latte/Lattosio'],
  });
  await pressIn(manager, 'Burro', 'Visualizza');
  const picture = manager.getByRole('img', { name: 'Burro' });
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(192);
  await manager.keyboard.press('Escape');

  // The manager replaces the uploaded file with a typed allergen sheet. The butter's allergens stay.
  await edit(manager, 'Burro');
  await pressDialogButton(manager);
  await manager.getByRole('button', { name: 'Crea in App' }).click();
  // A colleague adds an allergen meanwhile.
  const allergeni_list = ['🥛 Latte/Lattosio', '🌰 Frutta a guscio'];
  await backstage.write('allergeni_catalogo/burro', { allergeni_list });
  await manager.locator('#btn-save-allergene').click();
  await expect(rowOf(manager, 'Burro')).toContainText('App');
  await expect
    .poll(() => backstage.read('allergeni_catalogo/burro'))
    .toMatchObject({ is_digital: true, file_url: null });
  const stored = await backstage.read('allergeni_catalogo/burro');
  expect(stored!.allergeni_list).toEqual(allergeni_list);
  expect(stored).not.toHaveProperty('magazzino_ref');
});

test('two users can add ingredients to a recipe at the same time', async ({ backstage, openOffice }) => {
  await backstage.write(STORE, { type: 'fisso' });
  const part = (id: string, nome: string) => ({ id, nome, categoria: 'Materia Prima' });
  const [pasta, pesto] = [part('pasta', 'Pasta'), part('pesto', 'Pesto')];
  for (const nome of ['Pasta', 'Pesto', 'Sale'])
    await backstage.write(`allergeni_catalogo/${nome.toLowerCase()}`, raw(nome, []));
  await backstage.write('allergeni_catalogo/trofie', {
    ...raw('Trofie', []),
    categoria: 'Singolo Piatto',
    componenti_ricetta: [pasta],
  });
  const manager = await openOffice('GESTIONE TOTALE');
  await manager.getByRole('button', { name: 'Catalogo Allergeni' }).click();
  await expect(rowOf(manager, 'Trofie')).toBeVisible();
  // A slow answer does not count as offline.
  const channel = '**/Listen/channel?*';
  await manager.route(channel, (route) => setTimeout(() => route.continue().catch(() => {}), 4000));
  await edit(manager, 'Trofie');
  await manager.unroute(channel);
  await manager.getByText('Componi Ricetta').click();
  await manager.locator('#alg-recipe-list').getByLabel('Sale').check();
  await backstage.write('allergeni_catalogo/trofie', { componenti_ricetta: [pasta, pesto] });
  await manager.locator('#btn-save-allergene').click();
  await expect(dialogText(manager)).toContainText('Scheda aggiornata');
  await expect(rowOf(manager, 'Trofie')).toContainText('Nessun allergene');
  const { componenti_ricetta } = (await backstage.read('allergeni_catalogo/trofie')) as {
    componenti_ricetta: { nome: string }[];
  };
  expect(componenti_ricetta.map(({ nome }) => nome).sort()).toEqual(['Pasta', 'Pesto', 'Sale']);
  // The pesto's allergens are now only in a file. So the page can't say any more that the dish has none.
  await backstage.write('allergeni_catalogo/pesto', { is_digital: false });
  await expect(rowOf(manager, 'Trofie')).not.toContainText('Nessun allergene');
});

test("a dish keeps its ingredients' allergens when the dish or an ingredient changes category", async ({
  backstage,
  openOffice,
}) => {
  await backstage.write(STORE, { type: 'fisso' });
  await backstage.write('allergeni_catalogo/cream', raw('Besciamella', ['🥛 Latte/Lattosio']));
  await backstage.write('allergeni_catalogo/dish', {
    ...raw('Lasagne', ['🌾 Glutine/Cereali']),
    categoria: 'Singolo Piatto',
    componenti_ricetta: [
      { id: 'cream', nome: 'Besciamella', categoria: 'Materia Prima' },
      // Older recipes may have ingredients without an ID.
      { id: '', nome: 'Basilico', categoria: '' },
    ],
  });
  const manager = await openOffice('GESTIONE TOTALE');
  await manager.getByRole('button', { name: 'Catalogo Allergeni' }).click();
  const change = async (name: string, how: () => Promise<unknown>) => {
    await edit(manager, name);
    await how();
    await manager.locator('#btn-save-allergene').click();
    await expect(dialogText(manager)).toContainText('Scheda aggiornata');
    await pressDialogButton(manager);
  };
  const category = manager.locator('#alg-category');

  // The sauce becomes a dish, so it can't be chosen as an ingredient any more. The lasagne still contains it, even
  // after a change of the lasagne's name.
  await change('Besciamella', () => category.selectOption('Singolo Piatto'));
  await change('Lasagne', () => manager.getByLabel('Nome Prodotto / Piatto').fill('Lasagne al forno'));
  await expect(rowOf(manager, 'Lasagne al forno')).toContainText('🥛 Latte/Lattosio');
  // Besides milk, the dish may contain other allergens that it does not declare.
  await expect(rowOf(manager, 'Lasagne al forno')).toContainText('Controlla anche gli altri allergeni');
  const { componenti_ricetta } = (await backstage.read('allergeni_catalogo/dish')) as {
    componenti_ricetta: { nome: string }[];
  };
  expect(componenti_ricetta.map(({ nome }) => nome)).toEqual(['Besciamella', 'Basilico']);

  // The lasagne becomes a raw material, which has no recipe. So the page saves the sauce's milk in the lasagne's own
  // allergen sheet.
  await change('Lasagne al forno', () => category.selectOption('Materia Prima'));
  expect(await backstage.read('allergeni_catalogo/dish')).toMatchObject({
    allergeni_list: ['🌾 Glutine/Cereali', '🥛 Latte/Lattosio'],
  });

  // The cannelloni only have an uploaded file. The typed sheet that replaces it also lists the ingredients' allergens.
  await backstage.write('allergeni_catalogo/file', {
    ...raw('Cannelloni', []),
    categoria: 'Singolo Piatto',
    is_digital: false,
    file_url: 'https://example.com/cannelloni.pdf',
    componenti_ricetta: [{ id: 'cream', nome: 'Besciamella', categoria: 'Materia Prima' }],
  });
  await change('Cannelloni', async () => {
    await pressDialogButton(manager);
    await manager.getByRole('button', { name: 'Crea in App' }).click();
    await category.selectOption('Materia Prima');
  });
  expect(await backstage.read('allergeni_catalogo/file')).toMatchObject({
    allergeni_list: ['🥛 Latte/Lattosio'],
  });
});

test("on a slow network, an open recipe shows its ingredients' allergens as soon as they arrive", async ({
  backstage,
  workIn,
}) => {
  const cream = { id: 'cream', nome: 'Besciamella', categoria: 'Materia Prima' };
  const dish = {
    nome: 'Lasagne',
    categoria: 'Singolo Piatto',
    is_digital: true,
    componenti_ricetta: [cream, { id: 'pesto', nome: 'Pesto', categoria: 'Materia Prima' }],
  };
  const file = 'https://example.com/pesto.pdf';
  await backstage.write('allergeni_catalogo/pesto', { nome: 'Pesto', is_digital: false, file_url: file });
  await backstage.write('allergeni_catalogo/dish', dish);
  await backstage.write('allergeni_catalogo/cream', {
    ...cream,
    is_digital: true,
    allergeni_list: ['🥛 Latte/Lattosio'],
  });
  const page = await workIn(['allergeni'], { 'allergeni_attivi/dish': dish });
  let letGo = () => {};
  const isLetGo = new Promise<void>((done) => {
    letGo = done;
  });
  await page.route(/documents:runQuery|Listen.channel/, async (route) => {
    if (route.request().postData()?.includes('allergeni_catalogo')) await isLetGo;
    await route.continue();
  });
  await page.locator('#tab-allergeni').click();
  // Until the allergen sheets have arrived, the filter warns that products may be missing.
  const milk = page.locator('.alg-dangers').getByText('Latte');
  await expect(page.locator('.alg-record')).toBeVisible();
  await milk.click();
  await expect(page.locator('#local-alg-awaited')).toBeVisible();
  await milk.click();
  await page.locator('.alg-record').getByRole('button', { name: 'Leggi' }).click();
  const sheet = page.getByRole('dialog').filter({ hasText: 'SCHEDA INGREDIENTI' });
  await expect(sheet).toContainText('non sono ancora arrivate');
  letGo();
  await expect(sheet).toContainText(/presenti negli ingredienti:\s*🥛 Latte/);
  await expect(sheet).not.toContainText('non sono ancora arrivate');
  // The dish's sheet links to the supplier's file about pesto, although the store has no allergen sheet for pesto.
  await expect(sheet).toContainText(/c’è solo il file .*Pesto/);
  await expect(sheet.locator('.alg-parts a')).toHaveAttribute('href', file);
});

test("a dish's sheet warns that its ingredients have not loaded, even if the network drops", async ({
  backstage,
  workIn,
}) => {
  const cream = { id: 'cream', nome: 'Besciamella', categoria: 'Materia Prima' };
  const dish = { ...raw('Lasagne', []), categoria: 'Singolo Piatto', componenti_ricetta: [cream] };
  await backstage.write('allergeni_catalogo/dish', dish);
  await backstage.write('allergeni_catalogo/cream', raw(cream.nome, ['🥛 Latte/Lattosio']));
  const page = await workIn(['allergeni'], { 'allergeni_attivi/dish': dish });
  // The server answers requests for single sheets, but not for the list of all.
  await page.route(/documents:runQuery|Listen.channel/, (route) => {
    const asked = route.request().postData() ?? '';
    if (!asked.includes('allergeni_catalogo') || !asked.includes('structuredQuery')) return route.continue();
  });
  await page.locator('#tab-allergeni').click();
  await page.locator('.alg-record').getByRole('button', { name: 'Leggi' }).click();
  const sheet = page.getByRole('dialog').filter({ hasText: 'SCHEDA INGREDIENTI' });
  await expect(sheet).toContainText('non sono ancora arrivate');
  await page.context().setOffline(true);
  // Wait until the page gives up waiting for the server, and uses its cache.
  await page.waitForTimeout(6500);
  await expect(sheet).toContainText('non sono ancora arrivate');
  await expect(sheet).not.toContainText('Nessun allergene');
  await page.unroute(/documents:runQuery|Listen.channel/);
  await page.context().setOffline(false);
  await expect(sheet).toContainText(/presenti negli ingredienti:\s*🥛 Latte/);
});

test('while a changed allergen sheet is loading, the store warns that allergens may be missing', async ({
  backstage,
  workIn,
}) => {
  const cake = raw('Torta', ['🥛 Latte/Lattosio'], { timestamp_modifica: 9 });
  await backstage.write('allergeni_catalogo/cake', cake);
  const copy = raw('Torta', [], { aggiunto_il: 5 });
  // The label of the cake must be in the cache. Otherwise, printing would wait for the requests that this test delays.
  const label = { codice: 'TOR-01', nome: 'Torta', categoria: 'Dolci' };
  const page = await workIn(['allergeni'], {
    'allergeni_attivi/cake': copy,
    '/catalogo_etichette_master/TOR-01': label,
  });
  let isHeld = Promise.resolve();
  const holdSheets = () => {
    let letGo = () => {};
    isHeld = new Promise<void>((done) => {
      letGo = done;
    });
    return letGo;
  };
  await page.route(/documents|Listen.channel/, async (route) => {
    const asked = route.request().postData() ?? '';
    if (asked.includes('allergeni_catalogo')) {
      // Delay only the answer about the catalogue. If the request also asks for the store's own allergen sheets, send
      // that part at once.
      const [before = ''] = asked.split(/&req\d+___data__=[^&]*allergeni_catalogo/);
      if (before.includes('allergeni_attivi')) await route.fetch({ postData: before });
      await isHeld;
    }
    await route.continue();
  });
  const readLabel = async () => {
    await page.locator('#tab-allergeni').click();
    await expect(page.locator('.alg-record')).toContainText('Torta');
    await page.evaluate("printAllergenLabel('cake')");
    const wizard = page.getByRole('dialog');
    await expect(wizard).toContainText('non sono ancora arrivate');
    await wizard.getByRole('button', { name: 'Annulla' }).click();
    return page.evaluate('currentAlgPrintJob.allergeniStr');
  };
  let letGo = holdSheets();
  expect(await readLabel()).toBe('NESSUNO');
  await page.locator('.alg-record').getByRole('button', { name: 'Leggi' }).click();
  const sheet = page.getByRole('dialog').filter({ hasText: 'SCHEDA INGREDIENTI' });
  await expect(sheet).toContainText('non sono ancora arrivate');
  await expect(sheet).not.toContainText('Nessun allergene');
  letGo();
  await expect(sheet.locator('.alg-pills')).toContainText('Latte');
  await expect(sheet).toContainText('Questa ricetta è stata aggiornata');

  // The next morning, the device's cache still contains the old allergen sheets.
  await expect.poll(() => page.evaluate("localStorage['stored allergeni_catalogo']")).toBe('true');
  await expect
    .poll(() => backstage.read(`${STORE}/allergeni_attivi/cake`))
    .toMatchObject({ allergeni_list: cake.allergeni_list });
  await page.context().setOffline(true);
  await backstage.write('allergeni_catalogo/cake', {
    ...cake,
    allergeni_list: ['🥜 Arachidi'],
    timestamp_modifica: 10,
  });
  letGo = holdSheets();
  await page.context().setOffline(false);
  await page.reload();
  await enterStore(page, 'Trattoria');
  expect(await readLabel()).toBe('LATTE/LATTOSIO');

  // A colleague's tablet has updated the store's copy of the allergen sheet. This page must use that copy, since its
  // cache still has an older sheet from the catalogue.
  const renewed = raw('Torta', ['🥜 Arachidi'], { timestamp_modifica: 10, aggiunto_il: 11 });
  await backstage.write(`${STORE}/allergeni_attivi/cake`, renewed);
  await expect.poll(readLabel).toBe('ARACHIDI');
  await page.locator('.alg-record').getByRole('button', { name: 'Leggi' }).click();
  await expect(sheet.locator('.alg-pills')).toContainText('Arachidi');
  await expect(sheet).not.toContainText('Questa ricetta è stata aggiornata');

  // The user has opened the catalogue's allergen sheet. The page must show its new version as soon as it arrives.
  await page.evaluate("visualizzaAllergene('cake', 'global')");
  await expect(sheet.locator('.alg-pills')).toContainText('Latte');
  letGo();
  await expect(sheet.locator('.alg-pills')).toContainText('Arachidi');
  await expect(sheet).not.toContainText('non sono ancora arrivate');
  expect(await backstage.read(`${STORE}/allergeni_attivi/cake`)).toMatchObject({ aggiunto_il: 11 });
});

test('an allergen label uses the latest sheet, even if the server takes long to send it', async ({
  backstage,
  workIn,
}) => {
  await backstage.write(
    'allergeni_catalogo/cake',
    raw('Torta', ['🥛 Latte/Lattosio'], { timestamp_modifica: 9 }),
  );
  const page = await workIn(['allergeni'], { 'allergeni_attivi/cake': raw('Torta', [], { aggiunto_il: 5 }) });
  let letGo = () => {};
  const isLetGo = new Promise<void>((done) => {
    letGo = done;
  });
  await page.route(/documents|Listen.channel/, async (route) => {
    if (/allergeni_catalogo|etichette_master/.test(route.request().postData() ?? '')) await isLetGo;
    await route.continue();
  });
  await page.locator('#tab-allergeni').click();
  await page.getByRole('button', { name: 'Etichetta' }).click();
  await expect(page.getByText('Elaborazione Dati')).toBeVisible();
  letGo();
  await expect(page.getByRole('dialog')).toContainText('Questa ricetta è stata aggiornata');
  expect(await page.evaluate('currentAlgPrintJob.allergeniStr')).toBe('LATTE/LATTOSIO');
});
