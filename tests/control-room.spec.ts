/*
 * Opens the head office's control room in a browser and checks its figures against records written
 * straight to the server through `backstage`. The tests cover the figures themselves, lost and
 * late requests, phases missed in a store, wrong clocks, and the number of records read. A typical
 * test writes data, opens the page, changes the data, presses the refresh button and waits for the
 * new figure. Where a page must not write something, the test reads the register back. The tests
 * about phases use fixed times, because the hour decides whether a phase is late or missed.
 */
import type { Page } from '@playwright/test';
import { ACCOUNTS } from './accounts';
import type { Backstage } from './backstage';
import { expect, test } from './fixture';
import { startCounting, sumOf } from './load/charges';
import { COMMITS, dialogText, holdRequests, pressDialogButton } from './steps';

// The head office's control room: which stores work, which machine is too warm, what was thrown away.

async function furnish(backstage: Backstage) {
  // The given fields come last and replace the defaults. This lets the odd record below have a
  // number as its store.
  const record = (id: string, fields: Record<string, unknown>) =>
    backstage.write(`registri_haccp/${id}`, {
      locale: 'Bar',
      operatore: 'anna',
      timestamp: Date.now(),
      ...fields,
    });
  // The writes do not depend on each other, so they run at the same time. The last record has
  // wrong types in several fields: the page must cope with it and still show the other figures.
  await Promise.all([
    backstage.write('anagrafica_locali/Bar', { type: 'fisso' }),
    backstage.write('anagrafica_locali/Trattoria', { type: 'fisso' }),
    backstage.write('anagrafica_locali/Camera 1', { type: 'rooms' }),
    backstage.write('anagrafica_locali/Bar/macchinari/1', { name: 'Friggitrice', type: 'olio' }),
    backstage.write('anagrafica_locali/Bar/gas_config/giacenze', {
      'Serbatoio CO2': { is_bulk: true, current_kg: '12.5' },
      Azoto: { pieni: [{ lotto: 'A' }, { lotto: 'B' }], vuoti_list: [], vuoti: 3 },
    }),
    backstage.write('anagrafica_locali/Bar/gas_config/in_uso', { Spina: { tipo_gas: 'CO2', lotto: 'C' } }),
    backstage.write('anagrafica_locali/Bar/olio_config/fusti', {
      'Fusto 1': { max_litri: 200, litri_attuali: 160 },
      'Fusto 2': { max_litri: 200, litri_attuali: 155 },
    }),
    backstage.write('system_control/config', {
      lavanderia_globale: { main_hub: 'Trattoria', destinations: [] },
    }),
    backstage.write('anagrafica_locali/Trattoria/macchinari/1', { name: 'Vasca', type: 'spa' }),
    record('1', {
      type: 'temperature',
      macchinario: 'Frigo <b>1</b>',
      valore: 9,
      esito: '⚠️ FUORI RANGE',
      timestamp: Date.now() - 1,
    }),
    record('2', { type: 'temperature', macchinario: 'Frigo <b>1</b>', valore: 3, esito: '✅ CONFORME' }),
    record('3', {
      type: 'temperature',
      macchinario: 'Friggitrice',
      valore: 0,
      esito: 'CAMBIO OLIO',
      is_edited: true,
    }),
    record('4', { type: 'merci', fornitore: 'Rossi', esito: 'CONFORME' }),
    record('5', {
      type: 'scarti',
      macchinario: 'Latte',
      azione: 'SCARTO: 2 L - Danno: € 12.50 - Causale: Altro (Note: N/A)',
    }),
    record('6', {
      type: 'scarti',
      macchinario: 'Pane',
      azione: 'WASTE: 1 KG - Loss: € 3.20 - Reason: Altro (Notes: N/A)',
    }),
    record('9', {
      type: 'lavanderia',
      esito: 'SPORCO INVIATO',
      mittente: 'Bar',
      destinatario: 'Trattoria',
      valore: 10,
      dettaglio_capi: [{ nome: 'Lenzuola', quantita: 10 }],
    }),
    record('7', { type: ['odd'], locale: 5, esito: {}, macchinario: null }),
  ]);
}

