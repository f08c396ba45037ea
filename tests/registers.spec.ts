/*
 * Drives the application in a browser as a store's staff and checks the list of readings, the
 * charts and the buffet. Records go into the database through backstage or workIn, the page is
 * operated like a user would, and the result is read from the page or back from the database. Many
 * expected counts, averages and peaks are worked out from the readings that createStore writes, so
 * a change there reaches several tests. Other tests steer the page's clock, its network or the
 * server's answers to bring about a new day, an offline device or a late reply.
 */
import type { Page } from '@playwright/test';
import type { Backstage, Fields } from './backstage';
import { expect, STORE_NAME, test } from './fixture';
import { dialogText, enterStore, pressDialogButton } from './steps';

// The store's register, its charts, and the buffet.

const STORE = 'anagrafica_locali/Hotel Mare';
const MODULES = { macchinari: true, merci: true, buffet: true };

/** Adds a reading from just after midnight, some days ago. */
const addReading = (backstage: Backstage, daysAgo: number, fields: Record<string, unknown>) => {
  // The seconds equal the number of days, and the time is just after midnight, so a reading from 0
  // days ago counts as today's at whatever hour the tests run.
  const timestamp = new Date();
  timestamp.setDate(timestamp.getDate() - daysAgo);
  timestamp.setHours(0, 0, daysAgo);
  // The id joins machine and day, so a test needs a new pair for each reading it adds. With Frigo
  // taken for days 0, 1, 2 0 and 21, for example, day 3 is still free.
  const id = `${fields.macchinario} ${daysAgo}`;
  // The given fields are spread last, so they can replace the defaults. The invalid record uses
  // this to store a list as its email.
  return backstage.write(`${STORE}/registrazioni/${id}`, { timestamp, email: 'anna@example.com', ...fields });
};

/**
 * Builds the store that many tests share. Frigo reads 3, 9, 2 and 1 degrees on days 0, 1, 20 and
 * 21, and Friggitrice reads 12 on day 2. Three readings are recent and two are old, which lets the
 * tests tell a short period from a long one.
 */
async function createStore(backstage: Backstage) {
  await backstage.write(STORE, { type: 'fisso', creato_il: new Date(), features: MODULES });
  await backstage.write(`${STORE}/macchinari/1`, { name: 'Frigo', type: 'freddo', min: 0, max: 4 });
  await backstage.write(`${STORE}/macchinari/2`, { name: 'Friggitrice', type: 'olio', max: 25 });
  await addReading(backstage, 0, { macchinario: 'Frigo', temperatura: 3, stato: '✅ CONFORME' });
  // At 9 degrees this reading is above the machine's maximum of 4. The tags in its corrective
  // action have to appear as plain text, and its image field holds a marker instead of a web
  // address.
  await addReading(backstage, 1, {
    macchinario: 'Frigo',
    temperatura: 9,
    stato: '⚠️ FUORI RANGE',
    azione_correttiva: 'Regolato <b>termostato</b>',
    url_immagine: 'in_attesa_di_rete',
  });
  await addReading(backstage, 2, { macchinario: 'Friggitrice', temperatura: 12, stato: '✅ OLIO CONFORME' });
  // The two older readings have no state at all, so the list also has to cope with records that
  // lack one.
  await addReading(backstage, 20, {
    macchinario: 'Frigo',
    temperatura: 2,
    url_immagine: 'https://example.com/photo.jpg',
  });
  // This value is an address in form, but it would run a script, so the list must not offer it as
  // a link.
  await addReading(backstage, 21, {
    macchinario: 'Frigo',
    temperatura: 1,
    url_immagine: 'javascript:alert(1)',
  });
  // The buffet tests expect records to name this user as "anna", the part of the address before
  // the @ sign.
  await backstage.hire('anna@example.com', { role: 'utente' });
}

