/*
 * These browser tests cover the document pages of stores and vans: uploads, inspection dates, pest
 * control, chemicals, printed PDFs and sharing on an iPad. A test writes its stores through
 * `backstage`, signs in a user with `comeTo` and reaches a store with `openDocuments`. From there
 * it acts on the page and checks what the page shows, often together with what `backstage` or a
 * request to a file's address returns. Several tests also disturb the surroundings, by cutting the
 * network, restarting the server or moving the page's clock. The steps inside a test build on each
 * other, so their order matters.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { PASSWORD } from './accounts';
import type { Backstage } from './backstage';
import { expect, type Fixtures, test } from './fixture';
import { dialogText, holdRequests, pressDialogButton } from './steps';

// The documents that inspectors ask for. Users open them without entering the store.

/** The date `days` from now, as stored and as the page shows it. */
function dayIn(days: number) {
  // `setDate` carries over into other months: on 30 January, `dayIn(3)` sets day 33, which becomes
  // 2 February. Negative values go back in the same way.
  const day = new Date();
  day.setDate(day.getDate() + days);
  const [year, month, date] = [day.getFullYear(), day.getMonth() + 1, day.getDate()];
  const two = (figure: number) => String(figure).padStart(2, '0');
  // The two forms differ in padding and order: 5 March 2027 is stored as 2027-03-05 and shown as
  // 5/3/2027.
  return { stored: `${year}-${two(month)}-${two(date)}`, shown: `${date}/${month}/${year}` };
}

/** Creates a user with this role, and signs them in. */
async function comeTo(backstage: Backstage, visit: Fixtures['visit'], role: string) {
  await backstage.hire(`${role}@example.com`, { role });
  return visit(`${role}@example.com`);
}

async function openDocuments(page: Page, store: string) {
  const group = page.locator('#location-buttons-list details', { hasText: store });
  // A click on the summary toggles the group, so clicking an open one would close it. The
  // attribute is an empty string when open, hence the comparison with null.
  if ((await group.getAttribute('open')) === null) await group.locator('summary').click();
  await page.getByRole('button', { name: `Fascicolo Documenti: ${store}` }).click();
  // Waiting for the title keeps the caller from acting on the page before the chosen store is
  // there.
  await expect(page.locator('#topbar-locale-title')).toHaveText(`📁 ${store}`);
}

/**
 * The path starts from this file's folder, so it does not depend on where the tests are started.
 */
const PICTURE = join(import.meta.dirname, '../app/public/icona_app_512.png');

/**
 * The content is just the opening signature of a PDF. The iPad test reads its first five
 * characters back.
 */
const pdfFile = (name: string) => ({
  name,
  mimeType: 'application/pdf',
  buffer: Buffer.from('%PDF-1.4'),
});

/** Prints the open tab, and returns the PDF's name and content. */
async function exported(page: Page) {
  // The wait for the download starts before the click; the other way round, a fast download could
  // be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), page.locator('#btn-print-docs').click()]);
  // `latin1` turns each byte into one character, so binary parts of the PDF cannot break the
  // decoding and plain text in it can be searched.
  return { name: file.suggestedFilename(), content: await readFile(await file.path(), 'latin1') };
}

/**
 * Tabs that do not apply to a store may be in the page but hidden, so only the visible ones count.
 */
const tabs = (page: Page) => page.locator('#doc-tabs-container .tab:visible');

