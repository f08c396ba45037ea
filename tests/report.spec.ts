/*
 * Drives the report screen and the archiving of finished months in a real browser, against data
 * written through `backstage`. One table pairs each stored record with the text expected on paper,
 * so it serves both as the data and as the check. `furnish` stores that table together with the
 * machines, gas stock and ticket its texts depend on. A printout is read in a fixed order:
 * `watchPrinter` replaces the print function of the loaded page, a click creates the report, and
 * `printed` waits for it, reads it and clears it for the next one. The archiving tests open the
 * page at chosen moments and compare the list of months due with what is stored.
 */
import type { Page } from '@playwright/test';
import { ACCOUNTS } from './accounts';
import type { Backstage } from './backstage';
import { expect, test } from './fixture';
import { dialogText, pressDialogButton } from './steps';

// Printed reports for inspectors, and the months that have to be archived.

const MARCH = new Date(2026, 2, 24, 9, 15).getTime();

/** Records, each with its kind of report, and the text that this report prints for it. */
const RECORDS: [choice: string, printed: RegExp, fields: Record<string, unknown>][] = [
  [
    'spa',
    /Vasca 28°C \(26°\/30°\) 0 \(0.7\/1.5\) - 7.2 .*VALORI FUORI RANGE/,
    {
      type: 'temperature',
      macchinario: 'Vasca',
      valore: 28,
      cloro: 0,
      ph: 7.2,
      esito: '⚠️ VALORI FUORI RANGE',
    },
  ],
  [
    'temperature',
    /Frigo Bar 0° \/ 4° 9.5°C \(FORZATO MANUALE\) ⚠️ FUORI RANGE/,
    { type: 'temperature', macchinario: 'Frigo Bar', valore: 9.5, is_edited: true, esito: '⚠️ FUORI RANGE' },
  ],
  [
    'temperature',
    /Frigo Sala 0° \/ 4° 3°C ✅ CONFORME/,
    { type: 'temperature', macchinario: 'Frigo Sala', valore: 3, url_immagine: null, esito: '✅ CONFORME' },
  ],
  [
    'temperature',
    /Frigo Cella 0° \/ 4° 2°C \(AUTO \/ FOTO\) ✅ CONFORME/,
    {
      type: 'temperature',
      macchinario: 'Frigo Cella',
      valore: 2,
      url_immagine: 'https://example.com/2.jpg',
      esito: '✅ CONFORME',
    },
  ],
  [
    'temperature',
    /Fryer 1 Max 25% 29% TPM ⛔ SCARTO/,
    { type: 'temperature', macchinario: 'Fryer 1', valore: 29, esito: '⛔ SCARTO' },
  ],
  [
    'temperature',
    /Friggitrice andata - 12% TPM ✅ CONFORME/,
    { type: 'temperature', macchinario: 'Friggitrice andata', valore: 12, esito: '✅ CONFORME' },
  ],
  [
    'temperature',
    /CICLI TERMICI.*Forno Arrosto Umido \(Sonda\) 4°C 90' 75°C/,
    {
      type: 'temperature',
      macchinario: 'Forno',
      valore: 75,
      temp_iniziale: 4,
      minuti_ciclo: 90,
      prodotto_lavorato: 'Arrosto',
      tipo_ciclo: 'Umido',
      sonda_cuore: true,
      esito: '✅ CICLO CONFORME',
    },
  ],
  [
    'rooms',
    /CAMBIO BIANCHERIA \(Partenza\) ✅ Letto 📦 Acqua \(Rimanenti: 1\/2\) \[L: L1 - S: 2026-05-01\]/,
    {
      type: 'checklist',
      locale: 'Camera 1',
      fase: 'HK_PARTENZA',
      esito: 'COMPLETED',
      dati: [
        { task: 'Letto', esito: 1, tipo: 'check' },
        {
          task: 'Acqua',
          esito: 1,
          tipo: 'prodotto',
          valore: 'Rimanenti: 1/2',
          lotti: [{ lotto: 'L1', scadenza: '2026-05-01' }],
        },
      ],
    },
  ],
  [
    'checklist',
    /APERTURA ✅ Luci ❌ Pavimento \(Nota: bagnato\) .*Note: Tutto <b>bene<\/b> ANOMALIE luca/,
    {
      type: 'checklist',
      operatore: null,
      esecutore: 'luca',
      fase: 'APERTURA',
      esito: 'COMPLETED',
      note: 'Tutto <b>bene</b>',
      dati: [
        { task: 'Luci', esito: 1, tipo: 'check' },
        { task: 'Pavimento', esito: 0, tipo: 'check', valore: 'bagnato' },
        { task: 'Rilevazione Parametri', esito: 1, tipo: 'macchinari', valore: '3/3 Macchine' },
      ],
    },
  ],
  [
    'buffet',
    /Cornetti Temp. Uscita: 65°C SMALTITO/,
    { type: 'buffet', prodotto: 'Cornetti', dettagli: 'Temp. Uscita: 65°C', esito: 'SMALTITO (Food Waste)' },
  ],
  [
    'merci',
    /Rossi DDT: 12 Imballo: OK Pesce \(0°\) L:L7 \(!\) G:-18° F:3° NO Reso: MERCE NON ACCETTATA/,
    {
      type: 'merci',
      fornitore: 'Rossi',
      ddt: '12',
      esito: 'NON CONFORME / ATTENZIONE',
      controlli_visivi: [{ name: 'Imballo', checked: true }],
      info_mezzo: { controllato: true, temp_gelo: -18, temp_fresco: 3 },
      prodotti: [{ typeName: 'Pesce', temp: 0, lotto: 'L7', compliant: false }],
      gestione_reso: { azione: 'MERCE NON ACCETTATA', motivazione: 'Caldo', segnalato_fornitore: true },
    },
  ],
  [
    'lavanderia',
    /SPORCO IN LAVANDERIA 4 pz.*Da: Camera 1 A: Hub SPORCO INVIATO • Lenzuola: 4/,
    {
      type: 'lavanderia',
      mittente: 'Camera 1',
      destinatario: 'Hub',
      valore: 4,
      esito: 'SPORCO INVIATO',
      dettaglio_capi: [{ nome: 'Lenzuola', quantita: 4 }],
    },
  ],
  [
    'legionella',
    /NON CONFORME \(Rischio Legionella\) Impianto Idrico Acqua calda 41°C/,
    {
      type: 'legionella',
      macchinario: 'Impianto Idrico',
      esito: '🚨 NON CONFORME (Rischio Legionella)',
      azione: 'Acqua calda 41°C',
    },
  ],
  [
    'gas',
    /CO2 Bombole Mobili a Rendere 1 Pz 1 Pz 3 Pz • PIENO Lot: A7.*Spina 1 Uso Gas CONFORME/,
    { type: 'gas', macchinario: 'Spina 1', esito: 'COMPLETED', azione: 'Uso Gas' },
  ],
  [
    'smaltimento_olio',
    /RITIRO ESTERNO \(FIR\) Ritirati 50 litri/,
    { type: 'smaltimento_olio', esito: 'RITIRO ESTERNO (FIR)', azione: 'Ritirati 50 litri' },
  ],
  [
    'scarti',
    /Latte SCARTO: 3 l.*IMPATTO ECONOMICO TOTALE DEL PERIERE: € 4.35/,
    {
      type: 'scarti',
      macchinario: 'Latte',
      esito: 'NON CONFORME',
      azione: 'SCARTO: 3 l - Danno: € 4.35 - Causale: Altro (Note: N/A)',
    },
  ],
  [
    'pulizia',
    /Cucina Cappa NON ESEGUITO \(MANCATO\) NO/,
    { type: 'pulizia', taskNome: 'Cappa', zona: 'Cucina', esito: 'NON ESEGUITO (MANCATO)' },
  ],
  [
    'pulizia',
    /Cucina Forno COMPLETATO \(IN RITARDO\) NO/,
    { type: 'pulizia', taskNome: 'Forno', zona: 'Cucina', esito: 'COMPLETATO (IN RITARDO)' },
  ],
  [
    'tampone',
    /05\/03\/2026 .*Banco Listeria NON CONFORME ⚠️ Azione Correttiva applicata: Sanificato/,
    {
      type: 'tampone',
      data_prelievo: '2026-03-05',
      punto_prelievo: 'Banco',
      tipo_analisi: 'Listeria',
      esito: 'NON CONFORME',
      azione_correttiva: 'Sanificato',
    },
  ],
];

