import type { Page } from '@playwright/test';
import { STAFF } from './accounts';
import { expect, STORE } from './fixture';
import { type Network, test } from './network';
import { COMMITS, dialogText, press, pressDialogButton } from './steps';

// The server saves a change, but its answer gets lost. A retry must not save the change a second time.

const OIL = {
  'macchinari/1': { name: 'Friggitrice', type: 'olio' },
  'olio_config/fusti': { Fusto: { max_litri: 100, litri_attuali: 0 } },
};

async function pour(page: Page, litres: string) {
  await page.locator('#olio-frig').selectOption('Friggitrice');
  await page.locator('#olio-fusto').selectOption('Fusto');
  await page.locator('#olio-litri').fill(litres);
  await page.locator('#btn-olio-travaso').click();
}

const heading = (page: Page) => page.locator('#sys-modal-title');

/**
 * Returns a function that makes a change: the server saves it, but the answer gets lost. Until `network.mend()`, the
 * page does not know the outcome.
 */
const losingAnswers = (page: Page, network: Network) => async (press: () => Promise<void>) => {
  network.loseAnswers('documents:commit');
  await press();
  await expect(heading(page)).toHaveText('Non si sa ancora', { timeout: 30_000 });
  await pressDialogButton(page);
};

const ARRIVED = 'La registrazione è arrivata';

test('an oil transfer that the user repeats before its confirmation counts only once', async ({
  backstage,
  network,
  workIn,
}) => {
  test.slow();
  const page = await workIn(['smaltimento'], OIL);
  const level = async () => (await backstage.read(`${STORE}/olio_config/fusti`))?.Fusto;
  await page.locator('#tab-smaltimento').click();
  await expect(page.locator('#olio-tanks')).toContainText('0 / 100');

  const losingAnswer = losingAnswers(page, network);
  await losingAnswer(() => pour(page, '5'));
  await page.locator('#btn-olio-travaso').click();
  network.mend();
  await expect(dialogText(page)).toContainText('Hai sversato correttamente');
  expect(await level()).toMatchObject({ litri_attuali: 5 });

  await losingAnswer(() => pour(page, '5'));
  network.mend();
  await expect(dialogText(page)).toContainText(ARRIVED);
  await expect(page.locator('#olio-litri')).toHaveValue('');
  await pour(page, '5');
  await expect(dialogText(page)).toContainText('Hai sversato correttamente');
  expect(await level()).toMatchObject({ litri_attuali: 15 });

  // If an oil transfer never reaches the server, the page reports that it failed, and the user can repeat it.
  await page.route(COMMITS, (request) => request.abort());
  await pour(page, '7');
  await expect(heading(page)).toHaveText('Non si sa ancora', { timeout: 30_000 });
  await pressDialogButton(page);
  await expect(heading(page)).toHaveText('Errore');
  await pressDialogButton(page);
  await page.unroute(COMMITS);
  await page.locator('#btn-olio-travaso').click();
  await expect(dialogText(page)).toContainText('Hai sversato correttamente');
  expect(await level()).toMatchObject({ litri_attuali: 22 });
  expect(await backstage.list(`${STORE}/olio_log`)).toHaveLength(4);
});

