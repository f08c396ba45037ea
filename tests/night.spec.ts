/*
 * Plays whole nights on pages whose clock the test sets, and checks to which working day the
 * application assigns what happens around midnight. workIn prepares the store's records and opens
 * a page at a given moment; setFixedTime then moves that page on, and a click on a tab brings up
 * the screen for the new time. sign and measure carry out a phase or a reading as staff would. The
 * results are read from the screen, through backstage or from the printed report. The moments are
 * local times, because their text names no time zone.
 */
import type { Page } from '@playwright/test';
import { ACCOUNTS } from './accounts';
import { expect, STORE, test } from './fixture';
import { dialogText, press, pressDialogButton, sendOrder } from './steps';

// Stores that work after midnight, also in the night of a clock change.

const at = (moment: string) => new Date(`2026-${moment}`);
const question = (text: string) => ({ text, type: 'standard' });

/**
 * The closing runs from 23 to 2: an end smaller than the start falls on the next day. In the first
 * test this is the night to 29 March 2026, when Central European clocks jump from 2 to 3.
 */
const RECORDS = {
  'config/turni': { APERTURA: { start: 17, end: 19 }, CHIUSURA: { start: 23, end: 2 } },
  'config/checklist': {
    APERTURA: [question('Forno acceso')],
    CHIUSURA: [question('Gas chiuso'), { text: 'Freddo', type: 'temp_control' }],
  },
  'macchinari/1': { name: 'Cella', min: 0, max: 4, photoRule: 'NONE' },
  'macchinari/2': { name: 'Vetrina', min: 0, max: 4, photoRule: 'NONE' },
};

/**
 * Answers a single question, so readings that the phase also demands must have been taken before.
 * The wait for the heading ensures that the phase is completed before the caller moves the clock.
 */
async function sign(page: Page, phase: string, check: string) {
  await press(page, `AVVIA ${phase}`);
  await page.getByRole('group', { name: check }).getByRole('button', { name: 'SI' }).click();
  await page.locator('#btn-save-workflow').click();
  await expect(page.locator('#phase-card-container h2')).toHaveText(`✅ ${phase} COMPLETATA`);
}

/**
 * Needs an open phase, because the machine is looked up in its list. The value 3 lies within the
 * limits of 0 to 4 that the machines in these tests have.
 */
async function measure(page: Page, machine: string) {
  const row = page.locator('#workflow-list .machine', { hasText: machine });
  await row.getByRole('button', { name: 'Misura' }).click();
  await page.locator('#res-temp-input').fill('3');
  await page.locator('#btn-save-haccp').click();
  await expect(row).toContainText('3°C');
}

