import { devices, type Page } from '@playwright/test';
import { expect, STORE, test } from './fixture';
import { COMMITS, dialogText, pressDialogButton } from './steps';

// Every cylinder and every litre is accounted for: in the store, in the warehouse that serves it, and with suppliers.

const WAREHOUSE = 'Deposito';
const GAS = 'CO2 10kg';
const DELIVERED = new Date().setHours(12, 0, 0, 0) - 30 * 24 * 3_600_000;

const cylinder = (lotto: string) => ({ lotto, scadenza: null, matricola: null, data_consegna: DELIVERED });
const TAP = { 'gas_config/impianti': { lista: ['Spina 1', 'Spina 2'] } };

/** Types an answer into the application's dialog, and confirms it. */
async function reply(page: Page, words: string) {
  await page.locator('#sys-modal-input').fill(words);
  await pressDialogButton(page);
}

const card = (page: Page, gas: string) => page.locator('#gas-stock article', { hasText: gas });

/** Connects a full cylinder to a tap, and confirms. */
async function changeCylinder(page: Page, point: string) {
  await page.getByRole('button', { name: point }).click();
  await page.locator('#gas-sost-bombola').selectOption({ index: 1 });
  await page.getByRole('button', { name: 'Aggancia Bombola' }).click();
  await pressDialogButton(page, 'Conferma');
}

test('cylinders are delivered, replaced and returned, and a replacement can be cancelled', async ({
  backstage,
  workIn,
}) => {
  const boss = await workIn(['gas'], TAP, { role: 'admin' });
  await boss.locator('#tab-gas').click();
  await boss.getByRole('button', { name: 'Configura Tipi Gas' }).click();
  await reply(boss, GAS);
  await boss.locator('#gas-mag-tipo').selectOption(GAS);
  await boss.locator('#gas-mag-qty').fill('3');
  await boss.locator('#gas-mag-lotto').fill('L. 77');
  await boss.locator('#gas-mag-lotto').press('Enter');
  await expect(boss.locator('#gas-mag-scadenza')).toBeFocused();

  // Without a network nothing is saved, and the form is kept.
  const load = async () => {
    await boss.getByRole('button', { name: 'Registra Carico' }).click();
    await boss.locator('#gas-delivery-day').fill('2026-03-02');
    await boss.getByRole('button', { name: 'Conferma Carico' }).click();
  };
  await boss.context().setOffline(true);
  await load();
  await expect(dialogText(boss)).toContainText('offline');
  await pressDialogButton(boss);
  await boss.context().setOffline(false);
  await expect(boss.locator('#gas-mag-lotto')).toHaveValue('L. 77');
  await load();
  await expect(dialogText(boss)).toContainText('Caricate 3 bombole');
  await expect(card(boss, GAS)).toContainText('Ricevuta: 2/3/2026');

  const barman = await workIn(['gas'], {}, { device: devices['Pixel 7'] });
  await barman.locator('#tab-gas').click();
  await barman.locator('#gas-tab-sostituzioni').click();
  await barman.locator('#gas-sost-impianto').selectOption('Spina 1');
  await barman.locator('#gas-sost-bombola').selectOption({ index: 1 });
  await barman.getByRole('button', { name: 'Aggancia Bombola' }).click();
  await pressDialogButton(barman, 'Conferma');
  await expect(dialogText(barman)).toContainText('eseguiti con successo');
  await expect(barman.getByRole('button', { name: 'Spina 1' })).toContainText(GAS);
  // While the page saves, the user chooses the next dispensing point. It stays chosen.
  await barman.route(COMMITS, async (change) => {
    await barman.getByRole('button', { name: 'Spina 2' }).click();
    await change.continue();
  });
  await changeCylinder(barman, 'Spina 1');
  await expect(barman.locator('#gas-history li')).toHaveCount(2);
  await expect(barman.locator('#btn-save-gas-sost')).toBeEnabled();
  await expect(barman.locator('#gas-sost-impianto')).toHaveValue('Spina 2');
  await expect(barman.getByRole('button', { name: 'Annulla' })).toBeHidden();

  await boss.locator('#gas-tab-sostituzioni').click();
  await boss.locator('#gas-history li').first().getByRole('button', { name: 'Annulla' }).click();
  await reply(boss, 'Spina sbagliata');
  await expect(boss.locator('#gas-history li').first()).toContainText('Spina sbagliata');
  // Cancelling the replacement connects the previous cylinder again.
  await expect(boss.getByRole('button', { name: 'Spina 1' })).toContainText('L. 77');

  await boss.locator('#gas-tab-magazzino').click();
  await expect(card(boss, GAS).locator('summary')).toContainText(['2', '1']);
  await boss.evaluate(() => {
    window.print = () => {};
  });
  await boss.getByRole('button', { name: 'Rendi al Fornitore' }).click();
  await reply(boss, 'Gas Srl');
  await pressDialogButton(boss, 'Conferma');
  const receipt = boss.locator('#print-content');
  await expect(receipt).toContainText('GAS SRL');
  await expect(receipt.locator('tbody tr')).toHaveText([/N\/D \(Storico\).*Trattoria/s, /Firma Mittente/]);
  await expect(card(boss, GAS).locator('summary')).toContainText(['2', '0']);
  const records = await backstage.list('registri_haccp');
  expect(records.map(({ esito }) => esito).sort()).toEqual([
    'ANNULLED',
    'CARICO MAGAZZINO',
    'COMPLETED',
    'COMPLETED',
  ]);
});

