import type { Page } from '@playwright/test';
import { expect, STORE, STORE_NAME, test } from './fixture';
import { dialogText, enterStore, pressDialogButton } from './steps';

// The working day of a store: which phases are due, done or missed.

const SCHEDULE = {
  daily_mode: false,
  APERTURA: { start: 7, end: 11, active: true },
  TURNO: { start: 14, end: 16, active: false },
  CHIUSURA: { start: 18, end: 23, active: true },
};

const on = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute);

test('the home screen updates the phases when a colleague signs one and when a new day begins', async ({
  backstage,
  workIn,
}) => {
  const checks = { APERTURA: [{ text: 'Luci accese', type: 'standard' }] };
  const page = await workIn(
    [],
    { 'config/turni': SCHEDULE, 'config/checklist': checks },
    { at: on(24, 8, 5) },
  );
  const card = page.locator('#phase-card-container');
  const opening = page.locator('#status-apertura');
  await expect(card.locator('h2')).toHaveText('☀️ FASE APERTURA');
  await expect(opening).toHaveText('DA FARE');

  await page.getByRole('button', { name: 'Chiusura Prog' }).click();
  await expect(dialogText(page)).toHaveText('Questa fase inizia alle 18:00. Torna più tardi.');
  await pressDialogButton(page);

  await card.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await page.getByRole('group', { name: 'Luci accese' }).getByRole('button', { name: 'SI' }).click();
  const ofColleague = { fase: 'Fase Unica', timestamp: on(24, 8, 4) };
  await backstage.write(`${STORE}/checklist/1`, ofColleague);
  await expect(opening).toHaveText('COMPLETATO');
  // If a reset deletes the record of a phase, the phase is due again.
  await backstage.remove(`${STORE}/checklist/1`);
  await expect(opening).toHaveText('DA FARE');
  await backstage.write(`${STORE}/checklist/1`, ofColleague);
  await expect(opening).toHaveText('COMPLETATO');
  await page.locator('#btn-save-workflow').click();
  await expect(dialogText(page)).toContainText('già completata');
  await pressDialogButton(page);
  await expect(card.locator('h2')).toHaveText('✅ APERTURA COMPLETATA');
  await expect(opening).toHaveText('COMPLETATO');

  await page.clock.setFixedTime(on(25, 7, 30));
  await page.locator('#tab-dashboard').click();
  await expect(opening).toHaveText('DA FARE');
  await expect(page.locator('#dash-date')).toHaveText('Mercoledì 25 Marzo');
  // Yesterday's answers are not used today, whether the phase was signed or not.
  const lights = page.getByRole('group', { name: 'Luci accese' });
  const given = page.locator('#workflow-list [aria-pressed="true"]');
  await card.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await expect(lights).toBeVisible();
  await expect(given).toHaveCount(0);
  await lights.getByRole('button', { name: 'SI' }).click();
  await expect(given).toHaveCount(1);
  await page.clock.setFixedTime(on(26, 7, 30));
  await page.locator('#tab-dashboard').click();
  await card.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await expect(lights).toBeVisible();
  await expect(given).toHaveCount(0);
});

test('a phase that a colleague has signed meanwhile is not offered, even briefly', async ({
  backstage,
  workIn,
}) => {
  const yesterday = { 'checklist/1': { fase: 'APERTURA', timestamp: on(23, 8) } };
  const page = await workIn([], { 'config/turni': SCHEDULE, ...yesterday }, { at: on(24, 8, 5) });
  const title = page.locator('#phase-card-container h2');
  await expect(title).toHaveText('☀️ FASE APERTURA');
  await page.evaluate(() => (globalThis as unknown as PageGlobals).clearAllListeners());
  await backstage.write(`${STORE}/checklist/2`, { fase: 'APERTURA', timestamp: on(24, 8, 6) });
  const offered = await page.evaluateHandle((store) => {
    const seen = new Set<string>();
    const card = document.getElementById('phase-card-container')!;
    new MutationObserver(() => seen.add(card.querySelector('h2')?.textContent ?? '')).observe(card, {
      ...{ childList: true, subtree: true, characterData: true },
    });
    (globalThis as unknown as PageGlobals).selectLocale(store);
    return seen;
  }, STORE_NAME);
  await expect(title).toHaveText('✅ APERTURA COMPLETATA');
  expect(await offered.evaluate((seen) => [...seen])).not.toContain('☀️ FASE APERTURA');
});

