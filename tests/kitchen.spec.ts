/*
 * Follows orders through the kitchen display, usually from several pages that share one store: a
 * cook or baker acts on one page, and the test looks for the effect on a waiter's page or in the
 * stored order. `RECORDS` is the common starting point, which tests copy and vary by spreading.
 * The first `workIn` of a test brings these records, and later ones pass an empty object to join
 * the same store. `workAt` then takes a page to its station, and `ticket` finds a ticket there by
 * its course.
 */
import { devices, type Page } from '@playwright/test';
import { expect, STORE, test } from './fixture';
import { dialogText, press, pressDialogButton } from './steps';

/**
 * The id doubles as the name, so a test can find a dish in the page by the same word that it
 * stored.
 */
const dish = (id_catalogo: string) => ({ id_catalogo, nome: id_catalogo, prezzo: 10 });
/**
 * One line of an order. `uscita` is the course, the first one unless given.
 */
const line = (nome: string, uscita = 1) => ({ id: nome, nome, uscita, prezzo: 10, qty: 1, note: '' });

/**
 * The keys are paths below the store. Course 1 has been called: it holds two dishes for the
 * kitchen and one for the pizzeria, while Lasagne waits in course 2. The times are taken once,
 * when the module loads.
 */
const RECORDS = {
  'config/comande_menu': {
    menu: [
      { nome: 'Piatti', partita: 'cucina', prodotti: ['Pasta', 'Tagliata', 'Lasagne'].map(dish) },
      { nome: 'Pizze', partita: 'pizzeria', prodotti: [dish('Margherita')] },
    ],
  },
  'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['Uno', 'Due'] }] },
  'comande_attive/uno': {
    sala: 'Sala',
    tavolo: 'Uno',
    tipo_ordine: 'tavolo',
    stato: 'in_attesa',
    stato_pagamento: 'da_pagare',
    operatore: 'anna',
    coperti: 2,
    carrello: [line('Pasta'), line('Tagliata'), line('Margherita'), line('Lasagne', 2)],
    ultima_chiamata: 'uscita_1',
    timestamp_invio: Date.now(),
    timestamp_modifica: Date.now(),
  },
};

/**
 * Matches by course alone. With orders from two tables on the board, the result has to be narrowed
 * by the table's name as well.
 */
const ticket = (page: Page, course: number) => page.locator('.kds-ticket', { hasText: `PORTATA ${course}` });

async function workAt(page: Page, station: string) {
  await page.locator('#tab-comande').click();
  await page.locator('#tab-comande-kds').click();
  await press(page, 'AVVIA KDS');
  await page.locator(`[data-station="${station}"]`).click();
}

