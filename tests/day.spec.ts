/*
 * Plays out one working day as a single Playwright test in which several browser pages, one per
 * user, act on the same database. createCompany seeds stores, staff and catalogues from STORES
 * first, and every later step builds on what earlier steps saved, so the blocks can't be reordered
 * or run alone. Each page has its own fixed clock, which supplies the times that the final report
 * is checked for. Pages mostly stay open between blocks, so many expectations also prove that a
 * change made on one device reaches another without a reload. Quantities entered early, such as 2
 * kg of flour or 2 gas bottles, come back in the head office figures and in the report patterns.
 */
import { devices, type Page } from '@playwright/test';
import { ACCOUNTS, STAFF } from './accounts';
import type { Backstage, Fields } from './backstage';
import { expect, test } from './fixture';
import { dialogText, enterStore, press, pressDialogButton, unfoldGroup } from './steps';

// A company's day, from the early morning to the monthly report. Each user works on their own device and relies on
// records that others make elsewhere. Only the initial company is written directly to the database.

const at = (hour: number, minute = 0) => new Date(2026, 2, 24, hour, minute);
/**
 * Moves only the pages passed in; the others keep their earlier time. A fixed time doesn't advance
 * by itself, so records carry exactly this minute however long the steps take.
 */
const setClocks = (hour: number, minute: number, ...pages: Page[]) =>
  Promise.all(pages.map((page) => page.clock.setFixedTime(at(hour, minute))));

/**
 * Serves as store name, database key and the text chosen in enterStore. The report pattern at the
 * end spells it out again, so both must change together.
 */
const VAN = 'AB123CD';
const DISH = 'Tagliatelle al ragù';
/**
 * Written twice: to the global catalogue and, with a date added, to the restaurant's active
 * allergens. Both copies start with the same modification time, so the update notice expected
 * later can only stem from the office's edit. It lists a single allergen, which makes the added
 * Sedano recognisable.
 */
const SHEET = {
  nome: DISH,
  categoria: 'Singolo Piatto',
  is_digital: true,
  deleted: false,
  ingredienti: 'Grano tenero',
  allergeni_list: ['🌾 Glutine/Cereali'],
  timestamp_modifica: at(0).getTime(),
};
const question = (text: string) => ({ text, type: 'standard' });
const readings = (text: string) => ({ text, type: 'temp_control' });
/**
 * The allowed range decides the outcome of the readings below: 3 in the van lies within 0 to 4 and
 * is reported as CONFORME, 9 in the restaurant lies above it and is reported as FUORI RANGE.
 */
const fridge = (name: string) => ({ name, type: 'freddo', min: 0, max: 4, photoRule: 'NONE' });

/**
 * Keyed by store name, which becomes the document id. The keys of records are paths below that
 * document, in collection/document form. Names that refer to each other must agree:
 * gas_hub_servente and the laundry's main_hub both point to Deposito, and the guest's link uses
 * the room Veranda and table 1 defined here.
 */
