/*
 * Plays waiters, managers and guests in separate browsers against one store, and checks that the
 * sums they see agree. Devices share nothing but the stored orders and settings, so a step on one
 * page is followed by a wait on another. Some steps write to the store directly, to stand for a
 * payment service, a kitchen or a changed menu. The online checkout is intercepted in the guest's
 * browser, so no real payment takes place. Within a test the sums build on each other, so moving
 * or dropping a step changes the amounts expected later.
 */
import { devices, type Page } from '@playwright/test';
import { expect, STORE, STORE_NAME, test } from './fixture';
import { COMMITS, dialogText, pressAtTill, pressDialogButton, sendOrder, till } from './steps';

// What a table has paid, and what it still owes: on the guest's phone, at the till, on the map and on paper.

const dish = (id_catalogo: string, prezzo: number, more = {}) => ({
  id_catalogo,
  nome: id_catalogo,
  prezzo,
  ...more,
});

/**
 * Takes the price of the pasta, so that a test can write the same menu again with a new price. The
 * roll costs 0 by itself: what is paid is the 25 of its formula.
 */
const menu = (pasta: number) => ({
  menu: [
    { nome: 'Piatti', partita: 'cucina', prodotti: [dish('Pasta', pasta), dish('Caffè', 1.5)] },
    {
      nome: 'Sushi',
      partita: 'speciale_1',
      is_ayce: true,
      prezzo_formula: 25,
      prodotti: [dish('Roll', 0, { tipo_ayce: 'food' })],
    },
  ],
});

/**
 * With these settings one pasta for two guests costs 10 + 2 * 2 = 14, and one formula for one
 * guest 25 + 2 = 27.
 */
const RECORDS = {
  'config/comande_menu': menu(10),
  'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['1'] }] },
  'config/comande_prefs': { self_order_attivo: true, costo_coperto: 2, pay_stripe: true, stripe_pk: 'pk' },
};

/**
 * The part of a stored order that the tests read. The numbers in righe are places in carrello,
 * counted from 0, so they hold only as long as the lines keep their order.
 */
interface Order {
  id: string;
  carrello: { nome: string; qty: number; prezzo: number; pagato_online?: boolean }[];
  pagamenti: { importo: number; righe: number[] }[];
  formula_ayce: Record<string, { posti: number }>;
}

const openTable = (page: Page) => page.locator('.table-open').click();
const badge = (page: Page) => page.locator('.table-payment');
const sums = (page: Page) => page.locator('#comanda-totali');
/**
 * The name matches as part of the button's label, and the click fails if several buttons match.
 */
const tap = (page: Page, name: string) =>
  page.locator('#comanda-piatti').getByRole('button', { name }).click();

/** Removes a dish from the order. Retries, since the till ignores taps just after a dish was removed. */
const takeOut = (page: Page, name: string) =>
  expect(async () => {
    // One press removes a line with a single portion. The short timeouts end a failed attempt
    // quickly, so that toPass can start the next one.
    const line = page.locator('.till-line', { hasText: name });
    await line.getByRole('button', { name: 'Uno in meno' }).click({ timeout: 1000 });
    await expect(line).toHaveCount(0, { timeout: 200 });
  }).toPass();