/**
 * Stores everything the patterns in RECORDS rely on, so a change here can break a pattern there.
 * "Fryer 1" gets its "Max 25%" through `nomi_precedenti` of the machine now called "Fritti sala",
 * while "Friggitrice andata" matches no machine here and prints a dash instead of a limit. The gas
 * line "1 Pz 1 Pz 3 Pz" comes from one full bottle, one in use and three empty ones.
 */
async function furnish(backstage: Backstage) {
  const store = 'anagrafica_locali/Trattoria';
  // Uses the machine's name as its document ID too. The fryers are written by hand below because
  // there the ID, the present name and the former name all differ.
  const machine = (name: string, type: string, min: number, max: number) =>
    backstage.write(`${store}/macchinari/${name}`, { name, type, min, max });
  // The documents are written at the same time, so none of them may rely on another being there
  // already. The records get timestamps one minute apart, from 9:15 on 24 March for place 0 to
  // 9:33 for place 18. Each record's own fields are spread last and therefore win: the room record
  // replaces the store with "Camera 1", and the opening checklist replaces the operator with null,
  // which is why "luca" is printed from `esecutore`.
  await Promise.all([
    backstage.write(store, { type: 'fisso', creato_il: new Date(), indirizzo: 'Via Roma 1' }),
    backstage.write('anagrafica_locali/Camera 1', { type: 'rooms', creato_il: new Date() }),
    machine('Vasca', 'spa', 26, 30),
    // This fridge later became a freezer. Its old readings are printed with the old limits.
    backstage.write(`${store}/macchinari/Frigo`, {
      ...{ name: 'Frigo', type: 'freddo', min: -25, max: -18, deleted: true },
      limiti_precedenti: [{ min: 0, max: 4, fino_a: MARCH + 86_400_000 }],
    }),
    machine('Forno', 'caldo', 0, 75),
    backstage.write(`${store}/macchinari/fritti`, {
      name: 'Fritti sala',
      nomi_precedenti: ['Fryer 1'],
      type: 'olio',
      max: 25,
    }),
    backstage.write(`${store}/gas_config/giacenze`, { CO2: { pieni: [{ lotto: 'A7' }], vuoti: 3 } }),
    backstage.write(`${store}/gas_config/in_uso`, { 'Spina 1': { tipo_gas: 'CO2', lotto: 'B1' } }),
    backstage.write('configurazione/azienda', { ragione_sociale: 'Gusto Srl', piva: '0123' }),
    backstage.write('system_control/config', {
      lavanderia_globale: { main_hub: 'Hub', destinations: ['Sole'], items: [] },
    }),
    backstage.write('ticket_nc/1', {
      locale: 'Trattoria',
      macchinario: 'Frigo Bar',
      stato_ticket: 'APERTO 🔴',
      stato_rilevamento: '⚠️ FUORI RANGE',
      azione_immediata: null,
      operatore_apertura: 'anna@example.com',
      timestamp_apertura: MARCH,
      timestamp_ultimo_agg: MARCH,
    }),
    backstage.writeMany(
      RECORDS.map(([, , fields], place) => [
        `registri_haccp/${place}`,
        { locale: 'Trattoria', operatore: 'anna', timestamp: MARCH + place * 60_000, ...fields },
      ]),
    ),
  ]);
}

