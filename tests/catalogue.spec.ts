/*
 * Drives the shared catalogue through the manager's office and a cook's page, and compares the
 * screens with the database. Suppliers feed the choices in stores and products, and products feed
 * the cook's waste form, so each test fills the earlier link first. Several tests cut the network
 * to prove that the pages work from local copies and send their changes later. `backstage` plays
 * the other users: it seeds records and changes them while a page is open.
 */
import type { Page } from '@playwright/test';
import type { Fields } from './backstage';
import { expect, STORE, STORE_NAME, test } from './fixture';
import { startCounting } from './load/charges';
import { dialogText, pressDialogButton } from './steps';

// The suppliers and products that all stores share, and the waste of these products.

const offered = (page: Page, select: string) => page.locator(`${select} option`).allTextContents();
/**
 * `hasText` finds any row that contains the text, ignoring case. Names passed here must fit one
 * row only, because a click or a visibility check fails if several rows match.
 */
const rowOf = (page: Page, name: string) => page.locator('.group-record', { hasText: name });
const pressIn = (page: Page, name: string, button: string) =>
  rowOf(page, name).getByRole('button', { name: button }).click();

/**
 * Cost and supplier are left out, so each test adds what it needs. Fields written after the spread
 * replace these, as `code` does in the large catalogues.
 */
const MILK = { code: 'LAT-1', name: 'Latte', class: 'Food (Alimentari)', category: 'Latticini', um1: 'Lt' };

type Global = { loadGlobalProducts(): void; GLOBAL_PRODUCTS_CACHE: unknown[] };