test('cylinders delivered in December can be entered in January with their delivery day', async ({
  workIn,
}) => {
  const boss = await workIn(
    ['gas'],
    { 'gas_config/giacenze': { [GAS]: { pieni: [], vuoti: 0 } } },
    { role: 'admin', at: '2027-01-04T09:00' },
  );
  await boss.locator('#tab-gas').click();
  await boss.locator('#gas-mag-tipo').selectOption(GAS);
  await boss.locator('#gas-mag-lotto').fill('L. 77');
  await boss.getByRole('button', { name: 'Registra Carico' }).click();
  await expect(boss.locator('#gas-delivery-day')).toHaveValue('2027-01-04');
  await boss.locator('#gas-delivery-day').focus();
  await boss.keyboard.type('1230');
  await boss.getByRole('button', { name: 'Conferma Carico' }).click();
  await expect(card(boss, GAS)).toContainText('Ricevuta: 30/12/2026');
});

test('a store takes cylinders from its warehouse, and only one of two users gets the last', async ({
  backstage,
  workIn,
}) => {
  const stock = `anagrafica_locali/${WAREHOUSE}/gas_config/giacenze`;
  await backstage.write(stock, { [GAS]: { pieni: [cylinder('A')], vuoti: 0 } });
  await backstage.write(STORE, { features: { gas_hub_mode: 'SLAVE', gas_hub_servente: WAREHOUSE } });
  const connected = { tipo_gas: GAS, lotto: 'Z', matricola: null, timestamp: 1, operatore: 'anna' };
  const anna = await workIn(['gas'], {
    ...TAP,
    'gas_config/in_uso': { 'Spina 1': connected, 'Spina 2': connected },
    'gas_config/giacenze': { 'Serbatoio Azoto': { is_bulk: true, current_kg: 60 } },
  });
  const boss = await workIn(['gas'], {}, { role: 'admin' });

  // Without a given capacity, a tank holds 100 kg.
  await anna.locator('#tab-gas').click();
  await expect(anna.locator('#gas-stock')).toContainText('SLAVE');
  await expect(card(anna, 'Azoto')).toContainText('60 / 100 Kg (60%)');
  await expect(anna.locator('#gas-load-form')).toBeHidden();
  await anna.getByRole('button', { name: 'Rifornimento' }).click();
  await reply(anna, 'L. 9');
  await reply(anna, '1.080');
  await expect(dialogText(anna)).toContainText('si può leggere in due modi');
  await pressDialogButton(anna);
  await anna.getByRole('button', { name: 'Rifornimento' }).click();
  await reply(anna, 'L. 9');
  await reply(anna, '80');
  await expect(dialogText(anna)).toContainText('100 Kg');
  // A slow save shows a message, so that the user does not enter the refill twice.
  await anna.route(COMMITS, async (refill) => {
    await expect(dialogText(anna)).toContainText('in corso');
    await refill.continue();
  });
  await pressDialogButton(anna);
  await expect(dialogText(anna)).toContainText('Rifornimento di 40 Kg');
  await expect(card(anna, 'Azoto')).toContainText('100 / 100 Kg (100%)');
  await anna.unroute(COMMITS);

  for (const [page, point] of [
    [anna, 'Spina 1'],
    [boss, 'Spina 2'],
  ] as const) {
    await page.locator('#tab-gas').click();
    await page.locator('#gas-tab-sostituzioni').click();
    await expect(page.locator('#gas-sost-bombola')).toContainText('Lotto: A');
    await page.getByRole('button', { name: point }).click();
    await expect(page.locator('#gas-sost-bombola')).toHaveValue('');
    await page.locator('#gas-sost-bombola').selectOption({ index: 1 });
    await page.getByRole('button', { name: 'Aggancia Bombola' }).click();
    await expect(dialogText(page)).toContainText(WAREHOUSE);
  }
  await Promise.all([anna, boss].map((page) => pressDialogButton(page, 'Conferma')));
  const words = await Promise.all(
    [anna, boss].map(async (page) => {
      await expect(dialogText(page)).toContainText(/eseguiti con successo|nel frattempo/);
      return /eseguiti con successo/.test(await dialogText(page).innerText());
    }),
  );
  expect([...words].sort()).toEqual([false, true]);
  expect((await backstage.read(stock))![GAS]).toMatchObject({
    pieni: [],
    // The empty cylinder is the one that was connected before, not the new one.
    vuoti_list: [{ lotto: 'Z', locale_origine: 'Trattoria' }],
  });
  expect(await backstage.list(`${STORE}/gas_sostituzioni`)).toHaveLength(2);

  // After the cancellation, the cylinder is back in the warehouse. Newer cylinders stay connected.
  const now = { 'Spina 1': connected, 'Spina 2': connected };
  await backstage.write(`${STORE}/gas_config/in_uso`, now);
  if (!words[1]) await pressDialogButton(boss);
  await boss
    .locator('#gas-history li', { hasText: 'Lotto: A' })
    .getByRole('button', { name: 'Annulla' })
    .click();
  await reply(boss, 'Errore');
  await expect(boss.locator('#gas-history')).toContainText('REGISTRAZIONE ANNULLATA');
  expect((await backstage.read(stock))![GAS]).toMatchObject({
    // The cylinder still has its delivery day, from which the supplier charges rent.
    pieni: [{ lotto: 'A', data_consegna: DELIVERED }],
    vuoti_list: [],
  });
  expect(await backstage.read(`${STORE}/gas_config/in_uso`)).toMatchObject(now);
});