/**
 * Holds text only while a report is being printed. That makes it empty between two reports, which
 * `printed` relies on.
 */
const paper = (page: Page) => page.locator('#print-content');

/** Replaces the print dialog, so that the test decides when it closes. */
const watchPrinter = (page: Page) =>
  page.evaluate(() => {
    // The replacement returns at once and leaves a mark on the element, which a test can wait for.
    // It belongs to the loaded document, so a reload discards it and `watchPrinter` has to run
    // again.
    window.print = () => document.getElementById('print-content')!.setAttribute('data-printed', '');
  });

/** Returns the printed text, and closes the print dialog. */
async function printed(page: Page): Promise<string> {
  // The mark appears only when the page calls `window.print`, so the text is not read from a
  // half-built report.
  await expect(paper(page)).toHaveAttribute('data-printed');
  // `innerText` returns only text that is rendered, so the styles for print must apply while it is
  // read. They are switched off again straight afterwards, because the test goes on using the
  // screen.
  await page.emulateMedia({ media: 'print' });
  const words = await paper(page).innerText();
  await page.emulateMedia({ media: null });
  // Without this, the mark of this report would satisfy the wait for the next one, and the old
  // text could be read again.
  await page.evaluate(() => document.getElementById('print-content')!.removeAttribute('data-printed'));
  // The page empties the paper once the user is active again after printing. Shift provides that
  // activity without typing or triggering a button.
  await page.keyboard.press('Shift');
  await expect(paper(page)).toBeEmpty();
  // Line breaks and table gaps become single spaces, so the patterns can be written as one line of
  // words.
  return words.replace(/\s+/g, ' ');
}

