/*
 * Drives the technician's console in a browser, then checks through `backstage` what the clicks
 * changed in the database. The first two tests start from the records of `furnish`, so a record
 * added there shifts the counts expected further down. Each test is one long story: later steps
 * rely on the data, the chosen store and the intercepted requests that earlier steps left behind.
 * `press` handles message boxes of the browser, while `dialogText` and `pressDialogButton` serve
 * the dialogs that the page draws.
 */
import { readFileSync } from 'node:fs';
import type { Page, Route } from '@playwright/test';
import { ACCOUNTS, PASSWORD, STAFF } from './accounts';
import { expect, type Fixtures, STORE, STORE_NAME, test } from './fixture';
import { tokenOf } from './installation';
import { upload } from './load/client';
import { dialogText, pickStore, pressDialogButton } from './steps';

// The technician's tools for the data of whole stores.

/** Chooses the store that the technician's tools work on. The technician's console has to be open. */
async function chooseTarget(technician: Page, target = STORE_NAME) {
  await technician.getByRole('button', { name: 'TOOLS' }).click();
  await technician.getByLabel('Target Operativo').selectOption(target);
}

/** Clicks a button, closes the message box of the browser, and returns its text. */
async function press(technician: Page, name: string) {
  // The wait has to start before the click, or the box could open unnoticed. The click is awaited
  // last because an open box blocks the page, so the click may not finish until the box is
  // accepted.
  const box = technician.waitForEvent('dialog');
  const pressed = technician.getByRole('button', { name }).click();
  const dialog = await box;
  await dialog.accept();
  await pressed;
  return dialog.message();
}

const dayOf = (stored: unknown) => (stored as { toDate(): Date }).toDate();

/**
 * Answers a request in place of the server, which never sees it, with the error for a forbidden
 * write.
 */
const refuse = (route: Route) =>
  route.fulfill({ status: 403, json: { error: { status: 'PERMISSION_DENIED', message: 'Niente da fare' } } });

const each = <T>(many: number, make: (number: number) => T) =>
  Array.from({ length: many }, (_, number) => make(number));

/** Two stores. Most records belong to the first. */
const furnish = (backstage: Fixtures['backstage'], today: number) =>
  backstage.writeMany([
    [STORE, { type: 'fisso', features: { macchinari: true }, security_pin: '0042', indirizzo: 'Via Po 1' }],
    ['anagrafica_locali/Bar', { type: 'fisso' }],
    ...each(30, (number): [string, object] => [`${STORE}/macchinari/${number}`, { name: `Frigo ${number}` }]),
    [`${STORE}/macchinari/1`, { name: 'Frigo 1', iot_id: 'E8:DB', iot_probe: 'esterna' }],
    [
      `${STORE}/macchinari/old`,
      { name: 'Vecchio <b>frigo</b>', max: 4, deleted: true, deletedAt: new Date() },
    ],
    [`${STORE}/config/checklist`, { APERTURA: [{ text: 'Luci', type: 'standard' }], TURNO: [] }],
    [`${STORE}/config/comande_menu`, { menu: [] }],
    [`${STORE}/allergeni_attivi/tiramisu`, { nome: 'Tiramisù' }],
    [
      `${STORE}/audit_log/1`,
      { action: 'DELETE_MACCHINARIO', details: 'Eliminato', user: 'anna', timestamp: new Date() },
    ],
    ...each(45, (number): [string, object] => [`${STORE}/registrazioni/${number}`, { temperatura: 3 }]),
    [`${STORE}/avvisi_pendenti/1`, { tipo: 'CAMBIO_OLIO' }],
    ['ticket_nc/1', { locale: STORE_NAME }],
    ['ticket_nc/2', { locale: 'Bar' }],
    [
      'registri_haccp/1',
      {
        locale: STORE_NAME,
        timestamp: today,
        type: 'temperature',
        valore: -18.5,
        esito: 'NON CONFORME',
        note: '=1+1; "due"\ntre',
      },
    ],
    ['registri_haccp/2', { locale: 'Bar', timestamp: today + 1, type: 'pulizia', esito: 'CONFORME' }],
    [
      'registri_haccp/3',
      { locale: STORE_NAME, timestamp: new Date(today).setMonth(-2), type: 'temperature' },
    ],
  ] as [string, Record<string, unknown>][]);