test('the first totals that a waiter sees after opening the orders include the cover charge', async ({
  workIn,
}) => {
  // The order costs 10 + 3 * 2 = 16, and the till has taken 10 for the dish and 6 for the covers.
  // A total that left out the cover charge would show 10 instead.
  const paid = { online: 0, cassa: 0 };
  const order = {
    ...{
      sala: 'Sala',
      tavolo: '1',
      tipo_ordine: 'tavolo',
      stato: 'in_attesa',
      operatore: 'anna',
      coperti: 3,
    },
    ...{ stato_pagamento: 'pagato', timestamp_invio: Date.now(), formula_ayce: {} },
    carrello: [{ id: 'Pasta', nome: 'Pasta', prezzo: 10, qty: 1, note: '' }],
    incassato: {
      righe: [{ ...paid, cassa: 10 }],
      formule: {},
      coperti: { ...paid, cassa: 6 },
      credito: paid,
    },
  };
  const page = await workIn(['comande'], { ...RECORDS, 'comande_attive/uno': order });
  // Collects each text that the badge and the sums show, even for a moment. An ordinary assertion
  // retries until the text is right and would miss a wrong first total. The handle refers to the
  // live set in the page, which keeps growing until it is read at the end.
  const said = await page.evaluateHandle(() => {
    const texts = new Set<string>();
    let isOpened = false;
    const look = () => {
      for (const shown of document.querySelectorAll('.table-payment, .till-sums > p'))
        texts.add(shown.textContent!.replace(/\s+/g, ' ').trim());
      // The user opens the table as soon as it appears.
      const table = document.querySelector<HTMLElement>('.table-open');
      // The click changes the page and so triggers the observer again. The flag keeps it from
      // opening the table a second time.
      if (isOpened || !table) return;
      isOpened = true;
      table.click();
    };
    // Has to observe before the tab is opened, or the first texts would be lost.
    new MutationObserver(look).observe(document.body, {
      childList: true,
      subtree: true,
      characterData: true,
    });
    return texts;
  });
  await page.locator('#tab-comande').click();
  await expect(sums(page)).toContainText('TOTALMENTE SALDATO');
  await expect(badge(page)).toContainText('PAGATO');
  // Exactly two different texts may have appeared. Sorting makes the order predictable: a capital
  // T comes before the symbol at the start of the badge.
  expect(await said.evaluate((texts) => [...texts].sort())).toEqual([
    'Totale Complessivo: € 16.00',
    expect.stringContaining('PAGATO'),
  ]);
});

