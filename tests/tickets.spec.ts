import { devices, type Page, type Route } from '@playwright/test';
import { setLogLevel } from 'firebase/app';
import { STAFF } from './accounts';
import { type Fields, openBackstage } from './backstage';
import { expect, STORE_NAME, test } from './fixture';
import { dialogText, holdRequests, pressDialogButton } from './steps';

// A fault passes between the store, the office and a maintenance worker until it is repaired. Each has their own
// device.

const FRIDGE = { 'macchinari/frigo': { name: 'Frigo', type: 'freddo', min: 0, max: 4, photoRule: 'NONE' } };

/** Opens the tickets of all stores, as the control room does. */
const openBoard = (page: Page) =>
  page.evaluate(() => (globalThis as unknown as PageGlobals).openTicketModal('GLOBAL'));

interface PageGlobals {
  openTicketModal(mode: string): void;
  /** Do not await this: it resolves only when the user closes the message about the PDF file. */
  generateTicketPDF(first: string, last: string, store: string): void;
}

const ticket = (page: Page, subject: string) => page.locator('.ticket', { hasText: subject });

/** Expands a ticket, and presses the button named `step`. */
async function press(page: Page, subject: string, step: string) {
  await ticket(page, subject).locator('.ticket-head').click();
  await ticket(page, subject).getByRole('button', { name: step }).click();
}

/** Answers the open prompt. */
async function reply(page: Page, words: string) {
  await page.locator('#sys-modal-input').fill(words);
  await pressDialogButton(page);
}

async function report(worker: Page, notes: string, outcome = 'TUTTO OK') {
  await worker.getByRole('button', { name: 'GESTISCI INTERVENTO' }).click();
  const options = worker.locator('#maint-action-esito');
  await options.selectOption({ label: await options.locator('option', { hasText: outcome }).innerText() });
  await worker.locator('#maint-action-note').fill(notes);
  await worker.locator('#maint-action-firma').fill('Luca Ferri');
  await worker.getByRole('button', { name: "Invia all'Ufficio" }).click();
}