test('if a confirmation is lost, a gas refill, new cylinder and waste oil pickup count only once', async ({
  backstage,
  network,
  workIn,
}) => {
  test.slow();
  const GAS = 'CO2 10kg';
  const cylinder = (matricola: string) => ({ lotto: 'L1', scadenza: null, matricola, data_consegna: null });
  const page = await workIn(['gas', 'smaltimento'], {
    ...OIL,
    'olio_config/fusti': { Fusto: { max_litri: 100, litri_attuali: 80 } },
    'olio_config/ditte': { lista: ['Oli Srl'] },
    'gas_config/impianti': { lista: ['Spina'] },
    'gas_config/in_uso': { Spina: { tipo_gas: GAS, ...cylinder('Z'), timestamp: 1, operatore: 'anna' } },
    'gas_config/giacenze': {
      [GAS]: { pieni: ['A', 'B', 'C'].map(cylinder), vuoti: 0 },
      Cisterna: { is_bulk: true, max_kg: 100, current_kg: 60 },
    },
  });
  const losingAnswer = losingAnswers(page, network);

  await page.locator('#tab-gas').click();
  const reply = async (words: string) => {
    await page.locator('#sys-modal-input').fill(words);
    await pressDialogButton(page);
  };
  const refill = async () => {
    await page.getByRole('button', { name: 'Rifornimento' }).click();
    await reply('L. 9');
    await reply('30');
  };
  await losingAnswer(refill);
  await refill();
  network.mend();
  await expect(dialogText(page)).toContainText('30');
  await pressDialogButton(page);
  await expect(page.locator('#gas-stock')).toContainText('90 / 100 Kg');

  await page.locator('#gas-tab-sostituzioni').click();
  const next = page.locator('#gas-sost-bombola');
  await expect(next).toContainText('Mat: A');
  await page.getByRole('button', { name: 'Spina' }).click();
  await next.selectOption({ index: 1 });
  await losingAnswer(async () => {
    await page.getByRole('button', { name: 'Aggancia Bombola' }).click();
    await pressDialogButton(page, 'Conferma');
  });
  network.mend();
  await expect(dialogText(page)).toContainText(ARRIVED);
  await pressDialogButton(page);
  expect(await backstage.read(`${STORE}/gas_config/giacenze`)).toMatchObject({
    [GAS]: { pieni: [{ matricola: 'B' }, { matricola: 'C' }], vuoti_list: [{ matricola: 'Z' }] },
    Cisterna: { current_kg: 90 },
  });
  expect(await backstage.list(`${STORE}/gas_sostituzioni`)).toHaveLength(2);

  await page.locator('#tab-smaltimento').click();
  await page.locator('#olio-ritiro-fusto').selectOption('Fusto');
  await page.locator('#olio-ritiro-ditta').selectOption('Oli Srl');
  await page.locator('#olio-fir').fill('XR 1/26');
  const collect = () => page.locator('#btn-olio-ritiro').click();
  await losingAnswer(collect);
  await collect();
  network.mend();
  await expect(page.locator('#olio-tanks')).toContainText('0 / 100');
  await expect(page.locator('#olio-fir')).toHaveValue('');
  expect(await backstage.list(`${STORE}/olio_log`)).toMatchObject([{ fir: 'XR 1/26', litri: 80 }]);
});

test('a new dining room is reported as saved after a lost answer, and its form is cleared', async ({
  backstage,
  network,
  workIn,
}) => {
  test.slow();
  const page = await workIn(['comande'], {}, { role: 'admin' });
  await page.locator('#tab-comande').click();
  await page.locator('#btn-comande-opzioni').click();
  await press(page, 'Sale');
  const name = page.getByPlaceholder('Nome (es. Veranda)');
  await name.fill('Veranda');
  await page.getByPlaceholder('N. Tavoli').fill('2');
  await losingAnswers(page, network)(() => press(page, 'Aggiungi'));
  network.mend();
  await expect(dialogText(page)).toContainText(ARRIVED);
  await expect(name).toHaveValue('');
  expect(await backstage.read(`${STORE}/config/comande_sale`)).toEqual({
    sale: [{ nome: 'Veranda', tavoli: ['1', '2'] }],
  });
});

test("the page asks for a repair ticket's closing note again only if the ticket is still open", async ({
  backstage,
  network,
  workIn,
}) => {
  test.slow();
  const broken = { locale: 'Trattoria', stato_ticket: 'IN CARICO 🟡', timestamp_apertura: 1 };
  const tickets = {
    '/ticket_nc/oven': { ...broken, macchinario: 'Forno' },
    '/ticket_nc/fridge': { ...broken, macchinario: 'Frigo' },
  };
  const page = await workIn([], tickets, { role: 'superadmin' });
  await page.locator('#tab-registro').click();
  await page.locator('#btn-reg-ticket').click();
  const ticket = (machine: string) => page.locator('.ticket', { hasText: machine });
  const close = async (machine: string, note: string) => {
    await ticket(machine).locator('.ticket-head').click();
    await ticket(machine).getByRole('button', { name: 'FORZA CHIUSURA' }).click();
    await page.locator('#sys-modal-input').fill(note);
    await pressDialogButton(page);
  };
  const state = async (id: string) => (await backstage.read(`ticket_nc/${id}`))?.stato_ticket;

  await losingAnswers(page, network)(() => close('Forno', 'Comprato nuovo'));
  await expect(page.locator('#sys-modal')).toBeHidden();
  network.mend();
  await expect(dialogText(page)).toContainText(ARRIVED);
  await expect(ticket('Forno')).toBeHidden();
  expect(await state('oven')).toBe('CHIUSO 🟢');

  // The network fails before the change is sent: it is certainly not saved, and the page asks for the note again.
  network.cut();
  await close('Frigo', 'Gas ricaricato');
  const isAskedAgain = async () => {
    await expect(heading(page)).toHaveText('Errore', { timeout: 30_000 });
    await pressDialogButton(page);
    await expect(page.locator('#sys-modal-input')).toHaveValue('Gas ricaricato');
  };
  await isAskedAgain();
  network.mend();
  await page.route(COMMITS, (request) => request.abort());
  await pressDialogButton(page);
  await expect(heading(page)).toHaveText('Non si sa ancora', { timeout: 30_000 });
  await pressDialogButton(page);
  await isAskedAgain();
  await page.unroute(COMMITS);
  await pressDialogButton(page);
  await expect(dialogText(page)).toContainText('Ticket Risolto e Chiuso');
  expect(await state('fridge')).toBe('CHIUSO 🟢');
});