test('phone, till, map and printed bill agree on what is paid and what is still owed', async ({
  address,
  backstage,
  browser,
  workIn,
}) => {
  const waiter = await workIn(['comande'], RECORDS);
  await waiter.locator('#tab-comande').click();
  // Takes the first order in the store, which is enough because this test has one table with one
  // order.
  const order = async () => ((await backstage.list(`${STORE}/comande_attive`)) as unknown as Order[])[0]!;

  // A guest pays online the amount in the cart. The payment service marks the paid dishes.
  const context = await browser.newContext({ ...devices['iPhone 13'], locale: 'it-IT' });
  const guest = await context.newPage();
  const atTable = `${address}/menu_digitale?locale=${STORE_NAME}&sala=Sala&tavolo=1`;
  const asked: number[] = [];
  let id = '';
  // Stands for the payment service. It notes the amount, marks the lines named by the newest
  // payment as paid online, and sends the guest back to the table's page. The id is kept for the
  // direct writes at the end.
  await guest.route('**/createStripeCheckoutSession', async (route) => {
    const { data } = route.request().postDataJSON() as { data: { importo: number; comandaId: string } };
    asked.push(data.importo);
    id = data.comandaId;
    const { carrello, pagamenti } = await order();
    const isPaid = (place: number) => pagamenti.at(-1)!.righe.includes(place);
    await backstage.write(`${STORE}/comande_attive/${id}`, {
      carrello: carrello.map((line, place) => (isPaid(place) ? { ...line, pagato_online: true } : line)),
    });
    await route.fulfill({ json: { result: { url: atTable } } });
  });
  await guest.goto(atTable);
  await guest.getByRole('button', { name: ': Pasta' }).click();
  await guest.locator('#btn-confirm-customize').click();
  await guest.locator('#btn-open-cart').click();
  await guest.getByLabel('Paga Ora Online').check();
  await expect(guest.locator('#cart-modal-body')).toContainText(/Coperto \(2 persone x € 2\.00\)\s*€ 4\.00/);
  await expect(guest.locator('#cart-modal-body .sum-total')).toContainText('€ 14.00');
  await guest.locator('#btn-send-self-order').click();
  // The amount is 10 for the pasta and 2 * 2 for the covers. Comparing the whole list also shows
  // that one checkout was requested, not two.
  await expect.poll(() => asked).toEqual([14]);
  await expect(badge(waiter)).toContainText('PAGATO');

  // An unchanged order stays paid. For an additional guest, the cover charge has to be paid.
  await openTable(waiter);
  await expect(sums(waiter)).toContainText('CONTO TOTALMENTE SALDATO');
  await sendOrder(waiter);
  await expect(badge(waiter)).toContainText('PAGATO');
  await openTable(waiter);
  await pressAtTill(waiter, 'Coperti:');
  // Three covers cost 6, of which 4 are paid, so 2 are due. The phone shows this rest but offers
  // no online payment for it.
  await waiter.locator('#modal-coperti-comanda').getByRole('button', { name: '3', exact: true }).click();
  await sendOrder(waiter);
  await expect(badge(waiter)).toContainText('DA PAGARE');
  await guest.locator('#md-btn-conto-live').click();
  const bill = guest.locator('#conto-live-modal-body');
  await expect(bill).toContainText('DA SALDARE: €2.00');
  await expect(bill).not.toContainText('PAGA ORA ONLINE');

  // A payment at the till shows on every device, and can be undone. Only dishes ordered later are due.
  for (const [says, amount] of [
    ['✅ PAGATO', 'Pagato ora: € 2.00'],
    ['💶 DA PAGARE', 'Da pagare: € 2.00'],
  ] as const) {
    // The same tap does both: the first round pays the 2 euros, the second takes the payment back.
    // The order of the two rows therefore matters, and afterwards the 2 euros are due again.
    await badge(waiter).click();
    await expect(dialogText(waiter)).toContainText(amount);
    await pressDialogButton(waiter);
    await expect(badge(waiter)).toContainText(says);
  }
  await expect(bill).toContainText('DA SALDARE: €2.00');
  await badge(waiter).click();
  await expect(badge(waiter)).toContainText('✅ PAGATO');
  // The second tap of a double tap must not undo the payment.
  await waiter.mouse.down({ clickCount: 2 });
  await waiter.mouse.up({ clickCount: 2 });
  // Nothing is supposed to change here, so there is no event to wait for. The pause gives a wrong
  // undo time to show up.
  await waiter.waitForTimeout(500);
  await pressDialogButton(waiter);
  await expect(badge(waiter)).toContainText('✅ PAGATO');
  await expect(bill).toContainText('TUTTO SALDATO');
  await expect(bill).not.toContainText('ONLINE');
  await openTable(waiter);
  await tap(waiter, 'Caffè');
  await sendOrder(waiter);
  await expect(bill).toContainText('PAGA ORA ONLINE (€ 1.50)');
  await openTable(waiter);
  // The 16 consist of 10 for the pasta and 6 for three covers. The coffee came later and is the
  // only thing due.
  await expect(sums(waiter)).toContainText(/Già Pagato:\s*€ 16\.00\s*🔴 DA SALDARE:\s*€ 1\.50/);
  await pressAtTill(waiter, 'Pre-Conto');
  await expect(waiter.locator('#preconto-print-area')).toContainText(
    /GIÀ PAGATO: € 16\.00\s*DA SALDARE: € 1\.50/,
  );
  await waiter.keyboard.press('Escape');

  // New portions have the current price.
  await backstage.write(`${STORE}/config/comande_menu`, menu(12));
  // Waits until the till has the new menu, or the next portion would still get the old price. The
  // text 12 does not occur in the menu with the pasta at 10.
  await waiter.waitForFunction(() => JSON.stringify(Reflect.get(globalThis, 'CONFIG_MENU')).includes('12'));
  const pasta = waiter.locator('.till-line', { hasText: 'Pasta' });
  await pasta.getByRole('button', { name: 'Uno in più' }).click();
  // The paid portion keeps its price of 10, so the new one at 12 needs a line of its own. It is
  // removed again right after, which brings the bill back to 17.50.
  await expect(pasta).toHaveCount(2);
  await expect(pasta.last()).toContainText('€ 12.00');
  await pasta.last().getByRole('button', { name: 'Uno in meno' }).click();

  // A formula dish adds the formula's price to the bill. Removing the dish removes the price, too.
  await waiter.locator('#comanda-categorie').getByRole('button', { name: 'Sushi' }).click();
  await tap(waiter, 'Roll');
  // The bill was 10 + 1.50 + 6 = 17.50, and the formula adds 25.
  await expect(sums(waiter)).toContainText('€ 42.50');
  await takeOut(waiter, 'Roll');
  await expect(sums(waiter)).toContainText('€ 17.50');

  // All dishes are removed: their price has to be refunded, but the cover charge stays paid.
  for (const name of ['Pasta', 'Caffè']) await takeOut(waiter, name);
  await sendOrder(waiter);
  await openTable(waiter);
  // Of the removed dishes only the pasta was paid, so 10 go back. The coffee was never paid, and
  // the 6 for the covers still stand against three guests.
  await expect(sums(waiter)).toContainText(/DA RESTITUIRE:\s*€ 10\.00/);
  await pressAtTill(waiter, 'Pre-Conto');
  await expect(waiter.locator('#preconto-print-area')).toContainText(/DA RESTITUIRE\s*€ 10\.00/);
  await waiter.keyboard.press('Escape');
  await pressAtTill(waiter, 'Annulla Esci');
  await expect(till(waiter)).toBeHidden();
  await expect(dialogText(waiter)).toBeHidden();
  // The order stays in the store with an empty cart, since it still holds the payments and the
  // covers.
  expect((await order()).carrello).toEqual([]);

  // Both devices confirm the refund, but it counts only once.
  const boss = await workIn(['comande'], {}, { role: 'admin' });
  await boss.locator('#tab-comande').click();
  // Both questions must be open before either is answered, hence two loops. In a single loop the
  // second device would already see the refund as done and would not ask.
  for (const page of [waiter, boss]) {
    await expect(badge(page)).toContainText('RESTITUIRE');
    await badge(page).click();
    await expect(dialogText(page)).toContainText('Hai restituito € 10.00?');
  }
  for (const page of [waiter, boss]) {
    await pressDialogButton(page, 'Sì, restituiti');
    await expect(dialogText(page)).toContainText('Stato pagamento aggiornato!');
    await pressDialogButton(page);
  }
  await expect(badge(waiter)).toContainText('✅ PAGATO');
  await openTable(waiter);
  await tap(waiter, 'Pasta');
  await sendOrder(waiter);
  await openTable(waiter);
  // After one refund 6 of the 16 remain as paid, and the bill is 6 + 12 = 18, so 12 are due. A
  // refund counted twice would leave 22 due.
  await expect(sums(waiter)).toContainText(/DA SALDARE:\s*€ 12\.00/);

  // Two guests pay the whole bill at the same time. Clearing the table warns of payments in progress.
  const { pagamenti } = await order();
  const paying = { righe: [0], formule: {}, coperti: 0, credito: 0, importo: 12 };
  // The quarter and the half of a millisecond keep the two moments apart even if both are taken in
  // the same millisecond. They have to differ, because the moment is what links a received payment
  // to its request below.
  const asked12 = [1, 2].map((later) => ({ ...paying, quando: Date.now() + later / 4 }));
  await backstage.write(`${STORE}/comande_attive/${id}`, { pagamenti: [...pagamenti, ...asked12] });
  // The new payments may not have reached the till at the first try. Each attempt cancels the
  // question before it checks the text, so the next one does not find a dialog in its way, and the
  // table is never cleared.
  await expect(async () => {
    await pressAtTill(waiter, 'Libera Tavolo');
    const question = await dialogText(waiter).innerText();
    await pressDialogButton(waiter, 'Annulla');
    expect(question).toContain('Un cliente sta pagando online: € 24.00');
  }).toPass();
  const pagamenti_ricevuti = asked12.map(({ quando }) => ({ pagamento: String(quando), importo: 12 }));
  await backstage.write(`${STORE}/comande_attive/${id}`, { pagamenti_ricevuti });
  // Both payments of 12 arrived for a rest of 12, so one of them has to be returned.
  await expect(sums(waiter)).toContainText(/DA RESTITUIRE:\s*€ 12\.00/);
  await context.close();
});