test('the control room shows all figures, and leads from an alarm to its photo', async ({
  backstage,
  openOffice,
  workIn,
}) => {
  test.slow();
  await furnish(backstage);
  const page = await openOffice('VISTA GENERALE');
  // Bar has records of today and Trattoria has none of its own, which gives 1 / 2. The alarm still
  // counts although a newer reading of the same fridge is fine. The waste adds up across an
  // Italian and an English text: 12.50 + 3.20 = 15.70. Two full cylinders, one in use and three
  // empty ones come from different fields, and the bulk gas is stored as text. The oil is 160 +
  // 155 = 315.
  const figures = {
    'park-kpi-active': '1 / 2',
    'park-kpi-closed': '1',
    'park-kpi-active-rooms': '0 / 1',
    'park-kpi-active-spa': '1 / 1',
    'park-kpi-closed-mezzi': 'OFF',
    'park-kpi-merci': '1',
    'park-kpi-alarms': '1',
    'park-kpi-tpm': '0',
    'park-kpi-scarti-items': '2',
    'park-kpi-scarti-euro': '15.70 €',
    'park-gas-bulk': '12.5 Kg',
    'park-gas-pieni': '2 pz',
    'park-gas-inuso': '1 pz',
    'park-gas-vuoti': '3 pz',
    'park-olio-totale': '315 Lt',
    'park-olio-allarmi': '1 Allarmi',
    'park-laundry-sporco': '10',
    'park-laundry-uscito': 'OFF',
  };
  for (const [id, value] of Object.entries(figures)) await expect(page.locator(`#${id}`)).toHaveText(value);
  await expect(page.locator('#kpi-closed-mezzi-box')).toBeDisabled();
  await expect(page.locator('#olio-kpi-allarmi-box')).toHaveCSS('border-color', 'rgb(220, 38, 38)');

  // The room is not listed here, because rooms have a figure of their own.
  await page.locator('#kpi-closed-box').click();
  await expect(dialogText(page)).toHaveText('💤 Trattoria');
  await pressDialogButton(page);
  await page.locator('#park-kpi-scarti-box').click();
  await expect(page.locator('#sys-modal-title')).toHaveText('Dettaglio Sprechi (Oggi)');
  await expect(dialogText(page).locator('li')).toHaveCount(2);
  await pressDialogButton(page);

  await page.locator('#olio-kpi-allarmi-box').click();
  // Drum 1 holds 160 of 200 litres, which is 80 %, and raises the alarm. Drum 2 holds 155, which
  // is 77.5 %, and does not.
  await expect(dialogText(page)).toContainText('Fusto 1');
  await expect(dialogText(page)).not.toContainText('Fusto 2');
  await pressDialogButton(page);
  await page.locator('#laundry-kpi-sporco-box').click();
  await expect(dialogText(page)).toContainText('ULTIMI 4 CARICHI');
  await pressDialogButton(page);

  await page.getByText('Stato Refrigeratori').click();
  // The tags in the fridge's name must appear as text. The card shows the latest reading of 3°C,
  // not the earlier alarm of 9°C.
  await expect(page.locator('#park-fridges-grid')).toContainText('Frigo <b>1</b>');
  await expect(page.locator('#park-fridges-grid')).toContainText('3°C');
  await page.getByText('Stato Friggitrici').click();
  await expect(page.locator('#park-fryers-grid')).toContainText('OLIO NUOVO');

  // A record of another type also makes a store count as active: Trattoria now joins Bar.
  await backstage.write('registri_haccp/8', { type: 'audit', locale: 'Trattoria', timestamp: Date.now() });
  // A linen record from ten days ago arrives late, from an offline device.
  const sent = { type: 'lavanderia', locale: 'Bar', esito: 'SPORCO INVIATO', mittente: 'Bar' };
  // Its own time lies ten days back, so a page that looks only at today's records would miss it.
  // The total must rise from 10 to 15.
  const late = { ...sent, destinatario: 'Trattoria', valore: 5, timestamp: Date.now() - 10 * 86_400_000 };
  await backstage.write('registri_haccp/10', {
    ...late,
    dettaglio_capi: [{ nome: 'Lenzuola', quantita: 5 }],
  });
  // An impossibly large number of linen pieces does not spoil the total.
  await backstage.write('registri_haccp/11', { ...late, valore: 1e300 });
  await backstage.write('anagrafica_locali/Bar/olio_config/fusti', {
    'Fusto 2': { max_litri: 200, litri_attuali: 190 },
  });
  await page.getByRole('button', { name: 'Aggiorna' }).click();
  await expect(page.locator('#park-kpi-active')).toHaveText('2 / 2');
  await expect(page.locator('#park-olio-allarmi')).toHaveText('2 Allarmi');
  await expect(page.locator('#park-laundry-sporco')).toHaveText('15');
  // This page saves the linen totals, and another device uses them.
  await expect.poll(() => backstage.read('sys_config/giacenze_lavanderia')).toMatchObject({ regole: 2 });
  // This second page must show the same total, and its details must add up the pieces of both
  // deliveries: 10 + 5 = 15.
  const other = await openOffice('VISTA GENERALE');
  await expect(other.locator('#park-laundry-sporco')).toHaveText('15');
  await other.locator('#laundry-kpi-sporco-box').click();
  await other.locator('#sys-modal summary').click();
  await expect(dialogText(other)).toContainText('Lenzuola x15');

  // Takes the reading through the real form, so that the alarm has a correction and a photo. The
  // value 9 lies above the machine's maximum of 4.
  const cook = await workIn(['macchinari'], { 'macchinari/2': { name: 'Cella carni', min: 0, max: 4 } });
  await cook.locator('#tab-rilevazione').click();
  await cook.getByRole('button', { name: 'Cella carni' }).click();
  await cook.locator('#res-temp-input').fill('9');
  await cook.locator('#res-correction').selectOption('Regolazione termostato');
  await cook.locator('#cameraInput').setInputFiles('app/public/icona_app_192.png');
  await cook.locator('#btn-save-haccp').click();
  await pressDialogButton(cook);
  // The form disappears once the reading is saved. Refreshing the control room before that could
  // miss the new alarm.
  await expect(cook.locator('#res-area')).toBeHidden();

  await page.getByRole('button', { name: 'Aggiorna' }).click();
  await expect(page.locator('#park-kpi-alarms')).toHaveText('2');
  await expect(page.locator('#park-fridges-grid .alarm', { hasText: 'Cella carni' })).toContainText('9°C');
  await page.locator('#park-kpi-alarms-box').click();
  const alarm = page.locator('#park-fridges-grid .alarm', { hasText: 'Cella carni' });
  // The `s` flag lets the dots match line breaks too, because the parts of the card can stand on
  // different lines.
  await expect(alarm).toHaveText(/🚨.*9°C.*MAN\./s);
  await alarm.getByRole('button', { name: 'Dettagli' }).click();
  await expect(dialogText(page)).toContainText('Regolazione termostato');
  await pressDialogButton(page, 'Chiudi');
  await page.locator('#tab-registro').click();
  await page.locator('#btn-sa-temp').click();
  // Starts to wait before the click, so that a window that opens quickly is not missed. The width
  // of 192 is that of the uploaded icon, and proves that the picture itself has loaded.
  const photo = page.waitForEvent('popup');
  await page.locator('#list li', { hasText: 'Cella carni' }).getByRole('link', { name: 'Vedi Foto' }).click();
  await expect((await photo).locator('img')).toHaveJSProperty('naturalWidth', 192);
});