test('the register filters by day and machine, and shows new records at once', async ({
  backstage,
  visit,
}) => {
  await createStore(backstage);
  const page = await visit('anna@example.com');
  await enterStore(page, 'Hotel Mare');
  await page.locator('#tab-registro').click();
  const rows = page.locator('#list li');
  const machine = page.locator('#filter-machine');
  const preset = (name: string) => page.locator('#local-reg-controls').getByRole('button', { name });

  // The period shown at first covers days 0 to 2 and leaves out days 20 and 21. Newest readings
  // come first, so row 0 is today's 3°C and row 1 is yesterday's 9°C.
  await expect(rows).toHaveCount(3);
  await expect(rows.nth(0)).toContainText('3°C');
  await expect(rows.nth(1)).toHaveClass('bad');
  // Finding the tags in the visible text proves that they were not turned into markup.
  await expect(rows.nth(1)).toContainText('Azione: Regolato <b>termostato</b>');

  await machine.selectOption('Frigo');
  await expect(rows).toHaveCount(2);
  // An invalid record does not hide the others.
  await addReading(backstage, 3, {
    macchinario: 'Frigo',
    temperatura: '4',
    stato: 7,
    note: { by: 'hand' },
    email: [],
  });
  await expect(rows).toHaveCount(3);
  // The temperature was stored as the text '4', yet it is shown like a number.
  await expect(rows.nth(2)).toContainText('4°C');

  await page.locator('#filter-type').selectOption('olio');
  // Choosing a type also narrows the list of machines. Frigo, selected until now, is no longer
  // offered.
  await expect(machine.locator('option')).toHaveText(['Tutti i macchinari', 'Friggitrice']);
  await expect(rows).toHaveCount(1);
  await page.locator('#filter-type').selectOption('ALL');

  await preset('30gg').click();
  // Six rows are five of Frigo, the invalid one included, and one of Friggitrice. So the earlier
  // choice of Frigo must no longer apply once the type has been changed and set back.
  await expect(rows).toHaveCount(6);
  // Only the photo that has a web address can be opened.
  await expect(page.locator('#list a')).toHaveAttribute('href', 'https://example.com/photo.jpg');

  // After the user has quickly changed the period several times, the last one is shown.
  for (const name of ['7gg', '30gg', '7gg', '30gg', 'Oggi']) await preset(name).click();
  await expect(rows).toHaveCount(1);
  // Any late answers for the earlier periods arrive before this new record. They must not change the list.
  await addReading(backstage, 0, {
    macchinario: 'Cella',
    temperatura: 12,
    is_iot: true,
    stato: '⚠️ FUORI RANGE',
  });
  // Cella is not among the store's machines, but its reading is listed next to today's reading of
  // Frigo.
  await expect(rows).toHaveCount(2);
  // A sensor's alarm is marked red, although it has no corrective action.
  await expect(rows.filter({ hasText: 'Cella' })).toHaveClass('bad');
  await expect(rows.filter({ hasText: 'Frigo' })).toHaveClass('ok');
  // The oldest reading is 21 days old, so a period that ends in 2020 matches nothing.
  await page.locator('#filter-date-end').fill('2020-01-01');
  await expect(page.locator('#list')).toHaveText('Nessun dato trovato nel periodo selezionato.');
});

test('a renamed fryer keeps its older readings in the list and in the chart', async ({
  backstage,
  visit,
}) => {
  await createStore(backstage);
  // The former name Bassa is what links the older reading to this machine, since readings store
  // the machine's name and not its id.
  const fryer = { name: 'Fritti sala', nomi_precedenti: ['Bassa'], type: 'olio', max: 25 };
  await backstage.write(`${STORE}/macchinari/3`, fryer);
  await addReading(backstage, 0, { macchinario: 'Fritti sala', temperatura: 14 });
  await addReading(backstage, 1, { macchinario: 'Bassa', temperatura: 21 });
  const page = await visit('anna@example.com');
  await enterStore(page, 'Hotel Mare');
  await page.locator('#tab-registro').click();
  await page.locator('#filter-machine').selectOption('Fritti sala');
  // Friggitrice is a fryer too, and its 12 must not slip into this list.
  await expect(page.locator('#list .record-value')).toHaveText(['14% TPM', '21% TPM']);
  await page.locator('#local-stats-panel summary').click();
  await page.locator('#graph-machine-select').selectOption('Fritti sala');
  // The peak of 21 comes from the reading under the old name. A chart that looked only for the
  // current name would show 14.
  await expect(page.locator('#graph-peak')).toHaveText('21%');
});

