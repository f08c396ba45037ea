import { join } from 'node:path';
import { devices, type Page } from '@playwright/test';
import type { Backstage } from './backstage';
import { expect, STORE_NAME, test } from './fixture';
import { startCounting } from './load/charges';
import { dialogText, pickStore, pressDialogButton } from './steps';

// Cleaning tasks with their plan and proof, and laboratory results.

/** Returns a time in March 2026. The 2nd of that month is a Monday. */
const at = (day: number, hour = 10) => new Date(2026, 2, day, hour);

const PICTURE = join(import.meta.dirname, '../app/public/icona_app_512.png');

/** The records of one kind in the group register. */
const recorded = async (backstage: Backstage, kind: string) =>
  (await backstage.list('registri_haccp')).filter(({ type }) => type === kind);

const badge = (page: Page) => page.locator('#badge-pulizie-sidebar');

/** Returns the cleaning tasks that the page lists in each column. */
const board = (page: Page) =>
  page
    .locator('.cleaning-column')
    .evaluateAll((columns) =>
      Object.fromEntries(
        columns.map((column) => [
          (column as HTMLElement).dataset.status,
          [...column.querySelectorAll('li strong')].map((name) => name.textContent!.replace(/^\S+ /, '')),
        ]),
      ),
    );

test('a manager plans and prints the cleaning, and staff record it for a month', async ({
  backstage,
  workIn,
}) => {
  test.slow();
  const boss = await workIn(['pulizie'], {}, { role: 'admin', at: at(2, 9) });
  await boss.locator('#tab-opzioni').click();
  const card = boss.locator('#loc-config-pulizie-card');
  await card.locator('summary').click();
  await expect(card.locator('#mcs-tasks-list')).toHaveText('Nessuna mansione configurata. Aggiungine una.');

  const add = async (name: string, frequency: string, day?: string) => {
    await boss.locator('#mcs-new-freq').selectOption(frequency);
    if (day) await boss.locator('#mcs-new-freq-detail').selectOption(day);
    await boss.locator('#mcs-new-name').fill(name);
    // Enter saves the task. A double click saves it only once.
    if (day) await boss.keyboard.press('Enter');
    else await boss.locator('#btn-add-mcs-task').dblclick();
    await expect(card.getByText(name)).toBeVisible();
    await expect(boss.locator('#mcs-new-name')).toHaveValue('');
  };
  await add('Piani <di> lavoro', 'giornaliera');
  await boss.locator('#mcs-new-zona').fill('Cucina');
  await add('Cappa', 'settimanale', '1');
  await add('Congelatore', 'quindicinale');
  await add('Condotte', 'mensile', '25');
  await add('Errore', 'mensile', 'L');
  await card.getByRole('button', { name: 'Elimina: Errore' }).click();
  await expect(dialogText(boss)).toHaveText('Vuoi eliminare la mansione "Errore" dal calendario?');
  await pressDialogButton(boss, 'Conferma');
  await expect(card.locator('h5')).toHaveText(['📍 ZONA: Cucina', '📍 ZONA: Generico']);
  await expect(card.locator('li')).toHaveText([
    'Cappa 🔄 Ogni Lunedì 🗑️',
    'Congelatore ⏳ Ogni 15 giorni 🗑️',
    'Condotte 📆 Giorno 25 del mese 🗑️',
    'Piani <di> lavoro 📅 Tutti i giorni 🗑️',
  ]);

  await boss.evaluate(() => {
    window.print = () => document.body.append(document.getElementById('print-content')!.cloneNode(true));
  });
  await card.getByRole('button', { name: 'Stampa Tabella Cartacea' }).click();
  const sheet = boss.locator('#print-content').last();
  await expect(sheet.locator('tbody tr')).toHaveCount(4);
  const circles = await sheet
    .locator('tbody tr')
    .evaluateAll((rows) =>
      rows.map((row) => `${row.children[1]!.textContent} ${row.querySelectorAll('i').length}`),
    );
  expect(circles).toEqual(['Cappa 5', 'Condotte 1', 'Congelatore 2', 'Piani <di> lavoro 31']);

  const page = await workIn(['pulizie'], {}, { at: at(2) });
  await expect(badge(page)).toHaveText('3');
  const onDay = async (day: number, expected: Record<string, string[]>) => {
    await page.clock.setFixedTime(at(day));
    await page.locator('#tab-pulizie').click();
    await expect.poll(() => board(page)).toEqual({ todo: [], upcoming: [], done: [], ...expected });
  };
  const record = async (name: string) => {
    await page.getByRole('button', { name: new RegExp(`^(ESEGUI|ANTICIPA).*: ${name}`) }).click();
    await pressDialogButton(page, 'Conferma');
    await expect(dialogText(page)).toHaveText(
      `✅ Ottimo lavoro! La mansione ${name} è stata registrata e validata.`,
    );
  };
  const daily = 'Piani <di> lavoro';
  await onDay(2, { todo: [daily, 'Cappa', 'Congelatore'] });
  for (const name of [daily, 'Cappa', 'Congelatore']) await record(name);
  await expect.poll(() => board(page)).toMatchObject({ done: [daily, 'Cappa', 'Congelatore'] });
  await expect(badge(page)).toBeHidden();

  // Records the daily task as done on a day. Otherwise, the page would ask about it on the next day.
  const doneOn = (day: number) =>
    backstage.write(`registri_haccp/${day}`, {
      type: 'pulizia',
      locale: 'Trattoria',
      taskNome: daily,
      timestamp: at(day).getTime(),
    });
  await doneOn(5);
  await onDay(6, { todo: [daily], upcoming: ['Cappa'] });
  await doneOn(9);
  await onDay(10, { late: ['Cappa'], todo: [daily] });
  await doneOn(15);
  await onDay(16, { todo: [daily, 'Cappa'], upcoming: ['Congelatore'] });
  await record('Congelatore');
  await doneOn(25);
  await onDay(26, { late: ['Cappa', 'Condotte'], todo: [daily] });
  await expect(badge(page)).toHaveText('3');
});