test('a month is exported as CSV, and a reset only deletes the records of the chosen store', async ({
  server,
  backstage,
  visit,
}) => {
  // Triples the time limit: 110 records with 1,000,000 characters each make about 110 MB to write
  // and delete.
  test.slow();
  const now = Date.now();
  // The first store gets two entries in `registri_haccp`, one from now and one from late last
  // year: `setMonth(-2)` counts back from January, which is month 0.
  await furnish(backstage, now);
  await backstage.write('anagrafica_locali/Chiosco', { type: 'fisso' });
  // With their photos, these records are too large for a single answer of the server.
  const cleaned = { locale: 'Chiosco', timestamp: 0, foto: 'A'.repeat(1_000_000) };
  await Promise.all(each(110, (number) => backstage.write(`registri_haccp/cleaned-${number}`, cleaned)));
  const technician = await visit('technician');
  await technician.getByRole('button', { name: 'Apri Console di Controllo' }).click();
  await chooseTarget(technician, '');
  expect(await press(technician, 'Esporta CSV')).toContain('Seleziona un Target');
  await chooseTarget(technician);

  const file = technician.waitForEvent('download');
  expect(await press(technician, 'Esporta CSV')).toContain('scaricato con successo');
  const month = await technician.locator('#export-month').inputValue();
  expect((await file).suggestedFilename()).toBe(`DUMP_HACCP_${STORE_NAME}_${month}.csv`);
  const table = readFileSync(await (await file).path(), 'utf8');
  // The byte order mark at the start tells spreadsheet programs that the text is UTF-8.
  expect(table.startsWith('\uFEFFDoc_ID;Timestamp_Unix;Data_Ora;')).toBe(true);
  // The note contains a line break, so a new record is recognised by digits and a semicolon after
  // the break. The heading and record 1 remain: record 2 belongs to Bar, record 3 to an older
  // month.
  const lines = table.split(/\n(?=\d+;)/);
  expect(lines).toHaveLength(2);
  expect(lines[1]).toMatch(new RegExp(`^1;${now};`));
  // The semicolon, quotes and line break force the note into quotes, with its own quotes doubled.
  // The apostrophe keeps a spreadsheet from calculating `=1+1`; the number -18.5 gets none despite
  // its minus.
  expect(lines[1]).toContain(`;NON CONFORME;-18.5;;NO;"'=1+1; ""due""\ntre";`);
  await technician.locator('#export-month').fill('2001-01');
  expect(await press(technician, 'Esporta CSV')).toBe('Nessun dato trovato per il mese di 2001-01.');
  // Some browsers have no month picker: there, the user may type any text into the field.
  await technician.locator('#export-month').evaluate((field) => field.setAttribute('type', 'text'));
  await technician.locator('#export-month').fill('12/2026');
  expect(await press(technician, 'Esporta CSV')).toBe('Seleziona il mese di riferimento.');

  const photos = ['haccp_1_of-store.jpg', 'haccp_1_of-bar.jpg', `haccp_${now}_new.jpg`];
  const token = await tokenOf(server.address, ACCOUNTS.technician);
  for (const photo of photos) await upload(server.address, token, `foto_rilevazioni/${photo}`, 'photo');
  // Record 1 exists already, so the store still has 45. The link names another folder than the
  // upload did, so the two share just the file name. No record links to the other two photos.
  await backstage.write(`${STORE}/registrazioni/1`, {
    url_immagine: `${server.address}/o/x%2F${photos[0]}?alt=media`,
  });
  await technician.getByRole('button', { name: 'Elimina Allegati' }).click();
  await pressDialogButton(technician, 'Conferma');
  await expect(dialogText(technician)).toContainText(/scansionate totali: 3\s*Immagini eliminate .*: 1/);
  await pressDialogButton(technician);
  await chooseTarget(technician);

  const reset = async (password: string, store = STORE_NAME) => {
    await technician.getByRole('button', { name: 'Factory Reset' }).click();
    await expect(dialogText(technician)).toContainText(`del locale ${store}`);
    await pressDialogButton(technician, 'Conferma');
    await technician.locator('#wipe-pass-input').fill(password);
    await technician.getByRole('button', { name: 'WIPE DATA' }).click();
  };
  /** Waits for the result of a reset. The timeout starts again whenever the displayed progress changes. */
  const expectOutcome = async (outcome: RegExp) => {
    // `shown` starts empty, so the first round waits for any text. Each further round waits for a
    // text other than the last one: a reset that stands still fails the test, a slow one does not.
    for (let shown = ''; !outcome.test(shown); ) {
      await expect(dialogText(technician)).not.toHaveText(shown);
      shown = (await dialogText(technician).textContent()) ?? '';
    }
  };
  await reset('wrong');
  await expect(dialogText(technician)).toContainText('Password errata!');
  await pressDialogButton(technician);
  expect(await backstage.list(`${STORE}/registrazioni`)).toHaveLength(45);

  let portions = 0;
  // `++portions` runs just for commits that delete something. The first portion goes through, the
  // second is cut off, and later ones pass, so this handler can stay in place for the resets that
  // follow.
  await technician.route(/documents:commit/, (route) =>
    route.request().postData()?.includes('"delete"') && ++portions === 2 ? route.abort() : route.continue(),
  );
  await reset(PASSWORD);
  await expectOutcome(/Sei offline.*solo in parte/s);
  await pressDialogButton(technician);
  // Neither the successful reset of another store nor the reload, which clears the page's
  // variables, may make the notice about the first store disappear.
  await chooseTarget(technician, 'Chiosco');
  await reset(PASSWORD, 'Chiosco');
  await expectOutcome(/sono stati azzerati con successo!/);
  await technician.reload();
  await technician.getByRole('button', { name: 'Apri Console di Controllo' }).click();
  const notice = technician.getByText(`L'azzeramento di ${STORE_NAME} è iniziato e non è finito`);
  await expect(notice).toBeVisible();
  await chooseTarget(technician);
  await reset(PASSWORD);
  await expectOutcome(/sono stati azzerati con successo!/);
  await expect(notice).toBeHidden();
  const left = async (path: string) => (await backstage.list(path)).length;
  // `registri_haccp` held 113 records. The two of the first store and the 110 of Chiosco are gone,
  // which leaves the one of Bar. Equipment, settings, allergens and the audit log keep their
  // counts; 30 numbered fridges and the deleted one make 31.
  for (const [path, count] of Object.entries({
    [`${STORE}/registrazioni`]: 0,
    [`${STORE}/avvisi_pendenti`]: 0,
    registri_haccp: 1,
    ticket_nc: 1,
    [`${STORE}/macchinari`]: 31,
    [`${STORE}/config`]: 2,
    [`${STORE}/allergeni_attivi`]: 1,
    [`${STORE}/audit_log`]: 1,
  }))
    expect([path, await left(path)]).toEqual([path, count]);
  const store = await backstage.read(STORE);
  expect(store).toMatchObject({ security_pin: '0042', indirizzo: 'Via Po 1' });

  // On the next day, only phases that were due after the reset count as missed.
  await backstage.write(`${STORE}/config/turni`, {
    daily_mode: true,
    daily_h24: false,
    daily_start: 0,
    daily_end: 1,
  });
  const nextDay = dayOf(store!.azzerato_il);
  // Hour 28 rolls over to 04:00 on the day after the reset.
  nextDay.setHours(24 + 4, 0, 0, 0);
  await backstage.hire(STAFF.utente, { role: 'utente' });
  const employee = await visit(STAFF.utente, { at: nextDay });
  await pickStore(employee, STORE_NAME);
  // This is the PIN from `furnish`, which the reset has to leave alone.
  await employee.locator('#sys-modal-input').fill('0042');
  await pressDialogButton(employee);
  const daysMissed = async () =>
    (await backstage.list(`${STORE}/checklist`)).map(({ timestamp }) => dayOf(timestamp).toDateString());
  // The page writes these entries in its own time, hence the polling. An additional entry for the
  // day of the reset would fail the comparison.
  await expect.poll(daysMissed).toEqual([nextDay.toDateString()]);
});