test('the report shows a closing signed after midnight as completed, and a missed one as missed', async ({
  backstage,
  visit,
  workIn,
}) => {
  test.slow();
  const page = await workIn(['macchinari'], RECORDS, { at: at('03-28T17:30') });
  await backstage.write(STORE, { creato_il: at('03-28T10:00') });
  const closing = page.locator('#status-chiusura');
  const goHomeAt = async (moment: string) => {
    await page.clock.setFixedTime(at(moment));
    await page.locator('#tab-dashboard').click();
  };
  await sign(page, 'APERTURA', 'Forno acceso');
  await expect(closing).toHaveText('In Attesa');

  await goHomeAt('03-28T23:50');
  await press(page, 'AVVIA CHIUSURA');
  await measure(page, 'Cella');
  await goHomeAt('03-29T00:40');
  await expect(closing).toHaveText('DA FARE');
  await press(page, 'AVVIA CHIUSURA');
  // A reading taken before midnight still counts for the closing that is signed after midnight.
  await expect(page.locator('#workflow-list .machine', { hasText: 'Cella' })).toContainText('3°C');
  await measure(page, 'Vetrina');
  await goHomeAt('03-29T00:45');
  await sign(page, 'CHIUSURA', 'Gas chiuso');
  await expect(closing).toHaveText('COMPLETATO');
  await page.locator('#tab-registro').click();
  await page.locator('#btn-reg-check').click();
  // The signature counts for the closing of the 28th but was given on the 29th. The register must
  // list it by the moment of signing, in both periods.
  for (const period of ['Oggi', '7gg']) {
    await page.locator('#local-reg-controls').getByRole('button', { name: period }).click();
    await expect(page.locator('#checklist-records li', { hasText: 'CHIUSURA' })).toContainText(
      '29/3/2026, 00:45',
    );
  }

  await goHomeAt('03-29T17:10');
  // The signature of 00:45 has the same date as this evening but belongs to the night before, so
  // the status must not still read COMPLETATO.
  await expect(closing).toHaveText('In Attesa');
  await sign(page, 'APERTURA', 'Forno acceso');
  // The page is closed only after backstage has counted five records, so that nothing is still on
  // its way from the device.
  await expect.poll(async () => (await backstage.list('registri_haccp')).length).toBe(5);
  await page.close();

  // Sunday's closing was missed.
  await workIn(['macchinari'], RECORDS, { at: at('03-30T17:00') });
  // Builds texts such as 'CHIUSURA 2026-03-29' from the lost records; the empty array makes
  // flatMap drop the others. The date is that of the evening on which the closing began. The exact
  // comparison also proves that the closing of the 28th, signed after midnight, does not count as
  // missed.
  const missed = async () =>
    (await backstage.list('registri_haccp')).flatMap(({ is_lost, fase, data_str }) =>
      is_lost ? `${fase} ${data_str}` : [],
    );
  await expect.poll(missed).toEqual(['CHIUSURA 2026-03-29']);

  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const office = await visit('manager', { at: at('03-30T17:30') });
  await press(office, 'VISTA GENERALE');
  // This replacement opens no print dialog and just leaves a mark. The test waits for the mark
  // because allInnerTexts reads the rows without waiting.
  await office.evaluate(() => {
    window.print = () => document.getElementById('print-content')!.setAttribute('data-printed', '');
  });
  await office.locator('#tab-report').click();
  await office.locator('#sa-print-start').fill('2026-03-28');
  await office.locator('#sa-print-end').fill('2026-03-29');
  await press(office, 'Crea PDF');
  const paper = office.locator('#print-content');
  await expect(paper).toHaveAttribute('data-printed');
  await office.emulateMedia({ media: 'print' });
  const rows = await paper.locator('tr', { hasText: /APERTURA|CHIUSURA/ }).allInnerTexts();
  // The dots match any separator, as in 28/3/2026. '2.2 Macchine' confirms that the readings of
  // 23:50 and 00:40 both count for the closing. The missed closing was not signed and is listed at
  // 23:59 of its day.
  expect(rows.map((row) => row.replace(/\s+/g, ' '))).toEqual([
    expect.stringMatching(/^28.3.2026 17:30 .* APERTURA .* COMPLETATO anna/),
    expect.stringMatching(/^29.3.2026 00:45 .* CHIUSURA .* 2.2 Macchine COMPLETATO anna/),
    expect.stringMatching(/^29.3.2026 17:10 .* APERTURA .* COMPLETATO anna/),
    expect.stringMatching(/^29.3.2026 23:59 .* CHIUSURA .* PERSA/),
  ]);
});

