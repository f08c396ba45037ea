/*
 * Drives the app in a browser through the checks that staff fill in and sign, for stores, hotel
 * rooms with a minibar, and a vehicle. Each test seeds its data through `workIn` and works in the
 * page it gets back. It then compares what the screen shows, or what `backstage` finds in the
 * stored records. The helpers keep no state and take the page as an argument, so two pages can
 * work side by side in one test. Order matters: the clock is moved before the screen that depends
 * on it is opened, and each signing is followed by a wait for its visible result.
 */
import { devices, type Locator, type Page } from '@playwright/test';
import { expect, STORE, test } from './fixture';
import { dialogText, pickStore, pressDialogButton, unfoldGroup } from './steps';

// Phases of the day: their tasks, the user's entries, and the signed records.

const PHONE = { ...devices['Pixel 7'] };

/**
 * JavaScript counts months from 0, so month 2 is March. All these times fall on 24 March 2026, and
 * a `checkOut` of `2026-03-24` further down therefore means a departure on the same day.
 */
const at = (hour: number, minute = 0) => new Date(2026, 2, 24, hour, minute);

const questions = (...texts: string[]) => texts.map((text) => ({ text, type: 'standard' }));

/**
 * Looks only inside the group named after the question, because a phase can hold several questions
 * with the same two buttons.
 */
const reply = (page: Page, question: string, words: 'SI' | 'NO') =>
  page.getByRole('group', { name: question }).getByRole('button', { name: words }).click();

/**
 * This only clicks and does not wait for anything to be saved. The caller must next expect a
 * dialog, the dashboard or a changed button, or its following step may run on the old screen.
 */
const sign = (page: Page) => page.locator('#btn-save-workflow').click();

/**
 * Sends the event straight to the tab, without Playwright's checks that it is visible and
 * uncovered, so the step does not depend on the layout of a phone's screen.
 */
const goHome = (page: Page) => page.locator('#tab-dashboard').dispatchEvent('click');

/** Takes a reading of the selected machine on a phone. */
async function takeReading(page: Page, value: string) {
  // `tap` needs a context with touch, which is why every test that takes a reading passes `device:
  // PHONE`. The typed keys go to whatever has the focus after the tap.
  await page.locator('#res-temp-input').tap();
  await page.keyboard.type(value);
  await page.getByRole('button', { name: 'CONFERMA OK' }).click();
  await page.locator('#btn-save-haccp').click();
  await pressDialogButton(page);
}

/** Takes a reading for the open phase, and returns to it. */
async function measure(page: Page, machine: string, value: string) {
  await page.getByRole('button', { name: `Misura: ${machine}` }).click();
  await takeReading(page, value);
  // Waits for the return from the reading screen, so that a following `measure` or `sign` finds
  // the phase open. Where a reading should not lead back here, `takeReading` is called directly.
  await expect(page.locator('#mode-workflow')).toBeVisible();
}

const PRODUCTS = ['Burro', 'Latte', 'Panna', 'Uova', 'Yogurt'];