/** Taps within this time count as a double tap, in ms. */
const DOUBLE_TAP = 400;

test("a phone asks about yesterday's missed cleaning, and saves a photo without a network", async ({
  backstage,
  openOffice,
  workIn,
}) => {
  test.slow();
  const planned = (id: string, zona: string, fotoObbligatoria = false) => ({
    id,
    nome: id,
    zona,
    frequenza: 'giornaliera',
    dettaglioGiorno: null,
    fotoObbligatoria,
    creatoIl: at(1).getTime(),
  });
  const tasks = [planned('Forno', 'Cucina'), planned('Bagni', ''), planned('Cappa', 'Cucina', true)];
  const ofYesterday = { type: 'pulizia', locale: 'Trattoria', timestamp: at(23).getTime() };
  const page = await workIn(
    ['pulizie'],
    {
      'config/pulizie': { tasks },
      '/registri_haccp/1': { ...ofYesterday, taskId: 'old', taskNome: 'CAPPA' },
    },
    { device: devices['Pixel 7'], at: at(23, 22) },
  );

  await page.locator('#tab-pulizie').tap();
  const question = page.locator('#modal-recupero-pulizie');
  const wasCleaned = question.getByRole('button', { name: "L'ho pulito ieri" });
  await expect(question).toBeVisible();
  // A question about the cleaning of the 22nd is still open on the 24th. The next tap does not answer it, but replaces
  // it with the question about the 23rd.
  await page.clock.setFixedTime(at(24));
  await wasCleaned.tap();
  await expect(question.locator('.notice')).toHaveText(/Forno\s+Zona: Cucina\s+📅 Lunedì 23 Marzo/);
  await wasCleaned.tap();
  // At first, the next question ignores taps: they could be meant for the previous one.
  const met = await page.waitForFunction(() => {
    const button = document.querySelector('#modal-recupero-pulizie .btn-done')!;
    const { x, y } = button.getBoundingClientRect();
    return button.checkVisibility() && document.elementFromPoint(x + 20, y + 20)!.tagName;
  });
  expect(await met.jsonValue()).toBe('SECTION');
  await expect(question.locator('.notice')).toHaveText(/Bagni\s+Zona: N\/D/);
  await question.getByRole('button', { name: "Non l'ho pulito" }).tap();
  await expect(question).toBeHidden();
  await expect.poll(() => board(page)).toEqual({ todo: ['Forno', 'Bagni', 'Cappa'], upcoming: [], done: [] });

  // Avoid a double tap: depending on the fonts, the next button may be in the same place.
  await page.waitForTimeout(DOUBLE_TAP);

  const proveWork = async () => {
    await page.getByRole('button', { name: 'ESEGUI: Cappa' }).tap();
    const camera = page.waitForEvent('filechooser');
    await pressDialogButton(page, 'Conferma');
    return camera;
  };
  await proveWork();
  await page.context().setOffline(true);
  const camera = await proveWork();
  await camera.setFiles(PICTURE);
  await expect.poll(() => board(page)).toMatchObject({ todo: ['Forno', 'Bagni'], done: ['Cappa'] });
  await expect(dialogText(page)).toHaveText(
    '✅ Ottimo lavoro! La mansione Cappa è stata registrata e validata.',
  );
  await page.context().setOffline(false);

  const records = async () =>
    (await recorded(backstage, 'pulizia')).sort((one, other) =>
      String(one.taskId).localeCompare(String(other.taskId)),
    );
  await expect.poll(async () => (await records()).length).toBe(4);
  const settled = {
    ...ofYesterday,
    timestamp: at(23, 24).getTime() - 60_000,
    data_str: '2026-03-23',
    foto: null,
  };
  expect(await records()).toMatchObject([
    { ...settled, taskNome: 'Bagni', esito: 'NON ESEGUITO (MANCATO)', zona: 'N/D' },
    {
      taskNome: 'Cappa',
      esito: 'COMPLETATO',
      operatore: 'anna',
      foto: expect.stringMatching(/^data:image\/jpeg;base64,/),
    },
    { ...settled, taskNome: 'Forno', esito: 'COMPLETATO (IN RITARDO)' },
    { taskId: 'old' },
  ]);

  const boss = await workIn([], {}, { role: 'admin', at: at(24) });
  await boss.locator('#tab-registro').click();
  await boss.locator('#btn-reg-pulizie').click();
  const register = boss.locator('#list-pulizie-archivio');
  await expect(register.locator('li.bad')).toHaveText(/❌ Bagni.*NON ESEGUITO \(MANCATO\)/s);
  await register.getByRole('button', { name: 'Vedi Foto' }).click();
  await expect(dialogText(boss).locator('img')).toHaveJSProperty('naturalWidth', 512);

  const office = await openOffice('VISTA GENERALE');
  await office.clock.setFixedTime(at(24));
  const figures = office.locator('#sa-mcs-dashboard-container');
  await figures.locator('select').selectOption('Trattoria');
  await expect(figures.locator('b')).toHaveText(['0', '2', '1']);
  await figures.getByRole('button', { name: 'Da Fare Oggi' }).click();
  await expect(dialogText(office)).toHaveText(/Forno\s*📍 Trattoria - Zona: Cucina/);
});

