import { devices, type Page } from '@playwright/test';
import { expect, STORE, test } from './fixture';
import { dialogText, holdRequests, pressDialogButton, sendOrder } from './steps';

interface Dish {
  id_catalogo: string;
  nome: string;
  prezzo: number;
  esaurito?: boolean;
}
interface Menu {
  menu: { nome: string; prodotti: Dish[]; extra?: object[] }[];
}

const COURSES = ['Antipasti', 'Primi', 'Secondi', 'Dolci'];
const WORDS = ['Carciofi', 'Funghi', 'Zucca', 'Noci'];

const sheet = (nome: string, categoria: string) => ({ nome, categoria, is_digital: true });
const CATALOGUE = Object.fromEntries([
  ...COURSES.flatMap((course) =>
    WORDS.map((word) => [
      `/allergeni_catalogo/${course}-${word}`,
      { ...sheet(`${word} da ${course}`, 'Singolo Piatto'), ingredienti: 'farina (tipo 00), acqua, sale' },
    ]),
  ),
  ...['Riso', 'Tonno', 'Avocado'].map((name) => [
    `/allergeni_catalogo/${name}`,
    sheet(name, 'Materia Prima'),
  ]),
]);
const ROOM = { 'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['Uno', 'Due'] }] } };

const card = (page: Page, name: string) => page.locator('.menu-card', { hasText: name });
const dish = (page: Page, name: string) => page.locator('.menu-list > li', { hasText: name });
const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name }).filter({ visible: true }).last().click();

async function openEditor(page: Page) {
  await page.locator('#tab-comande').click();
  await press(page, 'Opzioni');
  await press(page, '🍔 Menu');
}

async function importDish(page: Page, name: string, price: string) {
  await page.locator('#menu-import').click();
  await page.keyboard.type(name);
  await expect(page.locator('#import-sheet')).not.toHaveValue('');
  await page.keyboard.press('Enter');
  await page.keyboard.type(price);
  await page.keyboard.press('Enter');
  await expect(page.locator('#modal-import-catalogo')).toBeHidden();
}