test('a ticket for a fridge that is too warm is assigned, repaired, confirmed and archived', async ({
  backstage,
  openOffice,
  visit,
  workIn,
}) => {
  test.slow();
  await backstage.hire(STAFF.manutentore, { role: 'manutentore' });
  await backstage.hire('luca@example.com', { role: 'manutentore' });
  const store = await workIn(['macchinari'], FRIDGE);
  const worker = await visit(STAFF.manutentore, devices['Pixel 7']);
  const office = await openOffice('VISTA GENERALE');
  await expect(worker.getByText('Nessun intervento in coda.')).toBeVisible();

  await store.locator('#tab-rilevazione').click();
  await store.getByRole('button', { name: 'Frigo' }).click();
  await store.locator('#res-temp-input').fill('9');
  await store.locator('#res-correction').selectOption('Regolazione termostato');
  await store.locator('#res-note').fill('La porta non chiude');
  await store.locator('#btn-save-haccp').click();
  await pressDialogButton(store);

  await openBoard(office);
  await expect(ticket(office, 'Frigo')).toContainText('APERTO 🔴');
  await press(office, 'Frigo', 'PRENDI IN CARICO');
  const workers = office.locator('.charge option');
  await expect(workers).toHaveText([/Prendi in carico tu/, STAFF.manutentore, 'luca@example.com']);
  await pressDialogButton(office, 'Annulla');
  // A worker who has left the company must disappear from the list, even on a page that stays open for weeks.
  await backstage.fire('luca@example.com');
  await ticket(office, 'Frigo').getByRole('button', { name: 'PRENDI IN CARICO' }).click();
  await expect(workers).toHaveText([/Prendi in carico tu/, STAFF.manutentore]);
  await office.locator('.charge select').selectOption(STAFF.manutentore);
  // Click and type like a user: `fill` would also work in a field that ignores clicks.
  await office.locator('.charge textarea').click();
  await office.keyboard.type('Guarda anche lo scarico');
  await pressDialogButton(office, 'Conferma');
  await pressDialogButton(office);

  // The worker sees the job at once, and loses the network in the cellar.
  await expect(worker.locator('.job')).toContainText(/9°C.*Guarda anche lo scarico/s);
  await worker.context().setOffline(true);
  await report(worker, 'Manca', 'SECONDO INTERVENTO');
  await expect(dialogText(worker)).toContainText('Sei offline');
  await pressDialogButton(worker);
  await worker.locator('#maint-action-note').fill('Manca la ventola');
  // The worker closes the report, and opens it again before the network returns.
  await worker.locator('#intervention-report').getByRole('button', { name: 'Annulla' }).click();
  await worker.getByRole('button', { name: 'GESTISCI INTERVENTO' }).click();
  await expect(worker.locator('#intervention-report')).toContainText('Frigo');
  await expect(worker.locator('#maint-action-note')).toHaveValue('Manca la ventola');
  await worker.context().setOffline(false);
  // Text typed while the report is being sent must still be there afterwards.
  const letGo = await holdRequests(worker);
  await worker.getByRole('button', { name: "Invia all'Ufficio" }).click();
  await worker.locator('#maint-action-note').fill('Manca la ventola grande');
  letGo();
  await expect(dialogText(worker)).toContainText('in attesa del secondo intervento');
  await pressDialogButton(worker);
  await expect(worker.locator('#maint-action-note')).toHaveValue('Manca la ventola grande');
  await worker.locator('#intervention-report').getByRole('button', { name: 'Annulla' }).click();
  await expect(worker.locator('.job')).toContainText('"Manca la ventola"');
  await report(worker, 'Ventola sostituita');
  await pressDialogButton(worker);
  await expect(worker.locator('.job')).toContainText('IN ATTESA UFFICIO/STORE');

  await store.locator('#btn-reg-ticket').click();
  await press(store, 'Frigo', 'VERIFICA INTERVENTO');
  await pressDialogButton(store, 'Sì, funziona');
  await reply(store, '');
  await expect(dialogText(store)).toContainText("Conferma inviata all'ufficio");

  await openBoard(office);
  await press(office, 'Frigo', 'ARCHIVIA DEFINITIVAMENTE');
  await reply(office, 'Ventola nuova');
  await pressDialogButton(office);
  await expect(office.getByText('Nessun ticket trovato.')).toBeVisible();
  await office.locator('#tck-tab-chiusi').click();
  await ticket(office, 'Frigo').locator('.ticket-head').click();
  await expect(ticket(office, 'Frigo').locator('h3')).toHaveText([
    /^🔴 APERTO IL:/,
    '📋 Assegnazione / Presa in Carico',
    '🔵 RAPPORTO TECNICO',
    /^🟣 VERIFICA LOCALE:/,
    /^🟢 CHIUSO DEFINITIVAMENTE IL:/,
  ]);
  const [document] = await Promise.all([
    office.waitForEvent('download'),
    office.evaluate(() => {
      (globalThis as unknown as PageGlobals).generateTicketPDF('2026-01-01', '2099-12-31', 'ALL');
    }),
  ]);
  expect(document.suggestedFilename()).toBe('Report_Ticket_ALL_2026-01-01_2099-12-31.pdf');
  await worker.getByRole('button', { name: 'Storico Lavori' }).click();
  await expect(worker.locator('.job')).toContainText('Ventola nuova');

  expect(await backstage.list('ticket_nc')).toEqual([
    expect.objectContaining({
      locale: STORE_NAME,
      stato_ticket: 'CHIUSO 🟢',
      temperatura_rilevata: 9,
      manutentore_assegnato: STAFF.manutentore,
      note_presa_carico: `Intervento assegnato al tecnico: ${STAFF.manutentore}. Note ufficio: Guarda anche lo scarico`,
      esito_manutentore: '✅ TUTTO OK (Guasto Risolto)',
      note_manutentore: 'Ventola sostituita',
      operatore_conferma: STAFF.utente,
      note_conferma_locale: 'Intervento confermato dal locale.',
      operatore_chiusura: STAFF.superadmin,
      note_chiusura: 'Ventola nuova',
    }),
  ]);
});

const BROKEN = {
  locale: STORE_NAME,
  stato_rilevamento: 'MANUALE',
  azione_immediata: 'Non si accende',
  timestamp_apertura: 1,
  timestamp_ultimo_agg: 1,
  manutentore_assegnato: STAFF.manutentore,
};

