import { ACCOUNTS } from './accounts';
import type { Backstage } from './backstage';
import { expect, test } from './fixture';
import { dialogText, holdRequests, pickStore, press, pressDialogButton } from './steps';

// The head office finds the records of all stores, and justifies missed phases.

const PHOTO =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

/** Records of every kind, newest first. Each has the title of the dialog that shows it. */
const RECORDS: [heading: string, fields: Record<string, unknown>][] = [
  [
    'Dettaglio Rilevazione',
    {
      type: 'temperature',
      macchinario: 'Frigo',
      valore: 9.5,
      esito: '⚠️ FUORI RANGE',
      azione: 'Regolato <b>termostato</b>',
      url_immagine: 'https://example.com/photo.jpg',
    },
  ],
  [
    'Dettaglio Piscina / SPA',
    {
      type: 'temperature',
      macchinario: 'Vasca',
      valore: 28,
      cloro: 1.1,
      ph: 7.2,
      esito: '✅ VALORI CONFORMI',
      url_immagine: 'in_attesa_di_rete',
    },
  ],
  [
    'Dettaglio Ciclo Termico',
    {
      type: 'temperature',
      macchinario: 'Forno',
      valore: 75,
      prodotto_lavorato: 'Arrosto',
      esito: '✅ CICLO CONFORME',
      url_immagine: 'javascript:alert(1)',
    },
  ],
  [
    'Dettaglio Sensore Ambientale',
    {
      type: 'ambiente',
      macchinario: 'Cantina',
      valore: 14,
      umidita: '61%',
      lux: '--',
      is_iot: true,
      esito: '✅ CONFORME',
    },
  ],
  [
    'Dettaglio Workflow',
    {
      type: 'checklist',
      fase: 'APERTURA',
      esito: 'COMPLETED',
      note: 'Tutto bene',
      dati: [
        { task: 'Luci', esito: 1, tipo: 'check' },
        { task: 'Latte', esito: 0, tipo: 'prodotto', lotto: 'L7' },
      ],
    },
  ],
  [
    'Dettaglio Arrivo Merci',
    {
      type: 'merci',
      fornitore: 'Rossi',
      ddt: '12',
      esito: 'NON CONFORME / ATTENZIONE',
      prodotti: [{ typeName: 'Pesce', temp: 9, compliant: false }],
      gestione_reso: { azione: 'MERCE NON ACCETTATA', motivazione: 'Caldo', segnalato_fornitore: true },
    },
  ],
  [
    'Dettaglio Movimento Gas',
    { type: 'gas', macchinario: 'CO2', esito: 'COMPLETED', azione: 'Caricate 3 bombole' },
  ],
  [
    'Dettaglio Smaltimento Olio',
    { type: 'smaltimento_olio', macchinario: 'Fusto 1', esito: 'TRAVASO INTERNO' },
  ],
  ['Dettaglio Scarto / Rottura', { type: 'scarti', macchinario: 'Latte', esito: 'NON CONFORME' }],
  [
    'Dettaglio Prevenzione Legionellosi',
    { type: 'legionella', esito: '✅ CONFORME', azione: 'Acqua calda 52°C' },
  ],
  [
    'Dettaglio Lavanderia',
    {
      type: 'lavanderia',
      mittente: 'Hotel',
      destinatario: 'Hub',
      valore: 4,
      esito: 'SPORCO INVIATO',
      dettaglio_capi: [{ nome: 'Lenzuola', quantita: 4 }],
    },
  ],
  [
    'Dettaglio Sanificazione MCS',
    { type: 'pulizia', taskNome: 'Cappa', zona: 'Cucina', esito: 'COMPLETATO', foto: PHOTO },
  ],
  [
    'Referto Analisi',
    { type: 'tampone', punto_prelievo: 'Banco', esito: 'CONFORME', file_url: 'data:text/html;base64,PGI+' },
  ],
  ['Dettaglio Registrazione', { type: 'checklist', operatore: 5, esito: ['odd'] }],
  // A phase without checks may still have a note.
  ['Dettaglio Workflow', { type: 'checklist', fase: 'TURNO', esito: 'COMPLETED', dati: [], note: 'Guasto' }],
];