test('two stations cook for one table, and the waiter picks up what is ready', async ({
  workIn,
  backstage,
}) => {
  // Only this page brings the records. The other two find the same order in the store, so each
  // change has to reach them through the server.
  const cook = await workIn(['comande'], RECORDS);
  const baker = await workIn(['comande'], {}, { role: 'admin' });
  const waiter = await workIn(['comande'], {}, { role: 'superadmin', device: devices['Pixel 7'] });
  const stored = () => backstage.read(`${STORE}/comande_attive/uno`);
  const table = (name: string) => waiter.locator('.table-open', { hasText: name });
  await workAt(cook, 'cucina');
  await workAt(baker, 'pizzeria');
  await waiter.locator('#tab-comande').click();

  // The waiter picks up a ready dish while another one is still unsent.
  await expect(ticket(cook, 1)).toContainText('PREPARARE ORA');
  await expect(ticket(cook, 2)).toContainText('IN ATTESA');
  await ticket(cook, 1).getByRole('button', { name: 'Pasta' }).click();
  // One ready dish is enough for the table to call the waiter, although Tagliata of the same
  // course is not done.
  await expect(table('Uno')).toContainText('RITIRARE!');
  await table('Uno').click();
  await waiter.locator('#comanda-piatti').getByRole('button', { name: 'Lasagne' }).click();
  await press(waiter, 'RITIRA PIATTO');
  await expect(waiter.locator('.till-line', { hasText: 'Pasta' })).toContainText('Preso');
  await press(waiter, 'Annulla Esci');
  // The pick-up of Pasta is saved, but the added Lasagne is not sent, so leaving must still ask.
  // "Resta" keeps the order open for the next step.
  await expect(dialogText(waiter)).toContainText('Uscire annullando queste modifiche?');
  await pressDialogButton(waiter, 'Resta');

  // The dish sells out before the waiter sends it.
  await press(cook, 'ESAURITI');
  // The double click stands for a nervous finger: the second click must not undo the first, so the
  // dish has to stay blocked and the button has to offer "SBLOCCA".
  await cook
    .locator('.kds-stocked', { hasText: 'Lasagne' })
    .getByRole('button', { name: 'BLOCCA' })
    .dblclick();
  await expect(cook.locator('.kds-stocked', { hasText: 'Lasagne' })).toContainText('SBLOCCA');
  await press(cook, '✔ CHIUDI');
  // The waiter's page has had Lasagne in the order since before it sold out. Sending must be
  // refused with a message, not accepted on outdated data.
  await press(waiter, /AGGIORNA/);
  await expect(dialogText(waiter)).toContainText('ha appena esaurito la scorta di "Lasagne"');
  await pressDialogButton(waiter);
  await press(waiter, 'Annulla Esci');
  await pressDialogButton(waiter, 'Sì, esci');

  // The cook ticks the last dish of a course, which finishes the course. Then the cook puts the course back on the
  // list. The other kitchen station is not affected.
  await ticket(cook, 1).getByRole('button', { name: 'Tagliata' }).click();
  // Pasta has been picked up and Margherita belongs to the other station, so Tagliata was the last
  // dish that kept this ticket open.
  await expect(ticket(cook, 1)).toBeHidden();
  await expect(table('Uno')).toContainText('RITIRARE!');
  await press(cook, 'PREPARATI');
  await press(cook, 'RIMETTI IN LISTA');
  await press(cook, 'DA PREPARARE');
  await expect(ticket(cook, 1)).toContainText('RICHIAMATO');
  // The recall takes back the tick on Tagliata. With nothing left to fetch, the table returns to
  // occupied.
  await expect(table('Uno')).toContainText('Occupato');
  await press(baker, 'SMARCA TUTTO');
  await expect(baker.getByText('Nessun ordine in questa postazione.')).toBeVisible();
  await expect(table('Uno')).toContainText('RITIRARE!');
  // The recall clears the mark of Tagliata but not that of Pasta, which is already at the table.
  // Course 1 is finished for the pizzeria and listed as put back for the kitchen. The array must
  // match in length, so the Lasagne that was never sent cannot be in it.
  expect(await stored()).toMatchObject({
    carrello: [{ stato_kds: 'consegnato' }, { stato_kds: null }, { nome: 'Margherita' }, { nome: 'Lasagne' }],
    uscite_smarcate: { cucina: [], pizzeria: [1] },
    uscite_ripristinate: { cucina: [1] },
    timestamp_pronto: expect.any(Number),
  });

  // Both kitchen stations change the order at the same moment, and both changes are kept.
  await Promise.all([
    ticket(cook, 2).getByRole('button', { name: 'SMARCA TUTTO' }).click(),
    press(baker, 'PREPARATI').then(() => press(baker, 'RIMETTI IN LISTA')),
  ]);
  await expect(ticket(cook, 2)).toBeHidden();
  // The kitchen has finished course 2, and the pizzeria has taken course 1 back. If one station
  // wrote its own old copy of the whole order, the other's change would be lost.
  await expect.poll(stored).toMatchObject({ uscite_smarcate: { cucina: [2], pizzeria: [] } });
  await press(cook, 'Cambia Postazione');
  // Course 1 was put back and is to be cooked, course 2 is done: one each. The `s` flag lets the
  // pattern span line breaks.
  await expect(cook.locator('[data-station="cucina"]')).toContainText(
    /Da Preparare Ora 1.*Preparati \(Oggi\) 1/s,
  );
});