test('a closing signed after midnight counts once, for the evening before', async ({ backstage, workIn }) => {
  const checks = { CHIUSURA: [{ text: 'Gas chiuso', type: 'standard' }] };
  const page = await workIn(
    [],
    { 'config/turni': SCHEDULE, 'config/checklist': checks },
    { at: on(25, 0, 20) },
  );
  const begin = page.getByRole('button', { name: 'AVVIA CHIUSURA' });
  await begin.click();
  await page.getByRole('group', { name: 'Gas chiuso' }).getByRole('button', { name: 'SI' }).click();
  await page.locator('#btn-save-workflow').click();
  await expect(page.locator('#phase-card-container h2')).toHaveText('✅ CHIUSURA COMPLETATA');
  await expect(page.locator('#status-chiusura')).toHaveText('COMPLETATO');

  // The next evening has its own closing.
  await page.clock.setFixedTime(on(25, 22));
  await page.locator('#tab-dashboard').click();
  await begin.click();
  await expect(page.locator('#workflow-list [aria-pressed="true"]')).toHaveCount(0);
  const closings = (await backstage.list('registri_haccp')).filter(({ fase }) => fase === 'CHIUSURA');
  expect(closings).toMatchObject([
    { esito: 'RITARDO', timestamp: on(25, 0).getTime() - 1, firmato_il: on(25, 0, 20).getTime() },
  ]);
});

test('missed phases are recorded once, even by two devices at the same time', async ({
  backstage,
  workIn,
}) => {
  const enter = () => workIn([], { 'config/turni': SCHEDULE }, { at: on(24, 13, 30) });
  const devices = await Promise.all([enter(), enter()]);
  for (const device of devices) await expect(device.locator('#status-apertura')).toHaveText('FASE PERSA');
  for (const place of [`${STORE}/checklist`, 'registri_haccp'])
    await expect
      .poll(async () => (await backstage.list(place)).map(({ fase, is_lost }) => `${fase} ${is_lost}`))
      .toEqual(['APERTURA true', 'APERTURA true', 'CHIUSURA true']);
});

test('a phase signed offline is not recorded as missed, even if another device reconnects first', async ({
  backstage,
  workIn,
}) => {
  const records = {
    'config/turni': SCHEDULE,
    'config/checklist': { APERTURA: [{ text: 'Luci accese', type: 'standard' }] },
    'checklist/1': { fase: 'CHIUSURA', timestamp: on(23, 20) },
    'checklist/2': { fase: 'APERTURA', timestamp: on(23, 9) },
  };
  const cook = await workIn([], records, { at: on(24, 10) });
  const boss = await workIn([], {}, { at: on(24, 10), role: 'admin' });
  for (const page of [cook, boss]) await page.context().setOffline(true);
  await boss.waitForEvent('requestfailed', (request) => request.url().endsWith('/health'));
  await cook.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await cook.getByRole('group', { name: 'Luci accese' }).getByRole('button', { name: 'SI' }).click();
  await cook.locator('#btn-save-workflow').click();
  await expect(cook.locator('#status-apertura')).toHaveText('COMPLETATO');

  await boss.clock.setFixedTime(on(24, 14));
  await boss.context().setOffline(false);
  await boss.evaluate((store) => (globalThis as unknown as PageGlobals).selectLocale(store), STORE_NAME);
  await expect(boss.locator('#status-apertura')).toHaveText('FASE PERSA');
  await boss.waitForTimeout(2000);
  await cook.context().setOffline(false);
  await expect(boss.locator('#status-apertura')).toHaveText('COMPLETATO');
  expect(await backstage.list('registri_haccp')).toMatchObject([{ fase: 'APERTURA', esito: 'COMPLETED' }]);
});