test("the question about yesterday's cleaning does not block today's, and is answered only once", async ({
  backstage,
  workIn,
}) => {
  const task = {
    id: 'Forno',
    nome: 'Forno',
    zona: 'Cucina',
    frequenza: 'giornaliera',
    creatoIl: at(1).getTime(),
  };
  // The store's phases were switched off until noon yesterday.
  const phase = (start: number, end: number) => ({ start, end, attivo_dal: at(23, 12).getTime() });
  const records = {
    'config/pulizie': { tasks: [task] },
    'config/turni': { APERTURA: phase(7, 11), CHIUSURA: phase(18, 23) },
    'checklist/1': { fase: 'CHIUSURA', timestamp: at(23, 22) },
  };
  const open = async () => {
    const page = await workIn(['pulizie'], records, { at: at(24) });
    await page.locator('#tab-pulizie').click();
    await expect(page.locator('#modal-recupero-pulizie')).toBeVisible();
    return page;
  };
  const [cook, colleague] = [await open(), await open()];
  await colleague.getByRole('button', { name: 'ESEGUI: Forno' }).click();
  await pressDialogButton(colleague, 'Conferma');
  await expect.poll(() => board(colleague)).toMatchObject({ done: ['Forno'] });
  await cook.getByRole('button', { name: "Non l'ho pulito" }).press('Enter');
  await expect(cook.locator('#heading-pulizie')).toBeFocused();
  const outcomes = async () => (await recorded(backstage, 'pulizia')).map(({ esito }) => esito).sort();
  const answered = ['COMPLETATO', 'NON ESEGUITO (MANCATO)'];
  await expect.poll(outcomes).toEqual(answered);
  await colleague.getByRole('button', { name: "L'ho pulito ieri" }).click();
  await expect(dialogText(colleague)).toHaveText('Forno: ha già risposto anna.');
  await pressDialogButton(colleague);
  expect(await outcomes()).toEqual(answered);
});