// Prints everything once to check completeness, then each kind alone to check separation. Both
// rely on the patterns in RECORDS being specific enough to match only their own record.
test('each kind of report contains its own records and no others', async ({ backstage, openOffice }) => {
  await furnish(backstage);
  const page = await openOffice('VISTA GENERALE');
  await watchPrinter(page);
  await page.locator('#tab-report').click();
  // The period covers the whole month, while the records all carry a timestamp on the 24th.
  await page.locator('#sa-print-start').fill('2026-03-01');
  await page.locator('#sa-print-end').fill('2026-03-31');
  const create = page.getByRole('button', { name: 'Crea PDF' });

  // First print one document with everything, then each kind of report alone.
  await create.click();
  await expect(paper(page)).toHaveAttribute('data-printed');
  // Checked before `printed` runs, while the report is still on the page.
  await expect(page).toHaveTitle(
    "REGISTRO GENERALE · GLOBALE (TUTTA L'AZIENDA) · DAL 01-03-2026 AL 31-03-2026",
  );
  const whole = await printed(page);
  expect(whole).toMatch(/^REGISTRO GENERALE DAL 01\/03\/2026 AL 31\/03\/2026 GUSTO SRL/);
  for (const [, words] of RECORDS) expect(whole).toMatch(words);
  expect(whole).toMatch(/Frigo Bar FUORI RANGE.*Op: anna.*NON ANCORA PRESO IN CARICO.*Visto Supervisore/);
  // Several records share a kind, for example six of "temperature", so the 19 records yield 13
  // choices.
  const choices = new Set(RECORDS.map(([choice]) => choice));
  for (const choice of choices) {
    await page.locator(`#lbl-print-${choice}`).click();
    await create.click();
    const part = await printed(page);
    // Collects the kind of each record whose pattern occurs in this printout. For "temperature"
    // that gives the same word up to six times, which the set reduces to one. A record of another
    // kind would add a second member, and a printout without any record of its own would leave the
    // set empty. That no record is lost was already checked on the whole document.
    const alone = RECORDS.filter(([, words]) => words.test(part)).map(([one]) => one);
    expect(new Set(alone)).toEqual(new Set([choice]));
  }
  // Tickets are stored in a collection of their own and have no entry in RECORDS, so the loop does
  // not reach them.
  await page.locator('#lbl-print-ticket').click();
  await create.click();
  expect(await printed(page)).toMatch(/^REPORT STORICO NON CONFORMITÀ.*Trattoria APERTO Frigo Bar/);

  // A report of one store has its address, but no column for the store. Without records, nothing is printed.
  await page.locator('#lbl-print-pulizia').click();
  await page.locator('#print-sa-locale').selectOption('Trattoria');
  await create.click();
  expect(await printed(page)).toMatch(/Locale: TRATTORIA Sede Operativa: Via Roma 1 .* DATA \/ ORA ZONA/);
  // The only record of this store is a room checklist, so a cleaning report finds nothing here.
  await page.locator('#print-sa-locale').selectOption('Camera 1');
  await create.click();
  await expect(dialogText(page)).toHaveText('Nessun dato o ticket trovato per i criteri selezionati.');
  await pressDialogButton(page);

  // A search for the number on a printed report finds the report in the history.
  await page.getByRole('button', { name: 'Reset' }).click();
  const traces = page.locator('#sa-history-list li');
  // Thirteen single kinds plus three more: the whole document, the tickets and the cleaning report
  // of Trattoria. That makes 16. The attempt for Camera 1 printed nothing and must not leave an
  // entry.
  await expect(traces).toHaveCount(choices.size + 3);
  // The newest entry comes first, so this is the cleaning report of one store, the last one
  // printed. The `s` flag lets the dot run across line breaks between the parts of the entry.
  await expect(traces.first()).toContainText(/SA-\w{8}\s*PULIZIA • Trattoria.*👤 manager@/s);
  const number = /ID: (SA-\w{8})/.exec(whole)![1]!;
  // Lower case and surrounding spaces imitate careless typing, and the search has to find the
  // report all the same.
  await page.locator('#search-report-id').fill(` ${number.toLowerCase()} `);
  await page.keyboard.press('Enter');
  await expect(traces).toHaveText([/ALL • GLOBALE/]);
  // The start that all numbers share must not count as a match for every report.
  await page.locator('#search-report-id').fill('SA-');
  await page.keyboard.press('Enter');
  await expect(page.locator('#sa-history-list')).toHaveText('Nessun report trovato.');
});