test('a menu keeps all changes that two managers and the kitchen make at the same time', async ({
  workIn,
  backstage,
}) => {
  const owner = await workIn(['comande'], { ...CATALOGUE, ...ROOM }, { role: 'admin' });
  await openEditor(owner);
  await expect(owner.locator('#menu-categories')).toHaveText('Nessuna categoria creata.');
  await owner.locator('#new-category-name').click();
  for (const course of COURSES) {
    await owner.keyboard.type(course);
    await owner.keyboard.press('Enter');
  }
  for (const course of COURSES) {
    await card(owner, course).click({ position: { x: 10, y: 10 } });
    for (const word of WORDS) await importDish(owner, `${word} da ${course}`, '9,5');
    await expect(card(owner, course)).toContainText('4 piatti');
  }
  const stored = async () => (await backstage.read(`${STORE}/config/comande_menu`)) as never as Menu;
  const dishes = async () => (await stored()).menu.flatMap(({ prodotti }) => prodotti);
  await expect.poll(async () => (await dishes()).length).toBe(16);
  expect((await dishes())[5]).toEqual({ id_catalogo: 'Primi-Funghi', nome: 'Funghi da Primi', prezzo: 9.5 });

  // While the owner and a colleague type new prices, the kitchen marks a dish as sold out, and the first category is
  // deleted.
  const colleague = await workIn(['comande'], {}, { role: 'admin' });
  await openEditor(colleague);
  await card(colleague, 'Primi').click({ position: { x: 10, y: 10 } });
  await card(owner, 'Primi').click({ position: { x: 10, y: 10 } });
  await dish(owner, 'Funghi').getByRole('button', { name: 'Prezzo' }).click();
  await dish(colleague, 'Zucca').getByRole('button', { name: 'Prezzo' }).click();
  // On a device with a keyboard, a click into the price field does not clear it.
  for (const _ of 'ab') await owner.locator('#price-new').click();
  await owner.keyboard.type('5');
  await expect(owner.locator('#price-new')).toHaveValue('9.55');
  await owner.locator('#price-new').fill('11');
  await colleague.locator('#price-new').fill('-3');
  const { menu } = await stored();
  menu[1]!.prodotti[0]!.esaurito = true;
  await backstage.write(`${STORE}/config/comande_menu`, { menu: menu.slice(1) });
  await Promise.all([owner, colleague].map((page) => page.locator('#price-new').press('Enter')));
  await expect(dialogText(owner)).toContainText('Prezzo aggiornato');
  await expect(dialogText(colleague)).toContainText('Prezzo aggiornato');
  expect((await dishes()).slice(0, 3)).toMatchObject([{ esaurito: true }, { prezzo: 11 }, { prezzo: 0 }]);

  // A colleague renames the category while the kitchen sets a dish's stock. The owner's page keeps showing the
  // category, under its new name.
  await card(colleague, 'Primi').getByTitle('Modifica Categoria').click();
  await colleague.locator('#edit-category-name').fill('Paste');
  await Promise.all([
    colleague.locator('#edit-category-name').press('Enter'),
    owner.evaluate(() =>
      (globalThis as unknown as { impostaScortaKDS(...dish: unknown[]): void }).impostaScortaKDS(0, 1, '4'),
    ),
  ]);
  await expect(owner.locator('#menu-chosen')).toHaveText('Paste');
  await expect.poll(async () => (await dishes())[1]).toMatchObject({ prezzo: 11, scorta_limite: 4 });

  // Changing a removed dish fails, and no other dish gets its price.
  await dish(owner, 'Noci').getByRole('button', { name: 'Prezzo' }).click();
  await dish(colleague, 'Noci').getByRole('button', { name: 'Rimuovi' }).click();
  await pressDialogButton(colleague, 'Conferma');
  await expect(dish(owner, 'Noci')).toBeHidden();
  await owner.locator('#price-new').fill('99');
  await owner.keyboard.press('Enter');
  await expect(dialogText(owner)).toContainText(
    'Errore di salvataggio del menu. Un collega lo ha eliminato nel frattempo.',
  );
  await pressDialogButton(owner);
  expect((await dishes()).filter(({ prezzo }) => prezzo === 99)).toEqual([]);
});

test('a dish with choices can be set up in the menu, and then ordered and changed', async ({
  workIn,
  backstage,
}) => {
  const prodotti = ['Primi-Funghi', 'Primi-Noci'].map((id_catalogo) => ({
    id_catalogo,
    nome: id_catalogo,
    prezzo: 9,
  }));
  const records = { ...CATALOGUE, ...ROOM, 'config/comande_menu': { menu: [{ nome: 'Bowl', prodotti }] } };
  const page = await workIn(['comande'], records, { role: 'admin', device: devices['Pixel 7'] });
  await openEditor(page);
  await card(page, 'Bowl').click({ position: { x: 10, y: 10 } });
  await dish(page, 'Funghi').getByRole('button', { name: 'Ricetta' }).click();
  await page.locator('li', { hasText: 'Farina' }).getByRole('button', { name: 'Modificabile' }).click();
  await press(page, 'Salva Impostazioni');
  await dish(page, 'Funghi').getByRole('button', { name: 'Componibile' }).click();
  await expect(page.locator('#comp-price')).toHaveText('9.00');
  await page.locator('#comp-included').fill('1');
  await page.locator('#comp-beyond').fill('1,5');
  for (const name of ['Riso', 'Tonno', 'Avocado']) {
    await page.getByPlaceholder('Filtra ingrediente').fill(name);
    await page.getByPlaceholder('Suppl.').fill(name === 'Avocado' ? '1' : '');
    await press(page, 'Aggiungi');
  }
  await press(page, 'Salva Componibile');
  await expect(dish(page, 'Funghi')).toContainText('1 incl. • 1 gruppo');
  await page.getByText('Chiudi', { exact: true }).filter({ visible: true }).click();

  await page.locator('.table-open', { hasText: 'Uno' }).click();
  await page.locator('#comanda-piatti').getByRole('button', { name: 'Funghi' }).click();
  const composer = page.locator('#modal-pos-componibile');
  const choose = (name: string) => composer.getByRole('button', { name }).click();
  for (const name of ['Riso', 'Avocado']) await choose(name);
  await composer.locator('#compose-note').fill('ben condito');
  await choose('Tonno');
  await expect(composer).toContainText('1 / 1 inclusi (+2 extra)');
  await choose('Aggiungi al Carrello (€13.00)');
  await page.locator('.till-line', { hasText: 'Funghi' }).getByTitle('Aggiungi Note').click();
  await expect(composer.locator('#compose-note')).toHaveValue('ben condito');
  await choose('Riso');
  await choose('Aggiorna Piatto (€11.50)');
  await sendOrder(page);
  const [order] = await backstage.list(`${STORE}/comande_attive`);
  expect(order).toMatchObject({
    totale: 11.5,
    carrello: [
      {
        note: 'ben condito',
        extra_aggiunti: [
          { nome: 'Avocado', prezzo: 1 },
          { nome: 'Tonno (Extra)', prezzo: 1.5 },
        ],
      },
    ],
  });

  // The menu no longer offers choices for this dish, but a dish already ordered keeps its choices.
  await backstage.write(`${STORE}/config/comande_menu`, { menu: [{ nome: 'Pronti', prodotti }] });
  await page.locator('.table-open', { hasText: 'Uno' }).click();
  await expect(page.getByRole('button', { name: 'Pronti' })).toBeVisible();
  await page.locator('.till-line', { hasText: 'Funghi' }).getByTitle('Aggiungi Note').click();
  await page.locator('#variazioni-note').fill('senza fretta');
  await press(page, 'Conferma Variazioni');
  await expect(page.locator('.till-line', { hasText: 'senza fretta' })).toContainText(/Avocado.*Tonno/s);
  await expect(page.locator('.till-line')).toContainText('€ 11.50');
});