test('a store that closes at 02:00 and opens at 03:00 signs each phase for its own day', async ({
  backstage,
  workIn,
}) => {
  test.slow();
  // One hour separates the end of the closing at 2 from the opening at 3, and both fall on the
  // same date. The closing still belongs to the day before, the opening to the new day.
  const records = {
    'config/turni': { APERTURA: { start: 3, end: 6 }, CHIUSURA: { start: 18, end: 2 } },
    'config/checklist': {
      APERTURA: [question('Forno acceso')],
      CHIUSURA: [question('Gas chiuso'), { text: 'Freddo', type: 'temp_control' }],
    },
    'config/prodotti': {
      APERTURA: { random: false, items: [{ isCategory: false, name: 'Panna', code: 'P' }] },
    },
    'macchinari/1': { name: 'Cella', min: 0, max: 4, photoRule: 'NONE' },
  };
  const modules = ['macchinari', 'prodotti'];
  const page = await workIn(modules, records, { at: at('03-24T04:30') });
  const given = page.locator('#workflow-list [aria-pressed="true"]');
  const lot = page.locator('#workflow-list').getByLabel('Lotto');
  const confirm = page.locator('#btn-save-workflow');
  const say = (check: string) =>
    page.getByRole('group', { name: check }).getByRole('button', { name: 'SI' }).click();

  // Each morning's phase starts empty, even if yesterday's was abandoned or is still open.
  await press(page, 'AVVIA APERTURA');
  await say('Forno acceso');
  await lot.fill('L-MARTEDI');
  await page.clock.setFixedTime(at('03-25T03:10'));
  await page.locator('#tab-dashboard').click();
  await press(page, 'AVVIA APERTURA');
  await expect(lot).toHaveValue('');
  await expect(given).toHaveCount(0);
  await say('Forno acceso');
  await lot.fill('L-MERCOLEDI');
  // Here the form stays open overnight, without a visit to the home screen. Confirming must not
  // sign Wednesday's answers for Thursday, so a message appears and the form is emptied.
  await page.clock.setFixedTime(at('03-26T03:10'));
  await confirm.click();
  await expect(dialogText(page)).toContainText('aperta da ieri');
  await pressDialogButton(page);
  await expect(lot).toHaveValue('');
  await expect(given).toHaveCount(0);

  // A closing that is already open can be finished, though another tablet has recorded it as missed.
  await page.clock.setFixedTime(at('03-26T03:50'));
  await page.locator('#tab-dashboard').click();
  await page.locator('#status-chiusura').click();
  await say('Gas chiuso');
  const closings = async () =>
    (await backstage.list('registri_haccp'))
      .filter(({ fase, data_str }) => fase === 'CHIUSURA' && data_str === '2026-03-25')
      .map(({ esito, firmato_il }) => `${esito} ${firmato_il}`);
  // This second page plays the other tablet. It opens at 04:01, one minute before the first page
  // signs, so the missed record exists before the late signature arrives. That record has no
  // firmato_il, hence 'PERSA undefined'.
  await workIn(modules, records, { at: at('03-26T04:01') });
  await expect.poll(closings).toEqual(['PERSA undefined']);
  await page.clock.setFixedTime(at('03-26T04:02'));
  await measure(page, 'Cella');
  await confirm.click();
  await expect.poll(closings).toContain(`RITARDO ${+at('03-26T04:02')}`);

  // An early closing is not offered while the new day's opening is still due.
  await expect(page.locator('#status-chiusura')).toHaveText('In Attesa');
  const early = page.getByRole('button', { name: 'Forza Chiusura Anticipata' });
  await expect(early).toBeHidden();
  await press(page, 'AVVIA APERTURA');
  await say('Forno acceso');
  await lot.fill('L-GIOVEDI');
  await page.locator('#workflow-list').getByLabel('Scadenza').fill('2026-04-01');
  await confirm.click();
  await expect(page.locator('#status-apertura')).toHaveText('COMPLETATO');
  await expect(early).toBeVisible();
});