// Guards against a report or a figure that only works with small amounts of data. 1100 photos of
// 100,000 characters each come to about 110 million characters.
test('the cleaning figures and the report still load with many large photos', async ({
  backstage,
  openOffice,
}) => {
  const count = 1100;
  // Three days back, so the records belong neither to today nor to a fixed date that would grow
  // old.
  const lately = new Date(Date.now() - 3 * 86_400_000);
  const foto = `data:image/jpeg;base64,${'A'.repeat(100_000)}`;
  const cleaned = {
    type: 'pulizia',
    taskId: 'MCS_1',
    locale: 'Trattoria',
    zona: 'Cucina',
    timestamp: +lately,
    foto,
  };
  await backstage.write('anagrafica_locali/Trattoria', { type: 'fisso', creato_il: new Date() });
  const task = { id: 'MCS_1', nome: 'Cappa', zona: 'Cucina', frequenza: 'giornaliera', creatoIl: 1 };
  await backstage.write('anagrafica_locali/Trattoria/config/pulizie', { tasks: [task] });
  await backstage.writeMany(
    Array.from({ length: count }, (_, place) => [
      `registri_haccp/${place}`,
      { ...cleaned, taskNome: `Cappa ${place}.` },
    ]),
  );
  const page = await openOffice('VISTA GENERALE');
  // The figure has to appear although the store's cleaning records carry all those photos.
  await expect(page.locator('#sa-mcs-kpi-today')).toHaveText('1');
  await watchPrinter(page);
  // The Swedish format is year-month-day, as a date field requires. It uses local time, whereas
  // `toISOString` would give the UTC day, which can differ near midnight.
  const day = lately.toLocaleDateString('sv');
  await page.locator('#tab-report').click();
  await page.locator('#sa-print-start').fill(day);
  await page.locator('#sa-print-end').fill(day);
  await page.getByRole('button', { name: 'Crea PDF' }).click();
  // The report contains more than a hundred megabytes of photos, which take time on a busy machine.
  await expect(paper(page)).toHaveAttribute('data-printed', { timeout: 90_000 });
  const words = await printed(page);
  // Records of the same moment are sorted by ID.
  const names = Array.from({ length: count }, (_, place) => String(place)).sort();
  // IDs are strings, so `names` is sorted as text: 0, 1, 10, 100, 1000, 1001 and so on. Comparing
  // the full list also shows that no record is missing, doubled or out of place.
  expect(words.match(/Cappa \d+\. SI/g)).toEqual(names.map((name) => `Cappa ${name}. SI`));
});