test('a refresh without a network is repeated once the network is back', async ({
  backstage,
  openOffice,
}) => {
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso' });
  const page = await openOffice('VISTA GENERALE');
  const atWork = page.locator('#park-kpi-active');
  await expect(atWork).toHaveText('0 / 1');
  // Cuts off this page only. The record below still reaches the server, so the correct figure
  // changes while the page cannot ask for it.
  await page.context().setOffline(true);
  await backstage.write('registri_haccp/1', { type: 'audit', locale: 'Bar', timestamp: Date.now() });
  // This message proves that the refresh has failed before the network returns. Otherwise the
  // refresh might simply succeed late, and the repetition would go untested.
  const failed = page.waitForEvent('console', (line) => line.text().includes('Errore caricamento'));
  await page.getByRole('button', { name: 'Aggiorna' }).click();
  await failed;
  await page.context().setOffline(false);
  // Nobody presses the button again: the page must repeat the refresh by itself.
  await expect(atWork).toHaveText('1 / 1');
});

test('the control room ignores a late answer to an old request, and repeats a lost request', async ({
  backstage,
  openOffice,
}) => {
  await backstage.write('system_control/config', { lavanderia_globale: { main_hub: 'Lavanderia' } });
  const sent = { type: 'lavanderia', locale: 'Bar', esito: 'SPORCO INVIATO', mittente: 'Bar' };
  // Each call adds a delivery of 10 pieces, so the total tells how many deliveries a refresh has
  // seen.
  const send = (id: string) =>
    backstage.write(`registri_haccp/${id}`, {
      ...sent,
      destinatario: 'Lavanderia',
      valore: 10,
      timestamp: Date.now(),
    });
  await send('1');
  const page = await openOffice('VISTA GENERALE');
  const dirty = page.locator('#park-laundry-sporco');
  await expect(dirty).toHaveText('10');
  let letGo = () => {};
  // The function given to a promise runs at once, so `letGo` is the real release before anything
  // below can call it.
  const isLetGo = new Promise<void>((done) => {
    letGo = done;
  });
  const settings = /documents:batchGet/;
  // Holds back one request for the settings. The second refresh sends its own, which passes freely
  // and overtakes the first.
  await page.route(settings, (request) => isLetGo.then(() => request.continue()), { times: 1 });
  const held = page.waitForRequest(settings);
  // `void` discards the result, so the test does not wait for the refresh to finish. It could not
  // go on otherwise, because the held request is released further below.
  const refresh = () => page.evaluate('void loadParkDashboard()');
  await refresh();
  await held;
  // Gives the first refresh time to receive its other answers before the second delivery exists.
  // It then holds the old total of 10.
  await page.waitForTimeout(1000);
  await send('2');
  await refresh();
  await expect(dirty).toHaveText('20');
  // Waits for the released answer and gives the page half a second to use it. If the old refresh
  // still counted, the total would fall from 20 back to 10.
  const late = page.waitForResponse(settings);
  letGo();
  await late;
  await page.waitForTimeout(500);
  await expect(dirty).toHaveText('20');

  await send('3');
  // Breaks off one request for a total. The figure must still reach 30 without another call of
  // `refresh`.
  await page.route(/runAggregationQuery/, (request) => request.abort(), { times: 1 });
  await refresh();
  await expect(dirty).toHaveText('30');
});

