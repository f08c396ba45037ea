import type { Page } from '@playwright/test';
import { STAFF } from './accounts';
import { expect, test } from './fixture';
import { dialogText, holdRequests, pressDialogButton, setPageLanguage, unfoldGroup } from './steps';

// Rooms, linen and hot water: the work of reception, housekeeping and the caretaker.

const at = (day: number, hour: number) => new Date(2026, 2, day, hour);

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

/** Opens the reception's view of a hotel room. */
async function goToDesk(page: Page, room: string) {
  await unfoldGroup(page, room);
  await page.getByRole('button', { name: `Reception / Gestione Camere: ${room}` }).click();
}

test('hotel staff on three devices manage a stay up to check-out, and return a lost phone', async ({
  backstage,
  visit,
  workIn,
}) => {
  test.slow();
  const ROOM = 'anagrafica_locali/Camera 101';
  const inRoom = { store: 'Camera 101', type: 'rooms', at: at(24, 10) } as const;
  const maid = await workIn(
    ['prodotti'],
    {
      'config/turni': { daily_mode: true, daily_h24: true, APERTURA: { start: 0, end: 23 } },
      'config/checklist': { APERTURA: [], HK_FERMATA: [], HK_PARTENZA: [] },
      'config/prodotti': { APERTURA: { items: [{ isCategory: false, name: 'Acqua', code: 'H2O', qty: 2 }] } },
      '/anagrafica_locali/Camera 101': {
        minibar_inventory: { Acqua: [{ lotto: 'A', scadenza: '2026-12-31' }] },
      },
    },
    inRoom,
  );
  await backstage.hire(STAFF.receptionist, { role: 'receptionist' });
  await backstage.hire(STAFF.admin, { role: 'admin' });

  const openRoom = async (page: Page) => {
    await goToDesk(page, 'Camera 101');
  };
  const desk = await visit(STAFF.receptionist, { at: at(24, 10) });
  await desk.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
  const boss = await visit(STAFF.admin, { at: at(24, 10) });
  const status = (page: Page) => page.locator('#reception-camere h3');
  const badge = desk.locator('.store .chip');

  await openRoom(desk);
  await expect(status(desk)).toHaveText('🟠 LIBERA / DA PULIRE');
  const book = async (page: Page, from: string, to: string) => {
    await page.getByLabel('Nome Ospite').fill('Bianchi <b>');
    await page.getByLabel('Data Check-In').fill(from);
    await page.getByLabel('Data Check-Out').fill(to);
    await page.getByRole('button', { name: 'Salva Date' }).click();
  };
  await book(desk, '2026-03-24', '2026-03-24');
  await expect(dialogText(desk)).toContainText('deve essere successiva');
  await pressDialogButton(desk);
  await book(desk, '2026-03-24', '');
  await expect(dialogText(desk)).toContainText('sia il Check-In che il Check-Out');
  await pressDialogButton(desk);
  await book(desk, '2026-03-24', '2026-03-26');
  await expect(status(desk)).toHaveText('🔵 IN ARRIVO (Oggi)');

  // A colleague has the booking open while the receptionist checks the guest in.
  await openRoom(boss);
  await expect(status(boss)).toHaveText('🔵 IN ARRIVO (Oggi)');
  // The guest stays one day less: the new date is saved with the check-in.
  await desk.getByLabel('Data Check-Out').fill('2026-03-25');
  await desk.getByRole('button', { name: 'ESEGUI CHECK-IN' }).click();
  await expect(status(desk)).toHaveText('🟡 OCCUPATA (In Fermata)');
  await expect(badge).toContainText('IN FERMATA (Da Rassettare');
  await boss.getByRole('button', { name: 'Annulla Prenotazione' }).click();
  await pressDialogButton(boss, 'Sì, cancella');
  await expect(dialogText(boss)).toContainText('Un collega ha cambiato questa prenotazione');
  await pressDialogButton(boss);
  await expect(status(boss)).toHaveText('🟡 OCCUPATA (In Fermata)');

  // Many housekeepers do not read Italian.
  await setPageLanguage(maid, 'en');
  await maid.locator('#tab-dashboard').click();
  await expect(maid.getByText('OCCUPIED (Staying)')).toBeVisible();
  await expect(maid.getByRole('button', { name: 'START TIDYING' })).toBeVisible();
  await setPageLanguage(maid, 'it');
  await maid.locator('#tab-dashboard').click();
  await maid.getByRole('button', { name: 'AVVIA RASSETTO' }).click();
  await maid.getByRole('button', { name: 'Segna consumato dal cliente: Acqua A' }).click();
  await maid.locator('#btn-save-workflow').click();
  await expect(maid.getByRole('button', { name: 'Housekeeping Completato' })).toBeVisible();
  expect(await backstage.read(ROOM)).toMatchObject({
    guest: 'Bianchi <b>',
    checkOut: '2026-03-25',
    minibar_consumo_attuale: { Acqua: { qty: 1 } },
  });

  await maid.getByRole('button', { name: 'SEGNALA OGGETTO SMARRITO' }).click();
  await expect(maid.getByLabel('Data Ritrovamento')).toHaveValue('2026-03-24');
  await maid.getByLabel('Camera / Zona').fill('101');
  await maid.getByLabel('Descrizione Oggetto').fill('Telefono nero');
  await maid.getByLabel('Posizione (Dove').fill('  ');
  await maid.getByRole('button', { name: 'Salva a Registro' }).click();
  await expect(dialogText(maid)).toContainText('Compila Data, Camera');
  await pressDialogButton(maid);
  await maid.getByLabel('Posizione (Dove').fill('Cassaforte');
  await maid
    .getByLabel("Foto dell'Oggetto")
    .setInputFiles({ name: 'telefono.png', mimeType: 'image/png', buffer: picture });
  const upload = await holdRequests(maid, /\/v0\/b\//);
  await maid.getByRole('button', { name: 'Salva a Registro' }).click();
  // The fields are locked during the upload: corrections would not be saved.
  await expect(maid.locator('[inert]').getByLabel('Posizione (Dove')).toHaveValue('Cassaforte');
  upload();
  await expect(maid.locator('#modal-oggetto-smarrito')).toBeHidden();

  // The guest leaves a day late.
  for (const page of [desk, boss]) await page.clock.setFixedTime(at(26, 9));
  await desk.getByRole('button', { name: 'STATO CAMERE' }).click();
  await expect(status(desk)).toContainText('IN PARTENZA');
  // Minibar items found missing during the check-out are charged as well.
  const checkOut = desk.getByRole('button', { name: 'ESEGUI CHECK-OUT' });
  await checkOut.click();
  await expect(dialogText(desk)).toContainText(/Acqua.*x 1/s);
  await backstage.write(ROOM, { minibar_consumo_attuale: { Acqua: { qty: 3 } } });
  await pressDialogButton(desk, 'Conferma');
  await expect(dialogText(desk)).toContainText('Il conto Minibar è cambiato');
  await pressDialogButton(desk);
  await checkOut.click();
  await expect(dialogText(desk)).toContainText(/Acqua.*x 3/s);
  // On a slow network, the receptionist types the next guest's name before the page has received the room's new data.
  const answerQuestions = await holdRequests(desk, /Listen\/channel/);
  await pressDialogButton(desk, 'Conferma');
  await expect(dialogText(desk)).toContainText('Check-Out effettuato');
  await desk.getByLabel('Nome Ospite').click();
  await desk.keyboard.type('Neri');
  await expect(status(desk)).toHaveText('🟠 LIBERA / DA PULIRE');
  await expect(desk.getByLabel('Nome Ospite')).toHaveValue('Neri');
  answerQuestions();
  await desk.getByLabel('Nome Ospite').fill('');
  const left = await backstage.read(ROOM);
  expect(Object.keys(left!).sort()).toEqual(
    [
      'arrivato_il',
      'creato_il',
      'features',
      'minibar_inventory',
      'partito_il',
      'type',
      'ultimo_ospite',
      'updatedAt',
    ].filter((name) => name in left!),
  );

  const lostItem = (page: Page) => page.locator('#lf-list li', { hasText: 'Telefono nero' });
  // An old lost item may have no timestamp.
  await backstage.write(`${ROOM}/oggetti_smarriti/old`, { descrizione: 'Ombrello', stato: 'IN_GIACENZA' });
  for (const page of [desk, boss]) {
    await page.getByRole('button', { name: 'OGGETTI SMARRITI' }).click();
    await expect(lostItem(page)).toContainText('Cassaforte');
    await expect(page.locator('#lf-list')).toContainText('Ombrello');
  }
  await backstage.remove(`${ROOM}/oggetti_smarriti/old`);
  await lostItem(desk).getByRole('button', { name: 'Vedi Foto' }).click();
  const photo = desk.locator('#photo-internal-viewer img');
  await expect.poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1);
  await desk.getByRole('button', { name: '❌ CHIUDI' }).click();
  const giveBack = async (page: Page) => {
    await lostItem(page).getByRole('button', { name: 'Segna come Restituito' }).click();
    await pressDialogButton(page);
  };
  await giveBack(desk);
  await expect(desk.locator('#lf-list')).toContainText('Nessun oggetto');
  await giveBack(boss);
  await expect(dialogText(boss)).toContainText('già stato restituito');
  await pressDialogButton(boss);
  await desk.locator('#lf-filter-stato').selectOption('RESTITUITO');
  await expect(lostItem(desk)).toContainText(/26\/3\/2026.*Nessuna nota aggiuntiva.*desk/s);

  const audits = (await backstage.list('registri_haccp')).filter(({ type }) => type === 'audit');
  expect(audits.map(({ locale, azione }) => `${locale}: ${azione}`).sort()).toEqual([
    'Camera 101: Registrato Oggetto Smarrito: Telefono nero. Posizionato in: Cassaforte',
    'Camera 101: Restituito Oggetto Smarrito: Telefono nero. Note: N/D',
  ]);

  // The answer for one room arrives when the user has opened the next.
  await backstage.write('anagrafica_locali/Camera 102', { type: 'rooms', features: {} });
  const answerNow = await holdRequests(desk);
  await desk.getByRole('button', { name: 'STATO CAMERE' }).click();
  await book(desk, '2026-03-26', '2026-03-28');
  const openNext = (room: string) =>
    (globalThis as unknown as Record<string, (room: string) => void>).openRoomsManagement!(room);
  await desk.evaluate(openNext, 'Camera 102');
  await expect(desk.locator('#reception-room')).toHaveText('Camera 102');
  await desk.getByLabel('Nome Ospite').fill('Verdi');
  answerNow();
  await expect.poll(async () => (await backstage.read(ROOM))?.checkOut).toBe('2026-03-28');
  await expect(badge.first()).toContainText('ARRIVO OGGI');
  await expect(desk.getByLabel('Nome Ospite')).toHaveValue('Verdi');
});

