import { readFile } from 'node:fs/promises';
import { devices, type Page } from '@playwright/test';
import { STAFF } from './accounts';
import { expect, STORE, STORE_NAME, test } from './fixture';
import { dialogText, pressDialogButton } from './steps';

// Deliveries: recorded while the driver waits, checked for their temperature, and counted in the supplier's rating.

const openScreen = (page: Page, mode: 'merci' | 'registro') =>
  page.evaluate((mode) => (globalThis as unknown as Goods).setMode(mode), mode);

interface Goods {
  setMode(mode: string): void;
  configureLocale(store: string): void;
  /** Do not await this function: it may wait until the user closes a message. */
  generateSAAlboFornitoriPDF(store: string, name: string, from: Date, to: Date): void;
}

/** Adds a product on a phone, where choosing the type opens the keypad. */
async function addOnPhone(page: Page, type: string, figures: string) {
  await page.locator('#cart-type').selectOption(type);
  for (const figure of figures) await page.locator(`#virtual-keypad [data-key="${figure}"]`).click();
  await page.getByRole('button', { name: 'Aggiungi' }).click();
}

test('saving a delivery resets the whole form, even fields that a later release adds', async ({
  server,
  workIn,
}) => {
  const page = await workIn(['merci']);
  await page.locator('#tab-merci').click();
  await page
    .locator('.receiving form')
    .first()
    .evaluate((form) =>
      form.insertAdjacentHTML(
        'beforeend',
        `<input aria-label="Targa"><input type="checkbox" aria-label="Resi">
       <select aria-label="Porta"><option>Nord<option>Sud</select>`,
      ),
    );
  await page.getByLabel('Targa', { exact: true }).fill('AB 123 CD');
  await page.getByLabel('Resi', { exact: true }).check();
  await page.getByLabel('Porta', { exact: true }).selectOption('Sud');
  await page.locator('#cart-supplier').selectOption('MARR');
  await page.locator('#cart-type').selectOption('SECCHI');
  await page.getByRole('button', { name: 'Aggiungi' }).click();
  await page.locator('#merci-ddt').fill('111');
  // The form is locked while the first delivery is being saved: the number that the user types now is ignored.
  server.freeze();
  await page.locator('#btn-save-merci').click();
  await page.locator('#merci-ddt').click({ force: true });
  await page.keyboard.type('222');
  server.thaw();
  await expect(dialogText(page)).toHaveText('✅ REGISTRATO');
  await expect(page.locator('#merci-ddt')).toHaveValue('');
  await expect(page.getByLabel('Targa', { exact: true })).toHaveValue('');
  await expect(page.getByLabel('Resi', { exact: true })).not.toBeChecked();
  await expect(page.getByLabel('Porta', { exact: true })).toHaveValue('Nord');
  await expect(page.locator('#cart-supplier')).toHaveValue('');
  await expect(page.locator('#merci-checks').getByLabel('Confezioni Integre')).toBeChecked();
});

test('a product type whose `noTemp` is the text "false" still requires a temperature', async ({ workIn }) => {
  const types = [{ name: 'CARNE', max: 4, noTemp: 'false' }];
  const page = await workIn(['merci'], { 'config/merci': { suppliers: ['MARR'], types, checks: [] } });
  await page.locator('#tab-merci').click();
  await page.locator('#cart-type').selectOption('CARNE');
  await page.getByRole('button', { name: 'Aggiungi' }).click();
  await expect(dialogText(page)).toHaveText('Inserisci la temperatura!');
});

test('a delivery with an unreadable temperature limit is still in the form after a screen change', async ({
  workIn,
}) => {
  const types = [{ name: 'CARNE', max: 'quattro', noTemp: false }];
  const page = await workIn(['merci'], { 'config/merci': { suppliers: ['MARR'], types, checks: [] } });
  await page.locator('#tab-merci').click();
  await page.locator('#cart-type').selectOption('CARNE');
  await page.locator('#cart-add-temp').fill('3');
  await page.getByRole('button', { name: 'Aggiungi' }).click();
  await expect(page.locator('#cart-list')).toContainText('CARNE');
  await openScreen(page, 'registro');
  await openScreen(page, 'merci');
  await expect(page.locator('#cart-list')).toContainText('CARNE');
});