test('in the morning, a tablet does not read the cleaning records of the last weeks again', async ({
  address,
  backstage,
  server,
  workIn,
}) => {
  await server.stop();
  const log = await startCounting(server);
  const task = { id: 'MCS_1', nome: 'Cappa', zona: 'Cucina', frequenza: 'giornaliera', creatoIl: 1 };
  const cleaned = { type: 'pulizia', taskId: 'MCS_1', locale: STORE_NAME, esito: 'COMPLETATO' };
  const write = (name: string, many: number, fields: Record<string, unknown>) =>
    backstage.writeMany(
      Array.from({ length: many }, (_, place) => [`registri_haccp/${name} ${place}`, fields]),
    );
  await write('photo', 200, { ...cleaned, timestamp: +at(23) });
  await write('older photo', 9, { ...cleaned, timestamp: +at(-18) });
  const page = await workIn(['pulizie'], { 'config/pulizie': { tasks: [task] } }, { at: at(24) });
  await expect(badge(page)).toHaveText('1');
  // Cleaning records from six weeks ago are not read: they do not affect which tasks are due now.
  await page.locator('#tab-pulizie').click();
  await expect.poll(() => page.evaluate('CURRENT_PULIZIE_LOGS?.length')).toBe(200);

  // The tablet is off while other stores add records.
  await page.goto(`${address}/manifest.json`);
  await write('other', 1100, { type: 'temperature', locale: 'Bar', timestamp: +at(24) });
  const reads = await log.after(async () => {
    await page.clock.setFixedTime(at(25));
    await page.goto(address);
    await pickStore(page, STORE_NAME);
    await expect(badge(page)).toHaveText('1');
  });
  log.end();
  expect(reads.get('registri_haccp') ?? 0).toBeLessThan(100);
});

test('a non-compliant laboratory result is saved with its corrective action and its report', async ({
  backstage,
  server,
  workIn,
}) => {
  const page = await workIn(['tamponi'], {}, { at: at(24) });
  await page.locator('#tab-tamponi').click();
  await expect(page.locator('#tamp-list')).toHaveText('Nessun referto trovato nel periodo selezionato.');

  await page.locator('#tamp-data').fill('2026-03-20');
  await page.locator('#tamp-tipo').selectOption('Campione Alimento');
  await page.locator('#tamp-punto').fill('Lasagna');
  await page.locator('#tamp-esito').selectOption('NON CONFORME');
  await page.locator('#tamp-file').setInputFiles(PICTURE);
  const save = page.locator('#btn-save-tampone');
  await save.click();
  await expect(dialogText(page)).toHaveText(
    "È obbligatorio inserire un'azione correttiva per le NON CONFORMITÀ.",
  );
  await pressDialogButton(page);
  await page.locator('#tamp-azione').fill('Lotto ritirato');
  await save.click();

  const result = page.locator('#tamp-list li');
  await expect(result).toHaveText(/Lasagna.*NON CONFORME.*20\/03\/2026 - Campione Alimento.*Lotto ritirato/s);
  await expect(page.locator('#tamp-azione')).toBeHidden();
  await expect(page.locator('#tamp-tipo')).toHaveValue('Campione Alimento');
  const report = await result.getByRole('link', { name: 'Vedi Referto' }).getAttribute('href');
  expect((await page.request.get(report!)).ok()).toBe(true);
  expect(await recorded(backstage, 'tampone')).toMatchObject([
    { esito: 'NON CONFORME', azione_correttiva: 'Lotto ritirato', operatore: 'anna' },
  ]);

  // The next day, the user enters another result on the same page. Text that is typed while this result is being saved
  // is not kept.
  await page.clock.setFixedTime(at(25));
  await page.locator('#tamp-data').fill('2026-03-25');
  await page.locator('#tamp-punto').fill('Lama');
  // Enter moves to the field for the outcome, and does not save yet.
  await page.locator('#tamp-punto').press('Enter');
  await expect(page.locator('#tamp-esito')).toBeFocused();
  await page.locator('#tamp-file').setInputFiles(PICTURE);
  server.freeze();
  await save.click();
  await page.locator('#tamp-punto').click({ force: true });
  await page.keyboard.type('Tagliere');
  server.thaw();
  await expect(result.locator('strong')).toHaveText(['Lama', 'Lasagna']);
  await expect(page.locator('#tamp-file')).toHaveValue('');
  await expect(page.locator('#tamp-punto')).toHaveValue('');

  await page.locator('#tamp-filter-end').fill('2026-03-19');
  await expect(result).toHaveCount(0);
});