test('before and after midnight, a food truck sees the bookings and orders of the same night', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(
    ['comande'],
    {
      'config/comande_sale': { sale: [{ nome: 'Piazza', tavoli: ['1', '2'] }] },
      'config/comande_menu': {
        menu: [{ nome: 'Panini', prodotti: [{ id_catalogo: 'panino', nome: 'Panino', prezzo: 7 }] }],
      },
    },
    { type: 'mobile', at: at('12-31T23:40') },
  );
  await page.locator('#tab-comande').click();
  const table = page.locator('.table-tile').first();
  await press(page, 'PRENOTAZIONI');
  await press(page, 'Tutte le Date');
  await page.getByLabel('Nome Prenotazione').fill('Verdi');
  await page.locator('#reservation-time').fill('00:30');
  await page.getByLabel('Tavolo (Opzionale)').selectOption('Tavolo 1');
  await press(page, 'Salva Prenotazione');
  await expect(page.locator('#reservation-list')).toContainText('Verdi');
  // Changing the time of a reservation can also change its date. After each save, the form shows today's date again.
  for (const time of ['23:50', '00:30']) {
    // Entered late on 31 December, 00:30 means the coming night and moves the booking to 1
    // January, while 23:50 puts it back on the 31st.
    await expect(page.locator('#reservation-day')).toHaveValue('2026-12-31');
    await page.getByTitle('Modifica Dati').click();
    await page.locator('#reservation-time').fill(time);
    await press(page, 'Aggiorna Prenotazione');
    await expect(page.locator('#reservation-list')).toContainText(time);
  }
  await expect(page.locator('#reservation-day')).toHaveValue('2026-12-31');
  // On 31 December, 1 January typed without a year means tomorrow, not last 1 January.
  await page.locator('#reservation-day').focus();
  await page.keyboard.type('0101');
  await page.locator('#reservation-name').focus();
  await expect(page.locator('#reservation-day')).toHaveValue('2027-01-01');
  // If the user types a year as well, it is kept.
  await page.locator('#reservation-day').focus();
  await page.keyboard.type('12312027');
  await page.locator('#reservation-name').focus();
  await expect(page.locator('#reservation-day')).toHaveValue('2027-12-31');
  // A year with one digit is rejected, and the field is empty.
  await page.locator('#reservation-day').focus();
  await page.keyboard.type('12317');
  await page.locator('#reservation-name').focus();
  await expect(page.locator('#reservation-day')).toHaveValue('');
  await page.keyboard.press('Escape');

  await page.locator('#tab-comande-asporto').click();
  await press(page, 'NUOVO ORDINE');
  await page.locator('#asporto-nome').fill('Ada');
  await page.locator('#asporto-dati [name="orario_ritiro"]').fill('00:20');
  await press(page, 'Procedi al Menu');
  await page.locator('#comanda-piatti').getByRole('button', { name: 'Panino' }).click();
  await sendOrder(page);
  const ada = page.locator('.takeaway-card', { hasText: 'Ada' });
  for (const time of ['23:50', '00:20']) {
    await ada.getByTitle('Modifica Dati Cliente').click();
    await page.locator('#asporto-dati [name="orario_ritiro"]').fill(time);
    await press(page, 'Salva Modifiche');
    await expect(ada).toContainText(time);
  }

  await backstage.write(`${STORE}/prenotazioni_tavoli/late`, {
    ...{ nome_cliente: 'Bianchi', coperti: 2, tavolo_assegnato: 'Piazza|2' },
    ...{ data_prenotazione: '2026-12-31', ora_prenotazione: '23:45' },
  });
  // At ten past midnight, Verdi's booking is 20 minutes ahead and must show on the first table.
  // Bianchi's, at 23:45, is 25 minutes past and must not show on the second.
  await page.clock.setFixedTime('2027-01-01T00:10');
  await page.locator('#tab-comande-sala').click();
  await expect(table).toContainText('00:30 - Verdi');
  await expect(page.locator('.table-tile').last()).not.toContainText('Bianchi');
  await page.locator('#tab-comande-asporto').click();
  await expect(ada).toBeVisible();
});

test('a food truck ends its trip after midnight, and starts a new one in the evening', async ({ workIn }) => {
  const page = await workIn(
    ['macchinari'],
    {
      'config/turni': { INIZIO_CORSA: { start: 0, end: 23 }, FINE_CORSA: { start: 0, end: 23 } },
      'config/checklist': {
        INIZIO_CORSA: [{ text: 'Freddo', type: 'temp_control' }],
        FINE_CORSA: [{ text: 'Freddo', type: 'temp_control' }],
      },
      'macchinari/1': { name: 'Cella', min: 0, max: 4, photoRule: 'NONE' },
      'checklist/1': { fase: 'INIZIO_CORSA', timestamp: at('03-24T17:30') },
    },
    { type: 'mobile', at: at('03-25T00:25') },
  );
  // Finds the card's main button by leaving out quiet and disabled ones. toHaveText needs exactly
  // one match, so the checks also prove that one step at a time is offered.
  const nextStep = page.locator('#phase-card-container .btn:not(.btn-quiet):enabled');
  // The trip began at 17:30 on the previous date and is still running at 00:25. Both phases are
  // allowed from 0 to 23, so the hour cannot decide; the recorded start makes the end the next
  // step.
  await expect(nextStep).toHaveText('🛑 Esegui Fine Corsa');
  await nextStep.click();
  await measure(page, 'Cella');
  await page.locator('#btn-save-workflow').click();
  await expect(page.getByRole('button', { name: 'Fine Corsa Completato' })).toBeDisabled();

  // The last trip ended on this same date, shortly after midnight, yet the evening must offer a
  // new start instead of treating the day as finished.
  await page.clock.setFixedTime(at('03-25T17:00'));
  await page.locator('#tab-dashboard').click();
  await expect(nextStep).toHaveText('🏁 Avvia Inizio Corsa');
  await nextStep.click();
  // Readings since midnight count for the new day.
  await expect(page.locator('#workflow-list .machine')).toContainText('3°C');
  await page.locator('#btn-save-workflow').click();
  await expect(nextStep).toHaveText('🛑 Esegui Fine Corsa');
});