// The steps follow one day: too early at 6:30, opening at 8:00, a reload with the form half
// filled, signing without a network, and closing at 15:30. Each stage builds on the data that the
// one before has left.
test('an opening phase survives a reload and can be signed offline; the store can close early', async ({
  backstage,
  workIn,
}) => {
  // Triples the time limit, as the test includes a reload, a spell offline and two signed phases.
  test.slow();
  const frozen = { name: 'Congelatore', min: -22, max: -18, photoRule: 'NONE' };
  // The 7:10 reading of Cella already lies within the opening hours, 7 to 11. The closing check
  // names Congelatore alone, so Cella plays no part in it.
  const page = await workIn(
    ['macchinari', 'prodotti'],
    {
      'config/turni': { APERTURA: { start: 7, end: 11 }, CHIUSURA: { start: 18, end: 23 } },
      'config/checklist': {
        APERTURA: [...questions('Luci accese', "L'acqua è calda?"), { text: 'Freddo', type: 'temp_control' }],
        CHIUSURA: [{ text: 'Freddo', type: 'macchinario_Congelatore' }],
      },
      'config/prodotti': {
        APERTURA: {
          random: true,
          items: PRODUCTS.map((name) => ({ isCategory: false, name, code: name.toUpperCase() })),
        },
        CHIUSURA: { random: false, items: [{ isCategory: false, name: 'Panna', code: 'P' }] },
      },
      'macchinari/1': frozen,
      'macchinari/2': { name: 'Cella', min: 0, max: 4 },
      'registrazioni/1': {
        ...{ macchinario: 'Cella', temperatura: 9, timestamp: at(7, 10) },
        ...{ stato: '⚠️ FUORI RANGE', azione_correttiva: 'Porta chiusa' },
      },
    },
    { at: at(6, 30), device: PHONE },
  );

  await page.locator('#status-apertura').click();
  await expect(dialogText(page)).toContainText('inizia alle 7:00');
  await pressDialogButton(page);

  // `setFixedTime` changes the time that the page reads but lets its timers run on. The dashboard
  // is opened again afterwards, now that 8:00 is within the opening hours.
  await page.clock.setFixedTime(at(8));
  await goHome(page);
  await page.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await reply(page, 'Luci accese', 'SI');
  await reply(page, "L'acqua è calda?", 'NO');
  await page.getByPlaceholder('Motivazione').fill('Caldaia guasta');
  // Only product rows have a Lotto field, so questions and machines are left out. A locator is
  // looked up afresh at each use, so `rows` still works after the reload.
  const rows = page.locator('#workflow-list li').filter({ has: page.getByLabel('Lotto') });
  // Returns for example `Latte L1`, or `Burro ` with a space at the end if the lot is empty. The
  // comparison with the signed record relies on that space.
  const entered = async (row: Locator) =>
    `${await row.locator('strong').textContent()} ${await row.getByLabel('Lotto').inputValue()}`;
  // Three of the five products are drawn. The wait must come before `rows.all()`, which takes the
  // rows present at that moment and does not wait for them.
  await expect(rows).toHaveCount(3);
  await rows.nth(1).getByLabel('Lotto').fill('L1');
  const sample = await Promise.all((await rows.all()).map(entered));
  // 9 is above the maximum of 4, and the earlier reading is shown with its warning without a new
  // measurement.
  await expect(page.locator('.machine', { hasText: 'Cella' })).toContainText('⚠️ 9°C');
  await measure(page, 'Congelatore', '-19');
  await expect(page.locator('.machine', { hasText: 'Congelatore' })).toContainText('-19°C');

  // Wait until the page has changed the browser's history: a later change would cancel the reload.
  await page.waitForFunction(() => history.state?.step === 2);
  await page.reload();
  await pickStore(page, 'Trattoria');
  await page.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await expect(page.getByPlaceholder('Motivazione')).toHaveValue('Caldaia guasta');
  // The same names in the same order show that the draw was not repeated, and the lot L1 in the
  // middle row shows that unsigned entries were kept.
  expect(await Promise.all((await rows.all()).map(entered))).toEqual(sample);

  // Two rows still have no lot, and no expiry date has been entered, so the signing must be
  // refused.
  await sign(page);
  await expect(dialogText(page)).toContainText('LOTTO che la SCADENZA');
  await pressDialogButton(page);
  // Gives each row a lot with its own place: L0, L1 and L2. The record can then be matched to the
  // rows.
  for (const [place, row] of (await rows.all()).entries()) {
    await row.getByLabel('Lotto').fill(`L${place}`);
    await row.getByLabel('Scadenza').fill('2026-04-01');
  }
  // The network goes only once the form is complete, so that the signing itself happens offline.
  // The phase must show as completed before the connection returns.
  await page.context().setOffline(true);
  await sign(page);
  await expect(page.locator('#mode-dashboard')).toBeVisible();
  await expect(page.locator('#status-apertura')).toHaveText('COMPLETATO');
  await page.context().setOffline(false);

  // Returns the records of phases, except yesterday's missed ones.
  const signed = async (place: string) =>
    (await backstage.list(place)).filter(({ fase, is_lost }) => fase && !is_lost);
  // The record reaches the server some time after the connection is back, so the count is polled.
  await expect.poll(async () => (await signed('registri_haccp')).length).toBe(1);
  const [inStore] = await signed(`${STORE}/checklist`);
  const [inRegister] = await signed('registri_haccp');
  expect(inStore).toMatchObject({
    fase: 'APERTURA',
    is_late: false,
    checklist: {
      'Luci accese': { status: true, note: '' },
      "L'acqua è calda?": { status: false, note: 'Caldaia guasta' },
    },
  });
  const ofProducts = (inRegister!.dati as { tipo: string; task: string; lotto: string }[]).slice(0, 3);
  // Puts the final lots into the earlier sample: `Uova ` becomes `Uova L0`, `Burro L1` stays as it
  // is, and `Latte ` becomes `Latte L2`.
  expect(ofProducts.map(({ task, lotto }) => `${task} ${lotto}`)).toEqual(
    sample.map((row, place) => row.replace(/ L1$| $/, ` L${place}`)),
  );
  expect(inRegister).toMatchObject({ esito: 'COMPLETED', operatore: 'anna' });

  // With the products module off, no batch numbers are required.
  await backstage.write(STORE, { features: { macchinari: true, prodotti: false } });
  // At 15:30 the opening hours are over and the closing hours, from 18, have not begun, so the
  // closing has to be started with the button for closing early.
  await page.clock.setFixedTime(at(15, 30));
  await goHome(page);
  await page.getByRole('button', { name: 'Forza Chiusura Anticipata' }).click();
  // The -19 of the morning does not count for the closing phase, which asks for a reading of its
  // own.
  await measure(page, 'Congelatore', '-20');
  await sign(page);
  await expect(page.locator('#status-chiusura')).toHaveText('COMPLETATO');
  await page.locator('#status-chiusura').click();
  await expect(dialogText(page)).toContainText('già completata');
});