test('a register that is left open overnight shows the new day', async ({ backstage, visit }) => {
  await createStore(backstage);
  const page = await visit('anna@example.com');
  // The clock is installed before the reload so that the application starts with the replaced
  // timers. Timers set on the earlier load would not follow the jump of 24 hours below.
  await page.clock.install();
  await page.reload();
  await enterStore(page, 'Hotel Mare');
  await page.locator('#tab-registro').click();
  await page.locator('#local-reg-controls').getByRole('button', { name: 'Oggi' }).click();
  await expect(page.locator('#list li')).toHaveCount(1);
  await page.locator('#local-stats-panel summary').click();
  await page.locator('#graph-period').getByRole('button', { name: 'Oggi' }).click();
  await page.locator('#graph-machine-select').selectOption('Frigo');
  await expect(page.locator('#graph-peak')).toHaveText('3°C');
  // This is taken from the real clock of the test, not the page's, and lies on the day that the
  // page is about to reach.
  const timestamp = new Date(Date.now() + 24 * 3_600_000);
  await backstage.write(`${STORE}/registrazioni/next`, { macchinario: 'Frigo', temperatura: 2.5, timestamp });
  await page.clock.fastForward('24:00:00');
  await expect(page.locator('#list')).toContainText('2.5°C');
  // A single row shows that yesterday's 3°C has left the list, and not merely that the new reading
  // was added.
  await expect(page.locator('#list li')).toHaveCount(1);
  // The chart is checked after the user leaves the register and returns. The list above had to
  // change without any click.
  await page.locator('#tab-dashboard').click();
  await page.locator('#tab-registro').click();
  await expect(page.locator('#graph-peak')).toHaveText('2.5°C');
});

test("a tablet left on overnight does not list yesterday's deliveries and linen as today's", async ({
  workIn,
}) => {
  // Months count from 0, so 2 is March.
  const at = (day: number, hour: number) => new Date(2026, 2, day, hour);
  const linen = { type: 'lavanderia', locale: STORE_NAME, mittente: STORE_NAME, destinatario: 'Deposito' };
  const page = await workIn(
    ['merci', 'hotel_laundry'],
    {
      'merci/1': { fornitore: 'Metro', prodotti: [], esito_globale: 'CONFORME', timestamp: at(24, 8) },
      '/registri_haccp/1': { ...linen, esito: 'SPORCO INVIATO', valore: 5, timestamp: +at(24, 8) },
    },
    { at: at(24, 22) },
  );
  // Expects the record on the evening of the 24th and its removal on the morning of the 25th,
  // without a click in between. The fixed time changes only what the page reads as the current
  // date, while its timers go on running. At the end the clock returns to the evening, because the
  // next list must start with its record still counted as today's.
  const overNight = async (list: string, record: string) => {
    await expect(page.locator(list)).toContainText(record);
    await page.clock.setFixedTime(at(25, 8));
    await expect(page.locator(list)).not.toContainText(record);
    await page.clock.setFixedTime(at(24, 22));
  };
  // Dispatching the event skips the checks that a normal click makes, such as whether the tab is
  // visible.
  await page.locator('#tab-merci').dispatchEvent('click');
  await overNight('#merci-list-today', 'Metro');
  await page.locator('#tab-laundry').dispatchEvent('click');
  await page.locator('#laundry-filter-period').selectOption('1');
  await overNight('#laundry-registry-list', 'Deposito');
});