// Takes three months through the three ways out of the list: marked as done by hand, found empty,
// and printed. March fails once in between and has to stay due.
test('a month is archived once its report has been printed, but not after a failure', async ({
  backstage,
  visit,
}) => {
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  await furnish(backstage);
  // This store has no creation date, so all months since January have to be archived.
  await backstage.write('anagrafica_locali/Osteria', { type: 'fisso' });
  // A phase that lasts all day cannot be missed.
  for (const store of ['Trattoria', 'Osteria'])
    await backstage.write(`anagrafica_locali/${store}/config/turni`, { daily_mode: true });
  const at = '2026-04-10T08:00';
  const page = await visit('manager', { at, isReminded: true });
  await watchPrinter(page);
  const due = page.locator('#sa-welcome-message-zone li');
  // The reminder names the oldest month that is due, although three are open.
  await expect(dialogText(page)).toContainText('del mese di GENNAIO 2026');
  await pressDialogButton(page, 'Annulla');
  await expect(due).toHaveText([/Gennaio 2026/, /Febbraio 2026/, /Marzo 2026/]);
  // Counts the one open ticket that `furnish` stored.
  await expect(page.locator('#badge-welcome-nc')).toHaveText('1');

  // A postponed reminder does not return in the same tab.
  await page.reload();
  // The reload brought back the browser's own print function.
  await watchPrinter(page);
  // Waiting for the list first gives the next line its meaning: before the page has loaded, a
  // dialog would be hidden in any case.
  await expect(due).toHaveCount(3);
  await expect(dialogText(page)).toBeHidden();

  const ofMonth = (name: string, button: string) =>
    due.filter({ hasText: name }).getByRole('button', { name: button });
  // This button archives the month without creating a report.
  await ofMonth('Gennaio', 'Già Fatto').click();
  await expect(due).toHaveCount(2);

  // Nothing was recorded in February: the month is archived without a printout.
  await ofMonth('Febbraio', 'Scarica Ora').click();
  await expect(dialogText(page)).toHaveText('Nessun dato o ticket trovato per i criteri selezionati.');
  await pressDialogButton(page);
  await expect(due).toHaveCount(1);
  // `isVisible` looks once and does not wait. An expectation that retries would also pass if a
  // notice appeared and then went away.
  expect(await dialogText(page).isVisible(), 'the notice of a finished report').toBe(false);

  // Without a connection the report cannot be completed, which stands for any failure between the
  // click and the printout.
  await page.context().setOffline(true);
  await ofMonth('Marzo', 'Scarica Ora').click();
  await expect(page.locator('#sys-modal-title')).toHaveText('Errore Critico');
  await pressDialogButton(page);
  await page.context().setOffline(false);
  await expect(due).toHaveCount(1);
  // Looks at the stored state and not only at the list on the screen: March must have no entry at
  // all.
  expect(await backstage.read('configurazione/stato_report_mensili')).toEqual({
    '2026_01': true,
    '2026_02': true,
  });

  // The same button works again after the failure, without a reload.
  await ofMonth('Marzo', 'Scarica Ora').click();
  expect(await printed(page)).toMatch(/^REGISTRO GENERALE DAL 01\/03\/2026 AL 31\/03\/2026/);
  await expect(page.locator('#sa-welcome-message-zone')).toHaveText(
    '✅ Report di Marzo 2026 archiviato regolarmente.',
  );
});