test('a phase of a new store has no checks until the manager adds one', async ({ workIn }) => {
  const hours = { 'config/turni': { APERTURA: { start: 7, end: 11 } } };
  const page = await workIn(
    ['macchinari'],
    { ...hours, 'macchinari/1': { name: 'Frigo', min: 0, max: 4 } },
    { role: 'admin', at: at(8) },
  );
  // Called before and after the check is added, with no reload in between, so the running page
  // itself must pick up the new check.
  const open = () => page.locator('#status-apertura').click();
  await open();
  await expect(page.locator('#workflow-list')).toContainText('Nessun controllo configurato.');

  await page.locator('#tab-opzioni').click();
  await page.locator('#card-config-checklist > summary').click();
  await expect(page.locator('#loc-check-list')).toContainText('Nessun controllo');
  await page.locator('#loc-check-new').fill('Freddo');
  await page.locator('#loc-check-type').selectOption('temp_control');
  await page.locator('#btn-add-check').click();
  await expect(page.locator('#loc-check-list')).toContainText('Freddo');

  await goHome(page);
  await open();
  // `temp_control` names no machine. The check called Freddo therefore produces a button for
  // Frigo, the one machine of this store.
  await expect(page.getByRole('button', { name: 'Misura: Frigo' })).toBeVisible();
  await expect(page.locator('#workflow-list')).not.toContainText('Nessun controllo');
});

test('an expiry date with a two-digit year is in this century', async ({ backstage, workIn }) => {
  const page = await workIn(['prodotti'], {
    'config/turni': { daily_mode: true, daily_h24: true, APERTURA: { start: 0, end: 23 } },
    'config/checklist': { APERTURA: [] },
    'config/prodotti': { APERTURA: { items: [{ isCategory: false, name: 'Salmone', code: 'SAL' }] } },
  });
  await page.getByRole('button', { name: 'AVVIA CONTROLLI' }).click();
  await page.locator('.product').getByLabel('Lotto').fill('L1');
  // Browsers differ in the order of day and month, so type a date where both are equal.
  await page.locator('.product').getByLabel('Scadenza').focus();
  // The keys enter 11, 11 and 27 one after another. `fill` would not do, because it takes only a
  // complete ISO date. A browser's date field takes a typed 27 as the year 0027, which the page
  // has to turn into 2027.
  await page.keyboard.type('111127');
  await sign(page);
  await expect(page.locator('#mode-dashboard')).toBeVisible();
  // For arrays, `toMatchObject` compares the lengths too, so there must be exactly one record with
  // exactly one entry.
  expect(await backstage.list('registri_haccp')).toMatchObject([
    { dati: [{ lotto: 'L1', scadenza: '2027-11-11' }] },
  ]);
});