test('a missed phase is recorded even if the network drops every minute', async ({ backstage, workIn }) => {
  const records = {
    'config/turni': SCHEDULE,
    'checklist/1': { fase: 'CHIUSURA', timestamp: on(23, 20) },
    'checklist/2': { fase: 'APERTURA', timestamp: on(23, 9) },
  };
  const page = await workIn([], records, { at: on(24, 12) });
  const drop = async () => {
    const lost = page.waitForEvent('requestfailed', (request) => request.url().endsWith('/health'));
    await page.context().setOffline(true);
    await lost;
    await page.context().setOffline(false);
    await page.waitForTimeout(1000);
  };
  await drop();
  await page.clock.setFixedTime(on(24, 14));
  const afterAMinute = async () => {
    await page.evaluate(() => {
      const now = performance.now.bind(performance);
      performance.now = () => now() + 50_000;
    });
    await drop();
    await page.evaluate(() => (globalThis as unknown as PageGlobals).checkDailyStatus());
    return backstage.list('registri_haccp');
  };
  expect(await afterAMinute()).toEqual([]);
  await expect.poll(afterAMinute).toMatchObject([{ fase: 'APERTURA', esito: 'PERSA' }]);
});

test('no phases are recorded as missed for days when the manager has switched the store off', async ({
  backstage,
  workIn,
}) => {
  const records = { 'config/turni': SCHEDULE, 'checklist/1': { fase: 'APERTURA', timestamp: on(9, 8) } };
  const page = await workIn([], records, { role: 'admin', at: on(9, 23, 30) });
  const missed = async () =>
    (await backstage.list('registri_haccp'))
      .flatMap(({ is_lost, fase, data_str }) => (is_lost ? [`${fase} ${data_str}`] : []))
      .toSorted();
  await expect(page.locator('#status-chiusura')).toHaveText('IN RITARDO');
  await page.locator('#tab-opzioni').click();
  await page.locator('#card-config-turni > summary').click();
  const turn = async (outcome: string) => {
    await page.locator('#master-switch-locale').click();
    await expect(dialogText(page)).toContainText(outcome);
    await pressDialogButton(page);
  };
  await turn('DISATTIVATO');
  await page.clock.setFixedTime(on(24, 7, 30));
  await turn('stato ATTIVATO');
  await page.clock.setFixedTime(on(25, 14));
  await page.locator('#tab-dashboard').click();
  const days = ['08', '24', '25'].map((day) => `APERTURA 2026-03-${day}`);
  await expect.poll(missed).toEqual([...days, 'CHIUSURA 2026-03-08', 'CHIUSURA 2026-03-24']);
});

test('a tablet that was off records no missed phases for a day when its store was closed', async ({
  address,
  backstage,
  workIn,
}) => {
  // The store was created on 22 March, so it has missed no earlier phases.
  const opened = { 'config/turni': SCHEDULE, [`/${STORE}`]: { creato_il: on(22, 6) } };
  const tablet = await workIn([], opened, { at: on(22, 6) });
  await expect(tablet.locator('#status-apertura')).toBeVisible();
  await tablet.goto(`${address}/health`);
  await tablet.clock.setFixedTime(on(24, 13, 30));
  const again = { attivo_dal: +on(24, 6), attivo_prima: { dal: 0, al: +on(23, 6) } };
  await backstage.write(`${STORE}/config/turni`, {
    ...{ APERTURA: { ...SCHEDULE.APERTURA, ...again }, CHIUSURA: { ...SCHEDULE.CHIUSURA, ...again } },
  });
  await tablet.goto(address);
  await enterStore(tablet, STORE_NAME);
  await expect(tablet.locator('#status-apertura')).toHaveText('FASE PERSA');
  const missed = async () =>
    (await backstage.list('registri_haccp')).map(({ fase, data_str }) => `${fase} ${data_str}`);
  await expect.poll(missed).toContain('APERTURA 2026-03-24');
  expect(await missed()).toEqual(['APERTURA 2026-03-24']);
});

test('a new store with the name of a deleted one records only phases missed since its creation', async ({
  backstage,
  workIn,
}) => {
  const closed = { ...SCHEDULE, APERTURA: { active: false }, CHIUSURA: { active: false } };
  const page = await workIn([], { 'config/turni': closed }, { at: on(24, 9) });
  await expect(page.locator('#status-apertura')).toBeHidden();
  for (const record of [STORE, `${STORE}/config/turni`]) await backstage.remove(record);
  await expect(page.locator('#status-apertura')).toBeVisible();
  await page.clock.setFixedTime(on(25, 14));
  await page.locator('#tab-dashboard').click();
  await expect(page.locator('#status-apertura')).toHaveText('FASE PERSA');
  await backstage.write(STORE, { creato_il: on(25, 6) });
  await backstage.write(`${STORE}/config/turni`, SCHEDULE);
  await expect
    .poll(async () =>
      (await backstage.list('registri_haccp')).map(({ fase, data_str }) => `${fase} ${data_str}`),
    )
    .toEqual(['APERTURA 2026-03-25']);
});

