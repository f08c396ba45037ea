import type { Page } from '@playwright/test';
import { PASSWORD } from './accounts';
import { expect, IN_CLOUD, test } from './fixture';
import { dialogText, enterStore, pickStore, pressDialogButton } from './steps';

// Creating, configuring and deleting stores.

const create = async (page: Page, name: string, type = 'fisso') => {
  await page.locator('#new-locale-name').fill(name);
  await page.locator('#new-locale-type').selectOption(type);
  await page.getByRole('button', { name: '➕ Crea' }).click();
};

const configure = async (page: Page, store: string) => {
  await page.getByRole('button', { name: `Opzioni Store: ${store}` }).click();
  await expect(page.locator('#config-locale-title')).toContainText(store);
  await expect(page.locator('#config-locale-cards')).toBeVisible();
};

test('a new store of each type has its configuration and can be entered; each name is used once', async ({
  backstage,
  openOffice,
}) => {
  // AB123CD is the number plate of a new vehicle. The database still has records under this name: some from an
  // interrupted copy of a store, others from a store deleted long ago.
  const copies = ['clonazione/in_corso', 'config/prodotti', 'allergeni_attivi/tiramisu', 'registrazioni/1'];
  for (const path of [...copies, ...Array.from({ length: 25 }, (_, machine) => `macchinari/${machine}`)])
    await backstage.write(`anagrafica_locali/AB123CD/${path}`, { name: 'Frigo' });
  const manager = await openOffice('GESTIONE TOTALE');
  await pressDialogButton(manager);
  const bar = `L'Angolo "Da Gino" <b>&amp;`;
  const stores = [
    [bar, 'fisso', 'Locale'],
    ['AB123CD', 'mobile', 'Il Mezzo Mobile'],
    ['Camera 7', 'rooms', 'Struttura Ricettiva'],
  ] as const;
  for (const [name, type, kind] of stores) {
    await create(manager, ` ${name} `, type);
    await expect(dialogText(manager)).toHaveText(`✅ ${kind} '${name}' creato!`);
    await pressDialogButton(manager);
    await expect(manager.locator('#new-locale-name')).toHaveValue('');
  }
  await expect(manager.locator('#admin-locales-list strong')).toHaveText(['AB123CD', 'Camera 7', bar]);

  expect(await backstage.read(`anagrafica_locali/${bar}`)).toMatchObject({ type: 'fisso', attivo: true });
  expect(await backstage.read(`anagrafica_locali/${bar}/config/turni`)).toMatchObject({
    daily_mode: false,
    CHIUSURA: { active: true, start: 18, end: 23 },
  });
  expect(await backstage.list('anagrafica_locali/AB123CD/macchinari')).toMatchObject([
    { name: 'Vano Carico', max: 4 },
  ]);
  for (const [part, count] of Object.entries({
    clonazione: 0,
    config: 2,
    allergeni_attivi: 0,
    registrazioni: 1,
  }))
    expect([part, (await backstage.list(`anagrafica_locali/AB123CD/${part}`)).length]).toEqual([part, count]);
  expect(await backstage.read('anagrafica_locali/Camera 7/config/checklist')).toEqual({
    APERTURA: [],
    HK_FERMATA: [],
    HK_PARTENZA: [],
  });

  for (const [name, refusal] of [
    ['', 'Inserisci il nome'],
    ['ab123cd', 'Esiste già'],
    ['Bar/Sala', 'Errore creazione'],
    ['ALL', 'Errore creazione'],
  ] as const) {
    await create(manager, name);
    await expect(dialogText(manager)).toContainText(refusal);
    await pressDialogButton(manager);
  }
  await expect(manager.locator('#admin-locales-list tr')).toHaveCount(3);

  for (const [name] of stores) {
    await manager.locator('#btn-back-sa-app').click();
    await manager.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
    await pickStore(manager, name);
    await expect(manager.locator('#topbar-locale-title')).toContainText(name);
    await expect(manager.locator('#mode-dashboard')).toBeVisible();
  }
});

test('if two devices create the same store at the same time, only one succeeds', async ({
  backstage,
  openOffice,
}) => {
  const devices = [await openOffice('GESTIONE TOTALE'), await openOffice('GESTIONE TOTALE')];
  for (const device of devices) await pressDialogButton(device);
  await Promise.all([create(devices[0]!, 'Trattoria', 'fisso'), create(devices[1]!, 'Trattoria', 'mobile')]);
  const outcomes = await Promise.all(
    devices.map((device) =>
      dialogText(device)
        .filter({ hasText: /creato|Esiste/ })
        .textContent(),
    ),
  );
  expect(outcomes.filter((outcome) => outcome!.includes('creato!'))).toHaveLength(1);
  expect(outcomes.filter((outcome) => outcome!.includes('Esiste già'))).toHaveLength(1);
  const { type } = (await backstage.read('anagrafica_locali/Trattoria'))!;
  const machine = await backstage.read('anagrafica_locali/Trattoria/macchinari/Vano Carico');
  expect(Boolean(machine)).toBe(type === 'mobile');
});