test('a large document of a van is uploaded completely or not at all', async ({ backstage, visit }) => {
  test.slow();
  // The chemicals feature is switched on, yet only the vehicle tab is expected below: for a van,
  // the type outweighs the feature.
  await backstage.write('anagrafica_locali/Furgone', { type: 'mobile', features: { sds: true } });
  await backstage.write('anagrafica_locali/Camion', { type: 'mobile' });
  const page = await comeTo(backstage, visit, 'admin');
  await openDocuments(page, 'Furgone');
  await expect(tabs(page)).toHaveText('🚚 MEZZO');
  await expect(page.getByRole('button', { name: 'STAMPA' })).toBeHidden();
  const list = page.locator('#mezzo-docs-list');
  await expect(list).toHaveText('Nessun documento caricato per questo mezzo.');

  const button = page.locator('#btn-upload-mezzo');
  // The clock is installed before the upload starts, so that the timers of the upload are already
  // under its control when the test moves time forward.
  await page.clock.install();
  // The network drops after the first part of the upload.
  const lost = /upload_id=/;
  let parts = 0;
  // `parts++` gives the value before counting: 0 for the first request, which passes, and 1 or
  // more for the later ones, which are dropped.
  await page.route(lost, (request) => (parts++ ? request.abort() : request.continue()));
  await page.locator('#mezzo-doc-expiry').fill('2027-03-05');
  await page.locator('#mezzo-doc-name').fill('Assicurazione');
  const large = test.info().outputPath('polizza 2026.pdf');
  await writeFile(large, Buffer.alloc(20_000_000, '%PDF-1.4'));
  await page.locator('#mezzo-doc-file').setInputFiles(large);
  await button.click();
  // The pattern accepts 1 to 99 percent. Neither 0 nor 100 fits, so the upload is caught after
  // some data has arrived and before the end.
  await expect(button).toHaveText(/^⏳ Caricamento in corso... [1-9]\d?%$/);
  // Moving the page's clock by half a minute brings up the error without a real wait of that
  // length.
  await page.clock.fastForward('00:30');
  await expect(dialogText(page)).toContainText('Errore caricamento: ');
  await pressDialogButton(page);
  // A failed upload must leave no record, or the list would offer a document whose file is
  // incomplete.
  expect(await backstage.list('anagrafica_locali/Furgone/documenti_mezzo')).toEqual([]);

  // The form is unchanged, and the user tries again.
  await page.unroute(lost);
  await button.click();
  await expect(dialogText(page)).toHaveText('✅ Documento del mezzo salvato con successo!');
  await expect(page.locator('#mezzo-doc-name')).toHaveValue('');
  await expect(list.locator('li')).toContainText(['Assicurazione Scadenza: 5/3/2027']);
  const [paper] = await backstage.list('anagrafica_locali/Furgone/documenti_mezzo');
  expect(paper).toMatchObject({ nome: 'Assicurazione', scadenza: '2027-03-05' });
  // The stored name is a number, an underscore and the original file name, with its space kept.
  expect(paper!.file_path).toMatch(/^locali_docs\/Furgone\/\d+_polizza 2026\.pdf$/);
  const address = await list.getByRole('link', { name: 'Apri' }).getAttribute('href');
  // The exact size shows that the second attempt stored the whole file, with nothing missing and
  // nothing left over from the first. `page.request` shares the cookies of the signed-in page.
  expect((await (await page.request.get(address!)).body()).length).toBe(20_000_000);

  // A document name that was typed for one van does not appear in the form of another van.
  await page.locator('#mezzo-doc-name').fill('Libretto');
  await page.getByRole('button', { name: '🔙 INDIETRO' }).click();
  await openDocuments(page, 'Camion');
  await expect(list).toHaveText('Nessun documento caricato per questo mezzo.');
  await expect(page.locator('#mezzo-doc-name')).toHaveValue('');
});