test('the open main menu of the head office counts new alarms, even over HTTP instead of HTTPS', async ({
  backstage,
  visit,
}) => {
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const page = await visit('manager');
  // Browsers offer `randomUUID` only on secure pages, so deleting it imitates plain HTTP. The
  // script takes effect at the next load, before the page's own scripts, hence the reload.
  await page.addInitScript(() => Reflect.deleteProperty(Crypto.prototype, 'randomUUID'));
  await page.reload();
  const alarms = page.locator('#badge-welcome-temp');
  // The first count must be there before the record is written. Otherwise, the 1 could come from
  // the initial load and not from listening.
  await expect(alarms).toHaveText('0');
  const reading = { type: 'temperature', locale: 'Bar', macchinario: 'Frigo', esito: '⚠️ FUORI RANGE' };
  await backstage.write('registri_haccp/1', { ...reading, timestamp: Date.now() });
  // The main menu starts to listen for new alarms once the user has paused for some seconds.
  await expect(alarms).toHaveText('1', { timeout: 15_000 });
});

test('opening the control room records missed phases for a manager, but not for a read-only user', async ({
  backstage,
  visit,
}) => {
  const DAY = '2026-03-02';
  // At 13:30 the opening phase, 7 to 11, is over and the closing phase, from 18, has not begun.
  // The room's phase ended at 12. So one opening is missed, and the room is late.
  const at = `${DAY}T13:30:00`;
  const schedule = { APERTURA: { start: 7, end: 11 }, CHIUSURA: { start: 18, end: 23 } };
  const creato_il = new Date(`${DAY}T06:00`);
  for (const store of ['Bar', 'Osteria']) {
    await backstage.write(`anagrafica_locali/${store}`, { type: 'fisso', creato_il });
    await backstage.write(`anagrafica_locali/${store}/config/turni`, schedule);
  }
  await backstage.write('anagrafica_locali/Camera 1', { type: 'rooms' });
  await backstage.write('anagrafica_locali/Camera 1/config/turni', { HK_FERMATA: { start: 8, end: 12 } });
  // This phase is in the store's own records, but not in the group register yet.
  await backstage.write('anagrafica_locali/Osteria/checklist/1', {
    fase: 'APERTURA',
    timestamp: new Date(`${DAY}T09:00:00`),
  });
  // Both the reader and the manager must see the same picture. They differ only in what their
  // pages write. The list with one pattern also demands that there is exactly one card, so Osteria
  // must not appear.
  const seen = async (page: Page) => {
    await expect(page.locator('#park-kpi-phasestatus')).toHaveText('1 Rit.');
    await page.getByText('Stato Fasi (Operatività)').click();
    await expect(page.locator('#park-phases-grid article')).toHaveText([/Bar.*FASE APERTURA PERSA/s]);
    await page.locator('#kpi-phasestatus-box').click();
    await expect(dialogText(page)).toContainText('Camera 1: RASSETTO FERMATA');
    await expect(dialogText(page)).toContainText('Bar: APERTURA');
    await pressDialogButton(page);
  };

  await backstage.hire('reader@example.com', { role: 'lettore' });
  await seen(await visit('reader@example.com', { at }));
  // Checked after the page has shown the missed phase, so an empty register means that it was
  // noticed but not recorded.
  expect(await backstage.list('registri_haccp')).toEqual([]);

  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  // A colleague's page finds the same missed phase, but its write reaches the server later.
  const colleague = await visit('manager', { at });
  // Holds back the colleague's writes until `letGo` is called. Waiting for the first of them
  // ensures that this page has made its decision before the office records or justifies anything.
  const letGo = await holdRequests(colleague);
  const heldBack = colleague.waitForRequest(COMMITS);
  await colleague.getByRole('button', { name: 'VISTA GENERALE' }).click();
  await heldBack;

  const office = await visit('manager', { at });
  await office.getByRole('button', { name: 'VISTA GENERALE' }).click();
  await seen(office);
  // Both lists must hold exactly one record, so the phase is neither missing nor recorded twice,
  // in the group register and in the store's own records.
  const lost = expect.objectContaining({ fase: 'APERTURA', is_lost: true });
  await expect.poll(() => backstage.list('registri_haccp')).toEqual([lost]);
  expect(await backstage.list('anagrafica_locali/Bar/checklist')).toEqual([lost]);

  // The room's late phase is now done. The bar's missed phase is still reported until it is justified.
  const timestamp = new Date(at).getTime();
  // The record is from 13:30, after the phase ended at 12, and still counts as done.
  const room = { type: 'checklist', locale: 'Camera 1', fase: 'HK_FERMATA', timestamp };
  await backstage.write('registri_haccp/room', room);
  // The store that is chosen for the cleaning figures does not affect the phases.
  const cleaning = office.locator('#sa-mcs-dashboard-container');
  // Osteria has no cleaning tasks, so the zeros show that the choice has taken effect before the
  // refresh.
  await cleaning.locator('select').selectOption('Osteria');
  await expect(cleaning.locator('b')).toHaveText(['0', '0', '0']);
  await office.getByRole('button', { name: 'Aggiorna' }).click();
  // Until now the figure named only the late room, although the bar's phase was missed as well.
  // With the room done, the missed phase comes to the front.
  await expect(office.locator('#park-kpi-phasestatus')).toHaveText('1 Perse');
  await office.locator('#tab-registro').click();
  await office.locator('#list li', { hasText: 'APERTURA' }).getByRole('button', { name: 'Dettagli' }).click();
  // The justification is typed and signed in the register. Back in the control room, the phase no
  // longer counts.
  await dialogText(office).getByRole('textbox').fill('Chiuso per lavori');
  await dialogText(office).getByRole('button', { name: 'Firma' }).click();
  await pressDialogButton(office);
  await office.locator('#tab-parco').click();
  await expect(office.locator('#park-kpi-phasestatus')).toHaveText('OK');

  // The colleague's page now records the same phase as missed. This must not undo the justification.
  const arrived = colleague.waitForResponse(COMMITS);
  letGo();
  await arrived;
  // The bar's own list must hold this one record and nothing else. The register also has the
  // room's record, so there it is enough that the justified one is present.
  const justified = expect.objectContaining({ fase: 'APERTURA', giustificata: true });
  expect(await backstage.list('anagrafica_locali/Bar/checklist')).toEqual([justified]);
  expect(await backstage.list('registri_haccp')).toContainEqual(justified);
});