test('after a reading for a phase, the focus moves to the next machine that has no reading yet', async ({
  workIn,
}) => {
  // The test starts with the middle one of these names, so that the next machine can be told from
  // the first one without a reading.
  const names = ['Bar', 'Cella', 'Frigo'];
  const page = await workIn(
    ['macchinari'],
    {
      'config/turni': { APERTURA: { start: 7, end: 11 } },
      'config/checklist': { APERTURA: [{ text: 'Freddo', type: 'temp_control' }] },
      ...Object.fromEntries(names.map((name) => [`macchinari/${name}`, { name, min: 0, max: 4 }])),
    },
    { at: at(8), device: PHONE },
  );
  await page.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await measure(page, 'Cella', '3');
  // Frigo gets the focus although Bar, earlier in the list, has no reading either.
  await expect(page.getByRole('button', { name: 'Misura: Frigo' })).toBeFocused();
  await measure(page, 'Frigo', '3');
  await measure(page, 'Bar', '3');
  // No machine lacks a reading now, so the focus goes to the entry of the one just measured.
  await expect(page.locator('.machine', { hasText: 'Bar' })).toBeFocused();
});

test('if a machine is switched off during a phase, the phase no longer asks for its reading', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(
    ['macchinari'],
    {
      'config/turni': { APERTURA: { start: 7, end: 11 } },
      'config/checklist': { APERTURA: [{ text: 'Freddo', type: 'temp_control' }] },
      ...Object.fromEntries(['Bar', 'Frigo'].map((name) => [`macchinari/${name}`, { name, min: 0, max: 4 }])),
    },
    { at: at(8), device: PHONE },
  );
  await page.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await measure(page, 'Bar', '3');
  await backstage.write(`${STORE}/macchinari/Frigo`, { active: false });
  // Waits until the change has arrived in the page's own list of machines. Otherwise the click
  // below could come first and open the reading of a machine that still counts as active.
  await page.waitForFunction(() => !Reflect.get(globalThis, 'CONFIG_MACCHINARI').Frigo.active);
  await page.getByRole('button', { name: 'Misura: Frigo' }).click();
  // With an array, `toHaveText` demands one element for each entry, so Bar must be the only
  // machine left.
  await expect(page.locator('.machine')).toHaveText([/Bar/]);
  await sign(page);
  await expect(page.locator('#mode-dashboard')).toBeVisible();
});

test('two devices check the same minibar, an answer is lost, and each drink is charged once', async ({
  backstage,
  workIn,
}) => {
  test.slow();
  const ROOM = 'anagrafica_locali/Camera 101';
  const lot = (lotto: string) => ({ lotto, scadenza: '2026-12-31' });
  const inRoom = { store: 'Camera 101', type: 'rooms', at: at(10) } as const;
  const records = {
    'config/turni': { daily_mode: true, daily_h24: true, APERTURA: { start: 0, end: 23 } },
    'config/checklist': { APERTURA: [], HK_FERMATA: questions('Letto rifatto'), HK_PARTENZA: [] },
    'config/prodotti': { APERTURA: { items: [{ isCategory: false, name: 'Acqua', code: 'H2O', qty: 3 }] } },
    '/anagrafica_locali/Camera 101': {
      ...{ guest: 'Maria Bianchi', isCheckedIn: true, checkIn: '2026-03-23', checkOut: '2026-03-26' },
      minibar_inventory: { Acqua: ['A', 'B', 'C'].map(lot) },
    },
  };
  const maid = await workIn(['prodotti'], records, inRoom);
  // The records are empty because the maid's call has already seeded the room that both share.
  const boss = await workIn(['prodotti'], {}, { ...inRoom, role: 'superadmin' });
  expect(await maid.evaluate(countPieces)).toEqual(['#1 L1', '#2 ']);
  // Both mark lot A, the same bottle, before either has signed. Only the boss marks B and only the
  // maid adds D, so three marks stand for two drinks.
  for (const page of [maid, boss]) {
    await page.getByRole('button', { name: 'AVVIA RASSETTO' }).click();
    await reply(page, 'Letto rifatto', 'SI');
    await page.getByRole('button', { name: 'Segna consumato dal cliente: Acqua A' }).click();
  }
  await boss.getByRole('button', { name: 'Segna consumato dal cliente: Acqua B' }).click();
  await maid.getByRole('button', { name: 'Carico (Aggiungi): Acqua' }).click();
  await maid.getByRole('textbox', { name: 'Lotto: Acqua' }).last().fill('D');
  await sign(maid);
  await expect(dialogText(maid)).toContainText('LOTTO che la SCADENZA');
  await pressDialogButton(maid);
  await maid.getByLabel('Scadenza: Acqua').last().fill('2026-12-31');

  // The server's first answer is lost.
  let lost = 0;
  let isHeld = false;
  // The server receives and stores the first commit, but its answer is dropped, so the page cannot
  // know that it succeeded. `lost++` gives 0 for that request alone, and later ones pass
  // unchanged. The route belongs to the maid's context and leaves the boss's requests alone.
  await maid.context().route(/documents:commit/, async (route) => {
    if (lost++) return route.continue();
    // Read while the request is under way: the form must be locked during that time.
    isHeld = await maid.locator('#workflow-list textarea').isDisabled();
    await route.fetch();
    await route.abort();
  });
  await sign(maid);
  await expect(maid.getByRole('button', { name: 'Housekeeping Completato' })).toBeVisible();
  await sign(boss);
  await expect(boss.getByRole('button', { name: 'Housekeeping Completato' })).toBeVisible();

  expect(lost).toBeGreaterThan(1);
  expect(isHeld).toBe(true);
  // A is charged once although it was marked twice and sent again. With B that makes 2. Of A, B, C
  // and the added D, the lots C and D remain.
  expect(await backstage.read(ROOM)).toMatchObject({
    minibar_consumo_attuale: { Acqua: { code: 'H2O', qty: 2 } },
    minibar_inventory: { Acqua: [lot('C'), lot('D')] },
  });
  const signed = (await backstage.list('registri_haccp')).filter(({ fase }) => fase === 'HK_FERMATA');
  // The maid's record says 3 - 1 + 1 = 3. The boss signs later, when A is already charged, so that
  // record counts only B and finds two pieces left, C and D.
  const remains = signed.map(({ dati }) => (dati as { valore: string }[])[0]!.valore);
  expect(remains.sort()).toEqual([
    'Rimanenti: 2/3 | Consumati: 1',
    'Rimanenti: 3/3 | Consumati: 1 | Ricaricati: 1',
  ]);

  await boss.locator('#btn-back-sa-app').click();
  await boss.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
  await unfoldGroup(boss, 'Camera 101');
  await boss.getByRole('button', { name: 'Conto Minibar / Consumazioni: Camera 101' }).click();
  await expect(dialogText(boss)).toContainText(/Maria Bianchi.*Acqua.*x 2/s);
});