test(
  'creating a store fails after a timeout if the server does not answer',
  IN_CLOUD,
  async ({ server, openOffice }) => {
    const manager = await openOffice('GESTIONE TOTALE');
    await pressDialogButton(manager);
    server.freeze();
    await create(manager, 'Trattoria');
    await expect(dialogText(manager)).toContainText('Sei offline');
    server.thaw();
    await expect(async () => {
      await pressDialogButton(manager);
      await create(manager, 'Trattoria');
      await expect(manager.locator('#sys-modal')).toBeVisible();
      expect(await dialogText(manager).textContent()).toContain("'Trattoria'");
    }).toPass();
  },
);

test('a manager sets the modules, PIN and address of a store', async ({ backstage, openOffice }) => {
  await backstage.write('anagrafica_locali/Alfa', {
    features: { legionella_control: true, macchinari: true },
  });
  await backstage.write('anagrafica_locali/Beta', {
    type: 'rooms',
    security_pin: '9999',
    indirizzo: 'Via Beta 2',
    features: { gas: true, gas_hub_mode: 'SLAVE', gas_hub_servente: 'Alfa' },
  });
  const manager = await openOffice('GESTIONE TOTALE');
  const modules = async (store: string) => (await backstage.read(`anagrafica_locali/${store}`))?.features;

  await configure(manager, 'Alfa');
  await expect(manager.locator('#feat-switch-allergeni')).toBeChecked();
  // Opening a store's configuration changes nothing. When the manager first changes a module's switch, all switches are
  // saved.
  expect(await modules('Alfa')).toEqual({ legionella_control: true, macchinari: true });
  await expect(manager.locator('#loc-config-merci-card')).toBeHidden();
  await manager.locator('#feat-switch-merci').check();
  await expect(manager.locator('#loc-config-merci-card')).toBeVisible();
  await manager.locator('#feat-switch-comande').check();
  await pressDialogButton(manager, 'Annulla');
  await expect
    .poll(() => modules('Alfa'))
    .toMatchObject({ merci: true, comande: true, pos_only: true, allergeni: true, legionella_control: true });
  expect(Object.keys((await modules('Alfa')) as object)).toHaveLength(23);
  // The guests' page needs to know that orders are off: guests still scan the codes on the tables.
  const options = 'anagrafica_locali/Alfa/config/comande_prefs';
  await backstage.write(options, { self_order_attivo: true, costo_coperto: 2 });
  await manager.locator('#feat-switch-comande').uncheck();
  await expect.poll(() => modules('Alfa')).toMatchObject({ comande: false, pos_only: false });
  const set = { self_order_attivo: true, costo_coperto: 2 };
  await expect.poll(() => backstage.read(options)).toEqual({ ...set, comande_spento: true });
  await manager.locator('#feat-switch-comande').check();
  await pressDialogButton(manager, 'Annulla');
  await expect.poll(() => backstage.read(options)).toEqual(set);

  const pin = manager.locator('#loc-config-pin');
  for (const [typed, outcome] of [
    ['1.5', 'Il PIN deve contenere solo numeri.'],
    ['0042', '🔒 PIN Impostato:'],
  ] as const) {
    await pin.fill(typed);
    await pin.press('Enter');
    await expect(dialogText(manager)).toHaveText(outcome);
    await pressDialogButton(manager);
  }
  // The field is full with four digits: typing must replace the old PIN.
  await pin.click();
  await manager.keyboard.type('0815');
  await pin.press('Enter');
  await expect(dialogText(manager)).toHaveText('🔒 PIN Impostato:');
  await pressDialogButton(manager);
  await manager.locator('#loc-indirizzo').fill(' Via Roma 1 ');
  await manager.locator('#loc-indirizzo').press('Enter');
  await pressDialogButton(manager);
  expect(await backstage.read('anagrafica_locali/Alfa')).toMatchObject({
    security_pin: '0815',
    indirizzo: 'Via Roma 1',
  });
  await backstage.write('anagrafica_locali/Alfa', { indirizzo: 'Via Roma 11' });
  await expect(manager.locator('#loc-indirizzo')).toHaveValue('Via Roma 11');

  // If two stores are opened in quick succession, the second must not show values of the first.
  await manager.evaluate(() => {
    const page = globalThis as unknown as { configureLocale(store: string): void };
    page.configureLocale('Alfa');
    page.configureLocale('Beta');
  });
  await expect(manager.locator('#config-locale-title')).toHaveText('🛏️ Configurazione: Beta');
  await expect(manager.locator('#loc-indirizzo')).toHaveValue('Via Beta 2');
  await expect(pin).toHaveValue('9999');
  await expect(manager.locator('#row-feat-merci')).toBeHidden();
  // A hint says to switch the store off on days when it is closed. Rooms do not need this, so they do not show it.
  await expect(manager.locator('#note-days-off')).toHaveClass('hidden');
  await expect(manager.locator('#loc-config-gas-card')).toBeVisible();
  await manager.locator('#feat-switch-buffet').check();
  await expect
    .poll(() => modules('Beta'))
    .toMatchObject({ buffet: true, merci: false, gas_hub_mode: 'SLAVE', gas_hub_servente: 'Alfa' });
  expect(await modules('Alfa')).toMatchObject({ buffet: false });

  await backstage.write('anagrafica_locali/Beta', { features: { scarti: true }, indirizzo: 'Via Beta 3' });
  await expect(manager.locator('#feat-switch-scarti')).toBeChecked();
  await expect(manager.locator('#loc-indirizzo')).toHaveValue('Via Beta 3');
  await manager.locator('#btn-back-locali-list').click();
  await expect(manager.locator('#admin-locales-list')).toBeVisible();
});