test("phases missed yesterday appear in the morning, even if the device's clock is wrong", async ({
  backstage,
  visit,
}) => {
  // Takes `active` out of the options and stores the rest as the store's modules. The closing
  // phase runs from 18 to 2, past midnight, so it ends on the day after it began.
  const open = async (store: string, { active = true, ...modules } = {}) => {
    const schedule = { APERTURA: { start: 7, end: 11, active }, CHIUSURA: { start: 18, end: 2, active } };
    const creato_il = new Date('2026-03-02T06:00');
    await backstage.write(`anagrafica_locali/${store}`, { type: 'fisso', features: modules, creato_il });
    await backstage.write(`anagrafica_locali/${store}/config/turni`, schedule);
  };
  await open('Bar');
  const timestamp = new Date('2026-03-02T08:00');
  // The opening is signed at 8:00, within its hours, which leaves the closing as the bar's only
  // open phase.
  await backstage.write('anagrafica_locali/Bar/checklist/1', { fase: 'APERTURA', timestamp });
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  // The device shows 7:30 but is 5 hours ahead, so it is really 2:30. By its own clock and its
  // distant time zone, the page would take the closing phase for long over.
  const page = await visit('manager', {
    at: '2026-03-03T07:30',
    wrongBy: 5 * 3_600_000,
    timezoneId: 'Asia/Bangkok',
  });
  await page.getByRole('button', { name: 'VISTA GENERALE' }).click();
  // In Rome it is 2:30, and the closing phase can still be signed.
  await expect(page.locator('#park-kpi-phasestatus')).toHaveText('1 Rit.');

  // Nobody worked in these three stores. Only Osteria has phases that can be missed.
  await open('Osteria');
  // The phases of Pizzeria are switched off, and Chiosco is marked as `pos_only`. Neither may
  // appear in the list below, although both have a schedule.
  await open('Pizzeria', { active: false });
  await open('Chiosco', { comande: true, pos_only: true } as object);
  // Less the error of 5 hours, it is 7:30 in the morning. Today's opening runs until 11 and is not
  // missed yet, so the three missed phases are those of yesterday.
  await page.clock.setFixedTime('2026-03-03T12:30');
  await page.getByRole('button', { name: 'Aggiorna' }).click();
  await expect(page.locator('#park-kpi-phasestatus')).toHaveText('3 Perse');
  // The pattern covers the whole text from start to end, so a further store or phase would fail
  // the test.
  await page.locator('#kpi-phasestatus-box').click();
  await expect(dialogText(page)).toHaveText(
    /^\s*❌ FASI PERSE IERI:\s*Bar: CHIUSURA\s*Osteria: APERTURA\s*Osteria: CHIUSURA\s*$/,
  );
  await pressDialogButton(page);
  // The time is one millisecond before midnight, the last moment of 2 March. The closing phase is
  // thus filed under the day it began, although it ran until 2:00 on the next.
  await expect
    .poll(async () => (await backstage.list('registri_haccp')).filter(({ locale }) => locale === 'Bar'))
    .toMatchObject([{ fase: 'CHIUSURA', is_lost: true, timestamp: +new Date('2026-03-03T00:00') - 1 }]);
});