test('an upload continues after the server has restarted', async ({ backstage, server, visit }) => {
  test.slow();
  await backstage.write('anagrafica_locali/Furgone', { type: 'mobile' });
  const page = await comeTo(backstage, visit, 'admin');
  await openDocuments(page, 'Furgone');
  let parts = 0;
  await page.route(/upload_id=/, async (part) => {
    // Requests are counted across the whole upload, repeated ones included. Numbers 1 and 3 pass
    // untouched, 2 passes after a restart, and 4 is dropped after a restart, so the upload has to
    // recover from both cases.
    const number = ++parts;
    // The server restarts before the second and the fourth request. The fourth is also lost.
    if (number === 2 || number === 4) {
      await server.kill();
      await server.start();
    }
    // The request is held until the server is back, so number 2 reaches the new process and not a
    // closed port.
    await (number === 4 ? part.abort() : part.continue());
  });
  await page.locator('#mezzo-doc-name').fill('Libretto');
  // The later `buffer` replaces the tiny one from `pdfFile`, to make the upload long enough for
  // several requests.
  await page
    .locator('#mezzo-doc-file')
    .setInputFiles({ ...pdfFile('libretto.pdf'), buffer: Buffer.alloc(2_000_000, '%PDF-1.4') });
  await page.locator('#btn-upload-mezzo').click();
  // The page's clock runs at normal speed here, and two restarts take time, so the wait is longer
  // than usual.
  await expect(dialogText(page)).toHaveText('✅ Documento del mezzo salvato con successo!', {
    timeout: 30_000,
  });
  const address = await page.getByRole('link', { name: 'Apri' }).getAttribute('href');
  // A part that was lost or stored twice around a restart would change this length.
  expect((await (await page.request.get(address!)).body()).length).toBe(2_000_000);
});