test('a delivery is recorded on a phone, and the next one without a network', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['merci'], {}, { device: devices['Pixel 7'] });
  await page.locator('#tab-merci').click();
  await page.locator('#cart-supplier').selectOption('MARR');
  await page.locator('#merci-ddt').fill(' 1204 ');
  await page.locator('#vehicle-temp-fresh').click();
  await page.locator('#virtual-keypad [data-key="0"]').click();
  await addOnPhone(page, 'FRESCHI', '6.9');
  await page.locator('#cart-type').selectOption('SECCHI');
  await page.locator('#cart-add-lot').fill('L22');
  await page.getByRole('button', { name: 'Aggiungi' }).click();
  await page.locator('#btn-save-merci').click();
  await expect(dialogText(page)).toHaveText('✅ REGISTRATO');
  await expect(page.locator('#cart-supplier')).toBeInViewport();
  await expect(page.locator('#merci-list-today')).toContainText('MARR (2 prodotti)');

  await page.context().setOffline(true);
  await page.locator('#cart-supplier').selectOption('METRO');
  await addOnPhone(page, 'FRESCHI', '3');
  // Opening another screen loses nothing, and a typed product is saved even without pressing "Aggiungi".
  await openScreen(page, 'registro');
  await page.locator('#tab-merci').click();
  await expect(page.locator('#cart-list')).toBeVisible();
  await page.evaluate(() => history.go(-history.state.step));
  await expect(dialogText(page)).toContainText('non è ancora salvato');
  await pressDialogButton(page, 'Resta');
  await page.locator('#cart-type').selectOption('SECCHI');
  await page.locator('#cart-add-lot').fill('L23');
  await page.locator('#btn-save-merci').click();
  await expect(page.locator('#merci-list-today li')).toHaveCount(2);
  await expect(page.locator('#merci-list-today')).toContainText('METRO (2 prodotti)');
  await expect(page.locator('#cart-list')).toContainText('Nessun prodotto aggiunto.');
  await page.context().setOffline(false);

  await expect.poll(() => backstage.list(`${STORE}/merci`)).toHaveLength(2);
  const first = expect.objectContaining({
    type: 'merci',
    locale: STORE_NAME,
    email: STAFF.utente,
    fornitore: 'MARR',
    ddt: '1204',
    bi: '',
    esito: 'CONFORME',
    esito_globale: 'CONFORME',
    info_mezzo: { controllato: true, temp_gelo: null, temp_fresco: 0 },
    controlli_visivi: [
      { name: 'Camion Pulito', checked: true },
      { name: 'Confezioni Integre', checked: true },
    ],
    prodotti: [
      { typeName: 'FRESCHI', temp: 6.9, isNoTemp: false, lotto: '', compliant: true, limitRef: 4 },
      { typeName: 'SECCHI', temp: null, isNoTemp: true, lotto: 'L22', compliant: true, limitRef: null },
    ],
  });
  expect(await backstage.list(`${STORE}/merci`)).toContainEqual(first);
  const register = await backstage.list('registri_haccp');
  expect(register).toHaveLength(2);
  expect(register).toContainEqual(first);

  await openScreen(page, 'registro');
  await page.locator('#btn-reg-merci').click();
  const record = page.locator('#merci-records > ul > li', { hasText: 'MARR' });
  await expect(record).toContainText('DDT: 1204');
  await expect(record).toContainText('Cella Fresco: 0°C');
  await expect(record).not.toContainText('Cella Gelo');
  await expect(record).toContainText('(Lotto: L22)');
  await page.locator('#btn-reg-fornitori').click();
  await expect(page.locator('.rating')).toHaveText([/^\s*MARR\s+A Eccellente.*100%/s, /^\s*METRO/]);
});