test('a room does not count as clean if its cleaning was missed or is dated in the future', async ({
  backstage,
  visit,
}) => {
  const cleaned = { fase: 'APERTURA', locale: 'Camera 101', type: 'checklist' };
  await backstage.hire(STAFF.receptionist, { role: 'receptionist' });
  await backstage.write('anagrafica_locali/Camera 101', { type: 'rooms' });
  const records = [
    { ...cleaned, timestamp: at(24, 9), is_lost: true },
    { ...cleaned, timestamp: at(24, 20) },
    { ...cleaned, timestamp: at(31, 9) },
  ];
  for (const [id, record] of records.entries()) {
    await backstage.write(`anagrafica_locali/Camera 101/checklist/${id}`, record);
    await backstage.write(`registri_haccp/${id}`, { ...record, timestamp: +record.timestamp });
  }
  const desk = await visit(STAFF.receptionist, { at: at(24, 10) });
  await desk.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
  await expect(desk.locator('.store .chip')).toContainText('Da Pulire');
  await goToDesk(desk, 'Camera 101');
  await expect(desk.locator('#reception-camere h3')).toHaveText('🟠 LIBERA / DA PULIRE');
});

test("after a cancelled stay, the next guest does not pay the previous guest's minibar", async ({
  backstage,
  visit,
}) => {
  await backstage.write('anagrafica_locali/Camera 102', {
    type: 'rooms',
    features: {},
    guest: 'Rossi',
    checkIn: '2026-03-23',
    checkOut: '2026-03-26',
    isCheckedIn: true,
    minibar_consumo_attuale: { Acqua: { code: 'H2O', qty: 2 } },
  });
  await backstage.write('anagrafica_locali/Camera 102/checklist/1', {
    fase: 'HK_FERMATA',
    timestamp: at(24, 9),
  });
  await backstage.hire(STAFF.receptionist, { role: 'receptionist' });
  const desk = await visit(STAFF.receptionist, { at: at(24, 10) });
  await desk.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
  await goToDesk(desk, 'Camera 102');
  await desk.getByRole('button', { name: 'Annulla Prenotazione' }).click();
  await pressDialogButton(desk, 'Sì, cancella');
  await pressDialogButton(desk);
  await expect(desk.getByLabel('Nome Ospite')).toHaveValue('');
  // The room is not ready: the guest slept there, and it was only tidied since.
  await expect(desk.locator('#reception-camere h3')).toHaveText('🟠 LIBERA / DA PULIRE');
  await desk.getByLabel('Nome Ospite').fill('Verdi');
  await desk.getByLabel('Data Check-In').fill('2026-03-24');
  await desk.getByLabel('Data Check-Out').fill('2026-03-25');
  await desk.getByRole('button', { name: 'Salva Date' }).click();
  await pressDialogButton(desk);
  await desk.getByRole('button', { name: 'ESEGUI CHECK-IN' }).click();
  await pressDialogButton(desk);
  await desk.keyboard.press('Escape');
  await desk.getByRole('button', { name: 'Conto Minibar / Consumazioni: Camera 102' }).click();
  await expect(dialogText(desk)).toContainText(
    /Verdi.*Nessuna consumazione.*Trovati dopo la partenza di\s+Rossi.*x 2.*Totale Pezzi Consumati:\s+0/s,
  );

  // Checking out Verdi deletes the minibar bill of the previous guest, Rossi. So the receptionist sees that bill first.
  await pressDialogButton(desk);
  await goToDesk(desk, 'Camera 102');
  const checkOut = desk.getByRole('button', { name: 'ESEGUI CHECK-OUT' });
  await checkOut.click();
  await expect(dialogText(desk)).not.toContainText('Totale Pezzi');
  await expect(dialogText(desk)).toContainText(/Trovati dopo la partenza di\s+Rossi.*x 2/s);
  const found = [{ ospite: 'Rossi', consumo: { Acqua: { code: 'H2O', qty: 3 } } }];
  await backstage.write('anagrafica_locali/Camera 102', { minibar_ospiti_partiti: found });
  await pressDialogButton(desk, 'Conferma');
  await expect(dialogText(desk)).toContainText('Il conto Minibar è cambiato');
  await pressDialogButton(desk);
  await checkOut.click();
  await expect(dialogText(desk)).toContainText(/Rossi.*x 3/s);

  // The next guest is entered, again without checking out the last one.
  await pressDialogButton(desk, 'Annulla');
  await backstage.write('anagrafica_locali/Camera 102', { minibar_consumo_attuale: { Acqua: { qty: 4 } } });
  await desk.getByLabel('Nome Ospite').fill('Neri');
  await desk.getByLabel('Data Check-In').fill('2026-03-25');
  await desk.getByLabel('Data Check-Out').fill('2026-03-27');
  await desk.getByRole('button', { name: 'Salva Date' }).click();
  await pressDialogButton(desk);
  const { partito_il, arrivato_il } = (await backstage.read('anagrafica_locali/Camera 102'))!;
  expect(partito_il).toBeLessThan(arrivato_il as number);
  await checkOut.click();
  await expect(dialogText(desk)).toContainText(/Trovati dopo la partenza di\s+Verdi.*x 4/s);
  await expect(dialogText(desk)).not.toContainText('Conto Minibar:');

  // The receptionist had chosen the wrong room, and cancels the stay at once: Neri does not count as its last guest.
  await pressDialogButton(desk, 'Annulla');
  await desk.getByRole('button', { name: 'Annulla Prenotazione' }).click();
  await pressDialogButton(desk, 'Sì, cancella');
  await expect(desk.getByLabel('Nome Ospite')).toHaveValue('');
  expect(await backstage.read('anagrafica_locali/Camera 102')).toMatchObject({ ultimo_ospite: 'Verdi' });
});