test('the editor warns of formulas without a price, and of € 0 dishes outside a formula', async ({
  workIn,
}) => {
  const prodotti = [{ id_catalogo: 'Roll', nome: 'Roll', prezzo: 0 }];
  const sushi = { nome: 'Sushi', partita: 'speciale_1', is_ayce: true, prezzo_formula: 25, prodotti };
  const records = { ...ROOM, 'config/comande_menu': { menu: [sushi] } };
  const page = await workIn(['comande'], records, { role: 'admin' });
  await openEditor(page);
  await page.locator('#new-category-name').fill('Grigliata');
  await page.locator('#new-category-station').selectOption('speciale_2');
  await page.locator('#new-category-name').press('Enter');
  await expect(dialogText(page)).toContainText('La formula Grigliata non ha un prezzo a persona');
  await pressDialogButton(page);

  await card(page, 'Sushi').getByRole('button', { name: 'Modifica' }).click();
  await page.locator('#edit-category-station').selectOption('cucina');
  await press(page, 'Salva');
  await expect(dialogText(page)).toContainText('Sushi non si paga più a persona');
  await expect(dialogText(page)).toContainText('chi li ordina non li paga. Roll');
  await pressDialogButton(page);
  await expect(card(page, 'Sushi')).toContainText('Cucina');
});

test('extras that were entered, but not added yet, are saved with the others', async ({
  backstage,
  workIn,
}) => {
  const records = {
    ...ROOM,
    ...CATALOGUE,
    'config/comande_menu': { menu: [{ nome: 'Pizze', prodotti: [] }] },
  };
  const page = await workIn(['comande'], records, { role: 'admin' });
  await openEditor(page);
  await card(page, 'Pizze').getByRole('button', { name: 'Extra' }).click();
  const type = async (name: string, price: string) => {
    await page.locator('#variant-name').fill(name);
    await page.locator('#variant-price').fill(price);
  };
  await type('Kamut', '1,5');
  await press(page, 'Crea');
  await type('Integrale', '1');
  await page.locator('#extra-sheet').selectOption('Tonno');
  await press(page, 'Salva Extra');
  await expect(dialogText(page)).toContainText('aggiornati con successo');
  expect(await backstage.read(`${STORE}/config/comande_menu`)).toMatchObject({
    menu: [
      {
        extra: [
          { nome: 'Kamut', prezzo: 1.5 },
          { nome: 'Tonno', prezzo: 0 },
          { nome: 'Integrale', prezzo: 1 },
        ],
      },
    ],
  });
});