test('a tap does not finish a ticket that has just moved under the finger', async ({ workIn, backstage }) => {
  // This order is newer and has no called course, so its ticket starts behind that of table Uno.
  const second = {
    ...RECORDS['comande_attive/uno'],
    tavolo: 'Due',
    ultima_chiamata: null,
    timestamp_invio: Date.now() + 1000,
  };
  const cook = await workIn(['comande'], { ...RECORDS, 'comande_attive/due': second });
  await workAt(cook, 'cucina');
  const first = cook.locator('.kds-ticket').first();
  await expect(first).toContainText('Tavolo Uno');
  // Prepares a watch in the page before the tickets move. Asking from the test process after the
  // move would come too late to see the first moment.
  const met = await first.getByRole('button', { name: 'SMARCA TUTTO' }).evaluateHandle((button) => {
    const { x, y } = button.getBoundingClientRect();
    // Tells which button a finger would meet 9 pixels inside the old corner of the button, even if
    // another ticket is there by now.
    const meet = () => document.elementFromPoint(x + 9, y + 9)?.closest('button')?.textContent;
    const told = new Promise((tell) => {
      // The observer runs right after the list of tickets changes, before a tap can be handled. It
      // ignores changes that leave the button at the same horizontal place.
      new MutationObserver(() => button.getBoundingClientRect().x !== x && tell(meet() ?? 'nothing')).observe(
        button.closest('.kds-tickets')!,
        { childList: true },
      );
    });
    // The promise is wrapped in an object because `evaluateHandle` would wait for a bare promise,
    // and the move that settles it comes later.
    return { told };
  });
  // Calling the course and dating the order one minute back puts table Due first, which pushes the
  // ticket of table Uno aside.
  await backstage.write(`${STORE}/comande_attive/due`, {
    ...second,
    ultima_chiamata: 'uscita_1',
    timestamp_invio: Date.now() - 60_000,
  });
  // No button may take a tap at the old place just after the move. Otherwise a tap meant for Uno
  // would finish Due.
  expect(await met.evaluate(({ told }) => told)).toBe('nothing');
  await expect(first).toContainText('Tavolo Due');
  // The block is temporary: Playwright retries the click until the button accepts it.
  await first.getByRole('button', { name: 'SMARCA TUTTO' }).click();
  await expect
    .poll(() => backstage.read(`${STORE}/comande_attive/due`))
    .toMatchObject({ uscite_smarcate: { cucina: [1] } });
});

test('after Enter, the keyboard focus stays on the button or moves to the next kitchen ticket', async ({
  workIn,
}) => {
  const page = await workIn(['comande'], RECORDS);
  await workAt(page, 'cucina');
  await expect(page.locator('#kds')).toBeFocused();
  // The focus moves to the next ticket, not to a dish in it: a second press of Enter would tick the dish.
  await ticket(page, 1).getByRole('button', { name: 'Pasta' }).press('Enter');
  // Ticking changes the ticket, but the focus must stay on the same dish and not fall back to the
  // page.
  await expect(ticket(page, 1).getByRole('button', { name: 'Pasta' })).toBeFocused();
  await ticket(page, 1).getByRole('button', { name: 'Tagliata' }).press('Enter');
  await expect(ticket(page, 2)).toBeFocused();
  // Enter on the ticket itself must do nothing. The next Tab then reaches Lasagne, which is still
  // there to be cooked.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await expect(ticket(page, 2).getByRole('button', { name: 'Lasagne' })).toBeFocused();
  await ticket(page, 2).getByRole('button', { name: 'SMARCA TUTTO' }).press('Enter');
  // No ticket is left to take the focus, so it returns to the board.
  await expect(page.locator('#kds')).toBeFocused();
  await page.keyboard.press('Escape');

  await page.locator('#tab-comande-sala').click();
  await page.locator('.table-open', { hasText: 'Uno' }).click();
  const dishes = page.locator('#comanda-piatti').getByRole('button', { name: 'Tagliata' });
  await dishes.press('Enter');
  await expect(dishes).toBeFocused();
  // The exact name is needed because "2" would also match other buttons with this digit in their
  // name.
  const second = page
    .locator('.till-line', { hasText: 'Pasta' })
    .getByRole('button', { name: '2', exact: true });
  await second.press('Enter');
  await expect(second).toBeFocused();

  const bill = page.locator('#comanda-totali').getByRole('button', { name: 'Pre-Conto' });
  await bill.press('Enter');
  await expect(page.locator('#btn-print-bill')).toBeVisible();
  await page.locator('#btn-print-bill').press('Enter');
  // When the print dialog closes, the focus must return to the button that opened it.
  await expect(bill).toBeFocused();
});

