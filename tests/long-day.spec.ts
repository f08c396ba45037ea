/*
 * Plays one working day on ten pages that share a simulated clock, then compares the stored
 * records, the screens and the printed report with what was done. `createCompany` must finish
 * before the first device opens. After that, `until` moves the clock and the helpers act on one
 * page at a time. Records are expected to carry the moment of the action, not of its arrival, so
 * moving a step past a call of `until` changes the expected register. The steps also build on each
 * other, for example a table must be paid and freed before the final counts.
 */
import type { Page } from '@playwright/test';
import { ACCOUNTS, STAFF } from './accounts';
import type { Backstage, Fields } from './backstage';
import { expect, STORE } from './fixture';
import { passTime } from './load/hours';
import { test } from './network';
import {
  dialogText,
  enterStore,
  press,
  pressAtTill,
  pressDialogButton,
  sendOrder,
  unfoldGroup,
} from './steps';

// The last day of March in a trattoria that closes at 02:00, with a hotel room and an owner in New York. Ten devices
// are in use between the opening and the monthly report, on an unreliable network. In the end, all records, payments,
// portions and rooms must be right.

const at = (moment: string) => new Date(`2026-${moment}`);
const HALF_HOUR = 1_800_000;

const PHONE = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
const TABLET = { viewport: { width: 820, height: 1180 }, hasTouch: true };
/**
 * Only the owner uses the time zone. The reception desk borrows just the screen size.
 */
const LAPTOP = { viewport: { width: 1440, height: 900 }, timezoneId: 'America/New_York' };

const question = (text: string) => ({ text, type: 'standard' });
/**
 * The name also serves as the catalogue id, and `more` can add or replace fields, such as a
 * limited stock.
 */
const dish = (nome: string, prezzo: number, more = {}) => ({ id_catalogo: nome, nome, prezzo, ...more });

/**
 * The paths are relative to the store; `within` puts the store's name in front. CHIUSURA ends at a
 * smaller hour than it starts, so it runs past midnight. The cover charge of 2 is part of each
 * amount that `settle` expects.
 */
const TRATTORIA: Record<string, Fields> = {
  'config/turni': {
    APERTURA: { start: 7, end: 11 },
    TURNO: { start: 15, end: 17 },
    CHIUSURA: { start: 23, end: 2 },
  },
  'config/checklist': {
    APERTURA: [question('Luci accese'), { text: 'Freddo', type: 'temp_control' }],
    TURNO: [question('Cassa contata')],
    CHIUSURA: [question('Gas chiuso'), { text: 'Freddo', type: 'temp_control' }],
  },
  'config/pulizie': {
    tasks: [
      { id: 'cappa', nome: 'Cappa', zona: 'Cucina', frequenza: 'giornaliera', creatoIl: +at('03-31T06:00') },
    ],
  },
  'config/merci': { suppliers: ['MARR'], types: [{ name: 'CARNE', max: 4, noTemp: false }], checks: [] },
  'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['Uno', 'Due', 'Tre'] }] },
  'config/comande_prefs': { self_order_attivo: true, costo_coperto: 2 },
  'config/comande_menu': {
    menu: [
      {
        nome: 'Piatti',
        partita: 'cucina',
        prodotti: [dish('Pasta', 10.5), dish('Tiramisù', 6, { scorta_limite: 6 })],
      },
    ],
  },
  'macchinari/cella': { name: 'Cella', type: 'freddo', min: 0, max: 4, photoRule: 'NONE' },
};

const HOTEL: Record<string, Fields> = {
  'config/turni': { daily_mode: true, daily_h24: true },
  'config/checklist': { APERTURA: [question('Letto rifatto')], HK_FERMATA: [], HK_PARTENZA: [] },
  'config/prodotti': { APERTURA: { items: [{ isCategory: false, name: 'Acqua', code: 'H2O', qty: 1 }] } },
};

/**
 * With the `unit_cost` of 1.2 added in `createCompany`, the 2 kg thrown away later cost € 2.40 in
 * the report.
 */
const FLOUR = { code: 'FAR-1', name: 'Farina', class: 'Food (Alimentari)', category: 'Farine', um1: 'Kg' };