test('a chart shows the readings of the machine that was chosen last', async ({ backstage, visit }) => {
  await createStore(backstage);
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso', creato_il: new Date(), features: MODULES });
  const page = await visit('anna@example.com');
  await enterStore(page, 'Hotel Mare');
  await page.locator('#tab-registro').click();
  await expect(page.locator('#list li')).toHaveCount(3);
  await page.locator('#local-stats-panel summary').click();

  const machine = page.locator('#graph-machine-select');
  // The second choice follows at once, so an answer for Friggitrice may still be on its way. If it
  // won, the chart would show 12 instead of Frigo's values.
  await machine.selectOption('Friggitrice');
  await machine.selectOption('Frigo');
  // The recent readings of Frigo are 3 and 9, which gives an average of 6.0 and a peak of 9. One
  // canvas means that the second chart replaced the first.
  await expect(page.locator('#graph-average')).toHaveText('6.0°C');
  await expect(page.locator('#graph-peak')).toHaveText('9°C');
  await expect(page.locator('#graph-area canvas')).toHaveCount(1);
  await expect(page.locator('#graph-area')).toContainText('Limite Max (4°C)');
  await page.locator('#graph-date-start').fill('2020-01-01');
  // The longer period adds the readings 2 and 1, so the average is 15 / 4 = 3.75, shown as 3.8.
  await expect(page.locator('#graph-average')).toHaveText('3.8°C');
  await page.locator('#graph-date-end').fill('2020-01-02');
  await expect(dialogText(page)).toContainText('Nessun dato trovato');
  await expect(page.locator('#graph-area canvas')).toHaveCount(0);
  await pressDialogButton(page);
  // Returning to the register shows no message about missing data.
  await page.locator('#tab-dashboard').click();
  await page.locator('#tab-registro').click();
  // Waiting until the chart is no longer busy matters here. Otherwise the check for a hidden
  // dialog could pass before a message had the chance to appear.
  await expect(page.locator('#graph-area')).not.toHaveAttribute('aria-busy');
  await expect(dialogText(page)).toBeHidden();
});

test('once a record is saved, its form is empty, even if the user typed in it meanwhile', async ({
  server,
  workIn,
}) => {
  const page = await workIn(['scarti', 'buffet', 'smaltimento', 'gas'], {
    '/global_products/1': { code: 'UOV', name: 'Uova', um1: 'Pz' },
    'macchinari/1': { name: 'Friggitrice', type: 'olio' },
    'olio_config/fusti': { Fusto: { max_litri: 100, litri_attuali: 0 } },
    'gas_config/giacenze': { CO2: { pieni: [], vuoti: 0 } },
  });
  // Each entry gives the tab, the fields to fill by id, the buttons that save the form in the
  // order they are pressed, and the field in which the user goes on typing.
  const forms: [mode: string, entered: Record<string, string>, buttons: string[], next: string][] = [
    ['scarti', { 'scarti-product': 'UOV', 'scarti-qty': '2' }, ['Registra Scarto'], 'scarti-qty'],
    ['buffet', { 'buffet-prodotto': 'Yogurt', 'buffet-temp': '4' }, ['AVVIA ESPOSIZIONE'], 'buffet-temp'],
    [
      'smaltimento',
      { 'olio-frig': 'Friggitrice', 'olio-fusto': 'Fusto', 'olio-litri': '8' },
      ['SVERSA OLIO'],
      'olio-litri',
    ],
    [
      'gas',
      { 'gas-mag-tipo': 'CO2', 'gas-mag-lotto': 'L. 7' },
      ['Registra Carico', 'Conferma Carico'],
      'gas-mag-lotto',
    ],
  ];
  for (const [mode, entered, buttons, next] of forms) {
    await page.locator(`#tab-${mode}`).click();
    for (const [id, content] of Object.entries(entered)) {
      const field = page.locator(`#${id}`);
      // A select element cannot be filled like a text field, so the kind of element decides which
      // call is used.
      if (await field.evaluate(({ tagName }) => tagName === 'SELECT')) await field.selectOption(content);
      else await field.fill(content);
    }
    // While the server is frozen the save cannot finish, which leaves time to type a 3 into the
    // form. Thawing lets the save complete, and the field must then be empty, without the old
    // value or the 3.
    server.freeze();
    for (const name of buttons) await page.getByRole('button', { name }).click();
    // Forcing the click skips the wait for the field to be ready for input, which might not end
    // during the save.
    await page.locator(`#${next}`).click({ force: true });
    await page.keyboard.type('3');
    server.thaw();
    await pressDialogButton(page);
    await expect(page.locator(`#${next}`)).toHaveValue('');
  }
});