test("a store's configuration shows nothing of the store that was configured before", async ({
  backstage,
  openOffice,
}) => {
  const modules = { comande: true, gas: true, gas_hub_mode: 'SLAVE', gas_hub_servente: 'Beta' };
  for (const store of ['Alfa', 'Beta']) {
    // A store of an unknown type is treated as a restaurant.
    await backstage.write(`anagrafica_locali/${store}`, { type: 'chiosco', features: modules });
    await backstage.write(`anagrafica_locali/${store}/config/stampanti`, {
      lista: [{ name: `Cucina ${store}`, ip: '192.168.1.9', partite: ['cucina'] }],
    });
  }
  const manager = await openOffice('GESTIONE TOTALE');
  await configure(manager, 'Alfa');
  const printers = manager.locator('#printers-list');
  await manager.locator('#loc-config-stampanti-card > summary').click();
  await expect(printers).toContainText('Cucina Alfa');
  await manager.locator('#card-config-checklist > summary').click();
  await manager.locator('#loc-check-new').fill('Luci spente');

  // A colleague chooses a gas supplier that is newer than the list on this page.
  await expect(manager.locator('#loc-gas-hub-servente')).toHaveValue('Beta');
  await backstage.write('anagrafica_locali/Gamma', {});
  await backstage.write('anagrafica_locali/Alfa', { features: { gas_hub_servente: 'Gamma' } });
  await expect(manager.locator('#loc-gas-hub-servente')).toHaveValue('Gamma');

  await manager.locator('#btn-back-locali-list').click();
  await configure(manager, 'Beta');
  await expect(printers).toContainText('Cucina Beta');
  await expect(manager.locator('#loc-check-new')).toHaveValue('');
});

test('a new store can be chosen as a gas supplier at once', async ({ backstage, openOffice }) => {
  await backstage.write('anagrafica_locali/Alfa', { features: { gas: true, gas_hub_mode: 'SLAVE' } });
  const manager = await openOffice('GESTIONE TOTALE');
  const warehouses = manager.locator('#loc-gas-hub-servente option');
  await configure(manager, 'Alfa');
  await expect(warehouses).toHaveCount(1);
  await manager.locator('#btn-back-locali-list').click();
  await create(manager, 'Magazzino');
  await pressDialogButton(manager);
  await configure(manager, 'Alfa');
  await expect(warehouses).toHaveCount(2);
});