/** Waits until the server has answered all writes of this page, and its messages have appeared. */
async function allAnswered(page: Page) {
  await expect
    .poll(() => page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('zelu_kept'))), {
      timeout: 40_000,
    })
    .toEqual([]);
  await page.waitForTimeout(500);
}

test('if the server has saved a record but refuses its retry, the user sees no error', async ({
  backstage,
  network,
  workIn,
}) => {
  test.slow();
  const page = await workIn(['macchinari', 'pulizie'], {
    'macchinari/1': { name: 'Frigo', type: 'freddo', min: 0, max: 4, photoRule: 'NONE' },
    'config/pulizie': { tasks: [{ id: 'p', nome: 'Piani', zona: 'Cucina', frequenza: 'giornaliera' }] },
  });
  const sendAgain = async () => {
    // Wait for the badge "offline". The old connection is then closed, so the lost answer can't arrive any more.
    await expect(page.locator('#offline-badge')).toBeVisible();
    network.mend();
    await allAnswered(page);
  };
  const records = async () => (await backstage.list('registri_haccp')).map(({ type }) => type).sort();

  // The retry would create the record a second time, so the server refuses it.
  await page.locator('#tab-pulizie').click();
  network.loseAnswers('%22writes%22');
  await page.getByRole('button', { name: /^(ESEGUI|ANTICIPA).*: Piani/ }).click();
  await pressDialogButton(page, 'Conferma');
  await expect(dialogText(page)).toContainText('Ottimo lavoro');
  await expect.poll(records).toEqual(['pulizia']);
  await sendAgain();
  await expect(page.locator('#sys-modal').filter({ hasText: 'Errore' })).toBeHidden();

  // A reading out of range opens a ticket. The server's answer is lost, and a colleague accepts the ticket. So the
  // server refuses the page's second attempt to save the reading.
  await page.locator('#tab-rilevazione').click();
  await page.getByRole('button', { name: 'Frigo' }).first().click();
  await page.locator('#res-temp-input').fill('9');
  await page.locator('#res-correction').selectOption('Regolazione termostato');
  network.loseAnswers('%22writes%22');
  await page.locator('#btn-save-haccp').click();
  await expect(dialogText(page)).toContainText('Salvato');
  await expect.poll(records).toEqual(['pulizia', 'temperature']);
  const [ticket] = await backstage.list('ticket_nc');
  await backstage.write(`ticket_nc/${ticket!.id}`, {
    stato_ticket: 'IN CARICO 🟡',
    operatore_presa_carico: STAFF.superadmin,
  });
  await sendAgain();
  await expect(page.locator('#sys-modal').filter({ hasText: 'Errore' })).toBeHidden();
  expect(await records()).toEqual(['pulizia', 'temperature']);
});

test('if the connection has died unnoticed, refreshing the control room still shows new alarms', async ({
  backstage,
  network,
  openOffice,
}) => {
  test.slow();
  const read = (machine: string, esito: string) =>
    backstage.write(`registri_haccp/${machine}`, {
      type: 'temperature',
      locale: 'Bar',
      macchinario: machine,
      valore: 9,
      esito,
      timestamp: Date.now(),
    });
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso' });
  await read('Frigo', '✅ CONFORME');
  const page = await openOffice('VISTA GENERALE');
  const alarms = page.locator('#park-kpi-alarms');
  const refresh = page.getByRole('button', { name: 'Aggiorna' });
  await expect(alarms).toHaveText('0');
  await refresh.click();
  await expect(refresh).toBeEnabled();

  network.abandonOpen();
  await read('Cella', '⚠️ FUORI RANGE');
  await refresh.click();
  await expect(alarms).toHaveText('1', { timeout: 60_000 });
});
