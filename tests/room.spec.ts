/*
 * Plays waiters and managers in browser pages against a running server, and compares what the
 * pages show with the records that end up in the store. Pages come from workIn with their starting
 * records, while backstage reads and writes records without going through a page, as a guest's
 * phone or a colleague would. The first test is one long story: later steps rely on the tables,
 * reservations and closed dialogs that earlier ones leave behind, so its order matters. The other
 * three tests bring their own records and stand alone. Locators are looked up anew at each use, so
 * they follow a page as it changes.
 */
import { devices, type Page } from '@playwright/test';
import { expect, STORE, test } from './fixture';
import { dialogText, pressDialogButton } from './steps';

// The waiters' main screen, with the tables and their reservations.

const tile = (page: Page, table: string) =>
  page.locator('.table-tile', { has: page.locator('.table-name', { hasText: new RegExp(`\\s${table}$`) }) });

/**
 * Works only after listen has run on the same page, and a reload discards the counter. The cast is
 * needed because the page's global object has no such field in its type.
 */
const chimes = (page: Page) => page.evaluate(() => (globalThis as unknown as { played: number }).played);

/** Counts the sounds that the page plays from now on. */
const listen = (page: Page) =>
  page.evaluate(() => {
    // Object.assign returns the global object itself, so the count is raised on the very object
    // that chimes reads later.
    const heard = Object.assign(globalThis, { played: 0 });
    // Replacing the method on the prototype covers audio elements that exist already as well as
    // later ones. The replacement resolves at once, as a successful play would, but makes no
    // sound.
    HTMLMediaElement.prototype.play = async () => void heard.played++;
  });