test('if two colleagues withdraw a product from the buffet, only the first withdrawal counts', async ({
  backstage,
  visit,
}) => {
  await createStore(backstage);
  const page = await visit('anna@example.com');
  await enterStore(page, 'Hotel Mare');
  await page.locator('#tab-buffet').click();
  await page.locator('#btn-start-buffet').click();
  await expect(dialogText(page)).toHaveText("Inserisci Prodotto e Temperatura d'uscita.");
  await pressDialogButton(page);

  // The spaces around the name must be gone in the stored record, while the apostrophe stays. The
  // temperature 0 must count as entered, not as an empty field.
  await page.locator('#buffet-prodotto').fill(" Affettati dell'oste ");
  await page.locator('#buffet-temp').fill('0');
  await page.locator('#buffet-temp').press('Enter');
  await pressDialogButton(page);
  const exposed = page.locator('#buffet-active-list li');
  await expect(exposed).toContainText('Esposto da 0.0 ore');
  await expect.poll(() => backstage.list(`${STORE}/buffet`)).toHaveLength(1);
  const [started] = await backstage.list(`${STORE}/buffet`);
  expect(started).toMatchObject({
    locale: 'Hotel Mare',
    operatore_apertura: 'anna',
    prodotto: "Affettati dell'oste",
    temp_uscita: 0,
    stato: 'IN_CORSO',
  });

  // A colleague is about to withdraw the same product.
  await backstage.hire('luca@example.com', { role: 'utente' });
  // The colleague's page opens the withdrawal dialog but does not confirm yet. Two hours later by
  // its own clock, the product has turned from ok to bad.
  const colleague = await visit('luca@example.com');
  await enterStore(colleague, 'Hotel Mare');
  await colleague.locator('#tab-buffet').click();
  await expect(colleague.locator('#buffet-active-list li')).toHaveClass(/ok/);
  await colleague.clock.setFixedTime(Date.now() + 2 * 3_600_000);
  await colleague.getByRole('button', { name: 'Aggiorna' }).click();
  await expect(colleague.locator('#buffet-active-list li')).toHaveClass(/bad/);
  await colleague.locator('#buffet-active-list button').click();

  await exposed.getByRole('button').click();
  // Escape must close the dialog without withdrawing the product, which is why it can be opened a
  // second time.
  await page.keyboard.press('Escape');
  await expect(page.locator('#buffet-close-modal')).toBeHidden();
  await exposed.getByRole('button').click();
  await page.locator('#buffet-close-action').selectOption('ABBATTUTO E CONSERVATO');
  // The double click must not withdraw twice. The single entry expected in the register further
  // down proves it.
  await page.locator('#btn-confirm-buffet').dblclick();
  await pressDialogButton(page);
  await expect(exposed).toHaveCount(0);

  // The product disappears from the colleague's list, but the dialog opened earlier can still be
  // confirmed. That late attempt must be refused with the name of the first user.
  await expect(colleague.locator('#buffet-active-list li')).toHaveCount(0);
  await colleague.locator('#btn-confirm-buffet').click();
  await expect(dialogText(colleague)).toContainText('già ritirato da anna');

  // Spreading the record as it was at the start checks that closing it only adds to or updates it,
  // and that the colleague's attempt left no trace.
  expect(await backstage.list(`${STORE}/buffet`)).toEqual([
    expect.objectContaining({
      ...started,
      stato: 'CHIUSO',
      operatore_chiusura: 'anna',
      azione_reso: 'ABBATTUTO E CONSERVATO',
      note_chiusura: '',
    }),
  ]);
  expect(await backstage.list('registri_haccp')).toEqual([
    expect.objectContaining({
      type: 'buffet',
      locale: 'Hotel Mare',
      operatore: 'anna',
      esito: 'ABBATTUTO E CONSERVATO',
      dettagli: 'Temp. Uscita: 0°C',
      note: '-',
    }),
  ]);

  // This record has hardly any fields and is the newest, so it has to appear above the withdrawal
  // without breaking the list. The empty text in the expectation below matches whatever that row
  // shows.
  const odd = { type: 'buffet', locale: 'Hotel Mare', timestamp: Date.now() + 1 };
  await backstage.write('registri_haccp/odd', odd);
  await page.locator('#tab-registro').click();
  await page.locator('#btn-reg-buffet').click();
  await expect(page.locator('#view-reg-buffet li')).toContainText(['', 'ABBATTUTO E CONSERVATO']);
  await page.locator('#btn-reg-merci').click();
  await expect(page.locator('#view-reg-merci')).toContainText('Nessun arrivo registrato');
  // When the user opens the register again, it begins with the readings.
  await page.locator('#tab-dashboard').click();
  await page.locator('#tab-registro').click();
  await expect(page.locator('#view-reg-merci')).toBeHidden();
  await expect(page.locator('#filters-temp')).toBeVisible();
});