const STORES: Record<string, { type: string; features: Fields; records: Record<string, Fields> }> = {
  Trattoria: {
    type: 'fisso',
    features: {
      ...{
        macchinari: true,
        scarti: true,
        pulizie: true,
        allergeni: true,
        comande: true,
        pest_control: true,
      },
      ...{ gas: true, gas_hub_mode: 'SLAVE', gas_hub_servente: 'Deposito' },
    },
    records: {
      'config/turni': { APERTURA: { start: 7, end: 11, active: true } },
      'config/checklist': { APERTURA: [question('Luci accese'), readings('Temperature')] },
      'config/pulizie': { tasks: [{ id: 'piani', nome: 'Piani di lavoro', frequenza: 'giornaliera' }] },
      'config/comande_sale': { sale: [{ nome: 'Veranda', tavoli: ['1', '2'] }] },
      'config/comande_prefs': { self_order_attivo: true, costo_coperto: 2 },
      'config/comande_menu': {
        menu: [
          { nome: 'Primi', partita: 'cucina', prodotti: [{ id_catalogo: 'ragu', nome: DISH, prezzo: 11 }] },
        ],
      },
      'allergeni_attivi/ragu': { ...SHEET, aggiunto_il: at(0).getTime() },
      'gas_config/impianti': { lista: ['Spina 1'] },
      'macchinari/frigo': fridge('Frigo carni'),
    },
  },
  Deposito: { type: 'fisso', features: { gas: true, hotel_laundry: true }, records: {} },
  Hotel: {
    type: 'fisso',
    features: { hotel_laundry: true },
    records: { 'config/lavanderia': { items: ['Asciugamani'] } },
  },
  'Camera 101': { type: 'rooms', features: { hotel_housekeeping: true }, records: {} },
  [VAN]: {
    type: 'mobile',
    features: { macchinari: true },
    records: {
      'config/checklist': { INIZIO_CORSA: [readings('Vano')] },
      'macchinari/vano': fridge('Vano Carico'),
    },
  },
};

/**
 * The writes run in parallel and in no particular order, so none may depend on another. If one
 * fails, the whole call rejects and the test stops before anyone signs in.
 */
async function createCompany(backstage: Backstage) {
  // Taken from the real clock of the test process, unlike the pages' times, which come from at().
  const creato_il = new Date();
  await Promise.all([
    ...Object.entries(STORES).flatMap(([name, { type, features, records }]) => [
      backstage.write(`anagrafica_locali/${name}`, { type, features, creato_il }),
      ...Object.entries(records).map(([place, fields]) =>
        backstage.write(`anagrafica_locali/${name}/${place}`, fields),
      ),
    ]),
    backstage.write('allergeni_catalogo/ragu', SHEET),
    backstage.write('global_products/1', {
      ...{ code: 'FAR-1', name: 'Farina 00', class: 'Food (Alimentari)', category: 'Farine' },
      ...{ um1: 'Kg', unit_cost: 1.2 },
    }),
    backstage.write('system_control/config', {
      lavanderia_globale: { main_hub: 'Deposito', destinations: [], items: ['Asciugamani'] },
    }),
    backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true }),
    backstage.hire(STAFF.utente, { role: 'utente', locali_assegnati: ['Trattoria'] }),
    backstage.hire(STAFF.admin, { role: 'admin' }),
    backstage.hire(STAFF.receptionist, { role: 'receptionist' }),
    backstage.hire(STAFF.manutentore, { role: 'manutentore' }),
    backstage.hire('luca@example.com', { role: 'utente' }),
  ]);
}

/** Answers the open prompt. */
async function reply(page: Page, words: string) {
  await page.locator('#sys-modal-input').fill(words);
  await pressDialogButton(page);
}

/**
 * Takes one reading from the checklist that is currently open. Pass a correction for a value
 * outside the machine's range, as with 9 for the fridge; 3 in the van needs none.
 */
async function measure(page: Page, machine: string, degrees: string, correction?: string) {
  await page
    .locator('#mode-workflow li', { hasText: machine })
    .getByRole('button', { name: 'Misura' })
    .click();
  await page.locator('#res-temp-input').fill(degrees);
  if (correction) await page.locator('#res-correction').selectOption(correction);
  await page.locator('#btn-save-haccp').click();
  // Waits until the reading is shown in the list, so that the caller doesn't sign the checklist
  // before it has arrived.
  await expect(page.locator('#mode-workflow')).toContainText(`${degrees}°C`);
}

/**
 * A locator is looked up afresh at each use, so it keeps finding the ticket after the list has
 * been redrawn with a new status.
 */
const ticket = (page: Page, subject: string) => page.locator('.ticket', { hasText: subject });

/** Expands a ticket, and presses the button for its next step. */
async function handle(page: Page, subject: string, step: string) {
  await ticket(page, subject).locator('.ticket-head').click();
  await ticket(page, subject).getByRole('button', { name: step }).click();
}