// Checks both edges of a month's end: when the month becomes due, and which phases its report
// shows as missed.
test('a month has to be archived after its last evening, and its report lists missed phases', async ({
  backstage,
  visit,
}) => {
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  // Osteria's phases were switched off on the morning of 21 January.
  const off = { active: false, attivo_prima: { dal: 0, al: +new Date('2026-01-21T09:00') } };
  await backstage.write('anagrafica_locali/Osteria/config/turni', {
    APERTURA: { start: 7, end: 11, ...off },
    CHIUSURA: { start: 18, end: 23, ...off },
  });
  // Each store completes its opening on the given day and records no closing. The missed closings
  // of 20 and 31 January expected at the end follow from that.
  for (const [store, day] of [
    ['Bar', '2026-01-31'],
    ['Osteria', '2026-01-20'],
  ] as const) {
    // Without a zone the text is read as local time. 9:00 lies within Osteria's opening phase from
    // 7 to 11.
    const timestamp = new Date(`${day}T09:00`);
    await backstage.write(`anagrafica_locali/${store}`, { type: 'fisso' });
    await backstage.write(`anagrafica_locali/${store}/checklist/1`, { fase: 'APERTURA', timestamp });
    await backstage.write(`registri_haccp/${store}`, {
      type: 'checklist',
      locale: store,
      fase: 'APERTURA',
      esito: 'COMPLETED',
      timestamp: +timestamp,
    });
  }
  // One moment is just before midnight and one is after it, when the calendar already shows
  // February. January must not be due at either of them.
  for (const at of ['2026-01-31T23:50', '2026-02-01T02:00']) {
    const early = await visit('manager', { at, isReminded: true });
    // An empty message zone does not show whether the page has finished loading, so the figure is
    // awaited as well.
    await expect(early.locator('#badge-welcome-nc')).toHaveText('0');
    await expect(early.locator('#sa-welcome-message-zone')).toHaveText('');
    // The head office's main menu stays open overnight.
    await early.clock.setFixedTime('2026-02-01T08:00');
    // The page is not reloaded. A fixed time only changes what the date functions return, while
    // timers keep running, so the page has to notice the morning by itself.
    await expect(early.locator('#sa-welcome-message-zone')).toContainText('Gennaio 2026');
  }

  const page = await visit('manager', { at: '2026-02-01T08:30', isReminded: true });
  await watchPrinter(page);
  await expect(dialogText(page)).toContainText('del mese di GENNAIO 2026');
  // Confirming the reminder creates the report directly, without a visit to the list.
  await pressDialogButton(page, 'Conferma');
  expect(await printed(page)).toMatch(
    /20\/1\/2026 23:59 Osteria CHIUSURA .*PERSA.* 31\/1\/2026 23:59 Bar CHIUSURA .*PERSA/,
  );
});

// The counterpart to Osteria without a creation date: at the same moment, 10 April, a company
// whose only store was created on 5 March owes March alone.
test('a company does not have to archive months from before its first store', async ({
  backstage,
  visit,
}) => {
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso', creato_il: new Date('2026-03-05T12:00') });
  const page = await visit('manager', { at: '2026-04-10T08:00', isReminded: true });
  await expect(dialogText(page)).toContainText('del mese di MARZO 2026');
  // With an array, the number of entries must match too, so January and February cannot be listed.
  await expect(page.locator('#sa-welcome-message-zone li')).toHaveText([/Marzo 2026/]);
});

