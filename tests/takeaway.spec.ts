import { devices, type Page } from '@playwright/test';
import { expect, STORE, test } from './fixture';
import { dialogText, holdRequests, loseAnswer, press, pressDialogButton, sendOrder } from './steps';

const RECORDS = {
  'config/comande_menu': {
    menu: [
      {
        nome: 'Pizze',
        partita: 'pizzeria',
        prodotti: [{ id_catalogo: 'diavola', nome: 'Diavola', prezzo: 9 }],
      },
    ],
  },
  'config/stampanti': { lista: [{ name: 'Cassa', ip: '10.0.0.9', partite: ['cassa'] }] },
};

const BAR = 'anagrafica_locali/Bar';

const card = (page: Page, name: string) => page.locator('.takeaway-card', { hasText: name });

async function takeOrder(page: Page, fill: (form: ReturnType<Page['locator']>) => Promise<unknown>) {
  await press(page, 'NUOVO ORDINE');
  await fill(page.locator('#modal-dati-asporto'));
  await press(page, 'Procedi al Menu');
  await page.locator('#comanda-piatti').getByRole('button', { name: 'Diavola' }).click();
  await sendOrder(page);
}

/** How many takeaway orders the page shows at the moment when the order dialog closes. */
const shownOnClosing = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>((closed) => {
        const till = document.getElementById('modal-presa-comanda')!;
        const look = () =>
          till.checkVisibility() || closed(document.querySelectorAll('.takeaway-card').length);
        new MutationObserver(look).observe(till, { attributes: true });
      }),
  );