test("if a room is cleaned after a new guest's arrival, the previous guest pays for the minibar", async ({
  backstage,
  workIn,
}) => {
  const maid = await workIn(
    ['prodotti'],
    {
      'config/prodotti': { APERTURA: { items: [{ isCategory: false, name: 'Acqua', code: 'H2O', qty: 2 }] } },
      '/anagrafica_locali/Camera 101': {
        minibar_inventory: { Acqua: [{ lotto: 'A', scadenza: '2026-12-31' }] },
        ...{ guest: 'Bianchi', checkIn: '2026-03-24', checkOut: '2026-03-26', isCheckedIn: true },
        ...{ ultimo_ospite: 'Rossi', partito_il: +at(24, 10), arrivato_il: +at(24, 12) },
      },
    },
    { store: 'Camera 101', type: 'rooms', at: at(24, 13) },
  );
  await expect(maid.getByText('🟡 OCCUPATA (In Fermata)')).toBeVisible();
  await maid.getByRole('button', { name: 'PREPARA CAMERA' }).click();
  await maid.getByRole('button', { name: 'Segna consumato dal cliente: Acqua A' }).click();
  await maid.locator('#btn-save-workflow').click();
  await expect(maid.getByText('Housekeeping Completato')).toBeVisible();
  const room = await backstage.read('anagrafica_locali/Camera 101');
  expect(room).toMatchObject({
    minibar_consumo_attuale: {},
    minibar_ospiti_partiti: [{ ospite: 'Rossi', consumo: { Acqua: { qty: 1 } } }],
  });
});