test('on a slow network dishes stay ticked, and a cook who finishes a ticket offline is warned', async ({
  workIn,
  backstage,
}) => {
  const dishes = ['Pasta', 'Tagliata', 'Lasagne', 'Gnocchi', 'Risotto', 'Zuppa'];
  // `line` is wrapped in a function because `map` would pass the index as its second argument, and
  // each dish would land in a different course.
  const cook = await workIn(['comande'], {
    ...RECORDS,
    'comande_attive/uno': { ...RECORDS['comande_attive/uno'], carrello: dishes.map((name) => line(name)) },
  });
  await workAt(cook, 'cucina');
  // Returns a handle to a list that stays in the page, so the observer can go on filling it while
  // the test clicks.
  const lost = await cook.locator('#kds').evaluateHandle((board) => {
    const dishes: (string | null)[] = [];
    const seen = (changes: MutationRecord[]) => {
      // An old value of "true" means that a ticked dish was changed again, for example by an older
      // answer from the server. The name of the dish is noted.
      for (const { target, oldValue } of changes) if (oldValue === 'true') dishes.push(target.textContent);
    };
    const watched = { subtree: true, attributeOldValue: true, attributeFilter: ['aria-pressed'] };
    new MutationObserver(seen).observe(board.querySelector('#kds-content')!, watched);
    return dishes;
  });
  // Holds these requests back for 300 ms, so that the clicks below overtake the saving of earlier
  // ones.
  await cook.route(/documents:/, async (request) => {
    await new Promise((passed) => setTimeout(passed, 300));
    await request.continue();
  });
  const second = ticket(cook, 1).getByRole('button', { name: 'Tagliata' }).locator('b');
  const place = await second.boundingBox();
  // Pasta is left out: with all six dishes ticked, the ticket would be finished and disappear.
  for (const name of dishes.slice(1)) await ticket(cook, 1).getByRole('button', { name }).click();
  // The tick must not wrap a long name: that would move the next dish away from the finger.
  expect(await second.boundingBox()).toEqual(place);
  const marks = async () => {
    const order = await backstage.read(`${STORE}/comande_attive/uno`);
    return (order!.carrello as { stato_kds?: string }[]).map(({ stato_kds }) => stato_kds);
  };
  // Five overlapping saves must all arrive. Pasta has no mark at all, hence `undefined` at its
  // place.
  await expect.poll(marks).toEqual([undefined, ...Array(5).fill('pronto')]);
  // Waits until no dish is being saved, so that a late answer cannot untick one after the list is
  // read.
  await expect(cook.locator('.kds-dish[aria-busy]')).toHaveCount(0);
  expect(await lost.jsonValue()).toEqual([]);

  await cook.context().setOffline(true);
  await press(cook, 'SMARCA TUTTO');
  await expect(dialogText(cook)).toContainText('Sei offline');
  await pressDialogButton(cook);
  // The ticket stays on the board, since its completion could not be saved. The same button works
  // again once the network is back.
  await expect(ticket(cook, 1)).toBeVisible();
  await cook.context().setOffline(false);
  await press(cook, 'SMARCA TUTTO');
  // Finishing the ticket turns the five ready marks into `null` and leaves Pasta, which had none,
  // as it was.
  await expect.poll(marks).toEqual([undefined, ...Array(5).fill(null)]);
});

test('a dish can be put back on sale, and sells out in both of its categories', async ({ workIn }) => {
  // The same id is used in two categories with different stations and prices, so the stock has to
  // be matched by id and not by position in the menu.
  const soldOut = { id_catalogo: 'Pasta', nome: 'Pasta', prezzo: 10, scorta_limite: 0, esaurito: true };
  const menu = [
    { nome: 'Primi', partita: 'cucina', prodotti: [soldOut] },
    { nome: 'Pranzo', partita: 'griglia', prodotti: [{ ...soldOut, prezzo: 8 }] },
  ];
  const cook = await workIn(['comande'], { ...RECORDS, 'config/comande_menu': { menu } });
  const waiter = await workIn(['comande'], {}, { role: 'admin' });
  await workAt(cook, 'cucina');
  await press(cook, 'ESAURITI');
  // Leaving the field saves the stock, which unblocks the dish. The click on "SBLOCCA" must not block it again.
  const portions = cook.locator('.kds-stocked input');
  // Filling the field does not leave it. The click that follows does, so saving the stock and
  // clicking the button happen almost together.
  await portions.fill('9');
  await press(cook, 'SBLOCCA');
  await expect(cook.locator('#kds-stock')).not.toContainText('SBLOCCA');
  await expect(portions).toHaveValue('9');
  await waiter.locator('#tab-comande').click();
  await waiter.locator('.table-open', { hasText: 'Due' }).click();
  await waiter.locator('#comanda-piatti').getByRole('button', { name: 'Pasta' }).click();
  // Sending succeeds only if the waiter's page and the server both regard the dish as back on
  // sale. The pattern accepts the label of a new order or of a changed one.
  await press(waiter, /INVIA|AGGIORNA/);
  await expect(waiter.locator('#modal-presa-comanda')).toBeHidden();

  await press(cook, 'BLOCCA');
  await waiter.locator('.table-open', { hasText: 'Due' }).click();
  // The cook blocked the dish from the kitchen station, and the copy in the other category must be
  // sold out too.
  await waiter.locator('#comanda-categorie').getByRole('button', { name: 'Pranzo' }).click();
  await expect(waiter.locator('#comanda-piatti')).toContainText('ESAURITO');
});