test('if two guests pay online at the same time, only one of them pays the cover charge', async ({
  address,
  backstage,
  browser,
}) => {
  const records = Object.entries(RECORDS);
  // No till is opened in this test, so the settings are written directly.
  await Promise.all(records.map(([place, fields]) => backstage.write(`${STORE}/${place}`, fields)));
  const asked: number[] = [];
  const sitDown = async () => {
    // Each guest gets a separate context, with its own storage, as on two different phones.
    const context = await browser.newContext({ ...devices['iPhone 13'], locale: 'it-IT' });
    const page = await context.newPage();
    await page.route('**/createStripeCheckoutSession', (route) => {
      const { data } = route.request().postDataJSON() as { data: { importo: number } };
      // Unlike a real service, this answer marks nothing as paid. The second guest's cart must
      // drop the covers because a payment has begun, not because it is complete.
      asked.push(data.importo);
      return route.fulfill({ json: { result: { url: `${address}/menu_digitale?locale=${STORE_NAME}` } } });
    });
    await page.goto(`${address}/menu_digitale?locale=${STORE_NAME}&sala=Sala&tavolo=1`);
    await page.getByRole('button', { name: ': Pasta' }).click();
    await page.locator('#btn-confirm-customize').click();
    await page.locator('#btn-open-cart').click();
    await page.getByLabel('Paga Ora Online').check();
    await expect(page.locator('#cart-modal-body .sum-total')).toContainText('€ 14.00');
    return page;
  };
  // Both carts are filled before anyone sends, so both show 14 at first.
  const [first, second] = [await sitDown(), await sitDown()];
  await first.locator('#btn-send-self-order').click();
  await expect.poll(() => asked).toEqual([14]);
  await expect(second.locator('#cart-modal-body .sum-total')).toContainText('€ 10.00');
  await expect(second.locator('#cart-modal-body')).not.toContainText('Coperto (');
  await second.locator('#btn-send-self-order').click();
  // Together they pay 24, which is two pastas and the covers once. If both paid the covers, it
  // would be 28.
  await expect.poll(() => asked).toEqual([14, 10]);
  for (const page of [first, second]) await page.context().close();
});