test('missed phases are not recorded when a manager opens the workspace "Full management"', async ({
  backstage,
  visit,
}) => {
  // This store has a schedule and no signed phase, so there is something to miss. An empty
  // register at the end is therefore no accident.
  await backstage.write('anagrafica_locali/Osteria', { type: 'fisso' });
  await backstage.write('anagrafica_locali/Osteria/config/turni', {
    ...{ APERTURA: { start: 7, end: 11 }, TURNO: { active: false }, CHIUSURA: { start: 18, end: 22 } },
  });
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const page = await visit('manager', { at: '2026-03-24T09:00' });
  await page.getByRole('button', { name: 'GESTIONE TOTALE' }).click();
  await expect(page.getByRole('button', { name: 'Opzioni Store: Osteria' })).toBeVisible();
  // This workspace must not record missed phases. The control room would do so within this time.
  await page.waitForTimeout(2000);
  expect(await backstage.list('registri_haccp')).toEqual([]);
});

test('the control room shows a skipped room cleaning as late at 00:30, and as missed at 08:00', async ({
  backstage,
  visit,
}) => {
  const off = { active: false };
  // Each store also gets one alarm at 21:00 on the evening before, which shows below how long that
  // evening still counts as today.
  const open = (store: string, type: string, turni: Record<string, unknown>) =>
    Promise.all([
      backstage.write(`anagrafica_locali/${store}`, { type }),
      backstage.write(`anagrafica_locali/${store}/config/turni`, turni),
      backstage.write(`registri_haccp/${store}`, {
        ...{ type: 'temperature', locale: store, macchinario: 'Frigo', esito: '⚠️ FUORI RANGE' },
        timestamp: +new Date('2026-03-24T21:00'),
      }),
    ]);
  // With its phases switched off, this store adds nothing to the figure for phases. It is the one
  // in 1 / 1, because rooms are counted apart.
  await open('Pizzeria', 'fisso', { APERTURA: off, TURNO: off, CHIUSURA: off });
  // The cleaning may be done from 9 to 23. At 00:30 that is over, but it still counts as late and
  // not as missed.
  const housekeeping = { APERTURA: off, HK_PARTENZA: off, HK_FERMATA: { start: 9, end: 23 } };
  await open('Camera', 'rooms', housekeeping);
  // This room was cleaned after a departure: it needs no second cleaning that day.
  await backstage.write('anagrafica_locali/Suite', { type: 'rooms' });
  await backstage.write('anagrafica_locali/Suite/config/turni', housekeeping);
  const timestamp = new Date('2026-03-24T10:00');
  await backstage.write('anagrafica_locali/Suite/checklist/1', { fase: 'HK_PARTENZA', timestamp });
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const page = await visit('manager', { at: '2026-03-25T00:30' });
  // Half an hour after midnight, the alarms of the evening still count: one from Pizzeria and one
  // from Camera.
  await expect(page.locator('#badge-welcome-temp')).toHaveText('2');
  await page.getByRole('button', { name: 'VISTA GENERALE' }).click();
  await expect(page.locator('#park-kpi-phasestatus')).toHaveText('1 Rit.');
  await expect(page.locator('#park-kpi-active')).toHaveText('1 / 1');
  await expect(page.locator('#park-kpi-alarms')).toHaveText('2');

  // In the morning the new day has begun for all figures: the alarms and the active store of the
  // evening are gone, and the late cleaning has become a missed one.
  await page.clock.setFixedTime('2026-03-25T08:00');
  await page.getByRole('button', { name: 'Aggiorna' }).click();
  await expect(page.locator('#park-kpi-phasestatus')).toHaveText('1 Perse');
  await expect(page.locator('#park-kpi-active')).toHaveText('0 / 1');
  await expect(page.locator('#park-kpi-alarms')).toHaveText('0');
  // The missed phase is recorded on 25 March but carries the date of the day it belongs to, 24
  // March.
  await expect
    .poll(async () => (await backstage.list('registri_haccp')).filter(({ is_lost }) => is_lost))
    .toMatchObject([{ locale: 'Camera', fase: 'HK_FERMATA', data_str: '2026-03-24' }]);
});