test('the technician clones a store, adds a starter kit and restores deleted equipment', async ({
  backstage,
  visit,
}) => {
  await furnish(backstage, Date.now());
  const technician = await visit('technician');
  await technician.getByRole('button', { name: 'Apri Console di Controllo' }).click();
  const clone = async (name: string) => {
    await chooseTarget(technician);
    await technician.locator('#cloner-dest-name').fill(name);
    await technician.getByRole('button', { name: 'Duplica Store' }).click();
    await pressDialogButton(technician, 'Conferma');
  };
  // Each name breaks another rule: a slash separates the parts of a database path, `all` is
  // reserved, and `bar` equals an existing store once case is ignored.
  for (const [name, refusal] of [
    ['Bar/Sala', 'non può contenere "/"'],
    ['all', 'riservato al sistema'],
    ['bar', `L'unità operativa "BAR" è già presente a sistema`],
  ] as const) {
    await clone(name);
    await expect(dialogText(technician)).toContainText('Impossibile completare la clonazione');
    await expect(dialogText(technician)).toContainText(refusal);
    await pressDialogButton(technician);
  }

  let commits = 0;
  // Lets two commits through and refuses the third. The counter is past 3 afterwards, so the
  // second attempt meets no refusal.
  await technician.route(/documents:commit/, (route) => (++commits === 3 ? refuse(route) : route.continue()));
  await clone('diner 2');
  await expect(dialogText(technician)).toContainText(
    'Impossibile completare la clonazione: Il server non lo permette',
  );
  await pressDialogButton(technician);
  // A clone that breaks off leaves copied equipment behind but no record of the store itself, so
  // the same name can be used again.
  expect(await backstage.read('anagrafica_locali/DINER 2')).toBeUndefined();
  expect(await backstage.list('anagrafica_locali/DINER 2/macchinari')).toHaveLength(17);

  await clone('diner 2');
  await expect(dialogText(technician)).toContainText('CLONAZIONE COMPLETATA CON SUCCESSO');
  await expect(dialogText(technician)).toContainText('DINER 2 è ora attiva ed ha ereditato');
  await expect(dialogText(technician)).toContainText('Finché non apre va spenta');
  await pressDialogButton(technician);
  await expect(
    technician.getByLabel('Target Operativo').locator('option', { hasText: 'DINER 2' }),
  ).toHaveCount(1);
  const clonedRecord = await backstage.read('anagrafica_locali/DINER 2');
  // The comparison is exact: type, features and PIN are taken over, but the address in `indirizzo`
  // is not.
  expect(clonedRecord).toEqual({
    type: 'fisso',
    features: { macchinari: true },
    attivo: true,
    creato_il: expect.anything(),
    security_pin: '0042',
  });
  const cloned = await backstage.list('anagrafica_locali/DINER 2/macchinari');
  // The 17 pieces from the first attempt are not doubled: the copy ends with the same 31 as the
  // original, the deleted fridge included.
  expect(cloned).toHaveLength(31);
  // The sensor is not copied: its readings would count for both fridges.
  expect(cloned).toContainEqual({ name: 'Frigo 1', iot_id: null, iot_probe: 'esterna' });
  expect(await backstage.list('anagrafica_locali/DINER 2/config')).toHaveLength(1);
  expect(await backstage.list('anagrafica_locali/DINER 2/allergeni_attivi')).toEqual([{ nome: 'Tiramisù' }]);
  expect(await backstage.list('anagrafica_locali/DINER 2/clonazione')).toEqual([]);

  // The store already has this fridge, with other limits: the starter kit adds no second one.
  await backstage.write(`${STORE}/macchinari/drinks`, {
    name: 'Frigo Bibite',
    type: 'freddo',
    min: 0,
    max: 5,
  });
  await chooseTarget(technician);
  await technician.locator('#inject-template').selectOption('bar');
  await technician.getByRole('button', { name: 'Applica', exact: true }).click();
  await pressDialogButton(technician, 'Conferma');
  await expect(dialogText(technician)).toContainText(`Configurazione BAR iniettata in ${STORE_NAME}!`);
  await expect(dialogText(technician)).toContainText('non chiedono ancora di misurare i frigoriferi');
  await pressDialogButton(technician);
  expect(await backstage.read(`${STORE}/config/checklist`)).toEqual({
    APERTURA: expect.arrayContaining([{ text: 'Vetrina Pulita', type: 'standard' }]),
    CHIUSURA: expect.anything(),
    TURNO: [],
  });
  // 31 from `furnish` and the one just written make 32, so the kit adds two.
  expect(await backstage.list(`${STORE}/macchinari`)).toHaveLength(34);

  await chooseTarget(technician, 'Bar');
  // The store disappears after it was chosen, so the page still has it as its target. The kit must
  // not create equipment below a store that is gone.
  await backstage.remove('anagrafica_locali/Bar');
  await technician.locator('#inject-template').selectOption('bar');
  await technician.getByRole('button', { name: 'Applica', exact: true }).click();
  await pressDialogButton(technician, 'Conferma');
  await expect(dialogText(technician)).toContainText('il locale non esiste più.');
  await pressDialogButton(technician);
  expect(await backstage.list('anagrafica_locali/Bar/macchinari')).toEqual([]);

  await chooseTarget(technician);
  await technician.getByRole('button', { name: 'Cestino Macchinari' }).click();
  // The tags have to show up as plain text. If the page took the name for HTML, they would be
  // missing here.
  await expect(dialogText(technician)).toContainText('Vecchio <b>frigo</b>');
  await technician.getByRole('button', { name: 'Ripristina: Vecchio' }).click();
  await expect(dialogText(technician)).toContainText(`Vecchio <b>frigo</b> ripristinato in ${STORE_NAME}!`);
  await pressDialogButton(technician);
  await expect(dialogText(technician)).toContainText(`Il cestino di ${STORE_NAME} è vuoto.`);
  await pressDialogButton(technician, 'CHIUDI');
  // Restoring the fridge a second time works, too: its own name does not count as in use.
  await chooseTarget(technician);
  // The empty bin offers no button any more, so the function is called directly. `void` drops its
  // promise; otherwise `evaluate` would wait for it before the test could turn to the dialog.
  await technician.evaluate(`void restoreMacchinario('old', 'Vecchio <b>frigo</b>', '${STORE_NAME}')`);
  await expect(dialogText(technician)).toContainText('ripristinato');
  await pressDialogButton(technician);
  await pressDialogButton(technician, 'CHIUDI');
  expect(await backstage.read(`${STORE}/macchinari/old`)).toEqual({
    name: 'Vecchio <b>frigo</b>',
    max: 4,
    deleted: false,
  });
  // `Frigo Bibite` is already in use in this store, so the restored one comes back with `active:
  // false`, which avoids two active fridges of one name.
  await backstage.write(`${STORE}/macchinari/replaced`, { name: 'Frigo Bibite', max: 8, deleted: true });
  await chooseTarget(technician);
  await technician.getByRole('button', { name: 'Cestino Macchinari' }).click();
  await technician.getByRole('button', { name: 'Ripristina: Frigo Bibite' }).click();
  await expect(dialogText(technician)).toContainText('È spento: un altro macchinario in uso si chiama così.');
  await pressDialogButton(technician);
  await pressDialogButton(technician, 'CHIUDI');
  const replaced = { name: 'Frigo Bibite', max: 8, deleted: false, active: false };
  expect(await backstage.read(`${STORE}/macchinari/replaced`)).toEqual(replaced);

  await chooseTarget(technician);
  await technician.getByRole('button', { name: 'Registro Audit Log' }).click();
  await expect(dialogText(technician)).toContainText('DELETE_MACCHINARIO');
  await pressDialogButton(technician, 'INDIETRO');
  await technician.getByRole('button', { name: 'CORE' }).click();
  // The first round shows the exact number of records. In the second, the counting request is
  // aborted, and the page has to fall back to `+1000` while the other figures stay as they were.
  for (const all of ['📚 3', '📚 +1000']) {
    await technician.getByRole('button', { name: 'Apri Analytics' }).click();
    for (const figure of ['🏢 2', all, '📝 2', '🚨 1'])
      await expect(dialogText(technician)).toContainText(figure);
    await pressDialogButton(technician, '🔙 Torna al Pannello');
    // From now on, the request that counts the records fails.
    await technician.route(/runAggregationQuery/, (route) => route.abort());
  }
  await expect(technician.getByLabel('Modalità Servizio')).toBeVisible();

  // Timestamp 0 lies in 1970, so this is the one record old enough to go. The three from `furnish`
  // stay, even the one from last year.
  await backstage.write('registri_haccp/old', { locale: 'Bar', timestamp: 0 });
  await technician.evaluate('void runGarbageCollector()');
  await pressDialogButton(technician, 'Conferma');
  await expect(dialogText(technician)).toContainText('Eliminati 1 log vecchi.');
  expect(await backstage.list('registri_haccp')).toHaveLength(3);
});

test('an export that times out on a slow network is read in parts', async ({ backstage, visit }) => {
  await backstage.write('registri_haccp/1', { locale: 'Bar', timestamp: Date.now() });
  const technician = await visit('technician');
  // The fake clock has to be in place before the export sets its timer, or the jump below would
  // not reach it.
  await technician.clock.install();
  await technician.getByRole('button', { name: 'Apri Console di Controllo' }).click();
  await chooseTarget(technician, 'ALL');
  let asked = 0;
  // `asked++` is 0 for the first request, which gets neither an answer nor an error and hangs.
  // Later requests go through.
  await technician.route(/runQuery/, (route) => (asked++ ? route.continue() : undefined));
  // Not awaited yet: the message box comes after the timeout, which the test still has to bring
  // about.
  const outcome = press(technician, 'Esporta CSV');
  await expect.poll(() => asked).toBe(1);
  // Skips one minute. This has to come after the first request is out, since before that there is
  // no wait to cut short.
  await technician.clock.fastForward('01:00');
  expect(await outcome).toContain('scaricato con successo');
});