test('a product keeps its supplier if it is edited before the suppliers have loaded', async ({
  backstage,
  openOffice,
}) => {
  await backstage.write(STORE, { type: 'fisso' });
  await backstage.write('global_suppliers/1', { name: 'Aurora', active: true });
  await backstage.write('global_products/1', { ...MILK, unit_cost: 1.2, supplier: 'Aurora' });
  const manager = await openOffice('GESTIONE TOTALE');
  await manager.evaluate(() => (globalThis as unknown as Global).loadGlobalProducts());
  // An empty cache has length 0, which is falsy, so this waits for the product to arrive. Going
  // offline sooner would leave nothing to edit. The suppliers are deliberately not awaited.
  await manager.waitForFunction(() => (globalThis as unknown as Global).GLOBAL_PRODUCTS_CACHE.length);
  await manager.context().setOffline(true);
  // Without a network, the user adds a supplier: the cache then has only this one.
  await manager.getByRole('button', { name: 'Anagrafica Fornitori' }).click();
  await manager.getByLabel('Ragione Sociale Fornitore').fill('Nuovo');
  await manager.getByRole('button', { name: 'Aggiungi Fornitore' }).last().click();
  await expect(rowOf(manager, 'Nuovo')).toBeVisible();
  await pressDialogButton(manager);
  await manager.locator('#admin-view-global-suppliers').getByRole('button', { name: '⬅️ Indietro' }).click();
  await manager.getByRole('button', { name: 'Anagrafica Prodotti' }).click();
  await pressIn(manager, 'LAT-1', 'Modifica');
  await manager.getByLabel('Nome Prodotto *').fill('Latte intero');
  // The user corrects the price while the name is being saved.
  await manager.locator('#btn-save-global-product').evaluate((button: HTMLButtonElement) => {
    // Both steps run in one script, so the cost changes after the click handler has started but
    // before the page can receive any answer. The save must neither clear the form nor put the old
    // cost back, which is why the field is still expected to hold 1,50 after the success message.
    button.click();
    const cost = button.form!.elements.namedItem('unit_cost') as HTMLInputElement;
    cost.value = '1,50';
    cost.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await expect(dialogText(manager)).toHaveText('✅ Prodotto Latte intero aggiornato con successo!');
  await expect(manager.getByLabel('Costo per U.M.')).toHaveValue('1,50');
  await pressIn(manager, 'LAT-1', 'Modifica');
  // The edit form is already open when the network returns. It must then select Aurora from the
  // suppliers that arrive late, and the name saved offline must reach the database without having
  // emptied `supplier`.
  await manager.context().setOffline(false);
  await expect(manager.getByLabel('Fornitore Principale')).toHaveValue('Aurora');
  const stored = () => backstage.read('global_products/1');
  // The old name is stored, too: minibars that were filled earlier still use it.
  const renamed = { ...MILK, name: 'Latte intero', nomi_precedenti: ['Latte'], supplier: 'Aurora' };
  await expect.poll(stored).toMatchObject(renamed);
});

test('during the first visit to a large catalogue, added and changed products appear', async ({
  backstage,
  openOffice,
}) => {
  await backstage.write(STORE, { type: 'fisso' });
  await backstage.writeMany(
    Array.from({ length: 400 }, (_, number) => [
      `global_products/${number}`,
      { ...MILK, code: `LAT-${number}`, name: `Latte ${String(number).padStart(3, '0')}`, unit_cost: 1 },
    ]),
  );
  const manager = await openOffice('GESTIONE TOTALE');
  await manager.getByRole('button', { name: 'Anagrafica Prodotti' }).click();
  await expect(rowOf(manager, 'Latte 000')).toBeVisible();
  await manager.locator('#gp-code').fill('ACQ-1');
  await manager.getByLabel('Nome Prodotto *').fill('Acqua');
  await manager.locator('#gp-class').selectOption(MILK.class);
  await manager.locator('#global-product-form [name=category]').fill('Bevande');
  await manager.locator('#gp-um1').selectOption('Lt');
  await manager.getByLabel('Costo per U.M.').fill('1');
  await manager.locator('#btn-save-global-product').click();
  await pressDialogButton(manager);
  await expect(rowOf(manager, 'ACQ-1')).toBeVisible();
  // `write` merges, so only the name changes and the product keeps its code and cost. The page is
  // not reloaded: the new name has to arrive while the list is open.
  await backstage.write('global_products/0', { name: 'Latte 000 fresco' });
  await expect(rowOf(manager, 'Latte 000 fresco')).toBeVisible();
});

test('the first visit to the catalogue reads each product once, and replaces outdated copies', async ({
  backstage,
  openOffice,
  server,
}) => {
  await server.stop();
  const log = await startCounting(server);
  await backstage.write(STORE, { type: 'fisso' });
  const product = (number: number, name: string): [string, Fields] => [
    `global_products/${number}`,
    { ...MILK, code: `LAT-${number}`, name: `${name} ${number}`, unit_cost: 1 },
  ];
  await backstage.writeMany(Array.from({ length: 400 }, (_, number) => product(number, 'Latte')));
  const manager = await openOffice('GESTIONE TOTALE');
  const visit = async (first: string) => {
    // The wait for the storage entry belongs inside the counted action. Otherwise, reads made
    // while the catalogue is being cached would be missed.
    const reads = await log.after(async () => {
      await manager.getByRole('button', { name: 'Anagrafica Prodotti' }).click();
      await expect(rowOf(manager, first)).toBeVisible();
      // The catalogue is cached once the user has not touched the page for a while.
      await manager.waitForFunction(() => localStorage.getItem('stored global_products'));
    });
    return reads.get('global_products');
  };
  // The catalogue has 400 products. Reading each once leaves room for 9 further reads, while
  // reading the list twice would give 800 and fail.
  expect(await visit('Latte 0')).toBeLessThan(410);

  // Without this entry, the next visit has to load the catalogue as a first visit does, although
  // older copies may still be in the browser.
  await manager.evaluate(() => localStorage.removeItem('stored global_products'));
  const application = manager.url();
  // Leaves the application before the products are replaced, so that no open page receives the
  // changes as they happen. The address has the same origin, which keeps the browser's storage.
  await manager.goto(new URL('/health', application).href);
  await backstage.writeMany(Array.from({ length: 400 }, (_, number) => product(number, 'Panna')));
  await manager.goto(application);
  await manager.getByRole('button', { name: 'GESTIONE TOTALE' }).click();
  expect(await visit('Panna 0')).toBeLessThan(410);
  log.end();
  // With no network, the list can come only from the local copy. Seeing Panna instead of Latte
  // proves that the second visit replaced the copies of the first.
  await manager.context().setOffline(true);
  await manager.reload();
  await manager.getByRole('button', { name: 'GESTIONE TOTALE' }).click();
  await manager.getByRole('button', { name: 'Anagrafica Prodotti' }).click();
  await expect(rowOf(manager, 'Panna 0')).toBeVisible();
});

test('a supplier is added, offered to stores and products, and deactivated', async ({
  backstage,
  openOffice,
}) => {
  await backstage.write(STORE, { type: 'fisso', features: { merci: true } });
  // The small first letter tests the sorting: by character codes, "Latte" would come before
  // "acque", but the expected order ignores case.
  await backstage.write('global_suppliers/1', { name: 'acque Dolomiti', piva: '0123', active: true });
  const manager = await openOffice('GESTIONE TOTALE');

  // A store's options offer the suppliers before the user has opened the supplier list.
  await manager.getByRole('button', { name: `Opzioni Store: ${STORE_NAME}` }).click();
  await expect.poll(() => offered(manager, '#loc-merci-supp')).toContain('acque Dolomiti');
  await manager.locator('#btn-back-locali-list').click();

  await manager.getByRole('button', { name: 'Anagrafica Fornitori' }).click();
  const name = manager.getByLabel('Ragione Sociale Fornitore');
  await name.fill('  ');
  await manager.getByRole('button', { name: 'Aggiungi Fornitore' }).last().click();
  await expect(dialogText(manager)).toHaveText('Inserisci la Ragione Sociale del fornitore.');
  await pressDialogButton(manager);
  // The blanks must be trimmed before storing, and the tags must appear as plain characters in the
  // message, the list and the options.
  await name.fill(' Latte <b>Aurora</b> ');
  await manager.getByRole('button', { name: 'Aggiungi Fornitore' }).last().click();
  await expect(dialogText(manager)).toHaveText("✅ Fornitore Latte <b>Aurora</b> aggiunto all'anagrafica.");
  await expect(rowOf(manager, 'Aurora')).toContainText('ATTIVO');
  await expect(name).toHaveValue('');
  // Fields left empty are stored as null. The seeded supplier has a `piva`, so a null there
  // identifies the new one.
  const added = (await backstage.list('global_suppliers')).find(({ piva }) => piva === null);
  expect(added).toMatchObject({ name: 'Latte <b>Aurora</b>', email: null, phone: null, active: true });
  const names = ['-- Seleziona dal Master --', 'acque Dolomiti', 'Latte <b>Aurora</b>'];
  expect(await offered(manager, '#loc-merci-supp')).toEqual(names);

  // "12" occurs only in the `piva` 0123, so the search has to cover that field and not just names.
  // The next search shows that case does not matter.
  await manager.getByPlaceholder('Cerca fornitore').fill('12');
  await expect(manager.locator('#global-suppliers-list li')).toHaveText(/acque Dolomiti/);
  await manager.getByPlaceholder('Cerca fornitore').fill('AURORA');
  await pressIn(manager, 'Aurora', 'Modifica');
  await manager.getByRole('checkbox', { name: 'Fornitore ATTIVO' }).uncheck();
  await manager.getByRole('button', { name: 'Aggiorna Fornitore' }).click();
  await expect(rowOf(manager, 'Aurora')).toContainText('SPENTO');
  expect(await offered(manager, '#loc-merci-supp')).toEqual(names.slice(0, 2));

  // A product keeps its inactive supplier, even if another supplier is added.
  await backstage.write('global_products/1', { ...MILK, unit_cost: 1.2, supplier: added!.name });
  await manager.locator('#admin-view-global-suppliers').getByRole('button', { name: '⬅️ Indietro' }).click();
  await manager.getByRole('button', { name: 'Anagrafica Prodotti' }).click();
  await pressIn(manager, 'LAT-1', 'Modifica');
  await expect(manager.getByLabel('Codice Articolo *')).toBeDisabled();
  const supplier = manager.getByLabel('Fornitore Principale');
  await expect(supplier).toHaveValue(added!.name as string);
  await backstage.write('global_suppliers/2', { name: 'Zanetti', active: true });
  // Active suppliers come first, in order. The inactive one is no longer offered elsewhere, so it
  // is added at the end for this product alone. The list changes while the form is open, and the
  // selection must survive that.
  await expect(supplier.locator('option')).toHaveText([names[0]!, names[1]!, 'Zanetti', names[2]!]);
  // On the keypad, typing replaces the old cost.
  await manager.evaluate(() => localStorage.setItem('haccp_kiosk_mode', 'true'));
  // The field holds 1.2 at this point. If the digit were appended, the cost would become 1.24
  // instead of the 4 expected below.
  await manager.getByLabel('Costo per U.M.').click();
  await manager.keyboard.type('4');
  await manager.getByRole('button', { name: 'Aggiorna Prodotto' }).click();
  await expect(dialogText(manager)).toHaveText('✅ Prodotto Latte aggiornato con successo!');
  expect(await backstage.read('global_products/1')).toMatchObject({
    ...MILK,
    unit_cost: 4,
    supplier: added!.name,
  });
});

test('waste of a product is recorded and its cost is counted, even without a network', async ({
  backstage,
  openOffice,
  workIn,
}) => {
  // Ninety days back lies outside the dates that the waste page shows at first. The entry must
  // therefore stay out of the list and the total until the start date is moved.
  const old = { timestamp: Date.now() - 90 * 86_400_000, product_name: 'Burro', qty: 1, um: 'Kg', cost: 5 };
  const cook = await workIn(['scarti'], { 'scarti_log/old': old });
  const manager = await openOffice('GESTIONE TOTALE');
  await manager.getByRole('button', { name: 'Anagrafica Prodotti' }).click();
  const add = async (cost: string) => {
    // The code is entered with a blank and in small letters, and is stored as FAR-001. The
    // uniqueness check has to use this cleaned form, or the repeated entry further down would
    // pass.
    await manager.getByLabel('Codice Articolo *').fill(' far-001');
    await manager.getByLabel('Nome Prodotto *').fill('Farina & <i>Co');
    await manager.getByLabel('Classe Merceologica *').selectOption('Food (Alimentari)');
    await manager.getByLabel('Categoria *').fill(' Farine ');
    await manager.getByLabel('U.M. Primaria *').selectOption('Kg');
    await manager.getByLabel('Costo per U.M.').fill(cost);
    await manager.locator('#btn-save-global-product').click();
  };
  // The cost has an upper limit as well as a lower one. After each refusal, `add` fills the whole
  // form again, so the attempts do not depend on each other.
  for (const none of ['-1', '8001234567890']) {
    await add(none);
    await expect(dialogText(manager)).toHaveText('Inserisci un costo valido.');
    await pressDialogButton(manager);
  }
  await add('3,6');
  await expect(rowOf(manager, '[FAR-001] Farina & <i>Co')).toContainText('€ 3.60/Kg');
  await expect(manager.getByLabel('Nome Prodotto *')).toHaveValue('');
  // The refused product must not change the stored cost. The waste total below confirms this: 2.5
  // Kg at 3.60 gives 9.00, whereas a cost of 4 would give 10.00. The form keeps its content so
  // that the user can correct the code.
  await add('4');
  await expect(dialogText(manager)).toContainText('il codice articolo FAR-001 è già presente');
  await pressDialogButton(manager);
  await expect(manager.getByLabel('Nome Prodotto *')).toHaveValue('Farina & <i>Co');

  await cook.getByRole('button', { name: 'Scarti & Sprechi' }).click();
  const product = cook.locator('#scarti-product');
  await expect(product.locator('optgroup')).toHaveAttribute('label', '📂 FARINE');
  const enter = async (quantity: string) => {
    await product.selectOption('[FAR-001] Farina & <i>Co (Kg)');
    await cook.getByLabel('Quantità Persa').fill(quantity);
    await cook.getByRole('button', { name: 'Registra Scarto' }).click();
  };
  for (const none of ['0', '8001234567890']) {
    await enter(none);
    await expect(dialogText(cook)).toHaveText('Inserisci una quantità valida.');
    await pressDialogButton(cook);
  }
  await enter('2,5');
  await expect(dialogText(cook)).toHaveText('✅ Scarto registrato: 2.5 Kg di Farina & <i>Co');
  await expect(cook.locator('#scarti-kpi-cost')).toHaveText('9.00 €');
  await expect(product).toHaveValue('');

  await cook.context().setOffline(true);
  await cook.locator('#scarti-reason').selectOption('Altro');
  // In a JavaScript replacement string, `$&` stands for the matched text. The note must pass
  // through unchanged, as the register entry below checks.
  await cook.getByLabel('Note / Lotto').fill('$& lotto 7');
  await enter('1');
  await expect(cook.locator('#scarti-list li')).toHaveText([/-1 Kg.*Spreco: € 3.60.*lotto 7/s, /-2.5 Kg/]);
  // The offline entry counts at once: 9.00 + 1 × 3.60 = 12.60.
  await expect(cook.locator('#scarti-kpi-cost')).toHaveText('12.60 €');
  await cook.context().setOffline(false);

  // Three entries are the seeded one and the two entered here. Polling is needed because the
  // offline entry is sent only after the network returns. The register holds two, since the seeded
  // entry was written without a register record.
  await expect.poll(() => backstage.list(`${STORE}/scarti_log`)).toHaveLength(3);
  const register = (await backstage.list('registri_haccp')).filter(({ type }) => type === 'scarti');
  expect(register).toHaveLength(2);
  // `toEqual` compares the complete record, so an additional field in the register would fail the
  // test, too.
  expect(register.find(({ azione }) => String(azione).includes('lotto'))).toEqual({
    type: 'scarti',
    locale: STORE_NAME,
    timestamp: expect.any(Number),
    esito: 'NON CONFORME',
    macchinario: 'Farina & <i>Co',
    operatore: 'anna',
    azione: 'SCARTO: 1 Kg - Danno: € 3.60 - Causale: Altro (Note: $& lotto 7)',
  });

  // Old entries load when the user chooses earlier dates.
  await cook.locator('#scarti-date-start').fill('2020-01-01');
  await expect(cook.locator('#scarti-list li')).toHaveText([/-1 Kg/, /-2.5 Kg/, /Burro/]);
  // Burro is now listed, but its cost of 5 is not added: the total does not follow the chosen
  // dates.
  await expect(cook.locator('#scarti-kpi-cost')).toHaveText('12.60 €');
  // The next day, the form no longer has the note that was typed but not saved.
  await cook.getByLabel('Note / Lotto').fill('caduto');
  // Only the page's clock moves. Leaving the tab and returning gives the page the occasion to
  // notice the new day and empty the form.
  await cook.clock.setFixedTime(Date.now() + 86_400_000);
  await cook.locator('#tab-registro').click();
  await cook.locator('#tab-scarti').click();
  await expect(cook.getByLabel('Note / Lotto')).toHaveValue('');
});