async function furnish(backstage: Backstage) {
  await backstage.write('anagrafica_locali/Trattoria', { type: 'fisso', creato_il: new Date() });
  await backstage.write('anagrafica_locali/Camera 1', { type: 'rooms', creato_il: new Date() });
  const noon = new Date().setHours(12, 0, 0, 0);
  await backstage.writeMany(
    RECORDS.map(([, fields], place) => [
      `registri_haccp/${place}`,
      { locale: 'Trattoria', operatore: 'anna', timestamp: noon - place * 60_000, ...fields },
    ]),
  );
}

/** A missed closing phase of today, dated at the end of the day. */
async function loseClosing(backstage: Backstage) {
  const timestamp = new Date(new Date().setHours(23, 59, 59, 999));
  const lost = { fase: 'CHIUSURA', is_lost: true, giustificata: false };
  await backstage.write('anagrafica_locali/Camera 1/checklist/LOST_1', { ...lost, timestamp });
  await backstage.write('registri_haccp/LOST_1', {
    ...lost,
    type: 'checklist',
    locale: 'Camera 1',
    operatore: 'SISTEMA',
    esito: 'PERSA',
    timestamp: timestamp.getTime(),
    data_str: timestamp.toISOString().slice(0, 10),
    dati: [{ task: 'Controllo Workflow', esito: 0, valore: 'Fase non eseguita.', tipo: 'check' }],
  });
}

test('the head office finds records of every kind, and justifies a missed phase', async ({
  backstage,
  openOffice,
  visit,
}) => {
  await furnish(backstage);
  await loseClosing(backstage);
  const page = await openOffice('VISTA GENERALE');
  await page.locator('#tab-registro').click();
  const rows = page.locator('#list li');
  await expect(rows).toHaveCount(RECORDS.length + 1);

  // Each record opens in a dialog with its own title. A photo with an unsafe address gets no link.
  for (const [place, [heading]] of RECORDS.entries()) {
    await rows.nth(place + 1).click();
    await expect(page.locator('#sys-modal-title')).toHaveText(heading);
    await pressDialogButton(page, 'Chiudi');
  }
  await expect(page.locator('#list a')).toHaveAttribute('href', 'https://example.com/photo.jpg');
  await rows.nth(1).click();
  await expect(dialogText(page)).toContainText('Regolato <b>termostato</b>');
  await pressDialogButton(page, 'Chiudi');
  await rows.nth(12).click();
  const proof = page.waitForEvent('popup');
  await page.getByRole('button', { name: 'Vedi Foto' }).click();
  expect((await proof).url()).toMatch(/^blob:/);
  await pressDialogButton(page, 'Chiudi');

  // New records appear when the user chooses a filter.
  const delivery = { type: 'merci', locale: 'Trattoria', fornitore: 'Bianchi', esito: 'CONFORME' };
  await backstage.write('registri_haccp/new', { ...delivery, timestamp: Date.now() });
  await page.locator('#btn-sa-merci').click();
  await expect(rows).toHaveCount(2);
  await backstage.remove('registri_haccp/new');
  await page.locator('#btn-sa-rooms').click();
  await expect(rows).toHaveText([/WORKFLOW PERSO: CHIUSURA.*PERSA/s]);

  // Users with a read-only role cannot enter the reason for a missed phase.
  await backstage.hire('reader@example.com', { role: 'lettore' });
  const reader = await visit('reader@example.com');
  await reader.locator('#tab-registro').click();
  await reader.locator('#list li').first().click();
  await expect(dialogText(reader)).toContainText('In attesa di giustificazione');

  const justify = page.getByRole('button', { name: 'Firma e Giustifica' });
  await rows.click();
  await justify.click();
  await expect(dialogText(page)).toHaveText('Inserisci una motivazione valida.');
  await pressDialogButton(page);
  // On a notebook, the button to sign with is in sight from the start, and no click into the field presses it.
  await page.setViewportSize({ width: 1366, height: 650 });
  await rows.click();
  await expect(justify).toBeInViewport({ ratio: 0.9 });
  await dialogText(page).getByRole('textbox').dblclick();
  await page.keyboard.type('Chiusura ');
  await dialogText(page).getByRole('textbox').dblclick();
  await page.keyboard.press('End');
  await page.keyboard.type('anticipata');
  await page.context().setOffline(true);
  await justify.click();
  await expect(dialogText(page)).toContainText('Errore');
  await pressDialogButton(page);
  await page.context().setOffline(false);
  // After the failure, the typed reason is still there.
  await rows.click();
  await expect(dialogText(page).getByRole('textbox')).toHaveValue('Chiusura anticipata');
  await justify.click();
  await expect(rows).toContainText('GIUSTIFICATA');
  expect(await backstage.read('registri_haccp/LOST_1')).toMatchObject({
    esito: 'GIUSTIFICATA',
    note: 'Chiusura anticipata',
  });
  expect(await backstage.read('anagrafica_locali/Camera 1/checklist/LOST_1')).toMatchObject({
    giustificata: true,
    giustificazione_note: 'Chiusura anticipata',
  });

  // Filter the records by store, and then by days.
  await page.locator('#sa-filter-locale').selectOption('Trattoria');
  await expect(page.locator('#list')).toHaveText('Nessun dato trovato.');
  await page.locator('#btn-sa-all').click();
  await expect(rows).toHaveCount(RECORDS.length);
  await page.locator('#sa-reg-start').fill('2020-01-01');
  await page.locator('#sa-reg-end').fill('2020-01-02');
  await expect(page.locator('#list')).toHaveText('Nessun dato trovato.');
  await page.locator('#btn-sa-fornitori').click();
  await expect(page.locator('#list')).toContainText('Nessuna consegna');
});