const VERDI = { guest: 'Verdi', checkIn: '2026-03-24', checkOut: '2026-03-26', arrivato_il: +at(12) };

// Makes one test for each way in which the room can change while the check waits. In the first,
// the stay ends on the day of the test, so the work is a departure cleaning, and Verdi then takes
// the room. In the second, the stay should last until 26 March, but the room is emptied early. The
// inner spreads only group fields on one line.
for (const { title, checkOut, work, question, meanwhile, next, after } of [
  {
    title: 'the next guest has arrived',
    ...{ checkOut: '2026-03-24', work: 'AVVIA PULIZIA PARTENZA', question: 'Letto cambiato' },
    ...{ meanwhile: VERDI, next: 'PREPARAZIONE ARRIVO', after: 'Housekeeping Completato' },
  },
  {
    title: 'the stay ended early',
    ...{ checkOut: '2026-03-26', work: 'AVVIA RASSETTO', question: 'Letto rifatto' },
    ...{ meanwhile: { guest: '', checkIn: '', checkOut: '', isCheckedIn: false } },
    ...{ next: 'AVVIA PULIZIA', after: 'AVVIA PULIZIA' },
  },
])
  test(`a minibar check sent late charges the departed guest, even if ${title}`, async ({
    backstage,
    workIn,
  }) => {
    const ROOM = 'anagrafica_locali/Camera 101';
    const water = { lotto: 'A', scadenza: '2026-12-31' };
    const stay = { guest: 'Rossi', checkIn: '2026-03-22', checkOut, isCheckedIn: true };
    const records = {
      'config/turni': { daily_mode: true, daily_h24: true, APERTURA: { start: 0, end: 23 } },
      'config/checklist': {
        HK_PARTENZA: questions('Letto cambiato'),
        HK_FERMATA: questions('Letto rifatto'),
      },
      'config/prodotti': { APERTURA: { items: [{ isCategory: false, name: 'Acqua', code: 'H2O', qty: 2 }] } },
      '/anagrafica_locali/Camera 101': { ...stay, minibar_inventory: { Acqua: [water, water] } },
    };
    const maid = await workIn(['prodotti'], records, { store: 'Camera 101', type: 'rooms', at: at(10) });
    await maid.getByRole('button', { name: work }).click();
    await reply(maid, question, 'SI');
    // The maid replaces the consumed piece by one with the same lot number, so the minibar's content does not change.
    await maid.getByRole('button', { name: 'Segna consumato dal cliente: Acqua A' }).first().click();
    await maid.getByRole('button', { name: 'Carico (Aggiungi): Acqua' }).click();
    await maid.getByRole('textbox', { name: 'Lotto: Acqua' }).last().fill('A');
    await maid.getByLabel('Scadenza: Acqua').last().fill(water.scadenza);
    // A store's opening phase can be signed offline, but a minibar check cannot: the page says so,
    // and the entries have to wait for the connection.
    await maid.context().setOffline(true);
    await sign(maid);
    await expect(dialogText(maid)).toContainText('Sei offline');
    await pressDialogButton(maid);
    await maid.locator('#tab-dashboard').click();

    // The departure at 11:00 lies between the check at 10:00 and its sending at 13:00, and so does
    // Verdi's arrival at 12:00.
    await backstage.write(ROOM, { ...meanwhile, ultimo_ospite: 'Rossi', partito_il: +at(11) });
    await maid.context().setOffline(false);
    await maid.clock.setFixedTime(at(13));
    await maid.getByRole('button', { name: next }).click();
    await sign(maid);
    await expect(maid.getByRole('button', { name: after })).toBeVisible();
    // The piece is charged to Rossi among the departed guests. The stock is 2 - 1 + 1 = 2 pieces,
    // all with lot A.
    expect(await backstage.read(ROOM)).toMatchObject({
      minibar_consumo_attuale: {},
      minibar_ospiti_partiti: [{ ospite: 'Rossi', consumo: { Acqua: { qty: 1 } } }],
      minibar_inventory: { Acqua: [water, water] },
    });
  });