test('a renamed formula is charged once, and a new cover charge applies only to unpaid orders', async ({
  workIn,
}) => {
  const boss = await workIn(['comande'], RECORDS, { role: 'admin' });
  const openFormula = async (name: string) => {
    await openTable(boss);
    await boss.locator('#comanda-categorie').getByRole('button', { name }).click();
  };
  await boss.locator('#tab-comande').click();
  await openFormula('Sushi');
  await tap(boss, 'Roll');
  await sendOrder(boss);

  await boss.locator('#btn-comande-opzioni').click();
  // Several buttons can carry this label, and a click accepts one match only, so the hidden ones
  // are filtered out.
  await boss.getByRole('button', { name: '🍔 Menu' }).filter({ visible: true }).click();
  const category = boss.locator('.menu-card', { hasText: 'Sushi' });
  await category.getByTitle('Modifica Categoria').click();
  await boss.locator('#edit-category-name').fill('Cena');
  await boss.locator('#edit-category-name').press('Enter');
  // No card may still contain the old name. This waits for the renaming to take effect before the
  // menu is left.
  await expect(category).toHaveCount(0);
  await boss.keyboard.press('Escape');

  await openFormula('Cena');
  // The order was begun under the old name, yet the counter already shows one seat under the new
  // one.
  await expect(boss.locator('#comanda-piatti .formula-seats')).toContainText(/-\s*1\s*\+/);
  await tap(boss, 'Roll');
  await expect(dialogText(boss)).toContainText('Attendi che il giro precedente');
  await pressDialogButton(boss);
  await sendOrder(boss);
  await openTable(boss);
  // One formula and one cover make 25 + 2 = 27. Charging the renamed formula as a new one would
  // give 52.
  await expect(sums(boss)).toContainText(/Totale Complessivo:\s*€ 27\.00/);
  await pressAtTill(boss, 'Annulla Esci');

  const charge = async (euros: string) => {
    await boss.locator('#btn-comande-opzioni').click();
    await boss.locator('#option-costo_coperto').fill(euros);
    await boss.locator('#btn-save-options').click();
    await pressDialogButton(boss);
  };
  await charge('3');
  await badge(boss).click();
  // The order is still unpaid, so the new charge applies: 25 + 3 = 28.
  await expect(dialogText(boss)).toContainText('€ 28.00');
  await pressDialogButton(boss);
  await charge('4');
  await expect(badge(boss)).toContainText('✅ PAGATO');
  await openTable(boss);
  // The order was paid before the charge rose to 4, so the total stays at 28 and does not become
  // 29.
  await expect(sums(boss)).toContainText(/Totale Complessivo:\s*€ 28\.00/);
});

test("the till's total includes a formula that a guest has just ordered at the same table", async ({
  backstage,
  workIn,
}) => {
  const waiter = await workIn(['comande'], RECORDS);
  await waiter.locator('#tab-comande').click();
  await openTable(waiter);
  await waiter.locator('#comanda-categorie').getByRole('button', { name: 'Sushi' }).click();
  await tap(waiter, 'Roll');
  await expect(sums(waiter)).toContainText('€ 27.00');
  const roll = { id: 'Roll', nome: 'Roll', prezzo: 0, qty: 1, is_ayce_item: true, ayce_formula: 'Sushi' };
  // Written while the waiter's own roll is still unsent, so the open till has to combine a stored
  // order with its local one.
  await backstage.write(`${STORE}/comande_attive/guest`, {
    ...{ sala: 'Sala', tavolo: '1', stato: 'in_attesa', operatore: '📱 Cliente QR', coperti: 2 },
    carrello: [{ ...roll, posti_formula: 1 }],
    formula_ayce: { Sushi: { posti: 1, prezzo_unitario: 25, giri_inviati: 1, partita: 'speciale_1' } },
  });
  // Two formulas cost 50, and the covers of the guest's order 2 * 2 = 4. Adding the waiter's cover
  // to those two would give 56.
  await expect(sums(waiter)).toContainText('€ 54.00');
  await sendOrder(waiter);
  await openTable(waiter);
  // Sending the waiter's part must neither lose nor double one of the two formulas.
  await expect(sums(waiter)).toContainText('€ 54.00');
});