test("inspections that are due are marked, and a store also shows the company's papers", async ({
  backstage,
  openOffice,
  visit,
}) => {
  test.slow();
  const place = 'anagrafica_locali/Trattoria';
  // Only safety is on, so its tab must be the only one visible.
  const features = { sds: false, pest_control: false, sicurezza: true };
  await backstage.write(place, { type: 'fisso', features });
  // This record has no upload date and has markup in its name. The page must show a replacement
  // text for the date, and the tag as plain text.
  await backstage.write(`${place}/sicurezza_docs/old`, { nome: 'Planimetria <b>' });
  // The days lie on both sides of each limit: 30 is still marked and 31 is not, 0 is due and -1 is
  // overdue. They are written from latest to earliest, while the list must show the earliest
  // first.
  for (const [name, days] of [
    ['31', 31],
    ['30', 30],
    ['oggi', 0],
    ['ieri', -1],
  ] as const)
    await backstage.write(`${place}/sicurezza_presidi/${name}`, {
      nome: name,
      ubicazione: '',
      scadenza: dayIn(days).stored,
    });

  const cook = await comeTo(backstage, visit, 'utente');
  await openDocuments(cook, 'Trattoria');
  await expect(tabs(cook)).toHaveText('🛡️ SICUREZZA 81/08');
  const items = cook.locator('#sic-presidi-list li');
  await expect(items).toHaveText([/ieri.*SCADUTO!/s, /oggi.*IN SCADENZA/s, /30.*IN SCADENZA/s, /31/]);
  // The match is case-sensitive, so the ordinary label "Scadenza:" does not count; only the
  // warning in capitals does.
  await expect(items.last()).not.toContainText('SCADENZA');

  // Staff can add safety equipment, but cannot delete it.
  await cook.locator('#sic-presidio-nome').fill('Estintore');
  await cook.locator('#btn-save-presidio').click();
  await expect(dialogText(cook)).toHaveText('Nome e Data di scadenza sono obbligatori.');
  await pressDialogButton(cook);
  // A typing error: with a five-digit year, the inspection would never be due.
  const inspection = cook.locator('#sic-presidio-scadenza');
  // Where the field takes the month first, the nine digits become month 01, day 31 and year 20270.
  // The focus that returns to the field shows that saving was refused.
  await inspection.pressSequentially('013120270');
  await cook.locator('#btn-save-presidio').click();
  await expect(inspection).toBeFocused();
  await inspection.fill('2020-01-31');
  await cook.locator('#btn-save-presidio').click();
  // The new item comes first because its date is older than that of "ieri".
  await expect(items.first()).toContainText('Scadenza: 31/1/2020 🚨 SCADUTO!');
  await cook.locator('#btn-sic-dpi').click();
  await cook.locator('#sic-dpi-dipendente').fill('Anna');
  await cook.locator('#sic-dpi-tipo').fill('Guanti');
  // Enter in this field saves the form. No date was entered, so the date in the list must be the
  // proposed one, today's. The focus stays here for the next item.
  await cook.locator('#sic-dpi-tipo').press('Enter');
  await expect(cook.locator('#sic-dpi-list li')).toContainText(`Consegnato il: ${dayIn(0).shown}`);
  await expect(cook.locator('#sic-dpi-data')).toHaveValue(dayIn(0).stored);
  await expect(cook.locator('#sic-dpi-tipo')).toBeFocused();
  await cook.locator('#btn-sic-docs').click();
  await expect(cook.locator('#sic-docs-list li')).toContainText(
    'Planimetria <b> Caricato il: Data non disponibile',
  );
  // The role "utente" gets no delete button for any of the records created above.
  await expect(cook.getByRole('button', { name: /Elimina/ })).toHaveCount(0);

  const office = await openOffice('GESTIONE TOTALE');
  await office.getByRole('button', { name: 'Gestisci Documenti Globali' }).click();
  await office.locator('#global-doc-name').fill('DVR 2026');
  await office.locator('#global-doc-file').setInputFiles(pdfFile('dvr.pdf'));
  await office.locator('#btn-save-global-doc').click();
  await expect(dialogText(office)).toHaveText('🌍 Documento Aziendale Globale archiviato!');
  // The cook's page has stayed open and is not reloaded: the document must appear there, and later
  // disappear, by itself.
  await expect(cook.locator('#sic-docs-global-list li')).toContainText('DVR 2026');
  await office.getByRole('button', { name: 'Elimina: DVR 2026' }).click();
  await pressDialogButton(office, 'Conferma');
  await expect(cook.locator('#sic-docs-global-list')).toHaveText('Nessun documento aziendale globale.');

  // A new company name appears beside the store's name, and does not replace it.
  await backstage.write('configurazione/azienda', { ragione_sociale: 'Rossi S.p.A.' });
  await expect(cook.locator('#topbar-company-title')).toHaveText('Rossi S.p.A.');
  await expect(cook.locator('#topbar-locale-title')).toBeVisible();

  // The tablet stays on for days: the proposed date changes to today's.
  await cook.clock.setFixedTime(dayIn(3).stored);
  await cook.getByRole('button', { name: 'Aggiorna' }).click();
  await expect(cook.locator('#sic-dpi-data')).toHaveValue(dayIn(3).stored);
  // A date that was typed days ago is replaced, too: it belonged to another delivery.
  await cook.locator('#btn-sic-dpi').click();
  // The typed date is day 2 while the clock stands at day 3. After the jump to day 9, the field
  // must show day 9 and not keep the typed value.
  await cook.locator('#sic-dpi-data').fill(dayIn(2).stored);
  await cook.clock.setFixedTime(dayIn(9).stored);
  await cook.getByRole('button', { name: 'Aggiorna' }).click();
  await expect(cook.locator('#sic-dpi-data')).toHaveValue(dayIn(9).stored);
});