test('changes to the catalogue during a minibar check lose neither stock nor charges', async ({
  backstage,
  workIn,
}) => {
  const ROOM = 'anagrafica_locali/Camera 101';
  const lot = (lotto: string) => ({ lotto, scadenza: '2026-12-31' });
  const inRoom = { store: 'Camera 101', type: 'rooms', at: at(10) } as const;
  const water = { code: 'H2O', name: 'Acqua', category: 'Bibite' };
  // The phase asks for the category Bibite, not for single products, so what belongs to it depends
  // on the `category` of each product. Vino and Grappa are in stock but have no product at this
  // point.
  const records = {
    'config/turni': { daily_mode: true, daily_h24: true, APERTURA: { start: 0, end: 23 } },
    'config/checklist': { APERTURA: [], HK_FERMATA: [], HK_PARTENZA: [] },
    'config/prodotti': { APERTURA: { items: [{ isCategory: true, name: 'Bibite', qty: 3 }] } },
    '/global_products/1': water,
    '/anagrafica_locali/Camera 101': {
      ...{ guest: 'Maria Bianchi', isCheckedIn: true, checkIn: '2026-03-23', checkOut: '2026-03-26' },
      minibar_inventory: { Acqua: ['A', 'B', 'C'].map(lot), Vino: [lot('V')], Grappa: [lot('G')] },
    },
  };
  const maid = await workIn(['prodotti'], records, inRoom);
  await maid.getByRole('button', { name: 'AVVIA RASSETTO' }).click();
  await maid.getByRole('button', { name: 'Segna consumato dal cliente: Acqua A' }).click();

  // The head office renames the product, and a colleague checks the same minibar.
  await backstage.write('global_products/1', { name: 'Acqua naturale', nomi_precedenti: ['Acqua'] });
  await backstage.write('global_products/2', { code: 'BIR', name: 'Birra', category: 'Bibite' });
  // The head office is renaming the category. Only one product has the new category name so far.
  const moved = { category: 'Bevande', categorie_precedenti: ['Bibite'], timestamp_modifica: at(9) };
  await backstage.write('global_products/3', { code: 'VIN', name: 'Vino', ...moved });
  // This page loads after the renaming, while the maid's was opened before it. The same bottles
  // are therefore on screen as Acqua naturale here and as Acqua there.
  const boss = await workIn(['prodotti'], {}, { ...inRoom, role: 'superadmin' });
  await boss.getByRole('button', { name: 'AVVIA RASSETTO' }).click();
  await boss.getByRole('button', { name: 'Segna consumato dal cliente: Acqua naturale A' }).click();
  await boss.getByRole('button', { name: 'Carico (Aggiungi): Birra' }).click();
  await boss.getByRole('textbox', { name: 'Lotto: Birra' }).fill('D');
  await boss.getByLabel('Scadenza: Birra').fill('2026-12-31');
  await sign(boss);
  await expect(boss.getByRole('button', { name: 'Housekeeping Completato' })).toBeVisible();

  for (const one of [1, 2]) await backstage.write(`global_products/${one}`, moved);
  await maid.getByRole('button', { name: 'Segna consumato dal cliente: Acqua B' }).click();
  await sign(maid);
  await expect(maid.getByRole('button', { name: 'Housekeeping Completato' })).toBeVisible();
  const room = await backstage.read(ROOM);
  // Both marked A and the maid also marked B, which makes 2, all under the new name. `toEqual`
  // would also fail if an entry under the old name were left.
  expect(room!.minibar_consumo_attuale).toEqual({ 'Acqua naturale': { code: 'H2O', qty: 2 } });
  // The boss's Birra must survive the maid's later signing, although her page was opened before
  // that product existed. Grappa, for which no product was ever written, is no longer listed.
  expect(room!.minibar_inventory).toEqual({
    'Acqua naturale': [lot('C')],
    Birra: [lot('D')],
    Vino: [lot('V')],
  });
});