test('a user who acts on an outdated ticket is told its new state, and overwrites nothing', async ({
  backstage,
  openOffice,
  visit,
  workIn,
}) => {
  test.slow();
  await backstage.hire(STAFF.manutentore, { role: 'manutentore' });
  await backstage.write('ticket_nc/oven', { ...BROKEN, macchinario: 'Forno', stato_ticket: 'ASSEGNATO 🟠' });
  // An invalid record does not hide the others.
  await backstage.write('ticket_nc/odd', { locale: { _$litType$: 1 }, stato_ticket: 'IN CARICO 🟡' });
  const repaired = { ...BROKEN, stato_ticket: 'INTERVENTO ESEGUITO 🔵', esito_manutentore: '✅' };
  await backstage.write('ticket_nc/dishes', { ...repaired, macchinario: 'Lavastoviglie' });
  const [cook, boss] = [await workIn([]), await workIn([], {}, { role: 'admin' })];
  for (const page of [cook, boss]) {
    await page.locator('#tab-registro').click();
    await page.locator('#btn-reg-ticket').click();
  }
  const worker = await visit(STAFF.manutentore);
  const office = await openOffice('VISTA GENERALE');

  // The boss rejects the repair. The cook, who still sees the old state, accepts the repair.
  await press(boss, 'Lavastoviglie', 'VERIFICA INTERVENTO');
  await pressDialogButton(boss, 'No, non ancora');
  await reply(boss, 'Perde ancora');
  await expect(dialogText(boss)).toContainText('Segnalazione respinta');
  await press(cook, 'Lavastoviglie', 'VERIFICA INTERVENTO');
  await pressDialogButton(cook, 'Sì, funziona');
  await reply(cook, 'Va bene');
  await expect(dialogText(cook)).toContainText('ora è "IN CARICO 🟡"');
  await pressDialogButton(cook);
  await expect(ticket(cook, 'Lavastoviglie')).toContainText('IN CARICO');
  expect(await backstage.read('ticket_nc/dishes')).toMatchObject({
    stato_ticket: 'IN CARICO 🟡',
    note_conferma_locale: '🔴 RIFIUTATO DAL LOCALE: Perde ancora',
    operatore_conferma: STAFF.admin,
  });

  // The worker is still writing the report when the office closes the ticket.
  await worker.getByRole('button', { name: 'GESTISCI INTERVENTO' }).click();
  await worker.locator('#maint-action-note').fill('Resistenza cambiata');
  await worker.locator('#maint-action-firma').fill('Luca Ferri');
  await openBoard(office);
  await press(office, 'Forno', 'FORZA CHIUSURA');
  await office.context().setOffline(true);
  await reply(office, 'Comprato nuovo');
  await expect(dialogText(office)).toContainText('Sei offline');
  await pressDialogButton(office);
  await expect(office.locator('#sys-modal-input')).toHaveValue('Comprato nuovo');
  await office.context().setOffline(false);
  // The ticket is closed, but the server's answer is lost. The retry must still report success.
  const loseAnswer = (route: Route) => route.fetch().then(() => route.abort('connectionreset'));
  await office.route(/documents:commit/, loseAnswer, { times: 1 });
  await pressDialogButton(office);
  await expect(dialogText(office)).toContainText('Ticket Risolto e Chiuso');

  await worker.getByRole('button', { name: "Invia all'Ufficio" }).click();
  await expect(dialogText(worker)).toContainText('ora è "CHIUSO 🟢"');
  expect(await backstage.read('ticket_nc/oven')).toMatchObject({
    stato_ticket: 'CHIUSO 🟢',
    note_chiusura: 'Comprato nuovo',
  });
  expect(await backstage.read('ticket_nc/oven')).not.toHaveProperty('note_manutentore');
});

test('only the right role can take a step in a ticket, and workers only in their own tickets', async ({
  address,
  backstage,
}) => {
  const assigned = { ...BROKEN, stato_ticket: 'ASSEGNATO 🟠' };
  await backstage.write('ticket_nc/mine', assigned);
  await backstage.write('ticket_nc/others', { ...assigned, manutentore_assegnato: 'luca@example.com' });
  await backstage.write('ticket_nc/repaired', { ...BROKEN, stato_ticket: 'INTERVENTO ESEGUITO 🔵' });
  await backstage.write('ticket_nc/closed', { ...BROKEN, stato_ticket: 'CHIUSO 🟢' });
  const report = { stato_ticket: 'INTERVENTO ESEGUITO 🔵', note_manutentore: 'Fatto' };
  const check = (role: Role) => ({ stato_ticket: 'VERIFICATO LOCALE 🟣', operatore_conferma: STAFF[role] });
  const closing = { stato_ticket: 'CHIUSO 🟢', operatore_chiusura: STAFF.superadmin };
  const cases: [Role, ticket: string, change: Fields, isAllowed: boolean][] = [
    ['utente', 'closed', { stato_ticket: 'APERTO 🔴' }, false],
    ['utente', 'repaired', closing, false],
    ['utente', 'repaired', { ...check('utente'), locale: 'Bar' }, false],
    ['utente', 'repaired', check('utente'), true],
    ['manutentore', 'others', report, false],
    ['manutentore', 'mine', closing, false],
    ['manutentore', 'mine', report, true],
    ['receptionist', 'mine', check('receptionist'), false],
    ['lettore', 'mine', check('lettore'), false],
  ];
  setLogLevel('silent');
  for (const [role, ticket, change, isAllowed] of cases) {
    await backstage.hire(STAFF[role], { role });
    const device = await openBackstage(address, STAFF[role]);
    const written = device.write(`ticket_nc/${ticket}`, change);
    if (isAllowed) await written;
    else await expect(written, `${role}: ${ticket}`).rejects.toThrow(/permission/i);
    await device.close();
  }
});

type Role = keyof typeof STAFF;