test('after too long on the buffet, disposal is preselected, and not the user’s last choice', async ({
  backstage,
  workIn,
}) => {
  const ham = { prodotto: 'Prosciutto', temp_uscita: 4, stato: 'IN_CORSO', timestamp_inizio: Date.now() };
  // 18e6 milliseconds are five hours.
  const old = { ...ham, timestamp_inizio: Date.now() - 18e6 };
  const page = await workIn(['buffet'], {
    'buffet/1': ham,
    'buffet/2': { ...ham, prodotto: 'Latte' },
    'buffet/3': { ...old, prodotto: 'Tonno' },
  });
  await page.locator('#tab-buffet').click();
  const action = page.locator('#buffet-close-action');
  // Checks the preselected action first and then picks another, so the value recorded is the
  // user's choice and not the proposal.
  const takeOff = async (product: string, proposed: string) => {
    await page.locator('#buffet-active-list li', { hasText: product }).getByRole('button').click();
    await expect(action).toHaveValue(proposed);
    await action.selectOption('RESO IN FRIGO (Entro limiti)');
    await page.locator('#btn-confirm-buffet').click();
    await pressDialogButton(page);
  };
  // Disposal is proposed as long as the user has chosen nothing. Latte then gets the choice made
  // for Prosciutto, but Tonno, out for five hours, goes back to disposal despite that choice.
  await takeOff('Prosciutto', 'SMALTITO (Food Waste)');
  await takeOff('Latte', 'RESO IN FRIGO (Entro limiti)');
  await takeOff('Tonno', 'SMALTITO (Food Waste)');
  const recorded = (await backstage.list('registri_haccp')).map(({ esito }) => esito);
  expect(recorded).toEqual(Array(3).fill('RESO IN FRIGO (Entro limiti)'));
});

test('the buffet form is cleared when the user opens another store', async ({ backstage, visit }) => {
  await createStore(backstage);
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso', creato_il: new Date(), features: MODULES });
  const page = await visit('anna@example.com');
  await enterStore(page, 'Hotel Mare');
  await page.locator('#tab-buffet').click();
  await page.locator('#buffet-prodotto').fill('Latte');
  // Calls the page's own global function, so the store changes without a reload, which would have
  // emptied the form anyway.
  await page.evaluate(() =>
    (globalThis as unknown as { selectLocale(store: string): void }).selectLocale('Bar'),
  );
  await expect(page.locator('#topbar-locale-title')).toContainText('Bar');
  await page.locator('#tab-buffet').click();
  await expect(page.locator('#buffet-prodotto')).toHaveValue('');
});