test('tablets with a wrong clock warn, record no missed phases, and sign with the real time', async ({
  backstage,
  workIn,
}) => {
  const A_DAY = 86_400_000;
  const enter = (wrongBy: number) =>
    workIn(
      ['macchinari'],
      {
        'config/turni': SCHEDULE,
        'config/checklist': { APERTURA: [{ text: 'Freddo', type: 'temp_control' }] },
        'macchinari/1': { name: 'Cella', min: 0, max: 4 },
      },
      { at: on(24, 8, 30).getTime() + wrongBy, wrongBy },
    );
  const [ahead, behind] = [await enter(A_DAY), await enter(-365 * A_DAY)];
  for (const page of [ahead, behind]) {
    await expect(page.locator('#dash-wrong-clock')).toContainText('sono le 08:30 del 24/3/2026');
    await expect(page.locator('#status-apertura')).toHaveText('DA FARE');
  }
  await behind.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await behind.getByRole('button', { name: 'Misura: Cella' }).click();
  await behind.locator('#cameraInput').setInputFiles('app/public/icona_app_192.png');
  await expect(behind.locator('#res-photo-preview')).toBeVisible();
  await behind.locator('#res-temp-input').fill('3');
  await behind.locator('#btn-save-haccp').click();
  await expect(behind.locator('#workflow-list .machine')).toContainText('3°C');
  await expect(behind.locator('#workflow-list')).toContainText(
    "L'orologio di questo dispositivo è sbagliato",
  );
  await behind.locator('#btn-save-workflow').click();
  await expect(ahead.locator('#status-apertura')).toHaveText('COMPLETATO');
  const recorded = await backstage.list('registri_haccp');
  expect(
    recorded.map(({ type, timestamp }) => `${type} ${new Date(Number(timestamp)).toISOString()}`),
  ).toEqual(
    expect.arrayContaining(['temperature', 'checklist'].map((type) => `${type} 2026-03-24T07:30:00.000Z`)),
  );
  expect(recorded).toHaveLength(2);
  // The technician's clean-up reads a photo's age from its name.
  const [reading] = await backstage.list(`${STORE}/registrazioni`);
  expect(reading!.url_immagine).toContain(`haccp_${on(24, 8, 30).getTime()}_`);
});

test("records have the right date while a tablet's clock is wrong, and after it is corrected", async ({
  backstage,
  workIn,
}) => {
  const A_DAY = 86_400_000;
  const laundry = { main_hub: 'Deposito', destinations: ['Esterna'], items: ['Asciugamani'] };
  await backstage.write('system_control/config', { lavanderia_globale: laundry });
  const bread = { codice: 'BUN-01', nome: 'Pane', ore_apertura: 24 };
  const page = await workIn(
    ['hotel_laundry', 'etichette'],
    {
      'config/turni': SCHEDULE,
      'config/checklist': { APERTURA: [{ text: 'Luci accese', type: 'standard' }] },
      'config/lavanderia': { items: ['Asciugamani'] },
      '/catalogo_etichette_master/BUN-01': { ...bread, categoria: 'Congelati' },
      'etichette_attive/BUN-01': bread,
    },
    { at: on(24, 8).getTime() + A_DAY, wrongBy: A_DAY },
  );
  await expect(page.locator('#dash-wrong-clock')).toContainText('sono le 08:00 del 24/3/2026');
  await page.locator('#tab-laundry').dispatchEvent('click');
  await page.getByRole('textbox', { name: 'Asciugamani' }).fill('5');
  await page.locator('#btn-save-laundry').click();
  await pressDialogButton(page);
  await page.locator('#tab-labels').dispatchEvent('click');
  await page.getByRole('button', { name: 'Pane' }).first().click();
  await expect(page.locator('.label-end')).toContainText('Mer 25 Mar - 08:00');
  await page.getByRole('button', { name: 'Annulla' }).click();

  // Offline, the user corrects the clock as the home screen asks.
  await page.context().setOffline(true);
  await page.clock.setFixedTime(on(24, 8, 10));
  await page.locator('#tab-dashboard').click();
  await expect(page.locator('#dash-wrong-clock')).toBeEmpty();
  await page.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await page.getByRole('group', { name: 'Luci accese' }).getByRole('button', { name: 'SI' }).click();
  await page.locator('#btn-save-workflow').click();
  await expect(page.locator('#status-apertura')).toHaveText('COMPLETATO');
  await page.context().setOffline(false);
  const recorded = async () =>
    (await backstage.list('registri_haccp')).map(
      ({ type, timestamp }) => `${type} ${new Date(Number(timestamp)).toISOString()}`,
    );
  await expect
    .poll(async () => (await recorded()).toSorted())
    .toEqual(['checklist 2026-03-24T07:10:00.000Z', 'lavanderia 2026-03-24T07:00:00.000Z']);
});