test('rooms can be set up, and each table shows its reservation, bill request and ready dishes', async ({
  backstage,
  server,
  workIn,
}) => {
  // No records are given, so the store starts without rooms and the page must say so.
  const boss = await workIn(['comande'], {}, { role: 'admin' });
  await boss.locator('#tab-comande').click();
  await expect(boss.locator('#comande-content-area')).toContainText('Nessuna sala configurata.');
  await boss.locator('#btn-comande-opzioni').click();
  await boss.getByRole('button', { name: 'Sale' }).click();
  // The spaces around the name must not be stored: the record checked below holds plain 'Veranda',
  // and the second attempt with that name counts as a duplicate.
  await boss.getByPlaceholder('Nome (es. Veranda)').fill(' Veranda ');
  await boss.getByPlaceholder('N. Tavoli').fill('3');
  // An impatient double click must add the room once. The record is later compared as a whole, so
  // a second room would make that comparison fail.
  await boss.getByRole('button', { name: 'Aggiungi' }).dblclick();
  const rooms = boss.locator('#rooms-list');
  await expect(rooms).toContainText('Veranda');
  // The same name with another number of tables is refused, so the room keeps its three tables and
  // does not shrink to two.
  await boss.getByPlaceholder('Nome (es. Veranda)').fill('Veranda');
  await boss.getByPlaceholder('N. Tavoli').fill('2');
  await boss.getByRole('button', { name: 'Aggiungi' }).click();
  await expect(dialogText(boss)).toContainText(`"Veranda" c'è già`);
  await pressDialogButton(boss);
  await rooms.getByRole('button', { name: '2 ✏️' }).click();
  // Table names are stored in capitals, and the apostrophe must survive both the record and the
  // page.
  await boss.locator('#sys-modal-input').fill("l'angolo");
  await pressDialogButton(boss);
  await expect(rooms).toContainText("L'ANGOLO");
  // The locator names the table, not a position, so the same line can be clicked again after the
  // table has moved. The order goes from 1, L'ANGOLO, 3 to 1, 3, L'ANGOLO and then to 3, 1,
  // L'ANGOLO.
  const toTheLeft = rooms.locator('li', { hasText: '3' }).getByTitle('Sposta a Sinistra');
  await toTheLeft.click();
  // Wait for the first move to show before clicking again, or the second click could act on the
  // old order.
  await expect(rooms.locator('li').nth(1)).toContainText('3');
  await toTheLeft.click();
  await expect(rooms.locator('li').first()).toContainText('3');
  // The read happens once, without polling, so the record must be complete by the time the page
  // shows the new order. toEqual also rejects surplus rooms and tables.
  expect(await backstage.read(`${STORE}/config/comande_sale`)).toEqual({
    sale: [{ nome: 'Veranda', tavoli: ['3', '1', "L'ANGOLO"] }],
  });
  await boss.keyboard.press('Escape');

  await boss.locator('#btn-comande-opzioni').click();
  // The cost is typed with a decimal comma, as Italians write it, and must be stored as the number
  // 1.5.
  await boss.getByLabel('Costo Coperto').fill('1,50');
  await boss.getByRole('checkbox', { name: 'Menu Digitale', exact: true }).check();
  await boss.getByLabel('Abilita Ordine dal Tavolo').check();
  // With this box cleared, saving leads to a dialog and the options stay open. Once the box is
  // checked again, the second save goes through and the window closes.
  await boss.getByRole('checkbox', { name: 'Paga alla Cassa' }).uncheck();
  await boss.getByLabel('Spegnimento Avviso').selectOption('rapido');
  await boss.getByRole('button', { name: 'SALVA OPZIONI' }).click();
  await pressDialogButton(boss);
  await boss.getByRole('checkbox', { name: 'Paga alla Cassa' }).check();
  await boss.getByRole('button', { name: 'SALVA OPZIONI' }).click();
  await expect(boss.locator('#modal-comande-opzioni')).toBeHidden();
  expect(await backstage.read(`${STORE}/config/comande_prefs`)).toMatchObject({
    metodo: 'rapido',
    costo_coperto: 1.5,
    self_order_attivo: true,
  });
  // The successful save leaves a dialog open as well, which has to be closed before the next step.
  await pressDialogButton(boss);

  // If the options are unsaved, the button to the menu editor first offers to save them.
  await boss.locator('#btn-comande-opzioni').click();
  // Changing the cost from 1.5 to 2 is what makes the options unsaved. The first dialog offers to
  // save them, the second follows the save, and only then does the menu editor open.
  await boss.getByLabel('Costo Coperto').fill('2');
  await boss.getByRole('button', { name: '🍔 Menu' }).click();
  await pressDialogButton(boss, 'Salva');
  await pressDialogButton(boss);
  await expect(boss.getByRole('dialog', { name: 'Menu' })).toBeVisible();
  expect(await backstage.read(`${STORE}/config/comande_prefs`)).toMatchObject({ costo_coperto: 2 });
  await boss.keyboard.press('Escape');

  // This reservation lies in the past. It must stay out of the day's list and totals, and appear
  // only when all dates are shown.
  const past = {
    nome_cliente: 'Cavour',
    data_prenotazione: '2026-01-02',
    ora_prenotazione: '20:00',
    coperti: 4,
  };
  const booked = { 'prenotazioni_tavoli/passata': past };
  // This user gets no admin role, so the button for the options must be missing, and deleting a
  // reservation must be refused further down.
  const waiter = await workIn(['comande'], booked, { device: devices['Pixel 7'] });
  await waiter.locator('#tab-comande').click();
  await expect(waiter.locator('#btn-comande-opzioni')).toBeHidden();
  await waiter.getByRole('button', { name: 'PRENOTAZIONI' }).click();
  const book = waiter.locator('#modal-libro-prenotazioni');
  // The tag in the name shows whether names are displayed as text. If the page treated it as
  // markup, the later checks for the literal characters would fail.
  await book.getByLabel('Nome Prenotazione').fill('<i>Garibaldi');
  await waiter.getByRole('button', { name: 'Salva Prenotazione' }).click();
  // Saving with little more than a name brings up a dialog instead of a reservation. The name
  // stays in the form, as it is not typed again before the second attempt.
  await pressDialogButton(waiter);
  await book.getByLabel('Orario').fill('20:45');
  await book.getByLabel('N° Persone').fill('6');
  await book.getByLabel('Tavolo (Opzionale)').selectOption("Tavolo L'ANGOLO");
  await book.getByLabel('Note Speciali').fill('Celiaco');
  await waiter.getByRole('button', { name: 'Salva Prenotazione' }).click();
  // An empty name field is the sign that the save is done and the form is ready for the next
  // guest.
  await expect(book.getByLabel('Nome Prenotazione')).toBeEmpty();
  // Only today's reservation counts: with the past one, the total would be 10 people instead of 6.
  await expect(book).toContainText('1 Tavoli (6 Persone)');
  // Only managers may delete a reservation.
  await expect(book.getByTitle('Elimina')).toBeHidden();
  // The button is hidden, so the page's function is called directly to show that hiding it is not
  // the only barrier. The call is not awaited, because its dialogs must be answered meanwhile, and
  // the catch prevents an unhandled rejection.
  waiter.evaluate("eliminaPrenotazioneTavolo('passata')").catch(() => {});
  await pressDialogButton(waiter, 'Sì, Elimina');
  await expect(dialogText(waiter)).toContainText('non lo permette a questo utente');
  await pressDialogButton(waiter);
  // The list groups reservations under the full hour, so 20:45 is found below 20:00. The s flag
  // lets the pattern run across line breaks.
  await expect(book.locator('.reservations')).toContainText(/20:00.*<i>Garibaldi.*Veranda - Tav. L'ANGOLO/s);
  // The manager's page shows the reservation without a reload. The tile has the exact time, but
  // cuts the name to its first eight characters.
  await expect(tile(boss, "L'ANGOLO")).toContainText('🕒 20:45 - <i>Garib ⚠️');

  await book.getByTitle('Modifica Dati').click();
  await book.getByLabel('Orario').fill('21:15');
  await waiter.getByRole('button', { name: 'Aggiorna Prenotazione' }).click();
  await expect(tile(boss, "L'ANGOLO")).toContainText('21:15');

  // The reservation follows the renamed table, and stays visible after the table is deleted.
  await boss.locator('#btn-comande-opzioni').click();
  await boss.getByRole('button', { name: 'Sale' }).click();
  await rooms.getByRole('button', { name: "L'ANGOLO ✏️" }).click();
  await boss.locator('#sys-modal-input').fill('box');
  await pressDialogButton(boss);
  await expect(tile(boss, 'BOX')).toContainText('21:15');
  await boss.keyboard.press('Escape');
  // The warning about the printed codes appears when the window with the rooms is closed, not at
  // the renaming itself.
  await expect(dialogText(boss)).toContainText(`I QR Code sui tavoli rinominati dicono ancora "L'ANGOLO"`);
  await pressDialogButton(boss);
  await boss.locator('#btn-comande-opzioni').click();
  await boss.getByRole('button', { name: 'Sale' }).click();
  await rooms.getByRole('button', { name: 'BOX ✏️' }).click();
  // Confirming the dialog without typing a new name removes the table, as the next check shows.
  await pressDialogButton(boss);
  await expect(rooms).not.toContainText('BOX');
  // The table is gone from the room's list, but its tile remains because a reservation still
  // refers to it.
  await expect(tile(boss, 'BOX')).toContainText('21:15');
  await boss.keyboard.press('Escape');

  // The form ignores input while a change is being saved. Afterwards, it is empty for the next guest.
  await book.getByTitle('Modifica Dati').click();
  await book.getByLabel('Tavolo (Opzionale)').selectOption('');
  const next = book.getByLabel('Nome Prenotazione');
  // A frozen server keeps the connection open without answering, so the save stays pending until
  // the thaw, and the test can type in between.
  server.freeze();
  await waiter.getByRole('button', { name: 'Aggiorna Prenotazione' }).click();
  // Without force, Playwright would wait until the field accepts clicks, which may not happen
  // while the save is pending.
  await next.click({ force: true });
  await waiter.keyboard.type('Mazzini');
  server.thaw();
  // Neither the saved guest's name nor the letters typed during the save may be left in the field.
  await expect(next).toBeEmpty();
  await next.fill('Mazzini');
  await book.getByLabel('Orario').fill('21:15');
  await waiter.getByRole('button', { name: 'Salva Prenotazione' }).click();
  await expect(dialogText(waiter)).toContainText('Prenotazione salvata: Mazzini');
  // Garibaldi's 6 people and Mazzini's 2 make 8. The number for Mazzini was not typed, so the form
  // must have gone back to its default of 2 instead of keeping the 6.
  await expect(book).toContainText('2 Tavoli (8 Persone)');
  for (const name of ['<i>Garibaldi', 'Mazzini'])
    await expect(book.locator('.reservations')).toContainText(name);
  await book.getByRole('button', { name: 'Tutte le Date' }).click();
  // A list of patterns must match different groups in the given order, so the past date has to
  // come before today. Cavour's presence also proves that the refused deletion had no effect.
  await expect(book.locator('.reservations')).toContainText([/02\/01 - 20:00.*Cavour/s, /Oggi - 21:00/]);
  await waiter.keyboard.press('Escape');

  // If the open reservation is deleted, data typed into its form makes a new one.
  await boss.getByRole('button', { name: 'PRENOTAZIONI' }).click();
  const mazzini = boss.locator('#reservation-list li', { hasText: 'Mazzini' });
  await mazzini.getByTitle('Modifica Dati').click();
  // The manager deletes the reservation whose data is in the form at this moment. The form must
  // let go of it, or the next save would go to a deleted record.
  await mazzini.getByTitle('Elimina').click();
  await pressDialogButton(boss, 'Sì, Elimina');
  await boss.getByLabel('Nome Prenotazione').fill('Pisacane');
  // The button is called Salva again and not Aggiorna, which shows that the form now stands for a
  // new reservation.
  await boss.getByRole('button', { name: 'Salva Prenotazione' }).click();
  await expect(boss.locator('#reservation-list')).toContainText('Pisacane');
  await expect(mazzini).toBeHidden();
  await boss.keyboard.press('Escape');

  // Counting must start before the order is written, or its sound could be missed.
  await listen(waiter);
  const order = `${STORE}/comande_attive/ospite`;
  await backstage.write(order, {
    sala: 'Veranda',
    tavolo: '1',
    tipo_ordine: 'tavolo',
    stato: 'in_attesa',
    operatore: '📱 Cliente QR',
    coperti: 2,
    carrello: [{ id: 'pizza', nome: 'Margherita', qty: 2, prezzo: 8, stato_kds: 'pronto' }],
    timestamp_invio: Date.now(),
    timestamp_modifica: Date.now(),
    richiesta_cliente: 'conto',
  });
  // The order carries both a bill request and a finished dish. The tile shows the request first,
  // and the dish only once the request is switched off.
  const table = tile(waiter, '1');
  await expect(table).toContainText('CHIEDE CONTO!');
  await expect.poll(() => chimes(waiter)).toBe(1);
  // The second tap of a double tap hits the next button, but must not mark the dishes as picked up.
  await table.getByTitle('Spegni chiamata').dblclick();
  await expect(table).toContainText('RITIRARE!');
  await table.getByTitle('Segna come ritirato').click();
  await expect(table).toContainText('Occupato');
  // What the waiter has dealt with must also disappear on the manager's page.
  await expect(tile(boss, '1')).toContainText('Occupato');
  expect(await backstage.read(order)).toMatchObject({
    richiesta_cliente: null,
    carrello: [{ stato_kds: 'consegnato' }],
  });
  // Read the counter again at the end: neither the taps nor the updates they caused may have
  // played another sound.
  expect(await chimes(waiter)).toBe(1);

  // A second order at the table does not hide the first, unpaid one.
  await backstage.write(`${STORE}/config/comande_menu`, { menu: [{ nome: 'Pizze', prodotti: [] }] });
  await backstage.write(`${STORE}/comande_attive/zzz`, {
    sala: 'Veranda',
    tavolo: '1',
    stato: 'in_attesa',
    operatore: 'anna',
    carrello: [{ id: 'acqua', nome: 'Acqua', qty: 1, prezzo: 1 }],
  });
  // Each order gets a tile of its own, so the locator for table 1 now finds two. The text QR Code
  // picks out the guest's order, whose dishes must open.
  await expect(table).toHaveCount(2);
  await table.filter({ hasText: 'QR Code' }).locator('.table-open').click();
  await expect(waiter.locator('#comanda-righe')).toContainText('Margherita');
});

test('a new reservation does not overwrite the one that is open in the form', async ({
  backstage,
  workIn,
}) => {
  // The date is two days after the time at which the page is set below, so these guests appear
  // only with all dates shown.
  const booked = (nome_cliente: string) => ({
    nome_cliente,
    data_prenotazione: '2026-03-04',
    ora_prenotazione: '20:00',
    coperti: 6,
  });
  // Five reservations on a screen 640 pixels high leave little room, which gives the later checks
  // of what is in the viewport their meaning.
  const guests = ['Rossi', 'Bianchi', 'Neri', 'Riva', 'Gallo'];
  const waiter = await workIn(
    ['comande'],
    Object.fromEntries(guests.map((guest) => [`prenotazioni_tavoli/${guest}`, booked(guest)])),
    { at: '2026-03-02T18:00', device: { ...devices['Pixel 7'], viewport: { width: 390, height: 640 } } },
  );
  await waiter.locator('#tab-comande').click();
  await waiter.getByRole('button', { name: 'PRENOTAZIONI' }).click();
  await waiter.getByRole('button', { name: 'Tutte le Date' }).click();
  const look = (guest = 'Rossi') =>
    waiter.locator('#reservation-list li', { hasText: guest }).getByTitle('Modifica Dati').click();
  const name = waiter.getByLabel('Nome Prenotazione');
  const entered = waiter.locator('#reservation-entered');
  await look();
  await expect(entered).toHaveText('📝 Rossi');
  await waiter.getByRole('button', { name: 'Annulla' }).click();
  await expect(name).toBeEmpty();
  await expect(entered).toHaveText('➕ Aggiungi Prenotazione');
  await look();
  const note = waiter.getByLabel('Note Speciali');
  await expect(note).toBeInViewport();
  // Scrolls to the reservation count first, so that a later check of the note field does not
  // simply find it where typing had left it.
  const add = async () => {
    await waiter.locator('#reservation-count').scrollIntoViewIfNeeded();
    await waiter.getByRole('button', { name: 'Aggiungi Prenotazione' }).click();
  };
  // Nothing was changed in the open reservation, so the form empties at once, without a question.
  await add();
  await expect(name).toBeEmpty();
  // Input typed into a reservation stays if the user decides not to discard it.
  await look();
  await note.fill('Allergia alle noci');
  await add();
  await pressDialogButton(waiter, 'Resta');
  await expect(note).toBeInViewport();
  await expect(note).toHaveValue('Allergia alle noci');
  // Choosing the reservation that is already open only brings the form back into view. It asks
  // nothing and keeps the typed note, whereas choosing Bianchi would replace the input and
  // therefore asks first.
  await look();
  await expect(note).toBeInViewport();
  await look('Bianchi');
  await pressDialogButton(waiter, 'Resta');
  await expect(note).toHaveValue('Allergia alle noci');
  await add();
  await pressDialogButton(waiter, 'Scarta');
  await expect(name).toBeEmpty();
  await name.fill('Verdi');
  // No date is entered, so the reservation falls on the page's current day and must be listed
  // under Oggi, ahead of the guests of 4 March.
  await waiter.locator('#reservation-time').fill('21:00');
  await waiter.getByRole('button', { name: 'Salva Prenotazione' }).click();
  await expect(waiter.locator('#reservation-list')).toContainText(
    /Oggi - 21:00.*Verdi.*04\/03 - 20:00.*Rossi/s,
  );
  // Five guests plus Verdi make six records. If the save had overwritten Rossi, there would still
  // be five.
  await expect.poll(() => backstage.list(`${STORE}/prenotazioni_tavoli`)).toHaveLength(guests.length + 1);
});

test('the names of rooms that need a waiter stay visible while scrolling on a phone', async ({ workIn }) => {
  // Three rooms with tables 1 to 30 make 90 tiles, far more than a phone can show at once. The
  // orders are at table 15, in the middle of their rooms.
  const tavoli = Array.from({ length: 30 }, (_, table) => String(table + 1));
  const order = (sala: string, more: object) => ({ sala, tavolo: '15', stato: 'in_attesa', ...more });
  const ready = [{ id: 'pizza', nome: 'Margherita', qty: 1, prezzo: 8, stato_kds: 'pronto' }];
  const records = {
    'config/comande_sale': { sale: ['Sala', 'Veranda', 'Terrazza'].map((nome) => ({ nome, tavoli })) },
    'comande_attive/a': order('Sala', { richiesta_cliente: 'conto', carrello: ready }),
    'comande_attive/b': order('Terrazza', { carrello: ready }),
  };
  const waiter = await workIn(['comande'], records, { device: devices['Pixel 7'] });
  await waiter.locator('#tab-comande').click();
  // The names of the two rooms with something to do must be fully visible. Veranda has no order,
  // and its absence from the screen proves that the page is really longer than the viewport.
  const inSight = async () => {
    for (const room of ['Sala', 'Terrazza'])
      await expect(waiter.locator('.room', { hasText: room })).toBeInViewport({ ratio: 1 });
    await expect(waiter.locator('.room', { hasText: 'Veranda' })).not.toBeInViewport();
  };
  await inSight();
  // At first, Terrazza's name would lie far below the screen, and at the last tile Sala's would
  // lie far above it. Checking at both ends covers both directions.
  await waiter.locator('.table-tile').last().scrollIntoViewIfNeeded();
  await inSight();
});

test("saving a reservation or the order options does not overwrite a colleague's changes", async ({
  backstage,
  workIn,
}) => {
  const reservation = `${STORE}/prenotazioni_tavoli/rossi`;
  const options = `${STORE}/config/comande_prefs`;
  const boss = await workIn(
    ['comande'],
    {
      'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['Uno', 'Due'] }] },
      'config/comande_prefs': { costo_coperto: 1, menu_digitale_attivo: true, self_order_attivo: true },
      'prenotazioni_tavoli/rossi': {
        nome_cliente: 'Rossi',
        data_prenotazione: '2026-03-02',
        ora_prenotazione: '20:00',
        coperti: 2,
        tavolo_assegnato: 'Sala|Uno',
      },
    },
    { role: 'admin', at: '2026-03-02T18:00' },
  );
  await boss.locator('#tab-comande').click();
  await boss.getByRole('button', { name: 'PRENOTAZIONI' }).click();
  // The form is opened before the colleague's change, so it is filled with table Uno and without a
  // note.
  await boss.getByTitle('Modifica Dati').click();
  await backstage.write(reservation, { note: 'Celiaca', tavolo_assegnato: 'Sala|Due' });
  // Wait until the change has reached this page, so that the save happens with an outdated form on
  // an up-to-date page.
  await expect(boss.locator('#reservation-list')).toContainText('Celiaca');
  await boss.locator('#reservation-phone').fill('06 1234');
  // Enter moves to the next field, instead of saving.
  await boss.locator('#reservation-phone').press('Enter');
  await expect(boss.locator('#reservation-table')).toBeFocused();
  await boss.getByRole('button', { name: 'Aggiorna Prenotazione' }).click();
  // Only the phone number was edited here. If the form saved all its fields, the table would
  // return to Uno and the colleague's note would be lost.
  await expect
    .poll(() => backstage.read(reservation))
    .toMatchObject({ telefono: '06 1234', note: 'Celiaca', tavolo_assegnato: 'Sala|Due', coperti: 2 });
  await boss.keyboard.press('Escape');

  await boss.locator('#btn-comande-opzioni').click();
  await boss.getByLabel('Costo Coperto').fill('2');
  await backstage.write(options, { self_order_attivo: false });
  // The open window gives no text to wait for, so wait for the page's own copy of the options to
  // take over the colleague's change.
  await boss.waitForFunction(
    () =>
      !(globalThis as unknown as { CONFIG_COMANDE_PREFS: { self_order_attivo: boolean } })
        .CONFIG_COMANDE_PREFS.self_order_attivo,
  );
  await boss.getByRole('button', { name: 'SALVA OPZIONI' }).click();
  // The cost comes from this user, the switch from the colleague. Saving the whole window as it
  // was opened would turn the switch on again.
  await expect
    .poll(() => backstage.read(options))
    .toMatchObject({ costo_coperto: 2, self_order_attivo: false });
});