test('if a formula is switched off, tables that began it still pay for it and can order more', async ({
  address,
  backstage,
  browser,
  workIn,
}) => {
  const waiter = await workIn(['comande'], {
    ...RECORDS,
    'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['1', '2'] }] },
  });
  await waiter.locator('#tab-comande').click();
  await waiter.locator('.table-open').first().click();
  // A function, because the category has to be chosen again each time a table is opened.
  const showSushi = () => waiter.locator('#comanda-categorie').getByRole('button', { name: 'Sushi' }).click();
  await showSushi();
  await tap(waiter, 'Roll');
  const context = await browser.newContext({ ...devices['iPhone 13'], locale: 'it-IT' });
  const guest = await context.newPage();
  await guest.goto(`${address}/menu_digitale?locale=${STORE_NAME}&sala=Sala&tavolo=2`);
  await guest.getByRole('button', { name: 'Seleziona Formula' }).first().click();
  await guest.getByRole('button', { name: ': Roll' }).click();
  await guest.locator('#btn-confirm-customize').click();
  await guest.locator('#btn-open-cart').click();

  // The manager switches the formula off. A message warns that its dishes are now free.
  const boss = await workIn(['comande'], {}, { role: 'admin' });
  await boss.locator('#tab-comande').click();
  await boss.locator('#btn-comande-opzioni').click();
  await boss.getByRole('button', { name: '🍔 Menu' }).filter({ visible: true }).click();
  await boss.locator('.menu-card-open', { hasText: 'Sushi' }).click();
  await boss.locator('#formula-on').uncheck();
  await boss.locator('#formula-on').press('Enter');
  await expect(dialogText(boss)).toContainText('chi li ordina non li paga. Roll');

  // Waits until the till knows that the formula is off. Without this, the sums below could still
  // come from the old menu.
  await waiter.waitForFunction(
    () => !JSON.stringify(Reflect.get(globalThis, 'CONFIG_MENU')).includes('"is_ayce":true'),
  );
  await expect(sums(waiter)).toContainText('€ 27.00');
  await sendOrder(waiter);
  // The guest's cart holds one formula and two covers, 25 + 4 = 29. The till's table has one
  // cover, hence 27.
  await expect(guest.locator('#cart-modal-body .sum-total')).toContainText('€ 29.00');
  await guest.locator('#btn-send-self-order').click();
  await expect(guest.locator('#cart-modal-body')).toBeHidden();
  const orders = (await backstage.list(`${STORE}/comande_attive`)) as unknown as Order[];
  // A missing formula gives undefined here, so the comparison fails and shows which order lost it.
  expect(orders.map(({ formula_ayce }) => formula_ayce.Sushi?.posti)).toEqual([1, 1]);

  // The next round is included in the price of the formula.
  const tables = (await backstage.list(`${STORE}/tavoli_aperti`)) as { comanda: string }[];
  for (const { comanda } of tables)
    await backstage.write(`${STORE}/comande_attive/${comanda}`, { uscite_consegnate: { speciale_1: [1] } });
  // Splitting a text at a marker gives one part more than there are markers, so three parts mean
  // that both deliveries have arrived.
  await waiter.waitForFunction(
    () =>
      JSON.stringify(Reflect.get(globalThis, 'COMANDE_ATTIVE_MAP')).split('"uscite_consegnate":{"speciale_1"')
        .length === 3,
  );
  const newLine = waiter.locator('.till-line', { hasText: 'da inviare' });
  await waiter.locator('.table-open').first().click();
  await showSushi();
  await tap(waiter, 'Roll');
  await expect(newLine).toContainText('Incluso');
  await expect(sums(waiter)).toContainText('€ 27.00');
  await sendOrder(waiter);

  // If the manager moves a formula to a station without formulas, tables that have begun it can continue it.
  const [dishes, sushi] = menu(10).menu;
  // The category keeps its name and its formula, but changes station, and the roll now has a price
  // of its own.
  const moved = { ...sushi, partita: 'cucina', prodotti: [dish('Roll', 5)] };
  await backstage.write(`${STORE}/config/comande_menu`, { menu: [dishes, moved] });
  await waiter.waitForFunction(() =>
    JSON.stringify(Reflect.get(globalThis, 'CONFIG_MENU')).includes('"prezzo":5'),
  );
  await waiter.locator('.table-open').last().click();
  await showSushi();
  await tap(waiter, 'Roll');
  await expect(newLine).toContainText('Incluso');
  // One formula and two covers still make 29. If the roll were charged by its new price, it would
  // be 34.
  await expect(sums(waiter)).toContainText('€ 29.00');
  await context.close();
});