test('a takeaway goes from the phone call through the kitchen to the archive', async ({
  workIn,
  backstage,
}) => {
  const counter = await workIn(['comande'], RECORDS, { device: devices['Pixel 7'] });
  const kitchen = await workIn(['comande'], {}, { role: 'admin' });
  const orders = () => backstage.list(`${STORE}/comande_attive`);
  for (const page of [counter, kitchen]) await page.locator('#tab-comande').click();
  await counter.locator('#tab-comande-asporto').click();
  await kitchen.locator('#tab-comande-kds').click();
  await press(kitchen, 'AVVIA KDS');
  await press(kitchen, 'Pizzeria');

  // Two customers without a name order at the counter in the same minute.
  const shown = shownOnClosing(counter);
  await takeOrder(counter, async () => {});
  expect(await shown).toBe(1);
  const [first] = await orders();
  expect(first).toMatchObject({ cliente_nome: 'Al Banco', forza_chiamata_asporto: true, totale: 9 });
  await backstage.write(`${STORE}/comande_attive/twin`, { ...first, totale: 18 });
  await expect(card(counter, 'Al Banco')).toHaveCount(2);
  await expect(kitchen.locator('.kds-ticket', { hasText: 'PREPARARE SUBITO!' })).toHaveCount(2);

  // A customer orders a delivery for the day after tomorrow, then moves it to today.
  const later = await counter.evaluate(() => new Date(Date.now() + 2 * 86_400_000).toLocaleDateString('sv'));
  await takeOrder(counter, async (form) => {
    await form.getByRole('radio', { name: 'Consegna a Domicilio' }).check();
    // On a small phone, the time field may scroll to where the payment buttons were. A tap must still reach the time
    // field.
    const screen = counter.viewportSize()!;
    await counter.setViewportSize({ width: 390, height: 640 });
    const paid = await form.locator('label', { hasText: 'GIÀ PAGATO' }).boundingBox();
    const time = form.locator('[name="orario_ritiro"]');
    await time.evaluate(
      (field, y) => field.closest('.sheet')!.scrollBy(0, field.getBoundingClientRect().y - y),
      paid!.y,
    );
    await time.tap({ force: true });
    await expect(form.getByRole('radio', { name: 'DA PAGARE' })).toBeChecked();
    await counter.setViewportSize(screen);
    await form.locator('[name="cliente_nome"]').fill('Ada <b>Byron</b>');
    await form.locator('[name="data_ritiro"]').fill(later);
    // With half a time, the order would go to the kitchen at once.
    await time.press('8');
    await press(counter, 'Procedi al Menu');
    await expect(time).toBeFocused();
    await time.fill('20:30');
    await press(counter, 'Procedi al Menu');
    await expect(dialogText(counter)).toContainText("Inserisci l'indirizzo");
    await pressDialogButton(counter);
    await form.locator('[name="indirizzo_via"]').fill('Via Po 1');
  });
  await expect(card(counter, 'Ada')).toBeHidden();
  await press(counter, 'Apri Programmati');
  await expect(card(counter, 'Ada')).toContainText('Ada <b>Byron</b>');
  await card(counter, 'Ada').getByRole('button', { name: 'Modifica Dati Cliente' }).click();
  const ada = (await orders()).find(({ cliente_nome }) => `${cliente_nome}`.startsWith('Ada'))!;
  const id = await counter.evaluate(
    () => (globalThis as never as Record<string, string>).ID_ASPORTO_IN_MODIFICA,
  );
  await backstage.write(`${STORE}/comande_attive/${id}`, { stato_pagamento: 'pagato' });
  await counter.locator('[name="cliente_nome"]').fill('Ada');
  await counter.locator('[name="data_ritiro"]').fill('');
  await press(counter, 'Salva Modifiche');
  await expect(counter.locator('#modal-dati-asporto')).toBeHidden();
  expect(ada.tavolo).toMatch(/^Ada <b>Byron<\/b> - 20:30 \(\d\d\/\d\d\)$/);
  expect(await backstage.read(`${STORE}/comande_attive/${id}`)).toMatchObject({
    tavolo: 'Ada - 20:30',
    stato_pagamento: 'pagato',
    indirizzo_via: 'Via Po 1',
  });

  // Ada has paid, but the form for the next customer starts as unpaid.
  await card(counter, 'Ada').getByRole('button', { name: 'Modifica Dati Cliente' }).click();
  await expect(counter.locator('[name="stato_pagamento"]:checked')).toHaveValue('pagato');
  await counter.keyboard.press('Escape');
  await press(counter, 'NUOVO ORDINE');
  await expect(counter.locator('[name="stato_pagamento"]:checked')).toHaveValue('da_pagare');
  await counter.keyboard.press('Escape');

  // The staff tell the kitchen that the customer Ada has arrived. The first attempt fails, since the device is offline.
  const bell = card(counter, 'Ada').getByRole('button', { name: 'Avvisa la cucina' });
  await counter.context().setOffline(true);
  await bell.click();
  await expect(dialogText(counter)).toContainText('Sei offline');
  await pressDialogButton(counter);
  await counter.context().setOffline(false);
  await bell.click();
  await expect(kitchen.locator('.kds-ticket', { hasText: 'PREPARARE SUBITO!' })).toHaveCount(3);
  await kitchen
    .locator('.kds-ticket', { hasText: 'Ada' })
    .getByRole('button', { name: 'SMARCA ORDINE' })
    .click();
  await expect(card(counter, 'Ada')).toContainText('RITIRA');

  // The order is deleted by mistake, and restored. Both answers of the server get lost.
  await loseAnswer(counter, async () => {
    await card(counter, 'Ada').getByRole('button', { name: 'Elimina Ordine' }).click();
    await expect(dialogText(counter)).toContainText('Ada');
    await pressDialogButton(counter, 'Sposta nel Cestino');
  });
  await expect(card(counter, 'Ada')).toBeHidden();
  await press(counter, 'Apri Cestino');
  const trash = counter.locator('#takeaway-trash li');
  await expect(trash).toContainText('tra circa 23 ore');
  await backstage.write(`${STORE}/comande_attive/zzz`, {
    ...first,
    cliente_nome: 'Zoe',
    cestinato: true,
    timestamp_eliminazione: Date.now(),
  });
  await expect(trash).toHaveCount(2);
  await loseAnswer(counter, () => trash.filter({ hasText: 'Ada' }).getByRole('button').click());
  await expect(trash).toHaveText([/Zoe/]);
  await counter.keyboard.press('Escape');
  await expect(card(counter, 'Ada')).toBeVisible();
  // Only Ada's order was restored.
  await press(counter, 'Apri Cestino');
  await expect(trash).toHaveText([/Zoe/]);
  await backstage.remove(`${STORE}/comande_attive/zzz`);
  await expect(trash).toBeHidden();
  await counter.keyboard.press('Escape');

  // Double-tapping the button prints a takeaway's bill only once. Afterwards, two orders are delivered and archived.
  await counter.evaluate(() => Object.assign(globalThis, { CURRENT_PRINT_MODE: 'web' }));
  await card(counter, 'Ada').getByRole('button', { name: 'Stampa scontrino pre-conto' }).dblclick();
  await expect(counter.locator('#preconto-print-area')).toContainText('GIÀ PAGATO');
  await counter.keyboard.press('Escape');
  await expect
    .poll(() => backstage.list(`${STORE}/spooler_stampe`))
    .toMatchObject([{ tipo_stampa: 'preconto' }]);
  for (const [name, question] of [
    ['Ada', "Sei sicuro di voler consegnare e archiviare l'ordine?"],
    ['Al Banco', "L'ordine NON risulta pagato."],
  ] as const) {
    await card(counter, name).first().getByRole('button', { name: "Consegna e archivia l'ordine" }).click();
    await expect(dialogText(counter)).toContainText(question);
    await pressDialogButton(counter, 'Conferma');
    await expect(card(counter, name)).toHaveCount(name === 'Ada' ? 0 : 1);
  }
  await press(counter, 'Apri Storico');
  await expect(counter.locator('.takeaway-closed > li')).toHaveCount(2);
  await press(counter, '🛵 Consegna');
  await expect(counter.locator('.takeaway-closed > li')).toContainText(['Ada']);

  // A colleague closes an order while a dish is added: the dish becomes a new order of the same customer.
  await card(counter, 'Al Banco').getByRole('button', { name: 'Apri' }).click();
  const opened = await counter.evaluate(
    () => (globalThis as never as Record<string, string>).ID_COMANDA_ATTUALE,
  );
  await backstage.remove(`${STORE}/comande_attive/${opened}`);
  await counter.locator('#comanda-piatti').getByRole('button', { name: 'Diavola' }).click();
  await press(counter, /AGGIORNA/);
  await pressDialogButton(counter);
  await press(counter, 'INVIA');
  await expect(card(counter, 'Al Banco')).toContainText('€ 9.00');
  expect(await orders()).toMatchObject([{ cliente_nome: 'Al Banco', orario_ritiro: first!.orario_ritiro }]);

  // An order that was paid in a delivery app stays paid, even if it is sent in two parts.
  await press(counter, 'NUOVO ORDINE');
  const customer = counter.locator('#modal-dati-asporto');
  for (const choice of ['Ritiro al Banco', 'GIÀ PAGATO'])
    await customer.getByRole('radio', { name: choice }).check();
  await counter.locator('[name="cliente_nome"]').fill('GLOVO - #49A2');
  await press(counter, 'Procedi al Menu');
  await counter.locator('#comanda-piatti').getByRole('button', { name: 'Diavola' }).click();
  await loseAnswer(counter);
  await counter.locator('#comanda-piatti').getByRole('button', { name: 'Diavola' }).click();
  await sendOrder(counter);
  await expect(card(counter, 'GLOVO')).toContainText('€ 18.00');
  await expect(card(counter, 'GLOVO')).toContainText('✅ PAGATO');
  // The form for the next customer starts as unpaid again.
  await press(counter, 'NUOVO ORDINE');
  await expect(customer.getByRole('radio', { name: 'DA PAGARE' })).toBeChecked();
  await expect(customer.getByRole('radio', { name: 'Ritiro al Banco' })).toBeChecked();
  await counter.keyboard.press('Escape');

  // The order is already paid. Only the dish that is added now has to be paid.
  await card(counter, 'GLOVO').getByRole('button', { name: 'Apri' }).click();
  await counter.locator('#comanda-piatti').getByRole('button', { name: 'Diavola' }).click();
  await sendOrder(counter);
  await expect(card(counter, 'GLOVO')).toContainText('DA PAGARE € 9.00');
  await card(counter, 'GLOVO').getByRole('button', { name: "Consegna e archivia l'ordine" }).click();
  await expect(dialogText(counter)).toContainText('Il cliente ha già pagato: € 18.00');
  await pressDialogButton(counter, 'Annulla');
  await card(counter, 'GLOVO').getByRole('button', { name: 'Stampa scontrino pre-conto' }).click();
  await expect(counter.locator('#preconto-print-area')).toContainText(
    /Già Pagato\s*- € 18\.00\s*DA SALDARE\s*€ 9\.00/,
  );
  await counter.keyboard.press('Escape');

  // Removed dishes have to be refunded. Handing over the order warns of that.
  await card(counter, 'GLOVO').getByRole('button', { name: 'Apri' }).click();
  for (const _ of [1, 2]) await counter.getByRole('button', { name: 'Uno in meno' }).first().click();
  await sendOrder(counter);
  await expect(card(counter, 'GLOVO')).toContainText('RESTITUIRE € 9.00');
  await card(counter, 'GLOVO').getByRole('button', { name: "Consegna e archivia l'ordine" }).click();
  await expect(dialogText(counter)).toContainText('Da restituire: € 9.00');
  await pressDialogButton(counter, 'Annulla');
  // Deleting a paid order also warns that the customer has already paid.
  await card(counter, 'GLOVO').getByRole('button', { name: 'Elimina Ordine' }).click();
  await expect(dialogText(counter)).toContainText('Il cliente ha già pagato: € 18.00');
});