async function createCompany(backstage: Backstage) {
  const creato_il = at('03-31T06:00');
  const modules = ['macchinari', 'merci', 'comande', 'scarti', 'pulizie'];
  const stay = { guest: 'Neri', checkIn: '2026-03-30', checkOut: '2026-03-31', isCheckedIn: true };
  const minibar_inventory = { Acqua: [{ lotto: 'A', scadenza: '2026-12-31' }] };
  // Starts one write per record and returns the promises, which the `Promise.all` below waits for.
  const within = (place: string, records: Record<string, Fields>) =>
    Object.entries(records).map(([path, fields]) => backstage.write(`${place}/${path}`, fields));
  await Promise.all([
    backstage.write(STORE, {
      type: 'fisso',
      creato_il,
      features: Object.fromEntries(modules.map((name) => [name, true])),
    }),
    backstage.write(ROOM, {
      ...{ type: 'rooms', creato_il, features: { prodotti: true } },
      ...stay,
      minibar_inventory,
    }),
    ...within(STORE, TRATTORIA),
    ...within(ROOM, HOTEL),
    backstage.write('global_products/1', { ...FLOUR, unit_cost: 1.2 }),
    backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true }),
    backstage.hire(STAFF.utente, { role: 'utente', locali_assegnati: ['Trattoria'] }),
    backstage.hire('luca@example.com', { role: 'utente', locali_assegnati: ['Trattoria'] }),
    backstage.hire(STAFF.manutentore, { role: 'utente', locali_assegnati: ['Camera 101'] }),
    backstage.hire(STAFF.admin, { role: 'admin' }),
    backstage.hire(STAFF.receptionist, { role: 'receptionist' }),
  ]);
}

/**
 * `createCompany` above can use this constant because it runs only inside the test, after the
 * whole module has been evaluated.
 */
const ROOM = 'anagrafica_locali/Camera 101';

/**
 * Sends the click straight to the tab, without Playwright's check that it is visible, so it works
 * on any screen size.
 */
const open = (page: Page, mode: string) => page.locator(`#tab-${mode}`).dispatchEvent('click');

/**
 * Works only for a phase whose checklist has a temperature check, so not for TURNO. The reading is
 * saved on its own before the phase, which gives two records in the register. Every check looks at
 * the page itself, so a device without network can sign too.
 */
async function signPhase(page: Page, phase: string, check: string, degrees: string) {
  await open(page, 'dashboard');
  await press(page, `AVVIA ${phase}`);
  await page.getByRole('group', { name: check }).getByRole('button', { name: 'SI' }).click();
  await page.locator('#workflow-list .machine').getByRole('button', { name: 'Misura' }).click();
  await page.locator('#res-temp-input').fill(degrees);
  await page.locator('#btn-save-haccp').click();
  await expect(page.locator('#workflow-list .machine')).toContainText(`${degrees}°C`);
  await page.locator('#btn-save-workflow').click();
  await expect(page.locator(`#status-${phase.toLowerCase()}`)).toHaveText('COMPLETATO');
}

/**
 * Waits only for the line in the page's own list, so it also passes offline, before the record has
 * reached the server.
 */
async function throwAway(page: Page, kilos: string) {
  await open(page, 'scarti');
  await page.locator('#scarti-product').selectOption('FAR-1');
  await page.locator('#scarti-qty').fill(kilos);
  await press(page, 'Registra Scarto');
  await expect(page.locator('#mode-scarti li', { hasText: `-${kilos} Kg` })).toBeVisible();
}

/**
 * Only fills the order; the caller must send it with `sendOrder`. Each name is one click, so
 * naming a dish twice orders two portions.
 */
async function order(page: Page, table: string, ...dishes: string[]) {
  await open(page, 'comande');
  await page.locator('#tab-comande-sala').click();
  await page.locator('.table-open', { hasText: table }).click();
  for (const name of dishes) await page.locator('#comanda-piatti').getByRole('button', { name }).click();
}

/** Takes the money of a table, and frees it for the next guests. */
async function settle(page: Page, table: string, amount: string) {
  await open(page, 'comande');
  await page.locator('#tab-comande-sala').click();
  const tile = page.locator('.table-tile', { hasText: table });
  await tile.locator('.table-payment').click();
  // The amount is dishes plus covers. Uno: 2 × 10.50 + 6 + 2 = 29.00. Due: 10.50 + 6 + 2 × 2 =
  // 20.50, one cover for each phone. Tre: 10.50 + 2 × 6 + 2 = 24.50, as the later order adds no
  // cover.
  await expect(dialogText(page)).toContainText(`Pagato ora: € ${amount}`);
  await pressDialogButton(page);
  await tile.locator('.table-open').click();
  await pressAtTill(page, 'Libera Tavolo');
  await pressDialogButton(page, 'Conferma');
  await expect(tile).toContainText('Libero');
}