test('in kiosk mode, reports open in a new tab; users in a store can only choose that store', async ({
  backstage,
  workIn,
}) => {
  await furnish(backstage);
  const page = await workIn(['merci'], {}, { role: 'admin' });
  // Set after the page has loaded and without a reload, so the page has to consult the setting
  // later than at its start.
  await page.evaluate(() => localStorage.setItem('haccp_kiosk_mode', 'true'));
  await page.locator('#tab-report').click();
  // `furnish` also created Camera 1, which must not be offered here, and neither must a choice for
  // the whole company.
  await expect(page.locator('#print-sa-locale option')).toHaveText(['🏢 Trattoria']);
  await page.locator('#sa-print-start').fill('2026-03-01');
  await page.locator('#sa-print-end').fill('2026-03-31');
  await page.locator('#lbl-print-temperature').click();
  // Starts listening before the click, because the tab might open before a later wait began. The
  // promise is not awaited yet, as that would block the click which fulfils it.
  const opened = page.waitForEvent('popup');
  await page.getByRole('button', { name: 'Crea PDF' }).click();
  const tab = await opened;
  await expect(tab.locator('main')).toContainText('Frigo Bar');
  expect(await tab.title()).toBe('Report Superadmin');
  await expect(dialogText(page)).toHaveText('Report Superadmin aperto in una nuova scheda.');
  await pressDialogButton(page);
  // The report went to the new tab, so the print area of this page stays unused.
  await expect(paper(page)).toBeEmpty();
  await page.getByRole('button', { name: 'Reset' }).click();
  // A report shown in a tab is entered in the history just like a printed one.
  await expect(page.locator('#sa-history-list li')).toHaveText([/TEMPERATURE • Trattoria/]);

  // If the browser blocks the new tab for the report, a message says so.
  await page.evaluate(() => {
    // Browsers return null from `window.open` when they block a new tab, and the page has to
    // recognise that value.
    window.open = () => null;
  });
  await page.getByRole('button', { name: 'Crea PDF' }).click();
  await expect(dialogText(page)).toContainText('Popup bloccato');
});

test('if the report screen stays open, its period moves on to today until the user types dates', async ({
  backstage,
  visit,
}) => {
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const page = await visit('manager', { at: '2026-03-24T10:00' });
  await page.getByRole('button', { name: 'VISTA GENERALE' }).click();
  await page.locator('#tab-report').click();
  const [first, last] = [page.locator('#sa-print-start'), page.locator('#sa-print-end')];
  await expect(last).toHaveValue('2026-03-24');
  // Moves the date without touching the page. The expectations below retry until the page has
  // updated its fields.
  await page.clock.setFixedTime('2026-03-31T10:00');
  await expect(last).toHaveValue('2026-03-31');
  await expect(first).toHaveValue('2026-03-01');
  // Only the first date is typed, yet from here on the second one must stay as it is too.
  await first.fill('2026-03-20');
  await page.clock.setFixedTime('2026-04-01T10:00');
  // Leaving the screen and coming back is a moment when the fields could be filled in anew. The
  // last date must still be 31 March, although it is now 1 April.
  await page.locator('#tab-parco').click();
  await page.locator('#tab-report').click();
  await expect(last).toHaveValue('2026-03-31');
});

test("a month cannot be archived while the device's clock still shows that month", async ({
  backstage,
  visit,
}) => {
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso', creato_il: new Date('2026-03-02') });
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  // The device shows 24 March and runs ten days behind, which puts the right date at 3 April. That
  // is why March is listed as due while the device is still in March.
  const page = await visit('manager', { at: '2026-03-24T10:00', wrongBy: -10 * 86_400_000 });
  const march = page.locator('#sa-welcome-message-zone li', { hasText: 'Marzo 2026' });
  // Both ways of archiving must refuse. The message is closed after each attempt, so the second
  // round cannot pass on the text of the first.
  for (const button of ['Già Fatto', 'Scarica Ora']) {
    await march.getByRole('button', { name: button }).click();
    await expect(dialogText(page)).toContainText("non vanno d'accordo");
    await pressDialogButton(page);
  }
  // A refusal on the screen is not enough: neither button may have stored a month.
  expect(await backstage.read('configurazione/stato_report_mensili')).toEqual({});
});