test('records dated a week ahead by a wrong clock do not count during that week', async ({ workIn }) => {
  const enter = (at: Date) =>
    workIn(
      ['macchinari', 'buffet'],
      {
        'config/turni': SCHEDULE,
        'config/checklist': { APERTURA: [{ text: 'Freddo', type: 'temp_control' }] },
        'macchinari/1': { name: 'Cella', min: 0, max: 4, photoRule: 'NONE' },
      },
      { at },
    );
  const machine = '#workflow-list .machine';
  const early = await enter(on(31, 8));
  await early.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await early.getByRole('button', { name: 'Misura: Cella' }).click();
  await early.locator('#res-temp-input').fill('3');
  await early.locator('#btn-save-haccp').click();
  await expect(early.locator(machine)).toContainText('3°C');
  await early.locator('#tab-buffet').dispatchEvent('click');
  await early.locator('#buffet-prodotto').fill('Tonno');
  await early.locator('#buffet-temp').fill('4');
  await early.locator('#btn-start-buffet').click();
  await pressDialogButton(early);

  const page = await enter(on(24, 10));
  await page.getByRole('button', { name: 'AVVIA APERTURA' }).click();
  await expect(page.locator(machine)).toContainText('Misura');
  await page.locator('#tab-buffet').dispatchEvent('click');
  // The recorded start lies in the future, so the product's time on the buffet is unknown.
  await expect(page.locator('#buffet-active-list .bad')).toContainText('-- ore');
});

test('a phase opened in time can still be signed after it was recorded as missed', async ({
  backstage,
  workIn,
}) => {
  const hours = { ...SCHEDULE, APERTURA: { start: 8, end: 14 }, CHIUSURA: { active: false } };
  const records = {
    'config/turni': hours,
    'config/checklist': { APERTURA: [{ text: 'Luci accese', type: 'standard' }] },
    'checklist/1': { fase: 'APERTURA', timestamp: on(23, 9) },
  };
  const cook = await workIn([], records, { at: on(24, 8, 30) });
  const begin = (page: Page) => page.getByRole('button', { name: 'AVVIA' }).click();
  const lights = (page: Page) => page.getByRole('group', { name: 'Luci accese' });
  await begin(cook);
  await lights(cook).getByRole('button', { name: 'SI' }).click();

  await cook.clock.setFixedTime(on(24, 19));
  const boss = await workIn([], {}, { at: on(24, 19) });
  const recorded = async () =>
    (await backstage.list(`${STORE}/checklist`)).map(({ is_lost, is_late }) => `${is_lost} ${is_late}`);
  await expect.poll(recorded).toContain('true true');
  await expect(boss.locator('#status-apertura')).toHaveText('FASE PERSA');
  // The boss can open the missed phase again after some changes to its hours.
  const longer = { ...hours, APERTURA: { start: 8, end: 20 } };
  const daily = { ...hours, daily_mode: true, daily_h24: false, daily_start: 8, daily_end: 14 };
  for (const changed of [longer, daily]) {
    await backstage.write(`${STORE}/config/turni`, changed);
    await boss.locator('#tab-dashboard').click();
    await begin(boss);
    await expect(lights(boss)).toBeVisible();
  }

  await cook.locator('#btn-save-workflow').click();
  for (const page of [cook, boss]) await expect(page.locator('#status-apertura')).toHaveText('COMPLETATO');
  expect((await recorded()).toSorted()).toEqual(['true true', 'undefined true', 'undefined undefined']);
});