test('a new order rings, even if the browser needs a click before it plays sounds', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['comande'], RECORDS);
  await page.evaluate(() => {
    // Adds a counter to the page's global object, where the test can read it later.
    const heard = Object.assign(globalThis, { rung: 0 });
    const { prototype } = HTMLMediaElement;
    const { load } = prototype;
    const ready = new WeakSet<HTMLMediaElement>();
    // Imitates a browser that blocks sound: an element is unlocked only if it is loaded while a
    // user's click still counts. The original method is still called.
    prototype.load = function () {
      if (navigator.userActivation.isActive) ready.add(this);
      load.call(this);
    };
    // Plays nothing and counts only unlocked elements. A page that tries to ring without having
    // used a click leaves the counter at 0.
    prototype.play = async function () {
      if (ready.has(this)) heard.rung++;
    };
  });
  // These clicks are the ones that can unlock the sound, so the methods must be replaced before
  // them.
  await workAt(page, 'cucina');
  // The existing order has to be on the board first. Otherwise the new one could arrive with it
  // and would not stand out as new.
  await expect(ticket(page, 1)).toBeVisible();
  const order = { ...RECORDS['comande_attive/uno'], tavolo: 'Due', timestamp_modifica: Date.now() };
  await backstage.write(`${STORE}/comande_attive/due`, order);
  // Exactly one ring: the order that was there from the start must not count.
  await expect.poll(() => page.evaluate(() => (globalThis as unknown as { rung: number }).rung)).toBe(1);
});

test('an order entered hours ago, such as a banquet, is cooked and picked up as usual', async ({
  workIn,
}) => {
  // The times carry their offset from UTC, so the test gives the same result in each time zone.
  const entered = (tavolo: string, moment: string) => ({
    ...RECORDS['comande_attive/uno'],
    ...{ tavolo, timestamp_invio: Date.parse(moment), timestamp_modifica: Date.parse(moment) },
    carrello: [line('Pasta'), line('Tagliata', 2)],
  });
  const records = {
    ...RECORDS,
    'config/comande_prefs': { metodo: 'automatico' },
    'comande_attive/uno': entered('Uno', '2026-03-06T10:00+01:00'),
    'comande_attive/due': entered('Due', '2026-03-05T18:00+01:00'),
  };
  // At this moment, the order of Uno is 10.5 hours old and that of Due 26.5 hours, entered the day
  // before.
  const at = '2026-03-06T20:30+01:00';
  const cook = await workIn(['comande'], records, { at });
  const waiter = await workIn(['comande'], {}, { at, role: 'admin' });
  const table = (name: string) => waiter.locator('.table-open', { hasText: name });
  await waiter.locator('#tab-comande').click();
  await table('Due').click();
  await press(waiter, /CHIAMA/);
  // Calling course 2 makes it the one to cook for table Due, although the order itself is from
  // yesterday.
  await press(waiter, 'CHIAMA PORTATA 2');
  await pressDialogButton(waiter);
  await press(waiter, 'Annulla Esci');

  await workAt(cook, 'cucina');
  // Both tables can have a ticket for the same course, so the table's name is needed as well.
  const made = (name: string, course: number) => ticket(cook, course).filter({ hasText: name });
  await made('Due', 2).getByRole('button', { name: 'SMARCA TUTTO' }).click();
  await expect(table('Due')).toContainText('RITIRARE!');
  await made('Uno', 1).getByRole('button', { name: 'SMARCA TUTTO' }).click();
  await expect(table('Uno')).toContainText('RITIRARE!');
  // Finished tickets stay listed, so that cooks can correct mistakes.
  await press(cook, 'PREPARATI');
  // One ticket from each table: neither may drop off the list because its order was entered long
  // ago.
  await expect(cook.locator('.kds-ticket')).toHaveCount(2);
});