test('a visit that finds pests opens a ticket, and deleting the trap map needs a password', async ({
  backstage,
  visit,
}) => {
  test.slow();
  // Pest control is not mentioned here, yet its form is used below: a feature that is left out
  // counts as switched on.
  await backstage.write('anagrafica_locali/Trattoria', { type: 'fisso', features: { sds: false } });
  const page = await comeTo(backstage, visit, 'admin');
  await openDocuments(page, 'Trattoria');
  await expect(page.locator('#pest-list')).toHaveText('Nessun intervento.');
  const save = page.locator('#btn-save-pest');
  await page.locator('#pest-data').fill('2026-03-05');
  await page.locator('#pest-ditta').fill('Ugo Bianchi');
  // Only the pest is missing, but the message names all three required fields.
  await save.click();
  await expect(dialogText(page)).toHaveText('Compila Data, Tecnico e Infestante.');
  await pressDialogButton(page);

  await page.locator('#pest-tipo').fill('Topi');
  // In this field Enter moves on to the result instead of saving, unlike in the form for
  // protective equipment.
  await page.locator('#pest-tipo').press('Enter');
  await expect(page.locator('#pest-esito')).toBeFocused();
  await page.locator('#pest-esito').selectOption('Positivo (Presenza rilevata)');
  await page.locator('#pest-foto').setInputFiles(PICTURE);
  // There is no network in the cellar: the photo is uploaded later.
  await page.context().setOffline(true);
  await save.click();
  await expect(dialogText(page)).toHaveText('✅ Registrato!');
  const visits = page.locator('#pest-list li');
  await expect(visits).toContainText('5/3/2026 - Ugo Bianchi ⚠️ Positivo (Presenza rilevata)');
  await page.context().setOffline(false);
  // This message appears once the network is back. The photo's link is read only afterwards, since
  // there is nothing to fetch before.
  await expect(dialogText(page)).toContainText('Sincronizzazione di 1 foto');
  await pressDialogButton(page);
  const photo = await visits.getByRole('link').getAttribute('href');
  // The chosen file is a PNG and the stored one a JPEG, so the picture is converted on its way to
  // the server.
  expect((await page.request.get(photo!)).headers()['content-type']).toBe('image/jpeg');
  const [found] = await backstage.list('anagrafica_locali/Trattoria/pest_control_interventi');
  // The comparison covers the whole list: exactly one ticket, with no extra fields. Its two times
  // equal the time of the visit, which ties the ticket to that record.
  expect(await backstage.list('ticket_nc')).toEqual([
    {
      locale: 'Trattoria',
      macchinario: '🐀 PEST: Topi',
      stato_rilevamento: 'Positivo (Presenza rilevata)',
      azione_immediata: 'Segnalato',
      operatore_apertura: 'admin@example.com',
      stato_ticket: 'APERTO 🔴',
      timestamp_apertura: found!.timestamp,
      timestamp_ultimo_agg: found!.timestamp,
    },
  ]);

  // The form keeps the technician's name. The entry that was saved last comes first, even with an older date.
  await expect(page.locator('#pest-tipo')).toHaveValue('');
  await page.locator('#pest-tipo').fill('Blatte');
  await page.locator('#pest-data').fill('2026-02-01');
  await page.locator('#pest-esito').selectOption('Negativo (Nessuna traccia)');
  await save.click();
  await expect(visits).toHaveText([/1\/2\/2026 - Ugo Bianchi/, /5\/3\/2026 - Ugo Bianchi/]);
  // A negative result opens no ticket, so there is still only the one from the first visit.
  expect(await backstage.list('ticket_nc')).toHaveLength(1);

  // On a phone the "add" button is fully visible.
  const desk = page.viewportSize()!;
  await page.setViewportSize({ width: 390, height: 500 });
  await page.locator('#doc-store').scrollIntoViewIfNeeded();
  await expect(page.getByRole('button', { name: '➕ Nuova Rilevazione' })).toBeInViewport({ ratio: 1 });
  await page.setViewportSize(desk);

  await page.getByRole('button', { name: 'Carica/Aggiorna' }).click();
  await page.locator('#pest-map-file').setInputFiles(pdfFile('mappa.pdf'));
  await page.locator('#btn-save-pest-map').click();
  await expect(page.getByRole('link', { name: 'VEDI MAPPA' })).toBeVisible();
  // The page shows the map of the pest traps at once. The server may receive it later.
  await expect
    .poll(() => backstage.read('anagrafica_locali/Trattoria/pest_control/planimetria'))
    .toMatchObject({
      file_path: expect.stringMatching(/^locali\/Trattoria\/pest_control\/mappa_\d+_mappa\.pdf$/),
    });

  // Each attempt first confirms with an empty password, which must mark the field as invalid and
  // leave the panel open. The outcome is left to the caller: a wrong password brings up a dialog,
  // the right one empties the map.
  const remove = async (password: string) => {
    await page.getByRole('button', { name: 'Elimina: Planimetria Trappole' }).click();
    await page.locator('#pest-del-btn-confirm').click();
    await expect(page.locator('#pest-del-pass-input')).toHaveAttribute('aria-invalid', 'true');
    await page.locator('#pest-del-pass-input').fill(password);
    await page.locator('#pest-del-btn-confirm').click();
  };
  await remove('something else');
  await expect(dialogText(page)).toHaveText('Password errata o connessione assente.');
  await pressDialogButton(page);
  await remove(PASSWORD);
  await expect(page.locator('#pest-map')).toHaveText('Nessuna mappa.');

  const printed = await exported(page);
  expect(printed.name).toBe('PestControl_Trattoria.pdf');
  // Text in the PDF stands in parentheses, so the pattern finds whole cells. It requires the
  // February visit with its negative result before the March visit with its positive one.
  expect(printed.content).toMatch(/\(1\/2\/2026\).*\(Negativo.*\(5\/3\/2026\).*\(Positivo/s);

  const cook = await comeTo(backstage, visit, 'utente');
  await openDocuments(cook, 'Trattoria');
  // Both visits remain readable for a user who may not change them.
  await expect(cook.locator('#pest-list li')).toHaveCount(2);
  await expect(cook.locator('#pest-admin-panel')).toBeHidden();
  await expect(cook.getByRole('button', { name: /Elimina|Carica|Nuova/ })).toHaveCount(0);
});

test('installed on an iPad, the application shares files instead of downloading them', async ({
  backstage,
  visit,
}) => {
  await backstage.write('anagrafica_locali/Trattoria', { type: 'fisso', features: { sds: false } });
  const page = await comeTo(backstage, visit, 'admin');
  await page.evaluate(() => {
    // This replaces the device's share function. It writes the file's name and its first five
    // characters into the page title, where the test can read them from outside.
    const share = async ({ files: [file] }: { files: File[] }) => {
      // Browsers allow sharing only shortly after a press. Preparing the file can use up that
      // time, so the application asks for a second press in a dialog, and the share must start
      // directly from it.
      if (!navigator.userActivation.isActive) throw new Error('nobody has pressed');
      document.title = `${file!.name} ${(await file!.text()).slice(0, 5)}`;
      // On some devices, the promise of `share` never settles.
      await new Promise(() => {});
    };
    // `standalone` is how Safari on iOS marks an application opened from the home screen. The
    // values are set after the page has loaded, so the page must read them when it needs them.
    Object.assign(navigator, { standalone: true, canShare: () => true, share });
  });
  let isDownloaded = false;
  // The listener is set before the first print, so that it notices a download at any point of the
  // test.
  page.on('download', () => {
    isDownloaded = true;
  });
  await openDocuments(page, 'Trattoria');
  await page.locator('#btn-print-docs').click();
  await expect(dialogText(page)).toHaveText('PestControl_Trattoria.pdf');
  await pressDialogButton(page, 'Salva o condividi');
  await expect(page).toHaveTitle('PestControl_Trattoria.pdf %PDF-');

  // On the iPad, stored files are shared instead of opened. An opened file would replace the application.
  await page.getByRole('button', { name: 'Carica/Aggiorna' }).click();
  await page.locator('#pest-map-file').setInputFiles(pdfFile('mappa.pdf'));
  await page.locator('#btn-save-pest-map').click();
  const link = page.getByRole('link', { name: 'VEDI MAPPA' });
  await link.waitFor();
  // The trap map loads slowly, so the user opens its link a second time.
  const letGo = await holdRequests(page, /mappa\.pdf/);
  await link.click();
  await expect(link).toHaveCSS('opacity', '0.6');
  await link.press('Enter');
  // The link changes while its file is still loading. The file that is shared must be the one the
  // user pressed, so the map's name is expected below and not the new address.
  await link.evaluate((one: HTMLAnchorElement) => {
    one.href = '/another.pdf';
  });
  letGo();
  await expect(dialogText(page)).toContainText('mappa.pdf');
  await pressDialogButton(page, 'Salva o condividi');
  // A second share caused by the Enter press would have put another dialog in the queue, and the
  // box would still be visible.
  await expect(page.locator('#sys-modal')).toBeHidden();
  await expect(page).toHaveTitle(/^mappa_\d+_mappa.pdf %PDF-$/);
  // One page in the context means that the link opened no new tab.
  expect(page.context().pages()).toHaveLength(1);

  await page.locator('#btn-print-docs').click();
  expect(isDownloaded).toBe(false);
});

test('a store uses a chemical from the central catalogue, with its sheet and pictograms', async ({
  backstage,
  visit,
}) => {
  test.slow();
  for (const store of ['Deposito Nord', 'Trattoria'])
    await backstage.write(`anagrafica_locali/${store}`, { type: 'fisso' });
  const page = await comeTo(backstage, visit, 'admin');
  const list = page.locator('#sds-list-container');
  // `servedBy` can be left out, so that the test can also try to save a store without its central
  // warehouse.
  const configure = async (role: string, servedBy?: string) => {
    await page.locator('#sds-locale-mode').selectOption(role);
    if (servedBy) await page.locator('#sds-served-by').selectOption(servedBy);
    await page.locator('#btn-save-sds-config').click();
  };
  await openDocuments(page, 'Deposito Nord');
  await expect(list).toContainText('Seleziona un Magazzino Centrale dal menu in alto');
  // "SLAVE" needs a warehouse to take products from, so saving is refused until one is chosen;
  // "MASTER" needs none.
  await configure('SLAVE');
  await expect(dialogText(page)).toHaveText('Seleziona un Magazzino Centrale dal menu a tendina.');
  await pressDialogButton(page);
  await configure('MASTER');
  await expect(list).toHaveText('Nessun prodotto nel catalogo master.');

  await page.locator('#sds-nome').fill('Sgrassatore <forte>');
  await page.locator('#sds-nome').press('Enter');
  await expect(page.locator('#sds-cod-casa')).toBeFocused();
  await page.locator('#sds-scorta').fill('12');
  // This makes the product's row longer than a printed page.
  await page.locator('#sds-ubicazione').fill('Scaffale '.repeat(700));
  for (const hazard of ['Tossicità Acuta', 'Corrosivo'])
    await page.getByRole('checkbox', { name: hazard }).check();
  await page.locator('#sds-file').setInputFiles(pdfFile('Scheda 1.pdf'));
  await page.locator('#btn-save-sds').click();
  await expect(list.locator('li')).toContainText('Scorta Max: 12 pz');
  await expect(page.locator('#sds-nome')).toHaveValue('');
  // The second product has no sheet and no hazards. It is saved later but listed first, which
  // shows the order by name, and it leaves a single "Apri SDS" link for the steps below.
  await page.locator('#sds-nome').fill('Acqua distillata');
  await page.locator('#btn-save-sds').click();
  await expect(list.locator('strong')).toHaveText(['Acqua distillata', 'Sgrassatore <forte>']);
  // `decode` fails for an image that cannot be read, and the width rules out an empty one.
  const drawn = (picture: HTMLImageElement) => picture.decode().then(() => picture.naturalWidth > 0);
  for (const picture of await list.locator('img').all()) expect(await picture.evaluate(drawn)).toBe(true);

  // The user replaces the PDF of the safety data sheet. This deletes the old file.
  const sheet = list.getByRole('link', { name: 'Apri SDS' });
  const old = (await sheet.getAttribute('href'))!;
  expect((await page.request.get(old)).ok()).toBe(true);
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('button', { name: 'Sostituisci PDF' }).click(),
  ]);
  await chooser.setFiles(pdfFile('Scheda 2.pdf'));
  await expect(dialogText(page)).toHaveText('PDF aggiornato con successo!');
  await expect(sheet).not.toHaveAttribute('href', old);
  // The old file may still exist for a moment after the success message, so its address is asked
  // until it stops answering.
  await expect.poll(async () => (await page.request.get(old)).ok()).toBe(false);

  await page.getByRole('button', { name: '🔙 INDIETRO' }).click();
  await openDocuments(page, 'Trattoria');
  await expect(page.locator('#sds-master-panel')).toBeHidden();
  await expect(list).toContainText('Seleziona un Magazzino Centrale');
  await configure('SLAVE', 'Deposito Nord');
  await expect(list).toContainText('Nessun prodotto in uso corrisponde al filtro.');
  await page.getByRole('button', { name: 'Usa: Sgrassatore' }).click();
  // The amount is left empty on purpose, which gives "N/D" as the local stock. The product is then
  // removed and added again with 3.
  await pressDialogButton(page);
  // The store's list has two parts: products in use come first, then the central catalogue.
  // `first()` picks those in use.
  const used = list.locator('.records').first();
  await expect(used).toContainText('Scorta Locale: N/D pz');
  await page.getByRole('button', { name: 'Rimuovi: Sgrassatore' }).click();
  await pressDialogButton(page, 'Conferma');
  await page.getByRole('button', { name: 'Usa: Sgrassatore' }).click();
  await page.locator('#sys-modal-input').fill('3');
  await pressDialogButton(page);
  await expect(used).toContainText('Scorta Locale: 3 pz');
  // No product carries this hazard, so the catalogue part must be empty as well.
  await page.getByRole('button', { name: 'Irritante' }).click();
  await expect(list).toContainText('Nessun prodotto a catalogo corrisponde al filtro.');
  await page.getByRole('button', { name: 'Tutti' }).click();
  // The product can now stand in both parts of the list, hence `first()`. The sheet was uploaded
  // in the warehouse and must also open from this store.
  expect((await page.request.get((await sheet.first().getAttribute('href'))!)).status()).toBe(200);

  // Dragging the row of tabs with the mouse does not open a tab.
  await page.setViewportSize({ width: 390, height: 800 });
  const row = page.locator('#doc-tabs-container');
  // The mouse goes down at 300 and up at 200, a drag of 100 pixels to the left. The row must
  // scroll, and the release must not count as a click on the tab below it.
  await row.hover({ position: { x: 300, y: 20 } });
  await page.mouse.down();
  await row.hover({ position: { x: 200, y: 20 } });
  await page.mouse.up();
  expect(await row.evaluate(({ scrollLeft }) => scrollLeft)).toBeGreaterThan(0);
  await expect(row.locator('.active')).toHaveText('🧪 PRODOTTI CHIMICI');

  const printed = await exported(page);
  expect(printed.name).toBe('Registro_Chimici_Trattoria.pdf');
  expect(printed.content).toContain('(Sgrassatore');
  // The printed stock is the store's own 3, not the warehouse's 12.
  expect(printed.content).toContain('(3 pz)');
  // This product is in the catalogue but not in use here, so it does not belong in the store's
  // register.
  expect(printed.content).not.toContain('Acqua');
  // The PDF contains each of the two pictograms once.
  expect(printed.content.match(/\/I\d+ Do/g)).toHaveLength(2);

  // The form refuses this setting, so it is written directly to the data. Printing must then
  // explain the problem in a dialog.
  await backstage.write('anagrafica_locali/Trattoria', { sds_config: { mode: 'SLAVE', served_by: '' } });
  await page.locator('#btn-print-docs').click();
  await expect(dialogText(page)).toHaveText(
    'Errore durante la creazione del PDF: Nessun Magazzino Master configurato.',
  );
});