test("a store's administrator can configure it without leaving it", async ({ backstage, visit }) => {
  await backstage.write('anagrafica_locali/Alfa', { type: 'fisso', features: { macchinari: true } });
  await backstage.hire('boss@example.com', { role: 'admin' });
  const boss = await visit('boss@example.com');
  await pickStore(boss, 'Alfa');
  await boss.locator('#tab-opzioni').click();
  await expect(boss.locator('#config-locale-title')).toHaveText('🏢 Configurazione: Alfa');
  await expect(boss.locator('#btn-back-locali-list')).toBeHidden();
  await boss.locator('#feat-switch-scarti').check();
  await expect(boss.locator('#tab-scarti')).toBeVisible();
  await expect
    .poll(() => backstage.read('anagrafica_locali/Alfa'))
    .toMatchObject({ features: { scarti: true } });
  await boss.locator('#tab-dashboard').click();
  await backstage.write('anagrafica_locali/Alfa', { features: { gas: true } });
  await expect(boss.locator('#tab-gas')).toBeVisible();
});

test('deleting a store needs the password, and deletes its configuration but not its registers', async ({
  backstage,
  openOffice,
  visit,
}) => {
  const store = "anagrafica_locali/L'Angolo";
  await backstage.write('anagrafica_locali/Beta', {});
  for (const path of ['', '/config/turni', '/macchinari/Frigo', '/registrazioni/1'])
    await backstage.write(store + path, { kept: true });
  await backstage.writeMany(
    Array.from({ length: 25 }, (_, machine) => [`${store}/macchinari/${machine}`, { name: 'Frigo' }]),
  );
  await backstage.hire('boss@example.com', { role: 'admin' });
  const boss = await visit('boss@example.com');
  await enterStore(boss, "L'Angolo");
  await boss.locator('#tab-opzioni').click();
  const configuration = boss.locator('#config-locale-cards');
  await expect(configuration).toBeVisible();

  const manager = await openOffice('GESTIONE TOTALE');
  const remove = async (password: string | null) => {
    await manager.getByRole('button', { name: "Elimina Store: L'Angolo" }).click();
    await pressDialogButton(manager, 'Conferma');
    await manager.evaluate("void showCustomAlert('Un messaggio che intanto arriva')");
    await pressDialogButton(manager);
    await expect(manager.locator('#del-pass-input')).toBeFocused();
    if (password) await manager.locator('#del-pass-input').fill(password);
    await manager.locator(password === null ? '#del-btn-cancel' : '#del-btn-confirm').click();
    await expect(manager.locator('#del-pass-input')).toHaveCount(0);
  };

  for (const none of [null, '']) {
    await remove(none);
    await expect(dialogText(manager)).toContainText('Eliminazione annullata.');
    await pressDialogButton(manager);
  }
  await remove('wrong');
  await expect(dialogText(manager)).toContainText('Password errata!');
  await pressDialogButton(manager);
  expect(await backstage.read(store)).toEqual({ kept: true });

  await remove(PASSWORD);
  await expect(dialogText(manager)).toContainText(`"L'Angolo" è stato eliminato`);
  await pressDialogButton(manager);
  await expect(manager.locator('#admin-locales-list strong')).toHaveText(['Beta']);
  for (const path of ['', '/config/turni']) expect(await backstage.read(store + path)).toBeUndefined();
  expect(await backstage.list(`${store}/macchinari`)).toEqual([]);
  expect(await backstage.read(`${store}/registrazioni/1`)).toEqual({ kept: true });

  // Another device still has the deleted store open. It shows a message until a store with this name is created.
  await expect(boss.locator('#config-locale-state')).toContainText('Locale non trovato');
  await expect(configuration).toBeHidden();
  await backstage.write(store, { type: 'rooms' });
  await expect(boss.locator('#config-locale-title')).toHaveText("🛏️ Configurazione: L'Angolo");
  await expect(configuration).toBeVisible();
});

test('checkboxes ticked for one store but not saved are empty for the next store', async ({
  backstage,
  openOffice,
}) => {
  for (const store of ['Alfa', 'Beta'])
    await backstage.write(`anagrafica_locali/${store}`, {
      type: 'fisso',
      features: { pulizie: true, merci: true },
    });
  const page = await openOffice('GESTIONE TOTALE');
  const configure = (store: string) => page.getByRole('button', { name: `Opzioni Store: ${store}` }).click();
  const [photo, without] = [page.locator('#mcs-new-photo'), page.locator('#loc-merci-notemp')];
  await configure('Alfa');
  for (const card of ['loc-config-pulizie-card', 'loc-config-merci-card'])
    await page.locator(`#${card} > summary`).click();
  for (const choice of [photo, without]) await choice.check();
  await expect(page.locator('#loc-merci-max')).toBeDisabled();
  await page.locator('#btn-back-locali-list').click();
  await configure('Beta');
  for (const choice of [photo, without]) await expect(choice).not.toBeChecked();
  await expect(page.locator('#loc-merci-max')).toBeEnabled();
});