/** An open table with one dish. */
const WITH_PASTA = {
  ...RECORDS,
  'comande_attive/uno': {
    ...{ sala: 'Sala', tavolo: '1', stato: 'in_attesa', operatore: 'anna', coperti: 1 },
    carrello: [{ ...dish('Pasta', 10), id: 'Pasta', qty: 1 }],
  },
};

test('a guest who reloads the page while a payment starts can still pay', async ({
  address,
  backstage,
  browser,
  workIn,
}) => {
  await workIn(['comande'], WITH_PASTA);
  const context = await browser.newContext({ ...devices['iPhone 13'], locale: 'it-IT' });
  const guest = await context.newPage();
  await guest.goto(`${address}/menu_digitale?locale=${STORE_NAME}&sala=Sala&tavolo=1`);
  const bill = guest.locator('#conto-live-modal-body');
  await guest.locator('#md-btn-conto-live').click();
  // The server stores the checkout, but its answer is lost.
  await guest.route(COMMITS, (request) => request.fetch().then(() => {}));
  await guest.locator('#btn-stripe-fine-pasto').click();
  await expect
    .poll(async () => ((await backstage.list(`${STORE}/comande_attive`)) as unknown as Order[])[0]!.pagamenti)
    .toHaveLength(1);
  // Reloads only after the payment is in the store, or the test would not cover a payment that has
  // begun.
  await guest.reload();
  await guest.locator('#md-btn-conto-live').click();
  // The whole 10 + 2 = 12 can be paid again, so the payment that was begun does not block this
  // phone.
  await expect(bill).toContainText('PAGA ORA ONLINE (€ 12.00)');
  await context.close();
});

test('after an online payment the pay button disappears, even before the order is marked as paid', async ({
  address,
  browser,
  workIn,
}) => {
  await workIn(['comande'], WITH_PASTA);
  const context = await browser.newContext({ ...devices['iPhone 13'], locale: 'it-IT' });
  const guest = await context.newPage();
  const atTable = `${address}/menu_digitale?locale=${STORE_NAME}&sala=Sala&tavolo=1`;
  const bill = guest.locator('#conto-live-modal-body');
  // Read anew at each checkout, so changing it later changes the address that the guest returns
  // to.
  let outcome = 'annullato';
  await guest.route('**/createStripeCheckoutSession', (route) =>
    route.fulfill({ json: { result: { url: `${atTable}&pagamento=${outcome}` } } }),
  );
  // Needs the bill to be open and leaves it open. Its first check therefore also proves, in the
  // second call, that a cancelled payment left the full amount payable.
  const payAndComeBack = async (says: string) => {
    await expect(bill).toContainText('PAGA ORA ONLINE (€ 12.00)');
    await guest.locator('#btn-stripe-fine-pasto').click();
    await expect(guest.locator('.notice')).toContainText(says);
    await guest.locator('#btn-close-zelu-alert').click();
    await guest.locator('#md-btn-conto-live').click();
  };
  await guest.goto(atTable);
  await guest.locator('#md-btn-conto-live').click();
  await payAndComeBack('Pagamento Annullato');
  outcome = 'completato';
  await payAndComeBack('Pagamento Ricevuto!');
  // Nothing has told the store about the payment, so the bill still shows an amount due. The
  // button has to disappear all the same, or the guest could pay twice.
  await expect(bill).toContainText('DA SALDARE');
  await expect(bill).not.toContainText('PAGA ORA ONLINE');
  await context.close();
});