test('a room tidied before check-out has to be cleaned for the next guest', async ({
  backstage,
  visit,
  workIn,
}) => {
  const tidied = { fase: 'HK_FERMATA', locale: 'Camera 101', type: 'checklist' };
  await backstage.write('registri_haccp/1', { ...tidied, timestamp: +at(24, 9) });
  const room = { store: 'Camera 101', type: 'rooms', at: at(24, 13) } as const;
  const maid = await workIn([], { 'checklist/1': { ...tidied, timestamp: at(24, 9) } }, room);
  await expect(maid.getByText('Housekeeping Completato')).toBeVisible();
  await backstage.write('anagrafica_locali/Camera 101', { partito_il: +at(24, 12) });
  await maid.locator('#tab-dashboard').click();
  await expect(maid.getByRole('button', { name: 'AVVIA PULIZIA' })).toBeVisible();

  await backstage.hire(STAFF.receptionist, { role: 'receptionist' });
  const desk = await visit(STAFF.receptionist, { at: at(24, 13) });
  await desk.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
  await expect(desk.locator('.store .chip')).toContainText('Da Pulire');
  await goToDesk(desk, 'Camera 101');
  await expect(desk.locator('#reception-camere h3')).toHaveText('🟠 LIBERA / DA PULIRE');

  const clean = async () => {
    await maid.getByRole('button', { name: 'AVVIA PULIZIA' }).click();
    await maid.locator('#btn-save-workflow').click();
    await expect(maid.getByText('Housekeeping Completato')).toBeVisible();
  };
  await clean();
  // The next guest left after an hour, so the room is cleaned again on the same day.
  await backstage.write('anagrafica_locali/Camera 101', {
    arrivato_il: +at(24, 14),
    partito_il: +at(24, 15),
  });
  await maid.clock.setFixedTime(at(24, 16));
  await maid.locator('#tab-dashboard').click();
  await clean();
});