async function orderByPhone(guest: Page, dishName: string, note: string) {
  await guest.getByRole('button', { name: `: ${dishName}` }).click();
  await guest.locator('#cust-note-libere').fill(note);
  await guest.locator('#btn-confirm-customize').click();
  await guest.locator('#btn-open-cart').click();
  await guest.locator('#btn-send-self-order').click();
  await press(guest, 'Perfetto');
}

test('after a day with ten devices and network failures, no record is missing or duplicated', async ({
  address,
  backstage,
  network,
  visit,
}) => {
  test.slow();
  await createCompany(backstage);
  let now = at('03-31T07:10');
  const devices: Page[] = [];
  // A device opens at the current simulated time, so guests who arrive at lunch do not start in
  // the morning. It must be in `devices`, or `until` would leave its clock behind.
  const start = async (email: string | undefined, device: object) => {
    const page = await visit(email, { ...device, at: now, isDriven: true });
    devices.push(page);
    return page;
  };
  /** Lets the hours pass on all devices, including their timers. */
  const until = async (moment: string) => {
    // Moves in steps of at most half an hour, and all devices finish a step before the next
    // begins. From 07:10 to 08:00 the clock stops at 07:40 and then at 08:00. A moment that has
    // already passed changes nothing.
    while (now < at(moment)) {
      now = new Date(Math.min(+now + HALF_HOUR, +at(moment)));
      await Promise.all(devices.map((page) => passTime(page, HALF_HOUR, +now)));
    }
  };
  // Four of the devices share two accounts: the till is signed in as Anna, the kitchen as Luca.
  // The register therefore shows the account, not the device.
  const anna = await start(STAFF.utente, PHONE);
  const luca = await start('luca@example.com', PHONE);
  const till = await start(STAFF.utente, TABLET);
  const kitchen = await start('luca@example.com', TABLET);
  const boss = await start(STAFF.admin, TABLET);
  const maid = await start(STAFF.manutentore, PHONE);
  const desk = await start(STAFF.receptionist, { viewport: LAPTOP.viewport });
  const owner = await start('manager', LAPTOP);
  const staff = [anna, luca, till, kitchen, boss];
  for (const page of staff) await enterStore(page, 'Trattoria');
  await enterStore(maid, 'Camera 101');

  // Morning. The cellar has no network: its records arrive later.
  await anna.context().setOffline(true);
  // Signed offline at 07:10 and sent after 08:00, when the network is back. The register must
  // still show 07:10 for both the phase and the reading.
  await signPhase(anna, 'APERTURA', 'Luci accese', '3');
  await until('03-31T08:00');
  await open(luca, 'merci');
  await luca.locator('#cart-supplier').selectOption('MARR');
  await luca.locator('#cart-type').selectOption('CARNE');
  await luca.locator('#cart-add-temp').fill('2');
  await luca.locator('#cart-add-lot').fill('L-100');
  await luca.locator('#btn-save-merci').click();
  await expect(dialogText(luca)).toHaveText('✅ REGISTRATO');
  await anna.context().setOffline(false);

  // Upstairs one guest leaves, and the next one arrives. The water that is missing from the minibar is charged to the
  // first guest.
  await until('03-31T10:00');
  await press(desk, 'UNITÀ OPERATIVE');
  await unfoldGroup(desk, 'Camera 101');
  await press(desk, 'Reception / Gestione Camere: Camera 101');
  const status = desk.locator('#reception-camere h3');
  await press(desk, 'ESEGUI CHECK-OUT');
  await pressDialogButton(desk, 'Conferma');
  // The check-out has to be complete before the maid starts, because the room still belongs to
  // Neri until then and the missing water must go on his account.
  await expect(status).toContainText('DA PULIRE');
  await pressDialogButton(desk);
  await press(maid, /AVVIA PULIZIA/);
  await maid.getByRole('group', { name: 'Letto rifatto' }).getByRole('button', { name: 'SI' }).click();
  await press(maid, 'Segna consumato dal cliente: Acqua A');
  await maid.locator('#btn-save-workflow').click();
  // Verdi is entered only after the cleaning is saved, so the water cannot be charged to him.
  await expect(maid.getByRole('button', { name: 'Housekeeping Completato' })).toBeVisible();
  await desk.getByLabel('Nome Ospite').fill('Verdi');
  await desk.getByLabel('Data Check-In').fill('2026-03-31');
  await desk.getByLabel('Data Check-Out').fill('2026-04-01');
  await press(desk, 'Salva Date');
  await pressDialogButton(desk);
  await press(desk, 'ESEGUI CHECK-IN');
  await pressDialogButton(desk);
  await expect(status).toContainText('OCCUPATA');

  // Lunch: a waiter and two guests with their phones.
  await until('03-31T12:30');
  await open(kitchen, 'comande');
  await kitchen.locator('#tab-comande-kds').click();
  await press(kitchen, 'AVVIA KDS');
  await kitchen.locator('[data-station="cucina"]').click();
  await order(anna, 'Uno', 'Pasta', 'Pasta', 'Tiramisù');
  await sendOrder(anna);
  const sitDown = async (table: string) => {
    const guest = await start(undefined, PHONE);
    await guest.goto(`${address}/menu_digitale?locale=Trattoria&sala=Sala&tavolo=${table}`);
    return guest;
  };
  const guests = [await sitDown('Due'), await sitDown('Due')] as const;
  // Both phones order for the same table at the same time. The kitchen must show one ticket for
  // them, so with table Uno there are two tickets for three orders.
  await Promise.all([
    orderByPhone(guests[0], 'Pasta', 'allergico alle noci'),
    orderByPhone(guests[1], 'Tiramisù', 'senza cacao'),
  ]);
  const tickets = kitchen.locator('.kds-ticket');
  await expect(tickets).toHaveCount(2);
  await expect(tickets.filter({ hasText: 'Tavolo Due' })).toContainText('allergico alle noci');
  for (const table of ['Tavolo Uno', 'Tavolo Due'])
    await tickets.filter({ hasText: table }).getByRole('button', { name: 'SMARCA TUTTO' }).click();
  await until('03-31T14:00');
  // The network is gone for an hour while nobody does anything. Afterwards the till must take
  // payments without being reloaded.
  network.cut();
  await until('03-31T15:00');
  network.mend();
  await settle(till, 'Uno', '29.00');
  await settle(till, 'Due', '20.50');

  // The restaurant works until after midnight. Luca's phone goes offline, and stays so until the morning.
  await until('03-31T21:00');
  await order(anna, 'Tre', 'Pasta');
  await sendOrder(anna);
  await until('03-31T23:30');
  await open(luca, 'scarti');
  // The product list must have arrived before the phone goes offline, otherwise there would be no
  // flour to choose.
  await expect(luca.locator('#scarti-product')).toContainText('Farina');
  await luca.context().setOffline(true);
  await throwAway(luca, '2');
  await until('04-01T00:20');
  // Adds to the order that Anna opened at 21:00 from another device. Both orders must end up on
  // one bill.
  await order(till, 'Tre', 'Tiramisù', 'Tiramisù');
  await sendOrder(till);
  await open(boss, 'pulizie');
  await press(boss, 'ESEGUI: Cappa');
  await pressDialogButton(boss, 'Conferma');
  await expect(dialogText(boss)).toContainText('Ottimo lavoro');
  await until('04-01T01:30');
  await settle(till, 'Tre', '24.50');
  await signPhase(anna, 'CHIUSURA', 'Gas chiuso', '1');

  // The owner archives March while it is still 31 March in New York. Luca's phone is online again only after that.
  await until('04-01T05:30');
  const paper = owner.locator('#print-content');
  // Instead of opening a print dialog, printing leaves a mark on the page that the test can wait
  // for.
  await owner.evaluate(() => {
    window.print = () => document.getElementById('print-content')!.setAttribute('data-printed', '');
  });
  // Runs `ask`, waits for the mark and returns the table rows as text with single spaces. The
  // print styles are switched on while reading, because the text of an element depends on the
  // styles in force. Removing the mark at the end makes the next call wait for its own print.
  const printMarch = async (ask: () => Promise<void>) => {
    await ask();
    await expect(paper).toHaveAttribute('data-printed');
    await owner.emulateMedia({ media: 'print' });
    const rows = (await paper.locator('tr').allInnerTexts()).map((row) => row.replace(/\s+/g, ' '));
    await owner.emulateMedia({ media: null });
    await owner.evaluate(() => document.getElementById('print-content')!.removeAttribute('data-printed'));
    return rows;
  };
  const months = owner.locator('#sa-welcome-message-zone');
  const onOffer = await printMarch(() => press(owner, 'Scarica Ora'));
  // Luca's waste from 23:30 is still on his phone, so the first report cannot contain it. This
  // makes the second report a real test of late records.
  expect(onOffer.filter((row) => row.includes('Farina'))).toEqual([]);
  await expect(months).toContainText('Report di Marzo 2026 archiviato');
  await until('04-01T07:30');
  await luca.context().setOffline(false);
  await signPhase(anna, 'APERTURA', 'Luci accese', '2');

  // No record is missing or stored twice, in the group register or in the store. Only the shift phase was missed.
  const register = async () =>
    (await backstage.list('registri_haccp'))
      .map(({ timestamp, firmato_il, fase, macchinario, taskNome, fornitore, ...record }) => {
        // The Swedish format gives `2026-03-31 07:10:00`, of which the slice keeps `03-31 07:10`.
        // With the month first, sorting the texts also sorts them by time.
        const moment = new Date(Number(firmato_il ?? timestamp)).toLocaleString('sv').slice(5, 16);
        return `${moment} ${fase ?? macchinario ?? taskNome ?? fornitore} ${record.operatore}`;
      })
      .sort();
  // Polls because the records kept by Luca's phone arrive some time after it is back online.
  // Nobody signed TURNO, which ended at 17:00, so its entry at 19:00 has SISTEMA as operator.
  await expect
    .poll(register)
    .toEqual([
      '03-31 07:10 APERTURA anna',
      '03-31 07:10 Cella anna',
      '03-31 08:00 MARR luca',
      '03-31 10:00 APERTURA fixer',
      '03-31 19:00 TURNO SISTEMA',
      '03-31 23:30 Farina luca',
      '04-01 00:20 Cappa boss',
      '04-01 01:30 CHIUSURA anna',
      '04-01 01:30 Cella anna',
      '04-01 07:30 APERTURA anna',
      '04-01 07:30 Cella anna',
    ]);
  // The three readings are those of 07:10, 01:30 and 07:30. The four checklists are the two
  // openings, the closing and the missed TURNO; the hotel room's checklist is not in this store.
  // Each of the three tables was paid and freed once, hence three past orders and none active.
  const inStore = {
    registrazioni: 3,
    checklist: 4,
    merci: 1,
    scarti_log: 1,
    comande_attive: 0,
    storico_comande: 3,
  };
  for (const [kind, count] of Object.entries(inStore))
    expect(await backstage.list(`${STORE}/${kind}`), kind).toHaveLength(count);
  // Of six portions of Tiramisù, Anna sold one, a guest one and the till two, which leaves two.
  // The empty object stands for Pasta and matches whatever it contains.
  expect(await backstage.read(`${STORE}/config/comande_menu`)).toMatchObject({
    menu: [{ prodotti: [{}, { nome: 'Tiramisù', scorta_limite: 2 }] }],
  });
  // The one bottle of water is listed under Neri, who has left, while Verdi is the present guest.
  expect(await backstage.read(ROOM)).toMatchObject({
    guest: 'Verdi',
    minibar_consumo_attuale: {},
    minibar_ospiti_partiti: [{ ospite: 'Neri', consumo: { Acqua: { qty: 1 } } }],
  });

  // The restaurant's devices show the same phases and tables. The month stays archived, and a new print includes the
  // late records.
  await expect(kitchen.getByText('Nessun ordine in questa postazione.')).toBeVisible();
  // The kitchen tablet is left out because it still shows the kitchen display. A new day has
  // begun, so only Anna's second opening counts and the closing is waiting again.
  for (const page of [anna, luca, till, boss]) {
    await open(page, 'dashboard');
    await expect(page.locator('#status-apertura')).toHaveText('COMPLETATO');
    await expect(page.locator('#status-chiusura')).toHaveText('In Attesa');
    await open(page, 'comande');
    await expect(page.locator('.table-tile', { hasText: 'Libero' })).toHaveCount(3);
  }
  await owner.reload();
  // The reload has discarded the replaced `print`, so it must be set again.
  await owner.evaluate(() => {
    window.print = () => document.getElementById('print-content')!.setAttribute('data-printed', '');
  });
  await expect(months).toHaveText('✅ Report di Marzo 2026 archiviato regolarmente.');
  const again = await printMarch(() =>
    owner.evaluate(() => {
      const given = globalThis as unknown as Record<string, (...month: unknown[]) => void>;
      // The last argument is the month counted from 0, as in JavaScript dates, so 2 is March.
      given.executeForcedMonthlyDownload!('2026_03', 2026, 2);
    }),
  );
  // Exactly two rows may match. The closing signed at 01:30 on 1 April belongs to March, when its
  // shift began. The rows show the trattoria's time, although on the owner's laptop in New York it
  // was still the evening of 31 March.
  expect(again.filter((row) => /Farina|CHIUSURA/.test(row))).toEqual([
    expect.stringMatching(/^1.4.2026 01:30 Trattoria CHIUSURA .* COMPLETATO anna/),
    expect.stringMatching(/^31.3.2026 23:30 Trattoria Farina SCARTO: 2 Kg - Danno: € 2.40/),
  ]);
});