test("what staff record during one day appears on colleagues' devices and in the monthly report", async ({
  address,
  backstage,
  visit,
}) => {
  // Triples the timeout, as all users' steps run one after another in this one test.
  test.slow();
  await createCompany(backstage);

  // 6:30. Luca takes gas into the warehouse, and drives off with a refrigerated van.
  const luca = await visit('luca@example.com', { at: at(6, 30) });
  await enterStore(luca, 'Deposito');
  await luca.locator('#tab-gas').click();
  await press(luca, 'Configura Tipi Gas');
  await reply(luca, 'CO2 10kg');
  await luca.locator('#gas-mag-tipo').selectOption('CO2 10kg');
  await luca.locator('#gas-mag-qty').fill('2');
  await luca.locator('#gas-mag-lotto').fill('L77');
  await press(luca, 'Registra Carico');
  await press(luca, 'Conferma Carico');
  // Waiting for this message keeps the reload from interrupting the save. Of these two bottles one
  // is connected at 13:00, which leaves the 1 full and 1 in use expected at 15:00.
  await expect(dialogText(luca)).toContainText('Caricate 2 bombole');
  await luca.reload();
  await enterStore(luca, VAN);
  await press(luca, 'Avvia Inizio Corsa');
  await measure(luca, 'Vano Carico', '3');
  await press(luca, 'CONFERMA E FIRMA');
  await expect(luca.getByText('Inizio Corsa Completato')).toBeVisible();

  // 7:30. Anna opens the restaurant: a fridge is too warm, and she throws flour away.
  const anna = await visit(STAFF.utente, { at: at(7, 30) });
  await enterStore(anna, 'Trattoria');
  await press(anna, 'AVVIA APERTURA');
  // Without exact, the name would match any button whose label contains these letters in either
  // case.
  await anna.getByRole('button', { name: 'SI', exact: true }).click();
  await measure(anna, 'Frigo carni', '9', 'Regolazione termostato');
  await press(anna, 'CONFERMA E FIRMA');
  await expect(anna.locator('#status-apertura')).toHaveText('COMPLETATO');
  await anna.locator('#tab-scarti').click();
  await anna
    .locator('#mode-scarti select')
    .filter({ hasText: 'FAR-1' })
    .selectOption({ label: '[FAR-1] Farina 00 (Kg)' });
  // At a unit cost of 1.2 per Kg, 2 Kg give the 2.40 € that both the dashboard and the report must
  // show.
  await anna.locator('#scarti-qty').fill('2');
  await press(anna, 'Registra Scarto');
  await expect(anna.locator('#mode-scarti li', { hasText: 'Farina 00' })).toBeVisible();

  // 9:00. The boss finds a mouse in the restaurant. Head office sends a maintenance worker there.
  const boss = await visit(STAFF.admin, { at: at(9) });
  await boss.locator('#location-buttons-list details', { hasText: 'Trattoria' }).locator('summary').click();
  await press(boss, 'Fascicolo Documenti: Trattoria');
  await press(boss, 'PEST CONTROL');
  await boss.locator('#pest-data').fill('2026-03-24');
  await boss.locator('#pest-ditta').fill('Ugo Bianchi');
  await boss.locator('#pest-tipo').fill('Topi');
  await boss.locator('#pest-esito').selectOption('Positivo (Presenza rilevata)');
  await boss.locator('#btn-save-pest').click();
  await expect(boss.locator('#pest-list li')).toContainText('Ugo Bianchi');

  const fixer = await visit(STAFF.manutentore, { ...devices['Pixel 7'], at: at(9, 10) });
  const office = await visit('manager', { at: at(9, 10) });
  await press(office, 'VISTA GENERALE');
  // One ticket for the warm fridge and one for the mouse. Only the second is handled below.
  await expect(office.locator('#park-kpi-tickets')).toHaveText('2');
  await press(office, 'Ticket NC Aperti');
  await handle(office, 'Topi', 'PRENDI IN CARICO');
  await office.locator('.charge select').selectOption(STAFF.manutentore);
  await pressDialogButton(office, 'Conferma');
  await pressDialogButton(office);
  // The worker's page was opened before the ticket was assigned and isn't reloaded, so this button
  // has to appear on its own.
  await press(fixer, 'GESTISCI INTERVENTO');
  await fixer.locator('#maint-action-note').fill('Trappole messe');
  await fixer.locator('#maint-action-firma').fill('Ugo Ferri');
  await press(fixer, "Invia all'Ufficio");
  await pressDialogButton(fixer);
  await expect(fixer.locator('.job')).toContainText('IN ATTESA UFFICIO/STORE');
  await anna.locator('#tab-registro').click();
  // Still two: the worker's report doesn't close the ticket. It takes the store's confirmation and
  // then the office's archiving to bring the count down.
  await expect(anna.locator('#badge-reg-ticket')).toHaveText('2');
  await anna.locator('#btn-reg-ticket').click();
  await handle(anna, 'Topi', 'VERIFICA INTERVENTO');
  await pressDialogButton(anna, 'Sì, funziona');
  await reply(anna, 'Tutto bene');
  await pressDialogButton(anna);
  await anna.keyboard.press('Escape');
  await office.keyboard.press('Escape');
  await press(office, 'Ticket NC Aperti');
  await handle(office, 'Topi', 'ARCHIVIA DEFINITIVAMENTE');
  await reply(office, 'Risolto');
  await pressDialogButton(office);
  await office.keyboard.press('Escape');
  // The count falls from 2 to 1 on the office's and Anna's pages alike. The fridge ticket stays
  // open on purpose, as the 15:00 alarm figure and the last report pattern rely on it.
  await expect(office.locator('#park-kpi-tickets')).toHaveText('1');
  await expect(anna.locator('#badge-reg-ticket')).toHaveText('1');
  await expect(fixer.getByText('Nessun intervento in coda.')).toBeVisible();

  // 10:00. A guest arrives at the hotel. The receptionist's screen shows when housekeeping has tidied the room.
  const desk = await visit(STAFF.receptionist, { at: at(10) });
  await press(desk, 'UNITÀ OPERATIVE');
  await unfoldGroup(desk, 'Camera 101');
  await press(desk, 'Reception / Gestione Camere: Camera 101');
  await desk.getByLabel('Nome Ospite').fill('Bianchi');
  await desk.getByLabel('Data Check-In').fill('2026-03-24');
  await desk.getByLabel('Data Check-Out').fill('2026-03-25');
  await press(desk, 'Salva Date');
  await press(desk, 'ESEGUI CHECK-IN');
  await expect(desk.locator('#reception-camere h3')).toContainText('OCCUPATA');
  await desk.keyboard.press('Escape');
  await expect(desk.locator('.store .chip')).toContainText('Da Rassettare');
  await boss.reload();
  // The cleaning gets its time from this clock; the report is expected to list the room at 10:30.
  await setClocks(10, 30, boss, desk);
  await enterStore(boss, 'Camera 101');
  await expect(boss.locator('#mode-dashboard')).toContainText('Ospite: Bianchi');
  await press(boss, 'AVVIA RASSETTO');
  await press(boss, 'CONFERMA E FIRMA');
  await expect(boss.getByText('Housekeeping Completato')).toBeVisible();
  // Jumps 31 seconds ahead, so that timers due within that time fire without the test having to
  // wait for them.
  await desk.clock.fastForward('00:31');
  await expect(desk.locator('.store .chip')).toContainText('Rassettata');

  // 11:00. Head office adds linen to the catalogue while the hotel counts what goes to the laundry.
  await boss.reload();
  await enterStore(boss, 'Hotel');
  await boss.locator('#tab-laundry').click();
  await boss.locator('#laundry-type').selectOption('USCITA_SPORCO');
  // The 6 is typed but not saved until the office has added an item to the catalogue. The entry
  // must survive that change and still be saved as 6.
  await boss.getByRole('textbox', { name: 'Asciugamani' }).fill('6');
  await office.locator('#btn-back-sa-app').click();
  await press(office, 'GESTIONE TOTALE');
  await press(office, 'Catalogo Lavanderia Globale');
  await office.locator('#global-laundry-item').fill('Accappatoi');
  await office.locator('#btn-add-laundry-item').click();
  await expect(office.locator('#global-laundry-items')).toContainText('Accappatoi');
  await boss.locator('#btn-save-laundry').click();
  // The s flag lets the pattern run across line breaks inside the list item.
  await expect(boss.locator('#laundry-registry-list li')).toContainText(/Sporco Inviato.*Asciugamani x6/s);

  // 13:00. Guests order at their table, and Anna connects the gas that Luca has brought to the warehouse.
  const guest = await visit(undefined, { ...devices['iPhone 13'], at: at(13) });
  await guest.goto(`${address}/menu_digitale?locale=Trattoria&sala=Veranda&tavolo=1`);
  await guest.getByRole('button', { name: `: ${DISH}` }).click();
  await guest.locator('#btn-confirm-customize').click();
  await guest.locator('#btn-open-cart').click();
  await guest.locator('#btn-send-self-order').click();
  await press(guest, 'Perfetto');
  await boss.reload();
  await setClocks(13, 5, anna, boss, office);
  await enterStore(boss, 'Trattoria');
  await boss.locator('#tab-comande').click();
  await boss.locator('#tab-comande-kds').click();
  await press(boss, 'AVVIA KDS');
  await boss.locator('[data-station="cucina"]').click();
  await boss.locator('.kds-ticket', { hasText: DISH }).getByRole('button', { name: 'SMARCA TUTTO' }).click();
  await anna.locator('#tab-gas').click();
  await anna.locator('#gas-tab-sostituzioni').click();
  await press(anna, 'Spina 1');
  // Options count from 0, so this picks the second one.
  await anna.locator('#gas-sost-bombola').selectOption({ index: 1 });
  await press(anna, 'Aggancia Bombola');
  await pressDialogButton(anna, 'Conferma');
  await expect(anna.getByRole('button', { name: 'Spina 1' })).toContainText('L77');

  // The head office adds an allergen to the dish. The guest's phone shows it once the page is visible again, and a new
  // label names it, too.
  await press(office, '⬅️ Indietro');
  await press(office, 'Catalogo Allergeni Globale');
  await press(office, `Modifica: ${DISH}`);
  // Makes sure the form holds the dish's data before an allergen is ticked and the sheet saved.
  await expect(office.locator('#alg-name')).toHaveValue(DISH);
  await office.locator('#alg-eu-allergens').getByText('Sedano').click();
  await office.locator('#btn-save-allergene').click();
  await expect(dialogText(office)).toContainText('Scheda aggiornata');
  // The page never really goes to the background here, so the event is sent by hand to trigger the
  // refresh.
  await guest.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(guest.locator('.dish')).toContainText('Sedano');
  await anna.locator('#tab-allergeni').click();
  await expect(anna.locator('.alg-record')).toContainText('AGGIORNAMENTO DISPONIBILE');
  await anna.locator('.alg-record').getByRole('button', { name: 'Etichetta' }).click();
  // The expression is a string because the variable exists only in the page. Polling covers the
  // time until the print job is set. The label text is in capitals and drops the emoji stored in
  // the sheet.
  await expect.poll(() => anna.evaluate('currentAlgPrintJob?.allergeniStr')).toBe('GLUTINE/CEREALI, SEDANO');
  await anna.keyboard.press('Escape');

  // The guests ask for the bill. Once Anna has freed the table, their phone shows no bill any more.
  const table = anna.locator('.table-tile').first();
  await anna.locator('#tab-comande').click();
  await expect(table).toContainText('RITIRARE!');
  await table.locator('.table-open').click();
  await press(anna, 'RITIRA P. 1');
  await expect(table).toContainText('Occupato');
  await guest.locator('#md-btn-chiama-servizio').click();
  await guest.locator('#btn-req-conto').click();
  await press(guest, 'Perfetto');
  await expect(table).toContainText('CHIEDE CONTO!');
  await table.locator('.table-open').click();
  // The dish costs 11; the remaining 4 equal two cover charges of 2.
  await expect(anna.locator('#modal-presa-comanda')).toContainText('€ 15.00');
  await press(anna, 'Libera Tavolo');
  await pressDialogButton(anna, 'Conferma');
  await expect(table).toContainText('Libero');
  await expect(guest.locator('#md-btn-conto-live')).toBeHidden();

  // 15:00. Head office sees the day's figures so far.
  await office.locator('#btn-back-sa-app').click();
  await office.clock.setFixedTime(at(15));
  await press(office, 'VISTA GENERALE');
  // Keys are element ids. The 3 / 3 matches the three stores of type fisso in STORES, and 1 / 1
  // the single one of type rooms.
  const figures = {
    'park-kpi-active': '3 / 3',
    'park-kpi-active-rooms': '1 / 1',
    'park-kpi-alarms': '1',
    'park-kpi-scarti-euro': '2.40 €',
    'park-gas-pieni': '1 pz',
    'park-gas-inuso': '1 pz',
    'park-laundry-sporco': '6',
  };
  for (const [id, value] of Object.entries(figures)) await expect(office.locator(`#${id}`)).toHaveText(value);

  // On 1 April, the office prints the report of March. It contains what was recorded on the day of this test, 24 March.
  await office.clock.setFixedTime(new Date(2026, 3, 1, 9));
  // Replaces the browser's print dialog with a marker on the element to be printed. Its presence
  // tells the test that the page has built the report and asked to print it.
  await office.evaluate(() => {
    window.print = () => document.getElementById('print-content')!.setAttribute('data-printed', '');
  });
  await office.locator('#tab-report').click();
  await office.locator('#sa-print-start').fill('2026-03-01');
  await office.locator('#sa-print-end').fill('2026-03-31');
  await press(office, 'Crea PDF');
  const paper = office.locator('#print-content');
  await expect(paper).toHaveAttribute('data-printed');
  // innerText returns only text that is rendered, so the print styles must apply before the report
  // is read.
  await office.emulateMedia({ media: 'print' });
  const report = (await paper.innerText()).replace(/\s+/g, ' ');
  // Whitespace was collapsed above, so single spaces suffice here. The bounded gaps, such as
  // .{0,40}, keep a match close to one row, so that a value can't be paired with a distant user.
  // The pest pattern follows one ticket through the worker's note, Anna's answer and the office's
  // closing words.
  for (const line of [
    /24\/3\/2026 06:30 AB123CD Vano Carico .{0,40}3°C .{0,40}CONFORME luca/,
    /24\/3\/2026 07:30 Trattoria Frigo carni .{0,40}9°C .{0,40}FUORI RANGE anna/,
    /24\/3\/2026 10:30 Camera 101 .{0,60}Completato boss/,
    /Hotel Da: Hotel A: Deposito SPORCO INVIATO • Asciugamani: 6 6 boss/,
    /Trattoria Spina 1 .*L77 \(Prelevata da Hub: Deposito\) CONFORME 👤 anna/,
    /Farina 00 SCARTO: 2 Kg - Danno: € 2.40 .{0,80}anna/,
    /Trattoria CHIUSO PEST: Topi .*Tech: fixer .*Trappole messe .*Tutto bene .*Risolto/,
    /Trattoria APERTO Frigo carni/,
  ])
    expect(report).toMatch(line);
});