test("a hotel's linen goes to the central laundry, then to an external one, and comes back clean", async ({
  backstage,
  openOffice,
  server,
  workIn,
}) => {
  test.slow();
  const yesterday = {
    type: 'lavanderia',
    timestamp: at(23, 10).getTime(),
    esito: 'PULITO RICEVUTO',
    mittente: 'Lavanderia Esterna',
    destinatario: 'Hotel',
    valore: 9,
  };
  const maid = await workIn(
    ['hotel_laundry'],
    { '/registri_haccp/ieri': yesterday },
    { store: 'Hotel', at: at(24, 10) },
  );
  await backstage.write('anagrafica_locali/Centro', { type: 'fisso', features: { hotel_laundry: true } });
  // The central laundry stays selected, although its store was deleted.
  await backstage.write('system_control/config', { lavanderia_globale: { main_hub: 'Chiusa' } });

  const office = await openOffice('GESTIONE TOTALE');
  await office.getByRole('button', { name: 'Catalogo Lavanderia Globale' }).click();
  const hub = office.getByLabel('Lavanderia Principale (Hub)');
  await expect(hub).toHaveValue('Chiusa');
  await backstage.write('system_control/config', { lavanderia_globale: null });
  await expect(office.locator('#global-laundry-items')).toContainText('Torcioni Cucina');
  await hub.selectOption('Centro');
  await expect(hub).toHaveClass(/just-saved/);
  const item = office.locator('#global-laundry-item');
  await item.fill('Accappatoi');
  server.freeze();
  await office.locator('#btn-add-laundry-item').click();
  // The user types the next item while the first is being saved.
  await item.fill('Tappetini');
  server.thaw();
  await expect(office.locator('#global-laundry-items li')).toHaveCount(5);
  await expect(office.locator('#btn-add-laundry-item')).toBeEnabled();
  await expect(item).toHaveValue('Tappetini');
  expect(await backstage.read('system_control/config')).toMatchObject({
    lavanderia_globale: { main_hub: 'Centro', destinations: ['Lavanderia Esterna'] },
  });
  for (const store of ['Hotel', 'Centro']) {
    await office.getByRole('button', { name: '⬅️ Indietro' }).click();
    await office.getByRole('button', { name: `Opzioni Store: ${store}` }).click();
    // The linen settings stay expanded when the user opens the next store's settings.
    if (store === 'Hotel') await office.locator('#loc-config-laundry-card summary').click();
    for (const name of ['Asciugamani', 'Accappatoi']) {
      await office.locator('#loc-laundry-item-select').selectOption(name);
      await office.locator('#btn-add-local-laundry').click();
      await expect(office.locator('#loc-laundry-items')).toContainText(name);
    }
  }

  const open = (page: Page) => page.locator('#tab-laundry').dispatchEvent('click');
  const move = async (page: Page, kind: string, place: string, towels?: number) => {
    await page.locator('#laundry-type').selectOption(kind);
    await page.locator('#laundry-provider').selectOption(place);
    if (towels) await page.getByRole('textbox', { name: 'Asciugamani' }).fill(String(towels));
    await page.locator('#btn-save-laundry').click();
    await expect(dialogText(page)).toContainText('Registrato!');
    await expect(page.getByRole('textbox', { name: 'Asciugamani' })).toHaveValue('0');
  };
  const latest = (page: Page) => page.locator('#laundry-registry-list li').first();

  await open(maid);
  await maid.locator('#btn-save-laundry').click();
  await expect(dialogText(maid)).toContainText('almeno un capo');
  await pressDialogButton(maid);
  await maid.context().setOffline(true);
  await open(maid);
  await maid.getByRole('button', { name: '+ Accappatoi' }).click();
  // Enter moves to the next item, and saves nothing yet.
  await maid.getByRole('textbox', { name: 'Asciugamani' }).press('Enter');
  await maid.keyboard.type('1');
  await move(maid, 'USCITA_SPORCO', 'Centro', 5);
  await maid.context().setOffline(false);
  // Older linen records appear once the network is back.
  await expect(maid.locator('#laundry-registry-list li')).toHaveText([/x5/, /23\/3\/2026/]);

  const washer = await workIn(['hotel_laundry'], {}, { store: 'Centro', role: 'admin', at: at(24, 11) });
  await open(washer);
  await expect(latest(washer)).toContainText(
    /Sporco Inviato.*Hotel.*Centro.*Asciugamani x5.*Accappatoi x1.*: 6/s,
  );
  await expect(washer.locator('#laundry-provider option')).toHaveText(['🏭 Esterna: Lavanderia Esterna']);
  await expect(washer.getByRole('textbox', { name: 'Asciugamani' })).toBeVisible();
  await washer.locator('#laundry-type').selectOption('USCITA_SPORCO');
  // The head office adds a laundry while the page loads the stock of dirty linen.
  const lookUp = await holdRequests(washer, /documents:runQuery/);
  await washer.getByRole('button', { name: 'Compila con Giacenza Sporco' }).click();
  await expect(washer.getByRole('button', { name: 'Calcolo' })).toBeVisible();
  await backstage.write('system_control/config', {
    lavanderia_globale: { destinations: ['Lavanderia Esterna', 'Luna'] },
  });
  await expect(washer.locator('#laundry-provider option')).toHaveCount(2);
  lookUp();
  await expect(washer.getByRole('textbox', { name: 'Asciugamani' })).toHaveValue('5');
  await move(washer, 'USCITA_SPORCO', 'Lavanderia Esterna');
  await washer.clock.setFixedTime(at(24, 15));
  await move(washer, 'RIENTRO_PULITO', 'Lavanderia Esterna', 5);

  await maid.clock.setFixedTime(at(24, 16));
  await move(maid, 'RIENTRO_PULITO', 'Centro', 5);
  await maid.clock.setFixedTime(at(24, 17));
  await move(maid, 'SCARTO_DANNI', 'Centro', 1);
  await expect(latest(maid)).toContainText('[Dal PULITO]');
  await maid.locator('#laundry-filter-outcome').selectOption('PULITO RICEVUTO');
  await expect(maid.locator('#laundry-registry-list li')).toHaveCount(2);

  const movements = (await backstage.list('registri_haccp')).filter(({ type }) => type === 'lavanderia');
  movements.sort((one, other) => Number(one.timestamp) - Number(other.timestamp));
  expect(
    movements.map(({ esito, mittente, destinatario, valore }) => [esito, mittente, destinatario, valore]),
  ).toEqual([
    ['PULITO RICEVUTO', 'Lavanderia Esterna', 'Hotel', 9],
    ['SPORCO INVIATO', 'Hotel', 'Centro', 6],
    ['SPORCO INVIATO', 'Centro', 'Lavanderia Esterna', 6],
    ['PULITO RICEVUTO', 'Lavanderia Esterna', 'Centro', 5],
    ['PULITO RICEVUTO', 'Centro', 'Hotel', 5],
    ['SCARTO/DANNI', 'Hotel', 'Centro', 1],
  ]);
  const copies = await backstage.list('anagrafica_locali/Hotel/lavanderia');
  expect(copies.find(({ tipo_movimento }) => tipo_movimento === 'SCARTO_DANNI')).toMatchObject({
    note: '[Dal PULITO] ',
    origine_scarto: 'PULITO',
    fornitore: 'Centro',
    totale_capi: 1,
    email: STAFF.utente,
  });

  // While a linen record is being saved, the user already counts items for the next one.
  server.freeze();
  // The user taps to the left of the 0. Typing 5 must still enter 5, and not 50.
  await maid.getByRole('textbox', { name: 'Asciugamani' }).click({ position: { x: 3, y: 9 } });
  await maid.keyboard.type('5');
  await maid.locator('#btn-save-laundry').click();
  await maid.getByRole('button', { name: '+ Accappatoi' }).click();
  await expect(maid.getByRole('textbox', { name: 'Accappatoi' })).toHaveValue('1');
  await expect(maid.getByRole('textbox', { name: 'Asciugamani' })).toHaveValue('0');
  await maid.locator('#laundry-filter-period').selectOption('7');
  await expect(latest(maid)).toContainText('Asciugamani x5');
  server.thaw();

  // If the head office deletes the chosen laundry, no other is selected instead.
  await maid.locator('#laundry-provider').selectOption('Lavanderia Esterna');
  await backstage.write('system_control/config', { lavanderia_globale: { destinations: ['Sole'] } });
  await expect(maid.locator('#laundry-provider')).toContainText('Sole');
  await expect(maid.locator('#laundry-provider')).toHaveValue('');
  await expect(maid.getByRole('textbox', { name: 'Accappatoi' })).toHaveValue('1');
  // A user who leaves the store is warned of an unsaved linen count, even if it was only entered with buttons.
  await maid.goBack();
  await expect(maid.locator('#mode-dashboard')).toBeVisible();
  await maid.goBack();
  await expect(dialogText(maid)).toContainText('non è ancora salvato');
});