test('the phase of a room opens only after its minibar and its machines have loaded', async ({ workIn }) => {
  const ROOM = 'Camera 102';
  const inRoom = (path: string) => `/anagrafica_locali/${ROOM}/${path}`;
  const page = await workIn(
    [],
    {
      [`/anagrafica_locali/${ROOM}`]: {
        ...{ type: 'rooms', features: {} },
        minibar_inventory: { Acqua: [{ lotto: 'A', scadenza: '2026-12-31' }] },
      },
      [inRoom('config/turni')]: { daily_mode: true, daily_h24: true, APERTURA: { start: 0, end: 23 } },
      [inRoom('config/checklist')]: { APERTURA: [{ text: 'Vasca', type: 'temp_control' }] },
      [inRoom('config/prodotti')]: {
        APERTURA: { items: [{ isCategory: false, name: 'Acqua', code: 'H2O', qty: 3 }] },
      },
      [inRoom('macchinari/1')]: { name: 'Idromassaggio', type: 'spa', min: 26, max: 30 },
    },
    { at: at(10) },
  );
  // Firestore's listen requests name the wanted paths in their URL-encoded body. Those for the
  // product list or the machines are held back for three seconds and the others pass at once, so a
  // phase that opened too early would show neither. The route is set before the room is selected,
  // or its requests would slip past.
  await page.route(/Listen.channel/, async (request) => {
    const asked = decodeURIComponent(request.request().postData() ?? '');
    if (/config\/prodotti|macchinari/.test(asked)) await page.waitForTimeout(3000);
    await request.continue();
  });
  await page.evaluate((name) => (globalThis as unknown as PageGlobals).selectLocale(name), ROOM);
  await page.getByRole('button', { name: 'AVVIA PULIZIA' }).click();
  await expect(page.getByRole('button', { name: 'Misura: Idromassaggio' })).toBeVisible();
  await expect(page.locator('.minibar-product')).toContainText('In Frigo: 1');
});