test("the register's date filter moves to the new day, unless the user has changed it", async ({
  backstage,
  visit,
}) => {
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const page = await visit('manager', { at: '2026-12-31T09:00' });
  await press(page, 'VISTA GENERALE');
  const openOn = async (day: string) => {
    await page.clock.setFixedTime(`${day}T09:00`);
    await page.locator('#tab-report').click();
    await page.locator('#tab-registro').click();
  };
  const [first, last] = [page.locator('#sa-reg-start'), page.locator('#sa-reg-end')];
  for (const day of ['2026-12-31', '2027-01-01']) {
    await openOn(day);
    await expect(first).toHaveValue(day);
    await expect(last).toHaveValue(day);
  }
  await first.fill('2026-12-24');
  await openOn('2027-01-02');
  await expect(first).toHaveValue('2026-12-24');
  await expect(last).toHaveValue('2027-01-01');
});

test('only one of two users can justify a missed phase, and a slow save does not switch screens', async ({
  backstage,
  openOffice,
}) => {
  await furnish(backstage);
  await loseClosing(backstage);
  const open = async () => {
    const page = await openOffice('VISTA GENERALE');
    await page.locator('#tab-registro').click();
    await page.locator('#btn-sa-rooms').click();
    await page.locator('#list li').click();
    await dialogText(page).getByRole('textbox').fill('Chiuso per lavori');
    return page;
  };
  const [slow, late] = [await open(), await open()];

  // No success is shown while the page is still looking for the store's own copy of the record.
  const letLook = await holdRequests(late, /:runQuery/);
  await press(late, 'Firma e Giustifica');
  await late.waitForTimeout(2500);
  // Check without retries: a wrong success message would soon disappear, and the test would pass.
  expect(await dialogText(late).textContent()).toContain('AZIONE RICHIESTA');

  const letGo = await holdRequests(slow);
  await press(slow, 'Firma e Giustifica');
  await pressDialogButton(slow, 'Chiudi');
  await press(slow, 'Menu');
  await press(slow, 'UNITÀ OPERATIVE');
  await pickStore(slow, 'Camera 1');
  await slow.locator('#tab-registro').click();
  await expect(slow.locator('#local-reg-controls')).toBeVisible();
  letGo();
  await expect(slow.getByText('Fase giustificata con successo')).toBeVisible();
  await expect(slow.locator('#local-reg-controls')).toBeVisible();

  // The second user sees the first one's justification.
  letLook();
  await expect(dialogText(late)).toContainText('già stata giustificata da manager');
  await pressDialogButton(late);
  await expect(late.locator('#list li')).toContainText('GIUSTIFICATA');
});