test('the legionella register lists a cold boiler, a flushed room and a laboratory report', async ({
  backstage,
  openOffice,
  workIn,
}) => {
  test.slow();
  const caretaker = await workIn([], {}, { store: 'Locale caldaie' });
  await backstage.write('anagrafica_locali/Camera 101', { type: 'rooms' });
  // An old store without modules uses the defaults of its type.
  await backstage.write('anagrafica_locali/Cantina', { type: 'fisso' });

  const office = await openOffice('GESTIONE TOTALE');
  await office.getByRole('button', { name: 'Configura Registro Legionella' }).click();
  const inCharge = office.getByLabel('LOCALE DEPUTATO');
  for (const store of ['Cantina', 'Locale caldaie']) {
    await inCharge.selectOption(store);
    await office.getByRole('button', { name: 'SALVA CONFIGURAZIONE' }).click();
    await expect
      .poll(async () => (await backstage.read('configurazione/legionella_globale'))?.target_locale)
      .toBe(store);
  }
  expect(await backstage.read('anagrafica_locali/Cantina')).toMatchObject({
    features: { macchinari: true, legionella_control: true },
  });

  await caretaker.locator('#tab-legionella:not(.hidden)').dispatchEvent('click');
  const boiler = caretaker.locator('#leg-temp-boiler');
  const save = (name: string) => caretaker.getByRole('button', { name }).click();
  const entries = async () =>
    (await backstage.list('anagrafica_locali/Locale caldaie/legionella_log')).sort(
      (one, other) => Number(one.timestamp) - Number(other.timestamp),
    );
  // A boiler at "625", typed without its decimal point, would count as hot enough.
  for (const mistyped of ['abc', '625']) {
    await boiler.fill(mistyped);
    await save('SALVA E VERIFICA');
    await expect(dialogText(caretaker)).toContainText('non è una temperatura');
    await pressDialogButton(caretaker);
  }
  await boiler.fill('59,50');
  await save('SALVA E VERIFICA');
  await expect(dialogText(caretaker)).toContainText('Boiler sotto i 60°C (59.5°)');
  await pressDialogButton(caretaker, 'Annulla');
  expect(await entries()).toEqual([]);
  await save('SALVA E VERIFICA');
  await pressDialogButton(caretaker, 'Conferma');
  await expect(caretaker.locator('#leg-temp-history li.bad')).toContainText('Boiler: 59.5°C');
  await expect(boiler).toHaveValue('');

  await caretaker.getByRole('button', { name: 'Flussaggi' }).click();
  await caretaker.getByLabel('Flussaggio Acqua').check();
  await caretaker.getByLabel('Ispezione / Pulizia Filtri').check();
  await caretaker.locator('#leg-chk-note').fill('Piano 1');
  await caretaker.getByRole('button', { name: '+ Camera 101' }).click();
  await caretaker.context().setOffline(true);
  await save('REGISTRA PREVENZIONE');
  await expect(caretaker.locator('#leg-chk-history li')).toContainText('Piano 1, Camera 101');
  await caretaker.context().setOffline(false);

  await caretaker.getByRole('button', { name: 'Documenti', exact: true }).click();
  await caretaker.locator('#leg-doc-esito').fill('Negativo');
  await caretaker
    .locator('#leg-doc-file')
    .setInputFiles({ name: 'referto.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') });
  await save('SALVA A REGISTRO');
  const report = caretaker.locator('#leg-doc-history').getByRole('link', { name: 'Apri Documento' });
  expect(await (await caretaker.request.get((await report.getAttribute('href'))!)).text()).toBe('%PDF-1.4');

  await expect.poll(async () => (await entries()).length).toBe(3);
  const inRegister = (await backstage.list('registri_haccp')).filter(({ type }) => type === 'legionella');
  expect(inRegister.map(({ esito, azione }) => `${esito} - ${azione}`).sort()).toEqual([
    'COMPLETED - Flussaggio Acqua + Ispezione (Piano 1, Camera 101)',
    '✅ REFERTO / SHOCK - Referto Analisi ASL / Laboratorio: Negativo',
    '🚨 NON CONFORME (Rischio Legionella) - Temp. Boiler: 59.5° | Ritorno: -° | Fredda: -°',
  ]);
});

test("a room's settings include the minibar, and warn of a product that cannot be refilled", async ({
  backstage,
  openOffice,
}) => {
  await backstage.write('anagrafica_locali/Camera 101', { type: 'rooms', features: { prodotti: true } });
  await backstage.write('global_products/1', { code: 'BIR', name: 'Birra', category: 'Minibar' });
  const page = await openOffice('GESTIONE TOTALE');
  await page.getByRole('button', { name: 'Opzioni Store: Camera 101' }).click();
  await page.getByText(': Minibar').click();
  await expect(page.locator('#prod-cfg-list')).toContainText('Nessun prodotto');
  const add = async (quantity: string) => {
    await page.locator('#prod-new-select').selectOption('BIR');
    await page.locator('#prod-new-loc').fill(quantity);
    await page.locator('#btn-add-product').click();
  };
  const stock = page.locator('#prod-cfg-list li');
  await add('');
  await expect(stock).toContainText('Così non si può ricaricare');
  await stock.getByRole('button', { name: 'Elimina' }).click();
  await pressDialogButton(page, 'Conferma');
  await expect(stock).toHaveCount(0);
  await add('2');
  await expect(stock).toContainText('Dotazione Piena: 2');
  await expect(stock).not.toContainText('ricaricare');
});