test("text typed during a save is not lost, and menu changes keep the waiter's selected category", async ({
  workIn,
  backstage,
}) => {
  const dishIn = (category: string) => ({
    id_catalogo: `${category}-Funghi`,
    nome: `${category} 1`,
    prezzo: 9,
  });
  const menu = ['Primi', 'Secondi', 'Dolci'].map((nome) => ({ nome, prodotti: [dishIn(nome)] }));
  const other = 'anagrafica_locali/Osteria';
  await backstage.write(other, { type: 'fisso', features: { comande: true }, creato_il: new Date() });
  await backstage.write(`${other}/config/comande_menu`, { menu });
  const waiter = await workIn(['comande'], { ...CATALOGUE, ...ROOM, 'config/comande_menu': { menu } });
  await waiter.locator('#tab-comande').click();
  await waiter.locator('.table-open', { hasText: 'Uno' }).click();
  await press(waiter, 'Secondi');

  // A colleague switches guest orders on while the manager saves a new cover charge. The save must not undo this.
  const options = `${STORE}/config/comande_prefs`;
  await backstage.write(options, { comande_spento: true });
  const boss = await workIn(['comande'], {}, { role: 'admin' });
  await boss.locator('#tab-comande').click();
  await press(boss, 'Opzioni');
  await boss.locator('#option-costo_coperto').fill('3');
  let letGo = await holdRequests(boss);
  await press(boss, 'SALVA OPZIONI');
  await backstage.remove(options);
  await backstage.write(options, { costo_coperto: 9 });
  const cover = () =>
    boss.evaluate(
      () =>
        (globalThis as never as { CONFIG_COMANDE_PREFS: { costo_coperto: number } }).CONFIG_COMANDE_PREFS
          .costo_coperto,
    );
  await expect.poll(cover).toBe(9);
  await expect(boss.locator('#option-costo_coperto')).toHaveValue('3');
  letGo();
  await expect(dialogText(boss)).toContainText('Opzioni Comande aggiornate!');
  expect(await backstage.read(options)).not.toHaveProperty('comande_spento');

  // The manager renames a group of ingredients while the dish is being saved.
  await openEditor(boss);
  await card(boss, 'Secondi').click({ position: { x: 10, y: 10 } });
  await dish(boss, 'Secondi').getByRole('button', { name: 'Componibile' }).click();
  letGo = await holdRequests(boss);
  await press(boss, 'Salva Componibile');
  await boss.getByLabel('Nome gruppo').fill('Salse');
  letGo();
  await expect(dialogText(boss)).toContainText('Configurazione piatto componibile salvata!');
  // The group has no ingredients yet, so the message warns that there is nothing to choose.
  await expect(dialogText(boss)).toContainText("Non c'è niente da scegliere");
  await pressDialogButton(boss);
  await expect(boss.getByRole('button', { name: 'Salva Componibile' })).toBeEnabled();
  await expect(boss.getByLabel('Nome gruppo')).toHaveValue('Salse');
  await boss.keyboard.press('Escape');

  await card(boss, 'Primi').getByTitle('Elimina').click();
  await pressDialogButton(boss, 'Conferma');
  const categories = waiter.locator('#comanda-categorie button');
  await expect(categories).toHaveText([/Secondi/, /Dolci/]);
  await expect(categories.first()).toHaveAttribute('aria-pressed', 'true');

  // A menu is still being saved when the user opens another store. The page must show the other store's menu.
  letGo = await holdRequests(boss);
  await dish(boss, 'Secondi').getByRole('button', { name: 'Prezzo' }).click();
  await boss.locator('#price-new').press('Enter');
  await boss.evaluate(() =>
    (globalThis as never as { selectLocale(store: string, skipPin: boolean): Promise<void> }).selectLocale(
      'Osteria',
      true,
    ),
  );
  await openEditor(boss);
  await expect(boss.locator('.menu-card')).toHaveCount(3);
  letGo();
});