test('if the clocks of device and server disagree, no future phase is recorded as missed', async ({
  backstage,
  visit,
}) => {
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso' });
  await backstage.write('anagrafica_locali/Bar/config/turni', {
    ...{ APERTURA: { start: 5, end: 7 }, TURNO: { active: false }, CHIUSURA: { start: 18, end: 23 } },
  });
  const timestamp = +new Date('2026-03-24T09:30');
  await backstage.write('registri_haccp/1', { type: 'temperature', locale: 'Bar', timestamp });
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  // The clocks are 86,400,000 ms apart, which is one day. One reads 10:00 on 24 March, the other
  // 10:00 on 25 March. The opening of the 24th, 5 to 7, is over by both. The closing, 18 to 23, is
  // over by only one of them, and must not be recorded.
  const page = await visit('manager', { at: '2026-03-24T10:00', wrongBy: -86_400_000 });
  await page.getByRole('button', { name: 'VISTA GENERALE' }).click();
  // A phase counts as missed only if it is over by both clocks, the device's and the server's.
  await expect
    .poll(async () => (await backstage.list('registri_haccp')).filter(({ is_lost }) => is_lost))
    .toMatchObject([{ fase: 'APERTURA', data_str: '2026-03-24' }]);
});

test('refreshing the control room reads only the records that have changed', async ({
  backstage,
  openOffice,
  server,
}) => {
  await server.stop();
  const log = await startCounting(server);
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso' });
  // Each reading has its own machine and is within its range, so the page starts with no alarm.
  // One of these records is changed later.
  const recorded = Array.from({ length: 300 }, (_, number): [string, Record<string, unknown>] => [
    `registri_haccp/${number}`,
    {
      type: 'temperature',
      locale: 'Bar',
      macchinario: `Frigo ${number}`,
      valore: 3,
      esito: '✅ CONFORME',
      timestamp: Date.now(),
    },
  ]);
  await backstage.writeMany(recorded);
  // Cleaning records can be large: they may contain photos.
  const task = { id: 'MCS_1', nome: 'Cappa', zona: 'Cucina', frequenza: 'giornaliera', creatoIl: 1 };
  await backstage.write('anagrafica_locali/Bar/config/pulizie', { tasks: [task] });
  // All 60 records belong to the same task, so the figure for finished cleaning tasks is 1, not
  // 60.
  const cleaned = { type: 'pulizia', taskId: 'MCS_1', locale: 'Bar', timestamp: Date.now() };
  await backstage.writeMany(
    Array.from({ length: 60 }, (_, number) => [`registri_haccp/c${number}`, cleaned]),
  );
  const page = await openOffice('VISTA GENERALE');
  const alarms = page.locator('#park-kpi-alarms');
  const refresh = () => page.getByRole('button', { name: 'Aggiorna' }).click();
  await expect(alarms).toHaveText('0');
  // The listeners start after some seconds without input.
  await log.after(() => page.waitForTimeout(8000));

  // Counts only the reads from here on, without those of opening the page and starting its
  // listeners. The write changes one field of an existing reading, which turns it into an alarm.
  const reads = await log.after(async () => {
    await backstage.write('registri_haccp/7', { esito: '⚠️ FUORI RANGE' });
    await refresh();
    await expect(alarms).toHaveText('1');
    await expect(page.locator('#sa-mcs-kpi-done')).toHaveText('1');
  });
  log.end();
  // There are 360 records in the register. Reading them again at a refresh would far exceed this
  // limit, while one changed record and a few other documents stay below it.
  expect(sumOf(reads)).toBeLessThan(50);
});

test('a record deleted just after it was read disappears from the control room', async ({
  backstage,
  openOffice,
}) => {
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso', creato_il: new Date() });
  // This waste record is the store's only record of today, so deleting it must take the store from
  // 1 / 1 to 0 / 1.
  const waste = { type: 'scarti', locale: 'Bar', macchinario: 'Latte', timestamp: Date.now() };
  await backstage.write('registri_haccp/1', waste);
  const page = await openOffice('VISTA GENERALE');
  const active = page.locator('#park-kpi-active');
  await expect(active).toHaveText('1 / 1');
  // At this moment, only the listener for the waste figures would notice that this waste record is deleted.
  await expect(page.locator('#park-kpi-scarti-items')).toBeVisible();
  await page.waitForTimeout(500);
  // A deleted record no longer turns up in a search for changed ones, so the page has to learn of
  // it in another way. The pause before gives the listener time to start, the one after lets the
  // news arrive.
  await backstage.remove('registri_haccp/1');
  await page.waitForTimeout(500);
  await page.getByRole('button', { name: 'Aggiorna' }).click();
  await expect(active).toHaveText('0 / 1');
});