test('a manager sets hours, checks and products, while a colleague also changes the checks', async ({
  backstage,
  workIn,
}) => {
  const check = (text: string) => ({ text, type: 'standard' });
  const page = await workIn(
    ['prodotti'],
    {
      'config/turni': { ...SCHEDULE, CHIUSURA: { start: 19, end: 0, active: true } },
      'config/checklist': { APERTURA: ['Luci accese', 'Porta aperta'].map(check) },
      '/global_products/1': {
        ...{ code: 'L1', name: 'Latte', um1: 'Lt', category: 'Latticini', pos_ven: 'Banco' },
        nomi_precedenti: ['Latte fresco'],
      },
    },
    { role: 'admin', at: on(24, 8, 5) },
  );
  const config = (name: string) => backstage.read(`${STORE}/config/${name}`);
  const missed = async () => (await backstage.list(`${STORE}/checklist`)).map(({ fase }) => fase).sort();
  await expect.poll(missed).toEqual(['APERTURA', 'CHIUSURA']);
  await page.locator('#tab-opzioni').click();

  await page.locator('#card-config-turni > summary').click();
  await expect(page.locator('#hour-APERTURA-end')).toHaveValue('11');
  await page.locator('#hour-APERTURA-start').fill('0');
  await page.locator('#hour-APERTURA-end').fill('');
  // A closing phase with the stored end 0 ends at 23:00. When the user changes its start, the end is saved as 23.
  await page.locator('#hour-CHIUSURA-start').fill('18');
  await page.locator('#btn-salva-orari').click();
  await expect
    .poll(() => config('turni'))
    .toMatchObject({ APERTURA: { start: 0, end: 11, active: true }, CHIUSURA: { start: 18, end: 23 } });
  for (const none of ['26', '8:30']) {
    await page.locator('#hour-CHIUSURA-end').fill('');
    await page.locator('#hour-CHIUSURA-end').pressSequentially(none);
    await page.locator('#btn-salva-orari').click();
    await expect(dialogText(page)).toContainText(`da 0 a 24: "${none}" non va bene`);
    await pressDialogButton(page);
  }
  await page.locator('#hour-CHIUSURA-end').fill('0');
  await page.locator('#btn-salva-orari').click();
  await expect.poll(() => config('turni')).toMatchObject({ CHIUSURA: { start: 18, end: 24 } });
  const state = page.locator('#master-switch-locale');
  await page.context().setOffline(true);
  await state.click();
  await expect(dialogText(page)).toContainText('Errore');
  await pressDialogButton(page);
  await expect(state).toBeChecked();
  await page.context().setOffline(false);
  await page.locator('#loc-time-turn-active').click();
  await expect.poll(() => config('turni')).toMatchObject({ TURNO: { active: true } });

  await page.locator('#card-config-checklist > summary').click();
  await page.getByRole('button', { name: 'Elimina: Porta aperta' }).click();
  const changed = ['Gas chiuso', 'Luci accese', 'Porta aperta'].map(check);
  await backstage.write(`${STORE}/config/checklist`, { APERTURA: changed });
  await pressDialogButton(page, 'Conferma');
  await expect(page.locator('#loc-check-list li')).toHaveText([/Gas chiuso/, /Luci accese/]);
  await page.locator('#loc-check-new').fill('"Cella" & dispensa');
  await page.locator('#loc-check-new').press('Enter');
  await expect(page.locator('#loc-check-list li').last()).toContainText('"Cella" & dispensa');

  await page.locator('#card-config-prodotti > summary').click();
  await page.locator('#prod-new-select').selectOption('L1');
  await page.locator('#btn-add-product').click();
  await expect(page.locator('#prod-cfg-list')).toContainText('Banco');
  await page.locator('#prod-cfg-random').click();
  await expect
    .poll(() => config('prodotti'))
    .toMatchObject({
      APERTURA: {
        random: true,
        items: [{ code: 'L1', nomi_precedenti: ['Latte fresco'], loc: 'Banco', isCategory: false }],
      },
    });

  // The shift phase was still switched off yesterday, so it does not count as missed.
  expect(await missed()).toEqual(['APERTURA', 'CHIUSURA']);
});

interface PageGlobals {
  checkDailyStatus(): Promise<void>;
  clearAllListeners(): void;
  selectLocale(store: string): Promise<void>;
}