test('a delivery of fish that is too warm leads to a complaint letter and a low supplier rating', async ({
  backstage,
  workIn,
}) => {
  test.slow();
  const supplier = { name: 'Pescheria del Porto', active: true };
  const company = { ragione_sociale: 'Rossi Ristorazione' };
  const records = { '/global_suppliers/1': supplier, '/configurazione/azienda': company };
  const boss = await workIn(['merci'], records, { role: 'admin' });
  const page = await workIn(['merci']);
  await openScreen(page, 'merci');

  // The manager adds fish to the store's types of goods. Staff can then record a delivery of fish without a reload.
  await boss.evaluate((store) => (globalThis as unknown as Goods).configureLocale(store), STORE_NAME);
  await boss.evaluate(() => (globalThis as unknown as Goods).setMode('opzioni'));
  await boss.locator('#loc-config-merci-card > summary').click();
  await boss.locator('#loc-merci-supp').selectOption(supplier.name);
  await boss.locator('#btn-add-merci-supp').click();
  await boss.locator('#loc-merci-check').fill('Camion Pulito');
  await boss.locator('#btn-add-merci-check').click();
  // The cook unticks the second of two checks with the same name. It stays unticked when the settings change.
  await page.locator('#merci-checks input').nth(2).uncheck();
  await boss.locator('#loc-merci-type').fill(' pesce ');
  // The manager forgets the minus of -18 °C. The page asks before it saves: thawed fish would count as compliant.
  await boss.locator('#loc-merci-max').fill('18');
  await boss.locator('#loc-merci-max').press('Enter');
  await expect(dialogText(boss)).toContainText('scongelata sarebbe conforme');
  await pressDialogButton(boss, 'Annulla');
  await boss.locator('#loc-merci-max').fill('1,5');
  await boss.locator('#btn-add-merci-type').click();
  await expect(boss.locator('#loc-merci-types')).toContainText('PESCE (Max 1.5°C)');

  await page.locator('#cart-type').selectOption('PESCE');
  await page.locator('#cart-supplier').selectOption(supplier.name);
  await page.locator('#cart-add-temp').fill('tiepido');
  await page.getByRole('button', { name: 'Aggiungi' }).click();
  await expect(dialogText(page)).toHaveText('Inserisci la temperatura!');
  await pressDialogButton(page);
  for (const temperature of ['46', '4,6']) {
    await page.locator('#cart-add-temp').fill(temperature);
    await page.locator('#cart-add-temp').press('Enter');
  }
  // A double click removes only one product, although the next one moves up.
  await page.locator('#cart-list').getByRole('button', { name: 'Elimina' }).first().dblclick();
  await expect(page.locator('#cart-list li')).toHaveText(/4.6°C.*FUORI TOLLERANZA/s);
  await page.locator('#btn-save-merci').click();
  // Closing the dialog with Escape removes the ticks that the user has set in it.
  await page.locator('#nc-merci-ddt').check();
  await page.keyboard.press('Escape');
  await page.locator('#btn-save-merci').click();
  await page.getByRole('button', { name: 'Conferma e Salva' }).click();
  await expect(dialogText(page)).toContainText('Inserisci le note');
  await pressDialogButton(page);
  await page.locator('#nc-merci-azione').selectOption('MERCE ACCETTATA IN PARTE');
  await page.locator('#nc-merci-note').fill('Due casse senza ghiaccio');
  const [letter] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Conferma e Salva' }).click(),
  ]);
  expect(letter.suggestedFilename()).toBe('Lettera_Contestazione_Pescheria_del_Porto_DDT_ND.pdf');
  const printed = await readFile(await letter.path(), 'latin1');
  for (const words of [
    'ROSSI RISTORAZIONE',
    'PESCHERIA DEL PORTO',
    'MERCE ACCETTATA IN PARTE',
    'Due casse senza ghiaccio',
    '4.6°C \\(Limite: 1.5°C\\)',
    'NON CONFORME',
  ])
    expect(printed).toContain(`(${words})`);
  const [stored] = await backstage.list(`${STORE}/merci`);
  expect(stored).toMatchObject({
    esito: 'NON CONFORME / ATTENZIONE',
    esito_globale: 'NON CONFORME - MERCE ACCETTATA IN PARTE',
    controlli_visivi: [{ checked: true }, { checked: true }, { name: 'Camion Pulito', checked: false }],
    gestione_reso: {
      azione: 'MERCE ACCETTATA IN PARTE',
      motivazione: 'Due casse senza ghiaccio',
      segnalato_fornitore: true,
      annotato_su_ddt: false,
    },
  });

  // The page prints the list of suppliers. In kiosk mode, it opens the list in a new tab instead.
  const printList = () =>
    boss.evaluate((store) => {
      const [from, to] = [new Date(Date.now() - 86_400_000), new Date(Date.now() + 86_400_000)];
      (globalThis as unknown as Goods).generateSAAlboFornitoriPDF(store, store, from, to);
    }, STORE_NAME);
  const paper = boss.locator('#print-content');
  const dialog = boss.evaluate(() => new Promise<void>((opened) => Object.assign(window, { print: opened })));
  await printList();
  await dialog;
  await boss.emulateMedia({ media: 'print' });
  await expect(boss.locator('#app')).toBeHidden();
  // The title, which is also printed on each page, names the store and the period.
  await expect(boss).toHaveTitle(new RegExp(`ALBO FORNITORI.* · ${STORE_NAME.toUpperCase()} · Dal `, 'i'));
  await expect(paper.getByRole('row', { name: 'PESCHERIA DEL PORTO' })).toContainText('C(0%)');
  // The signatures are on the same page as the last supplier.
  await expect(paper.locator('.signed')).toContainText(/PESCHERIA DEL PORTO.*Visto Approvazione/s);
  await expect(paper).toContainText('ID: ALBO-');
  // An iPad fires `afterprint` while its print dialog is still open.
  await boss.evaluate(() => dispatchEvent(new Event('afterprint')));
  await expect(paper).toContainText('ID: ALBO-');
  await boss.keyboard.press('Shift');
  await expect(paper).toBeEmpty();
  await boss.emulateMedia({ media: null });

  await boss.evaluate(() => localStorage.setItem('haccp_kiosk_mode', 'true'));
  const [tab] = await Promise.all([boss.waitForEvent('popup'), printList()]);
  await expect(tab.getByRole('row', { name: 'PESCHERIA DEL PORTO' })).toBeVisible();
  await expect(tab).toHaveTitle('Report Albo Fornitori (SA)');
  await expect(dialogText(boss)).toContainText('aperto in una nuova scheda');
  await expect(paper).toBeEmpty();
  // The entries in the print log may arrive later.
  await expect
    .poll(() => backstage.list('haccp_print_log_global'))
    .toEqual(
      Array(2).fill(
        expect.objectContaining({
          report_id: expect.stringMatching(/^ALBO-\w{8}$/),
          operatore: STAFF.admin,
          contesto: 'SUPERADMIN',
          tipo_report: 'ALBO_FORNITORI',
          periodo: 'ALBO_FORNITORI',
          locale_riferimento: STORE_NAME,
        }),
      ),
    );
});