test('used oil goes from the fryer into a drum, and with a waste form to the collecting firm', async ({
  backstage,
  workIn,
}) => {
  const boss = await workIn(
    ['smaltimento'],
    {
      'macchinari/1': { name: 'Friggitrice', type: 'olio' },
      'macchinari/2': { name: 'Frigo', type: 'freddo' },
      'olio_log/1': {
        tipo_movimento: 'RITIRO',
        fir: 'XR 1/25',
        litri: 80,
        timestamp: Date.parse('2025-03-02'),
      },
    },
    { role: 'admin' },
  );
  await boss.locator('#tab-opzioni').click();
  const settings = boss.locator('#loc-config-olio-card');
  await settings.locator('summary').click();
  await settings.locator('#olio-fusto-nome').fill('Fusto n.1');
  await settings.locator('#olio-fusto-max').fill('1.000');
  await settings.locator('#btn-add-olio-fusto').click();
  await expect(dialogText(boss)).toContainText('si può leggere in due modi');
  await pressDialogButton(boss);
  await settings.locator('#olio-fusto-max').fill('100');
  await settings.locator('#btn-add-olio-fusto').click();
  await settings.getByPlaceholder('Es. Recupero').fill('Oli Srl');
  await settings.getByRole('button', { name: '➕ Aggiungi' }).click();
  await expect(settings.locator('.list li')).toHaveText([/Fusto n.1/, /Oli Srl/]);

  const cook = await workIn(['smaltimento'], {}, { device: devices['Pixel 7'] });
  await cook.locator('#tab-smaltimento').click();
  const pour = async (litres: string) => {
    await cook.locator('#olio-frig').selectOption('Friggitrice');
    await cook.locator('#olio-fusto').selectOption('Fusto n.1');
    await cook.locator('#olio-litri').fill(litres);
    await cook.getByRole('button', { name: 'SVERSA OLIO' }).click();
  };
  // By mistake, the cook already selects the drum in the form for the oil's collection. The form stays unfinished until
  // the collector comes.
  await cook.locator('#olio-ritiro-fusto').selectOption('Fusto n.1');
  for (const [litres, level] of [
    ['97.4', '97.4'],
    ['1.2', '98.6'],
    ['1.4', '100'],
  ] as const) {
    await pour(litres);
    await expect(cook.locator('#olio-tanks')).toContainText(`${level} / 100 Lt`);
  }
  await pour('5');
  await expect(dialogText(cook)).toContainText('0 Lt');
  await pressDialogButton(cook);
  // The collection form still shows 0 litres, from when the drum was empty. Opening the screen again updates this.
  await expect(cook.locator('#olio-ritiro-litri')).toHaveValue('0');
  await cook.evaluate(() => {
    const { initSmaltimentoUI: open } = globalThis as unknown as { initSmaltimentoUI(): Promise<void> };
    return Promise.all([open(), open()]);
  });
  await expect(cook.locator('#olio-frig')).toHaveValue('Friggitrice');

  await expect(cook.locator('#olio-ritiro-litri')).toHaveValue('100');
  await cook.locator('#olio-ritiro-litri').tap();
  for (const key of '100.25') await cook.locator(`#virtual-keypad [data-key="${key}"]`).tap();
  await cook.locator('#key-close').tap();
  await cook.locator('#olio-ritiro-ditta').selectOption('Oli Srl');
  await cook.locator('#olio-fir').fill('XR 12/26');
  const copy = cook.locator('#olio-fir-file');
  // Enter moves to the upload of the waste transport document, and does not save yet.
  await cook.locator('#olio-fir').press('Enter');
  await expect(copy).toBeFocused();
  // After an unreadable picture, the form can be sent again.
  await copy.setInputFiles({ name: 'fir.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('none') });
  await cook.getByRole('button', { name: 'REGISTRA RITIRO' }).click();
  await expect(dialogText(cook)).toContainText('immagine leggibile');
  await pressDialogButton(cook);
  await copy.setInputFiles({ name: 'fir.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-') });
  await cook.getByRole('button', { name: 'REGISTRA RITIRO' }).click();
  await expect(cook.locator('#olio-movements')).toContainText('RITIRO FIR: XR 12/26');
  await expect(cook.locator('#olio-movements')).toContainText('-100.25 Lt');
  await expect(cook.getByRole('link', { name: 'Vedi FIR' })).toBeVisible();
  await expect(cook.locator('#olio-tanks')).toContainText('0 / 100 Lt');
  const register = await backstage.list('registri_haccp');
  expect(register.filter(({ type }) => type === 'smaltimento_olio')).toHaveLength(4);

  // Oil movements older than a month are only read if the user chooses an earlier date.
  await boss.locator('#tab-smaltimento').click();
  await expect(boss.locator('#olio-movements li')).toHaveCount(4);
  await boss.locator('#olio-filter-start').fill('2025-01-01');
  await expect(boss.locator('#olio-movements li').last()).toContainText('XR 1/25');
});

test('after a switch to another store, the gas and oil data of the previous store is not shown', async ({
  backstage,
  workIn,
}) => {
  const modules = ['gas', 'smaltimento'];
  const boss = await workIn(
    modules,
    {
      ...TAP,
      'olio_config/fusti': { Fusto: { max_litri: 100, litri_attuali: 50 } },
      'olio_config/ditte': { lista: ['Oli Srl'] },
      'gas_manutenzioni/1': { tipo_intervento: 'Taratura', ditta: 'Gas Srl', timestamp: Date.now() },
      'gas_manutenzioni/old': { tipo_intervento: 'Collaudo', ditta: 'Antica Srl' },
    },
    { role: 'admin' },
  );
  await boss.locator('#tab-gas').click();
  await boss.locator('#gas-tab-manutenzioni').click();
  await expect(boss.locator('#gas-maintenance')).toContainText(/Gas Srl.*Antica Srl/s);
  await boss.locator('#tab-opzioni').click();
  const lists = ['#olio-fusti-admin', '#olio-ditte-admin', '#gas-impianti-admin'];
  for (const list of lists) await expect(boss.locator(`${list} li`).first()).toBeAttached();

  await backstage.write('anagrafica_locali/Chiosco', {
    type: 'fisso',
    features: Object.fromEntries(modules.map((name) => [name, true])),
    creato_il: new Date(),
  });
  await boss.evaluate(
    (store) =>
      (globalThis as unknown as { selectLocale(...to: unknown[]): unknown }).selectLocale(store, true),
    'Chiosco',
  );
  // From here on the server is silent: the page shows only data of this device.
  await boss.route(/Listen\/channel/, () => {});
  await boss.locator('#tab-gas').click();
  await expect(boss.locator('#gas-maintenance')).toHaveText('Caricamento archivio...');
  await boss.locator('#tab-opzioni').click();
  await expect(boss.locator('#config-locale-cards')).toBeVisible();
  for (const list of lists) expect(await boss.locator(`${list} li`).count()).toBe(0);
});