test('a kitchen without a display gets printed tickets for changed, deleted and restored orders', async ({
  workIn,
  backstage,
}) => {
  const order = {
    sala: 'ASPORTO',
    tavolo: 'Rossi - 20:15',
    cliente_nome: 'Rossi',
    orario_ritiro: '20:15',
    stato: 'in_attesa',
    tipo_ordine: 'asporto',
    carrello: [{ id: 'diavola', nome: 'Diavola', prezzo: 9, qty: 2, note: 'senza glutine' }],
  };
  const page = await workIn(['comande'], { ...RECORDS, 'comande_attive/rossi': order });
  await page.locator('#tab-comande').click();
  await page.locator('#tab-comande-asporto').click();
  await page.evaluate(() => Object.assign(globalThis, { CURRENT_PRINT_MODE: 'web' }));
  const printed = async (store = STORE) =>
    (await backstage.list(`${store}/spooler_stampe`))
      .sort((one, other) => Number(one.timestamp) - Number(other.timestamp))
      .map(({ payload_base64 }) =>
        Buffer.from(payload_base64 as string, 'base64')
          .toString()
          .match(/MODIFICA|ANNULLATO|CLIENTE ARRIVATO|Ore: [\d:]+|PRIMA: [\w :-]+|\d+x \w+|SENZA \w+/g)
          ?.join(' '),
      );
  const change = async (field: string, value: string) => {
    await card(page, 'Rossi').getByRole('button', { name: 'Modifica Dati Cliente' }).click();
    await page.locator('#modal-dati-asporto').getByLabel(field).fill(value);
    await press(page, 'Salva Modifiche');
    await expect(page.locator('#modal-dati-asporto')).toBeHidden();
  };
  // Changing the customer's phone number prints no ticket.
  await change('Telefono', '333 1234567');
  await change('Orario', '19:30');
  const tickets = ['MODIFICA Ore: 19:30 PRIMA: Rossi - 20:15 2x Diavola SENZA GLUTINE'];
  await expect.poll(printed).toEqual(tickets);
  await card(page, 'Rossi').getByRole('button', { name: 'Avvisa la cucina' }).click();
  tickets.push('CLIENTE ARRIVATO Ore: 19:30 2x Diavola');
  await expect.poll(printed).toEqual(tickets);
  const bin = async (customer: string) => {
    await card(page, customer).getByRole('button', { name: 'Elimina Ordine' }).click();
    await pressDialogButton(page, 'Sposta nel Cestino');
  };
  await bin('Rossi');
  tickets.push('ANNULLATO Ore: 19:30 2x Diavola SENZA GLUTINE');
  await expect.poll(printed).toEqual(tickets);
  await press(page, 'Apri Cestino');
  await press(page, 'Recupera');
  tickets.push('Ore: 19:30 2x Diavola SENZA GLUTINE');
  await expect.poll(printed).toEqual(tickets);

  // If the server answers after the user has opened another store, nothing is printed in that store's kitchen.
  const spritz = [{ id: 'spritz', nome: 'Spritz', prezzo: 5, qty: 1 }];
  await backstage.write(BAR, { type: 'fisso', features: { comande: true } });
  await backstage.write(`${BAR}/config/stampanti`, RECORDS['config/stampanti']);
  await backstage.write(`${BAR}/comande_attive/bianchi`, {
    ...order,
    cliente_nome: 'Bianchi',
    carrello: spritz,
  });
  const letGo = await holdRequests(page);
  await page.keyboard.press('Escape');
  await bin('Rossi');
  await page.evaluate(() =>
    (globalThis as unknown as { selectLocale(store: string, skipPin: boolean): Promise<void> }).selectLocale(
      'Bar',
      true,
    ),
  );
  letGo();
  await expect.poll(() => backstage.read(`${STORE}/comande_attive/rossi`)).toMatchObject({ cestinato: true });
  await page.locator('#tab-comande').click();
  await page.locator('#tab-comande-asporto').click();
  await bin('Bianchi');
  await expect.poll(() => printed(BAR)).toEqual(['ANNULLATO Ore: 20:15 1x Spritz']);
});