test('each stop of a vehicle is recorded with its place, even if the user opens another store', async ({
  backstage,
  workIn,
}) => {
  test.slow();
  // Both stores have a machine called Vano, so a reading could easily end up with the wrong one.
  // SOSTA has hours but no checklist.
  const page = await workIn(
    ['macchinari'],
    {
      'config/turni': Object.fromEntries(
        ['INIZIO_CORSA', 'SOSTA', 'DESTINAZIONE', 'FINE_CORSA'].map((phase) => [
          phase,
          { start: 0, end: 23 },
        ]),
      ),
      'config/checklist': {
        INIZIO_CORSA: questions('Mezzo pulito'),
        DESTINAZIONE: [{ text: 'Consegna', type: 'temp_control' }],
        FINE_CORSA: questions('Vano vuoto'),
      },
      'macchinari/1': { name: 'Vano', min: 0, max: 4, photoRule: 'NONE' },
      '/anagrafica_locali/Trattoria': { type: 'fisso', features: { macchinari: true } },
      '/anagrafica_locali/Trattoria/macchinari/1': { name: 'Vano', min: 0, max: 4, photoRule: 'NONE' },
    },
    { store: 'Furgone', type: 'mobile', at: at(9), device: PHONE },
  );
  const begin = (name: string) => page.getByRole('button', { name }).click();
  const arrive = async (name: string, place: string) => {
    await begin(name);
    await page.locator('#sys-modal-input').fill(place);
    await pressDialogButton(page);
  };

  await begin('Avvia Inizio Corsa');
  await reply(page, 'Mezzo pulito', 'SI');
  await sign(page);
  await expect(page.getByRole('button', { name: 'Inizio Corsa Completato' })).toBeDisabled();

  // This stop is given up by going back, so CASELLO must not appear among the notes at the end.
  await arrive('Registra Sosta', 'casello');
  await page.getByRole('button', { name: '⬅️ Indietro' }).first().click();
  for (const place of ['via roma 1', 'porto']) {
    await arrive('Registra Sosta', place);
    await expect(page.locator('#heading-workflow')).toHaveText(`Checklist SOSTA - ${place.toUpperCase()}`);
    await sign(page);
    await expect(page.locator('#mode-dashboard')).toBeVisible();
  }

  const change = (store: string) =>
    page.evaluate((name) => (globalThis as unknown as PageGlobals).selectLocale(name), store);
  await arrive('Nuova Destinazione', 'Hotel Aurora');
  await begin('Misura: Vano');
  // Leaves the van while a reading for its destination is pending. The next reading belongs to
  // Trattoria, so it must end on the register and not in the van's phase.
  await change('Trattoria');
  await page.locator('#tab-rilevazione').dispatchEvent('click');
  await begin('Vano');
  await takeReading(page, '3');
  await expect(page.locator('#mode-registro')).toBeVisible();

  await page.clock.setFixedTime(at(10));
  await change('Furgone');
  await arrive('Nuova Destinazione', 'Hotel Aurora');
  await begin('Misura: Vano');
  await takeReading(page, '4');
  await expect(page.locator('#heading-workflow')).toHaveText('Checklist DESTINAZIONE - HOTEL AURORA');
  await sign(page);
  await expect(page.locator('#mode-dashboard')).toBeVisible();
  // At the next destination, the van needs a new reading.
  await page.clock.setFixedTime(at(12));
  await arrive('Nuova Destinazione', 'Hotel Bellavista');
  await expect(page.getByRole('button', { name: 'Misura: Vano' })).toBeVisible();
  // Four records were signed: the start of the trip with an empty note, two stops and one
  // destination. The visit to Hotel Bellavista is still open. Sorting makes the comparison
  // independent of the order of the list.
  const notes = (await backstage.list('anagrafica_locali/Furgone/checklist')).map(({ note }) => note);
  expect(notes.sort()).toEqual([
    ...['', 'Destinazione: HOTEL AURORA'],
    ...['Sosta presso: PORTO', 'Sosta presso: VIA ROMA 1'],
  ]);
});

/**
 * Simulates a form in which the user types a lot number, and then adds pieces with `modMinibarQty`. Returns each piece
 * with its lot number.
 */
function countPieces() {
  // Runs inside the page through `evaluate`, so it can use the page's globals but no constant or
  // helper of this module.
  const { modMinibarQty } = globalThis as unknown as PageGlobals;
  const place = document.createElement('div');
  place.innerHTML = '<input id="count" value="x"><div id="minibar-lotti-0"></div>';
  document.body.append(place);
  // The text `x` is not a number and counts as 0, so this first step makes one piece.
  modMinibarQty('count', 1, 2, 0);
  place.querySelector<HTMLInputElement>('li input')!.value = 'L1';
  // 1 + 5 would be 6, but the limit of 2 stops the count there. The first row must keep its typed
  // L1 while the list grows.
  modMinibarQty('count', 5, 2, 0);
  const rows = [...place.querySelectorAll('li')];
  place.remove();
  return rows.map((row) => `${row.querySelector('span')!.textContent} ${row.querySelector('input')!.value}`);
}

/**
 * Describes functions that the page itself puts on the global object. It exists for the type
 * checker only, and the casts to it are not checked at run time.
 */
interface PageGlobals {
  modMinibarQty(count: string, step: number, limit: number, product: number): void;
  selectLocale(store: string): Promise<void>;
}