test('without a network, products can be put on the buffet and withdrawn', async ({
  backstage,
  server,
  visit,
}) => {
  await createStore(backstage);
  const page = await visit('anna@example.com');
  await enterStore(page, 'Hotel Mare');
  await page.locator('#tab-buffet').click();
  await page.context().setOffline(true);
  await page.locator('#buffet-prodotto').fill('Yogurt');
  // The comma is typed key by key as on a keyboard, and the saved record must show 4.5.
  await page.locator('#buffet-temp').pressSequentially('4,5');
  await page.locator('#btn-start-buffet').click();
  await pressDialogButton(page);
  await page.locator('#buffet-active-list button').click();
  await page.locator('#btn-confirm-buffet').click();
  await expect(dialogText(page)).toHaveText('Buffet ritirato e salvato a registro.');
  await pressDialogButton(page);
  await expect(page.locator('#buffet-active-list')).toHaveText('Nessun prodotto esposto.');

  await page.context().setOffline(false);
  // The writes made offline reach the server some time after the connection returns, so the test
  // polls. The action is disposal because the user left the preselected one.
  await expect
    .poll(() => backstage.list('registri_haccp'))
    .toEqual([
      expect.objectContaining({
        prodotto: 'Yogurt',
        dettagli: 'Temp. Uscita: 4.5°C',
        esito: 'SMALTITO (Food Waste)',
      }),
    ]);
  expect(await backstage.list(`${STORE}/buffet`)).toEqual([expect.objectContaining({ stato: 'CHIUSO' })]);

  // A colleague's product is listed once a slow server answers.
  await backstage.write(`${STORE}/buffet/latte`, {
    prodotto: 'Latte',
    timestamp_inizio: Date.now(),
    stato: 'IN_CORSO',
  });
  // The refresh is requested while the server cannot answer, so Latte can only appear from the
  // answer that comes after the thaw.
  server.freeze();
  await page.getByRole('button', { name: 'Aggiorna' }).click();
  server.thaw();
  await expect(page.locator('#buffet-active-list')).toContainText('Latte');

  // An offline device that has never loaded a list does not claim that it is empty.
  await backstage.hire('luca@example.com', { role: 'utente' });
  const other = await visit('luca@example.com');
  // The store is entered while still online, but its buffet and register are first opened offline,
  // so this device has no copy of those lists.
  await enterStore(other, 'Hotel Mare');
  await other.context().setOffline(true);
  await other.locator('#tab-buffet').click();
  await expect(other.locator('#buffet-active-list .awaited')).toBeVisible();
  await other.locator('#tab-registro').click();
  await expect(other.locator('#list')).toContainText('Caricamento');
  // The pause gives a wrong message about missing data time to appear. Without it the next check
  // could pass too early.
  await other.waitForTimeout(1500);
  await expect(other.locator('#list')).not.toContainText('Nessun dato');
  await other.context().setOffline(false);
  await expect(other.locator('#list li').first()).toBeVisible();

  // If an offline device withdraws a product that a colleague has already withdrawn, the colleague's record stays.
  const takeOff = async (who: Page, action: string) => {
    // Expects the same success message from both users, since a device without a network cannot
    // know that a colleague was faster.
    await who.locator('#buffet-active-list button').click();
    await who.locator('#buffet-close-action').selectOption(action);
    await who.locator('#btn-confirm-buffet').click();
    await expect(dialogText(who)).toHaveText('Buffet ritirato e salvato a registro.');
    await pressDialogButton(who);
  };
  // The first page goes offline while Latte is still in its list. The colleague then withdraws it
  // online, and the offline page does so afterwards with another action.
  await page.context().setOffline(true);
  await other.locator('#tab-buffet').click();
  await takeOff(other, 'ABBATTUTO E CONSERVATO');
  await takeOff(page, 'SMALTITO (Food Waste)');
  await page.locator('#buffet-prodotto').fill('Burro');
  await page.locator('#buffet-temp').fill('4');
  await page.locator('#btn-start-buffet').click();
  await pressDialogButton(page);
  await page.context().setOffline(false);
  // Yogurt, Latte and Burro make three. Burro was added after the offline withdrawal, so its
  // arrival is the sign that the waiting writes are being handled and the outcome for Latte can be
  // checked.
  await expect.poll(() => backstage.list(`${STORE}/buffet`)).toHaveLength(3);
  const ofMilk = ({ prodotto }: Fields) => prodotto === 'Latte';
  expect((await backstage.list('registri_haccp')).filter(ofMilk).map(({ esito }) => esito)).toEqual([
    'ABBATTUTO E CONSERVATO',
  ]);
  expect((await backstage.read(`${STORE}/buffet/latte`))!.azione_reso).toBe('ABBATTUTO E CONSERVATO');
});

test('the head office sees the charts of every store', async ({ backstage, openOffice }) => {
  await createStore(backstage);
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso' });
  const page = await openOffice('VISTA GENERALE');
  await page.locator('#tab-registro').click();
  await page.locator('#sa-global-graph-panel summary').click();
  const store = page.locator('#sa-graph-locale-select');
  const machine = page.locator('#sa-graph-machine-select');
  // The stores are listed by name, although Hotel Mare was created first.
  await expect(store.locator('option')).toHaveText(['-- Seleziona Locale --', 'Bar', 'Hotel Mare']);
  await store.selectOption('Bar');
  // Bar has no machines, so the second list explains this and cannot be used.
  await expect(machine).toContainText('(Nessun macchinario configurato)');
  await expect(machine).toBeDisabled();
  await store.selectOption('Hotel Mare');
  await machine.selectOption('Friggitrice');
  // Friggitrice has one reading, 12, which is therefore also the peak.
  await expect(page.locator('#sa-graph-peak')).toHaveText('12%');
});
