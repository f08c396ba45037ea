/*
 * Drives the reading screen in a browser and compares what the page shows with what ends up in the
 * database. A test gets its page from `workIn`, which is given the machines to start with;
 * `choose` then opens a machine's form, a value is typed or read from a photo, and `save` sends
 * it. `backstage` goes round the page to list stored records or to change data under the user's
 * hands. Text recognition is simulated where its result matters, and `server` or the browser's
 * network is stopped where a test is about lost connections. The form `#res-area` disappears when
 * a reading is done, so many tests wait for that before they go on or look at the records.
 */
import { join } from 'node:path';
import { devices, type Page } from '@playwright/test';
import { STAFF } from './accounts';
import { expect, IN_CLOUD, STORE, test } from './fixture';
import { passTime } from './load/hours';
import { dialogText, enterStore, pressDialogButton, setPageLanguage, wouldAnswerNextQuestion } from './steps';

// The main job: a cook stands before a machine, takes its reading, and goes back to work.

const MACHINES = Object.fromEntries(
  Object.entries({
    'Frigo banco': { min: 0, max: 4 },
    Congelatore: { min: -22, max: -18, locked: true },
    'Cella carni': { min: 0, max: 4, photoRule: 'MANDATORY' },
    Friggitrice: { type: 'olio', max: 25, photoRule: 'NONE' },
    Abbattitore: { type: 'caldo' },
    'Forno a legna': { min: 300, max: 450, photoRule: 'NONE' },
    Piscina: { type: 'spa', min: 26, max: 30, photoRule: 'NONE' },
  }).map(([name, machine]) => [`macchinari/${name}`, { name, ...machine }]),
);

/**
 * Goes through the tab first, so it also works when the last reading left the page on another
 * screen. The button is found by part of its name: a machine called "Frigo" beside "Frigo banco"
 * would match two tiles, and the click would fail.
 */
const choose = async (page: Page, machine: string) => {
  await page.locator('#tab-rilevazione').click();
  await page.getByRole('button', { name: machine }).click();
};

/**
 * Presses the save button and then answers the dialog that follows, whichever it is. A refusal is
 * answered just like a success, so a test that needs to know the reading was stored must check
 * that separately.
 */
const save = async (page: Page) => {
  await page.locator('#btn-save-haccp').click();
  await pressDialogButton(page);
};

/** An old reminder to change the oil. The page asks about it shortly after the user opens the store. */
const OLD_NOTICE = {
  'avvisi_pendenti/old': {
    tipo: 'CAMBIO_OLIO',
    macchinario: 'Cuocipasta',
    valore_tpm: 22,
    data_rilevazione: new Date(0),
    risolto: false,
  },
};
/**
 * Waits for the fryer's name first, so that "Non ora" answers this question and not some other
 * dialog.
 */
const putOffOldNotice = async (page: Page) => {
  await expect(dialogText(page)).toContainText('Cuocipasta');
  await pressDialogButton(page, 'Non ora');
};

/** Simulates the text recognition: it finds this text on each photo. */
const showOnDisplay = (page: Page, rawText: string) =>
  page
    .context()
    .route('**/analyzeImage', (route) => route.fulfill({ json: { result: { success: true, rawText } } }));

/**
 * Hands the file straight to the input, without a camera or a file chooser. It returns once the
 * file is set, not once the page has dealt with it, so tests that depend on the result wait for
 * the value, the preview or an error.
 */
const photograph = (page: Page) =>
  page.locator('#cameraInput').setInputFiles(join(import.meta.dirname, '../app/public/icona_app_192.png'));

/**
 * Sorts the earliest record first: a date converts to its milliseconds, so 1000 against 3000 gives
 * -2000. A missing timestamp converts to NaN, which leaves that record without a defined place.
 */
const byTime = (one: { timestamp?: unknown }, other: { timestamp?: unknown }) =>
  Number(one.timestamp) - Number(other.timestamp);

test('readings of fridges, fryers, chillers, ovens and pools are recorded with their outcome', async ({
  backstage,
  workIn,
}) => {
  // Triples the time limit, because nine readings go through the same form one after the other.
  test.slow();
  const page = await workIn(['macchinari'], MACHINES);

  // `typed` maps the id of an input to its text, and `outcome` is the complete status text. A case
  // without `action` expects null in the register.
  type Case = [machine: string, typed: Record<string, string>, outcome: string, action?: string];
  const value = (typed: string) => ({ 'res-temp-input': typed });
  // The pH stays at 7.2 and both pool cases use 28°, within 26 to 30, so chlorine alone decides:
  // 1.2 passes and 0.2 fails.
  const water = (temperature: string, chlorine: string) => ({
    ...value(temperature),
    'res-spa-cloro': chlorine,
    'res-spa-ph': '7.2',
  });
  // The order matters, because later checks pick register entries by position: 0 is the first
  // fridge reading, 4 the first chiller cycle, 7 the pool with 0 bathers. A new case belongs at
  // the end, or those indexes have to move.
  const cases: Case[] = [
    ['Frigo banco', value('3,5'), '✅ CONFORME'],
    ['Frigo banco', value('9'), '⚠️ FUORI RANGE', 'Regolazione termostato'],
    ['Friggitrice', value('12'), '✅ OLIO CONFORME'],
    ['Friggitrice', value('27'), '⛔ SCARTO (27%) - SPEGNERE E CAMBIARE', 'CHIUSURA FRIGGITRICE'],
    ['Abbattitore', { ...value('2'), 'res-termico-prodotto': 'Ragù' }, '✅ CICLO CONFORME'],
    [
      'Abbattitore',
      { ...value('8'), 'res-termico-prodotto': 'Ragù' },
      '⚠️ CICLO NON CONFORME',
      'Smaltimento prodotto',
    ],
    ['Forno a legna', value('420'), '✅ CONFORME'],
    // 0 bathers is a valid number, and not the same as an empty field.
    ['Piscina', { ...water('28', '1.2'), 'res-spa-bagnanti': '0' }, '✅ VALORI CONFORMI'],
    ['Piscina', water('28', '0.2'), '⚠️ VALORI FUORI RANGE', 'Chiusura Vasca'],
  ];
  // `fill` waits for a visible field, and fields in a closed details element are not visible.
  // Setting `open` directly works even while no pool is selected.
  await page.locator('#res-spa-panel').evaluate((panel: HTMLDetailsElement) => (panel.open = true));
  for (const [machine, typed, outcome, action] of cases) {
    await choose(page, machine);
    for (const [field, text] of Object.entries(typed)) await page.locator(`#${field}`).fill(text);
    // The status has to follow from the typed text alone, before anything is saved. A string given
    // to `toHaveText` must match the whole text, so one outcome cannot pass for a longer one that
    // contains it.
    await expect(page.locator('#res-status')).toHaveText(outcome);
    if (action) await page.locator('#res-correction').selectOption(action);
    await save(page);
    // Without this wait, the next case could start typing while the page is still finishing this
    // reading.
    await expect(page.locator('#res-area')).toBeHidden();
  }

  // Drops the typed fields and turns a missing action into null. The first case becomes machine
  // "Frigo banco", outcome "✅ CONFORME", action null.
  const expected = cases.map(([macchinario, , outcome, action = null]) => ({ macchinario, outcome, action }));
  // The comparison below goes position by position, so the records must be back in the order in
  // which they were saved.
  const register = (await backstage.list('registri_haccp')).sort(byTime);
  expect(
    register.map(({ macchinario, esito, azione }) => ({ macchinario, outcome: esito, action: azione })),
  ).toEqual(expected);
  expect(register[0]).toMatchObject({ type: 'temperature', locale: 'Trattoria', operatore: 'anna' });
  // "3,5" was typed with a comma and is stored as the number 3.5. `is_edited` stays false for an
  // ordinary typed value; other tests expect true where typing stands in for a photo.
  expect(register[0]).toMatchObject({ valore: 3.5, cloro: null, is_edited: false, url_immagine: null });
  expect(register[4]).toMatchObject({ prodotto_lavorato: 'Ragù', tipo_ciclo: 'Abbattimento +3°C' });
  // The 0 bathers must arrive as 0 and not turn into null, while a field that was left empty does
  // become null.
  expect(register[7]).toMatchObject({ num_bagnanti: 0, cloro_combinato: null });

  // A reading is stored twice, in the common register and under its store, with different field
  // names: `valore` and `azione` there, `temperatura` and `azione_correttiva` here.
  const readings = await backstage.list(`${STORE}/registrazioni`);
  expect(readings).toHaveLength(cases.length);
  // Chlorine 0.2 picks out the second pool reading; the first one has 1.2.
  expect(readings.find(({ cloro }) => cloro === 0.2)).toMatchObject({
    macchinario: 'Piscina',
    temperatura: 28,
    ph: 7.2,
    stato: '⚠️ VALORI FUORI RANGE',
    azione_correttiva: 'Chiusura Vasca',
    email: STAFF.utente,
  });

  // Four cases are out of range but three tickets are expected: the fryer at 27% opens none. The
  // names are sorted so that the order of the list does not matter.
  const tickets = await backstage.list('ticket_nc');
  expect(tickets.map(({ macchinario }) => macchinario).sort()).toEqual([
    'Abbattitore',
    'Frigo banco',
    'Piscina',
  ]);
  expect(tickets.find(({ macchinario }) => macchinario === 'Frigo banco')).toMatchObject({
    locale: 'Trattoria',
    stato_ticket: 'APERTO 🔴',
    stato_rilevamento: '⚠️ FUORI RANGE',
    temperatura_rilevata: 9,
    azione_immediata: 'Regolazione termostato',
    operatore_apertura: STAFF.utente,
  });
  expect(tickets.find(({ macchinario }) => macchinario === 'Piscina')).toMatchObject({ cloro: 0.2, ph: 7.2 });
});

test('if the corrective action is "other (see notes)", the user has to write a note', async ({
  backstage,
  workIn,
}) => {
  // A chiller cycle that ends at 8 does not conform, so the form asks for a corrective action.
  const page = await workIn(['macchinari'], MACHINES);
  await choose(page, 'Abbattitore');
  await page.locator('#res-temp-input').fill('8');
  await page.locator('#res-termico-prodotto').fill('Ragù');
  // Enter moves to the next field, and does not save yet.
  await page.locator('#res-termico-prodotto').press('Enter');
  await expect(page.locator('#res-termico-tipo')).toBeFocused();
  await page.locator('#res-correction').selectOption('Altro (vedi note)');
  // This attempt is refused. The helper confirms the message, after which the page must lead the
  // user to the empty note.
  await save(page);
  await expect(page.locator('#res-note')).toBeFocused();
  await page.locator('#res-note').fill('Servito subito');
  await save(page);
  await expect(page.locator('#res-area')).toBeHidden();
  // Matching against an array also compares its length, so this shows that the refused attempt
  // left no record behind.
  expect(await backstage.list(`${STORE}/registrazioni`)).toMatchObject([{ note: 'Servito subito' }]);
});

test('ambiguous numbers are rejected: pool water "1.250" and cycle minutes "1,30"', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MACHINES);
  await page.locator('#res-spa-panel').evaluate((panel: HTMLDetailsElement) => (panel.open = true));
  // `odd` is the id of the field that receives the ambiguous text. `mistyped` has to be refused
  // there, and `meant` is what the user enters instead.
  type Case = [machine: string, typed: Record<string, string>, odd: string, mistyped: string, meant: string];
  const cases: Case[] = [
    ['Piscina', { 'res-spa-cloro': '1.2', 'res-spa-ph': '7.2' }, 'res-spa-reintegro', '1.250', '1.250,5'],
    ['Abbattitore', { 'res-termico-prodotto': 'Ragù' }, 'res-termico-minuti', '1,30', '90'],
  ];
  for (const [machine, typed, odd, mistyped, meant] of cases) {
    await choose(page, machine);
    // Both values are within limits, 28 for the pool and 3 for the chiller. No corrective action
    // is needed, so the ambiguous field is the one thing that stands in the way of saving.
    await page.locator('#res-temp-input').fill(machine === 'Piscina' ? '28' : '3');
    for (const [field, text] of Object.entries(typed)) await page.locator(`#${field}`).fill(text);
    await page.locator(`#${odd}`).fill(mistyped);
    await page.locator('#btn-save-haccp').click();
    // The message has to quote the refused text, which also tells it apart from the dialog after a
    // successful save.
    await expect(dialogText(page)).toContainText(mistyped);
    await pressDialogButton(page);
    await page.locator(`#${odd}`).fill(meant);
    await save(page);
    await expect(page.locator('#res-area')).toBeHidden();
  }
  expect((await backstage.list('registri_haccp')).sort(byTime)).toMatchObject([
    { macchinario: 'Piscina', reintegro_mc: 1250 },
    { macchinario: 'Abbattitore', minuti_ciclo: 90 },
  ]);
});

test('on a phone, recording a reading takes three taps and typing the value', async ({
  backstage,
  workIn,
}) => {
  // The phone profile switches on touch input, without which `tap` fails.
  const page = await workIn(['macchinari'], MACHINES, { device: devices['Pixel 7'] });
  const keys = page.locator('#virtual-keypad');
  const machine = (name: string) => page.getByRole('button', { name });

  await page.locator('#tab-rilevazione').tap();
  await machine('Cella carni').tap();
  // "Cella carni" demands a photo, so the camera button stands out and the keypad stays closed.
  // "Frigo banco" has no such rule, and its keypad opens at once.
  await expect(page.locator('#btn-camera')).not.toHaveClass(/btn-quiet/);
  await expect(keys).toBeHidden();
  // The box is measured from the edge of the viewport, so the tile must be in view before its
  // coordinates can serve for raw touches.
  await machine('Frigo banco').scrollIntoViewIfNeeded();
  const { x, y } = (await machine('Frigo banco').boundingBox())!;
  // The second tap of a double tap neither closes the keypad nor types a digit.
  const finger = await page.context().newCDPSession(page);
  // Sends bare touch events, as `tap` would wait between the two taps for the page to be ready.
  // The point lies 40 by 20 pixels inside the tile, and a `touchEnd` must carry no touch points.
  const touch = (type: 'touchStart' | 'touchEnd') =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchStart' ? [{ x: x + 40, y: y + 20 }] : [],
    });
  // The four events are sent without waiting for one another, so the second tap lands as soon as
  // possible after the first.
  await Promise.all([touch('touchStart'), touch('touchEnd'), touch('touchStart'), touch('touchEnd')]);
  await expect(keys).toBeVisible();
  await expect(page.locator('#res-machine')).toBeInViewport();
  // An empty field shows that the second tap did not press a key of the keypad that had just
  // opened under the finger.
  await expect(page.locator('#res-temp-input')).toHaveValue('');
  await page.keyboard.type('3.5');
  await expect(page.locator('#res-status')).toHaveText('✅ CONFORME');
  await expect(page.locator('#res-status')).toBeInViewport();
  // The third tap, after the tab and the machine. The form is expected to close without a dialog
  // to answer, which is why `save` is not used here.
  await page.locator('#btn-save-haccp').tap();
  await expect(page.locator('#res-area')).toBeHidden();
  // The form may close before the record has reached the database, hence the polling.
  await expect.poll(() => backstage.list('registri_haccp')).toHaveLength(1);

  // On a tablet in landscape format, the keypad opens beside the form.
  await page.setViewportSize({ width: 1024, height: 768 });
  await page.locator('#tab-rilevazione').tap();
  await machine('Frigo banco').tap();
  await expect(keys).toHaveClass(/beside/);
  // Ratio 1 asks for the whole element to be in view. By default, a visible sliver would be
  // enough.
  for (const part of ['#res-machine', '#btn-save-haccp'])
    await expect(page.locator(part)).toBeInViewport({ ratio: 1 });
});

test('from the list of stores to a saved reading, the keyboard is enough', async ({ workIn }) => {
  const page = await workIn(['macchinari'], MACHINES);
  // `workIn` leaves the page inside the store; the reload brings back the list of stores, where
  // this test begins.
  await page.reload();
  // Sends keys to whatever has the focus. `press` on a locator focuses its element first, so these
  // bare presses are the ones that prove the page itself put the focus in the right place.
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  // Wait until the page has replaced the snapshot of its first screen.
  await expect(page.locator('#location-select-card h1')).toBeFocused();
  await page.locator('#location-buttons-list summary').press('Enter');
  await page.locator('.store-body').press('Enter');
  await expect(page.locator('#mode-dashboard')).toBeVisible();
  await page.locator('#tab-rilevazione').press('Enter');
  // Pressing Tab before the seven tiles exist could move the focus elsewhere.
  await expect(page.locator('#machine-tiles button')).toHaveCount(Object.keys(MACHINES).length);
  await press('Tab');
  // The first tile is the first name in the alphabet, although "Frigo banco" comes first in
  // `MACHINES`.
  await expect(page.getByRole('button', { name: 'Abbattitore' })).toBeFocused();
  await page.getByRole('button', { name: 'Frigo banco' }).press('Enter');
  // 9 is above the limit of 4, so Enter must lead to the demand for a corrective action and not to
  // a saved reading.
  await press('9', 'Enter');
  await expect(dialogText(page)).toContainText('Azione Correttiva');
  await press('Enter');
  await expect(page.locator('#res-correction')).toBeFocused();
  // The language changes while the form is open and half filled in. The next message must already
  // use it, and the test then returns to Italian because the texts it expects later are Italian.
  await setPageLanguage(page, 'en');
  await page.locator('#btn-save-haccp').press('Enter');
  await expect(dialogText(page)).toContainText('A corrective action is required');
  await press('Enter');
  await setPageLanguage(page, 'it');
  await page.locator('#res-correction').selectOption('Regolazione termostato');
  await page.locator('#btn-save-haccp').press('Enter');
  await expect(dialogText(page)).toContainText('Salvato');
  await press('Enter');
  await expect(page.locator('#heading-registro')).toBeFocused();
  await expect(page.locator('#list')).toContainText('Frigo banco');
});

test('if the value has to come from a photo, the user must confirm before typing it', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MACHINES);
  const value = page.locator('#res-temp-input');

  // The display text also holds a date and the figure 4 after "SET". The page must pick -19.5 from
  // it, which lies between -22 and -18 and so needs no corrective action.
  await showOnDisplay(page, '24/03/26 SET 4 -19,5°C');
  await choose(page, 'Congelatore');
  await photograph(page);
  await expect(value).toHaveValue('-19.5');
  // On this machine, the value from the photo cannot be changed by typing until the user unlocks
  // the field.
  await expect(value).toBeDisabled();
  await save(page);

  // The route added last is asked first, so this text takes the place of the earlier one. It
  // contains a number, 88, which must not be accepted as a temperature.
  await showOnDisplay(page, 'Err 88');
  await choose(page, 'Congelatore');
  await photograph(page);
  await expect(dialogText(page)).toContainText('Lettura fallita');
  await pressDialogButton(page);
  await expect(value).toHaveValue('');
  await page.locator('#btn-unlock-temp').click();
  // Cancelling the question must leave the field locked; the second attempt, with "Conferma",
  // opens it.
  await pressDialogButton(page, 'Annulla');
  await expect(value).toBeDisabled();
  await page.locator('#btn-unlock-temp').click();
  await pressDialogButton(page, 'Conferma');
  await value.fill('-20');
  await save(page);

  // This reading is abandoned before it is saved. Its photo and its value of 3 must not turn up in
  // any record.
  await showOnDisplay(page, '3');
  await choose(page, 'Frigo banco');
  await photograph(page);
  await expect(value).toHaveValue('3');
  // The photo is not used for the next machine.
  await choose(page, 'Cella carni');
  await expect(page.locator('#res-photo-preview')).toBeHidden();
  // The field is locked here by the rule that a photo is mandatory, not by the `locked` setting of
  // the freezer.
  await expect(value).toBeDisabled();
  await page.locator('#btn-unlock-temp').click();
  await pressDialogButton(page, 'Conferma');
  await value.fill('2');
  await save(page);
  await expect(page.locator('#res-area')).toBeHidden();

  // Hours later, the cook takes the next readings.
  await page.clock.setFixedTime(Date.now() + 4 * 3_600_000);
  // The field must be locked again, although the user confirmed for this same machine earlier. If
  // it were still open, there would be no question to confirm.
  await choose(page, 'Cella carni');
  await page.locator('#btn-unlock-temp').click();
  await pressDialogButton(page, 'Conferma');
  await value.fill('1');
  await save(page);
  await expect(page.locator('#res-area')).toBeHidden();

  // Reduces a record to four parts: the value, what was recognised on the photo, whether it counts
  // as edited, and whether a photo is attached. The -20 keeps its unreadable photo with nothing
  // recognised; the 2 and the 1 have no photo at all.
  const readings = (await backstage.list(`${STORE}/registrazioni`)).map(
    ({ temperatura, temp_ocr, is_edited, url_immagine }) => [
      temperatura,
      temp_ocr,
      is_edited,
      url_immagine !== null,
    ],
  );
  // The next check accepts extra records and any order, so the count is what rules out a fifth
  // reading, such as the abandoned 3.
  expect(readings).toHaveLength(4);
  expect(readings).toEqual(
    expect.arrayContaining([
      [-19.5, -19.5, false, true],
      [-20, null, true, true],
      [2, null, true, false],
      [1, null, true, false],
    ]),
  );
});

test(
  'a reading taken offline is sent once, with its photo and its ticket',
  IN_CLOUD,
  async ({ backstage, workIn }) => {
    const page = await workIn(['macchinari'], MACHINES);
    // The page is reloaded offline further down, and that needs a service worker that is already
    // in control of its files. `void` keeps the registration from being passed out of the browser.
    await page.evaluate(async () => void (await navigator.serviceWorker.ready));
    await choose(page, 'Frigo banco');

    await page.context().setOffline(true);
    await photograph(page);
    await expect(page.locator('#res-photo-progress')).toContainText('Rete Assente');
    // 11 is above 4, so the first save ends with the demand for an action and leaves the form
    // open. The second one, with an action chosen, goes through.
    await page.locator('#res-temp-input').fill('11');
    await save(page);
    await expect(page.locator('#mode-rilevazione')).toBeVisible();
    await page.locator('#res-correction').selectOption('Regolazione termostato');
    await save(page);
    await expect(page.locator('#res-area')).toBeHidden();

    // The reload empties the page's memory while it is still offline. The reading and its photo
    // survive only if the browser has stored them.
    await page.reload();
    await enterStore(page, 'Trattoria');
    await choose(page, 'Friggitrice');
    await page.locator('#res-temp-input').fill('12');
    await save(page);
    await page.locator('#tab-registro').click();
    await expect(page.locator('#mode-registro')).toContainText('Frigo banco');
    // The page lists the reading from its own copy, while the database has none. Going offline
    // affects the browser context, so `backstage` can still ask.
    expect(await backstage.list(`${STORE}/registrazioni`)).toEqual([]);
    await page.context().setOffline(false);

    const fridge = async () =>
      (await backstage.list(`${STORE}/registrazioni`)).filter(
        ({ macchinario }) => macchinario === 'Frigo banco',
      );
    // The record may arrive before its photo, so the test waits for the address of the photo and
    // not just for the record.
    await expect.poll(async () => (await fridge())[0]?.url_immagine).toMatch(/^http/);
    // An empty rest shows that the reading was sent once, in spite of the reload and the return of
    // the network.
    const [reading, ...others] = await fridge();
    expect(others).toEqual([]);
    expect(reading).toMatchObject({ temperatura: 11, is_edited: true, temp_ocr: null });
    const photo = await page.request.get(reading!.url_immagine as string);
    // The chosen file is a PNG, so the page must have converted the photo before sending it.
    expect(photo.headers()['content-type']).toBe('image/jpeg');
    // Two readings, fridge and fryer, but one ticket: 12% oil is within its limit.
    expect(await backstage.list('registri_haccp')).toHaveLength(2);
    expect(await backstage.list('ticket_nc')).toHaveLength(1);
  },
);

test('a value typed on a phone replaces the one from the photo, even if the photo is read late', async ({
  workIn,
}) => {
  const page = await workIn(['macchinari'], MACHINES, { device: devices['Pixel 7'] });
  const value = page.locator('#res-temp-input');
  // Taps one key of the on-screen keypad for each character, so "-9.5" takes four taps.
  const type = async (keys: string) => {
    for (const key of keys) await page.locator(`#virtual-keypad [data-key="${key}"]`).tap();
  };
  await showOnDisplay(page, '-19,5°C');
  await choose(page, 'Congelatore');
  await photograph(page);
  await expect(value).toHaveValue('-19.5');
  await page.locator('#btn-unlock-temp').tap();
  await pressDialogButton(page, 'Conferma');
  // The typed digits must take the place of the recognised -19.5 and not be added to it.
  await type('-9.5');
  await expect(value).toHaveValue('-9.5');
  await page.locator('#key-close').tap();

  await showOnDisplay(page, '3,1');
  let letGo = () => {};
  const isLetGo = new Promise<void>((done) => {
    letGo = done;
  });
  // Holds back the recognition until `letGo` is called. Routes of the page come before those of
  // the context, and `fallback` then passes the request on to the simulated answer "3,1".
  await page.route('**/analyzeImage', (route) => isLetGo.then(() => route.fallback()));
  await choose(page, 'Frigo banco');
  await photograph(page);
  // Opens the keypad while the photo is still being read, so that the recognised value arrives
  // with the keypad open.
  await value.tap();
  letGo();
  await expect(page.locator('#numpad-display')).toHaveText('3.1');
  // The result must be 8.4; appending to the recognised value would give "3.18.4".
  await type('8.4');
  await expect(value).toHaveValue('8.4');
  // After the keypad was closed, the next typed value replaces the one before.
  await page.locator('#key-close').tap();
  await value.tap();
  await type('3.9');
  await expect(value).toHaveValue('3.9');
  await page.locator('#key-close').tap();

  // On this machine, the value read from the photo is locked. The keypad closes, so that no digits are added to it.
  let read = () => {};
  const isRead = new Promise<void>((done) => {
    read = done;
  });
  await showOnDisplay(page, '-19,5°C');
  // This newer hold is asked first. When it falls back, the request meets the earlier one, which
  // has already been released, and so reaches the simulated text.
  await page.route('**/analyzeImage', (route) => isRead.then(() => route.fallback()));
  await choose(page, 'Congelatore');
  await photograph(page);
  await value.tap();
  // The number is left unfinished on purpose. When the photo has been read, the locked -19.5 must
  // replace this "-2".
  await type('-2');
  // The next tap must not hit the save button below the keypad.
  const met = page.evaluate(
    () =>
      new Promise((tell) => {
        const save = document.getElementById('btn-save-haccp')!;
        const keypad = document.getElementById('virtual-keypad')!;
        // Once the keypad is no longer visible, reports whether a tap just inside the corner of
        // the save button would hit that button. A promise settles once, so the first moment after
        // closing counts and later changes are ignored.
        const meet = () => {
          const { x, y } = save.getBoundingClientRect();
          if (!keypad.checkVisibility()) tell(document.elementFromPoint(x + 9, y + 9) === save);
        };
        // An observer is told right after the attribute change, before another tap can be handled.
        // Checking from outside the browser could come too late to see that moment.
        new MutationObserver(meet).observe(keypad, { attributes: true });
      }),
  );
  // The observer has to be in place before the value arrives. Its promise must not be awaited
  // earlier, because it settles only when the keypad closes, which this call brings about.
  read();
  await expect(value).toHaveValue('-19.5');
  await expect(page.locator('#virtual-keypad')).toBeHidden();
  expect(await met).toBe(false);
});

test('a new photo clears the value that was read from the previous one', async ({ backstage, workIn }) => {
  const page = await workIn(['macchinari'], MACHINES);
  await choose(page, 'Frigo banco');
  await showOnDisplay(page, '3.5');
  await photograph(page);
  await expect(page.locator('#res-temp-input')).toHaveValue('3.5');
  // From now on the recognition reports a failure, because this newer route comes before the one
  // that returned 3.5.
  await page
    .context()
    .route('**/analyzeImage', (route) => route.fulfill({ json: { result: { success: false } } }));
  await photograph(page);
  await expect(page.locator('#res-photo-error')).toBeVisible();
  // The 3.5 belonged to the first photo. If it stayed, it would be saved beside a picture that
  // does not show it.
  await expect(page.locator('#res-temp-input')).toHaveValue('');

  // A value typed below an unreadable photo is marked as typed.
  await page.locator('#res-temp-input').fill('2');
  await save(page);
  await expect(page.locator('#res-area')).toBeHidden();
  const [record] = await backstage.list('registri_haccp');
  // The unreadable photo is still stored with the reading, as evidence beside the typed value.
  expect(record).toMatchObject({ valore: 2, is_edited: true, url_immagine: expect.stringMatching(/^http/) });
});

test('a photo is saved with its reading, even if the user saves before the photo is resized', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MACHINES);
  // Makes decoding an image take one second longer, so that there is time to save before the photo
  // is ready. The change must be made before the photo is chosen, and a reload would undo it.
  await page.evaluate(() => {
    const { decode } = HTMLImageElement.prototype;
    HTMLImageElement.prototype.decode = async function () {
      await decode.call(this);
      await new Promise((done) => setTimeout(done, 1000));
    };
  });
  await choose(page, 'Frigo banco');
  await page.locator('#res-temp-input').fill('3');
  await photograph(page);
  // Clicks without `save`, because the dialog appears later and the test has to act in the
  // meantime.
  await page.locator('#btn-save-haccp').click();
  // Meanwhile the cook stands before the next machine.
  await page.getByRole('button', { name: 'Friggitrice' }).click();
  await page.locator('#res-temp-input').fill('12');
  // This dialog belongs to the fridge, although the fryer's form is open by now. The record must
  // hold the fridge's value and photo, and the 12 typed for the fryer must stay where it is.
  await pressDialogButton(page);
  expect(await backstage.list('registri_haccp')).toEqual([
    expect.objectContaining({
      macchinario: 'Frigo banco',
      valore: 3,
      url_immagine: expect.stringMatching(/^http/),
    }),
  ]);
  await expect(page.locator('#res-temp-input')).toHaveValue('12');

  // A user who reopens the reading screen before the reading is saved stays on that screen.
  await choose(page, 'Frigo banco');
  await page.locator('#res-temp-input').fill('4');
  await photograph(page);
  await page.locator('#btn-save-haccp').click();
  // Reopens the reading screen while the save is still waiting for the photo. When it ends, the
  // photo must be gone but the user must not be taken to another screen.
  await page.locator('#tab-rilevazione').click();
  await pressDialogButton(page);
  await expect(page.locator('#res-photo-preview')).toBeHidden();
  await expect(page.locator('#mode-rilevazione')).toBeVisible();
  // Both records are fridge readings; the fryer's 12 was never saved.
  expect(await backstage.list('registri_haccp')).toHaveLength(2);
});

test('the photo and minutes of one blast chiller reading are not copied to the next', async ({
  backstage,
  server,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MACHINES);
  // Takes field names without their common prefix: `temp-input` stands for the input
  // `#res-temp-input`.
  const enter = async (fields: Record<string, string>) => {
    for (const [field, typed] of Object.entries(fields)) await page.locator(`#res-${field}`).fill(typed);
  };
  await choose(page, 'Abbattitore');
  await photograph(page);
  // Waits until the attempt to read the photo has ended, so that it cannot interfere with the
  // values typed next.
  await expect(page.locator('#res-photo-error')).toBeVisible();
  await enter({ 'temp-input': '3', 'termico-prodotto': 'Ragù', 'termico-minuti': '90' });
  // While the server stands still, the save stays unfinished, which gives time to type into the
  // form during it.
  server.freeze();
  await page.locator('#btn-save-haccp').click();
  // `force` skips the checks that would wait for a field that is covered or disabled. Whatever
  // becomes of these keystrokes, the first record must still say "Ragù".
  await page.locator('#res-termico-prodotto').click({ force: true });
  await page.keyboard.type('Lasagne');
  server.thaw();
  await pressDialogButton(page);
  await choose(page, 'Abbattitore');
  // No photo is taken and no minutes are entered this time, so null in both places shows that
  // nothing was left over from the first cycle.
  await enter({ 'temp-input': '2', 'termico-prodotto': 'Lasagne' });
  await save(page);
  const [first, second] = (await backstage.list('registri_haccp')).sort(byTime);
  expect(first).toMatchObject({ prodotto_lavorato: 'Ragù', minuti_ciclo: 90 });
  expect(second).toMatchObject({ prodotto_lavorato: 'Lasagne', minuti_ciclo: null, url_immagine: null });
});

test("if a machine's limits change during a reading, the new limits apply", async ({ backstage, workIn }) => {
  const page = await workIn(['macchinari'], MACHINES);
  await choose(page, 'Frigo banco');
  // 4 is exactly the upper limit and still conforms.
  await page.locator('#res-temp-input').fill('4');
  await expect(page.locator('#res-status')).toHaveText('✅ CONFORME');
  // Changes the limits behind the page while 4 is already typed. The status, the limits shown and
  // the corrective action must follow without another keystroke.
  await backstage.write(`${STORE}/macchinari/Frigo banco`, { min: -22, max: -18 });
  await expect(page.locator('#res-status')).toHaveText('⚠️ FUORI RANGE');
  await expect(page.locator('#res-value-limits')).toHaveText('(-22° / -18°)');
  await expect(page.locator('#res-correction')).toBeVisible();
});

test('a reading that the server refuses is not listed', async ({ backstage, workIn }) => {
  const page = await workIn(['macchinari'], MACHINES);
  // The page still lets this user fill in the form; the refusal comes from the server when the
  // reading is written.
  await backstage.write(`ruoli_utenti/${STAFF.utente}`, { role: 'lettore' });
  // If the refusal arrives late, the page has already cleared the form. Retry until it arrives in time.
  await expect(async () => {
    await choose(page, 'Frigo banco');
    await page.locator('#res-temp-input').fill('3');
    await page.locator('#btn-save-haccp').click();
    await expect(dialogText(page)).toContainText('Frigo banco: 3');
    await pressDialogButton(page);
    // The refused value must still be in the form. The short limit makes a failed attempt end
    // quickly, and the whole round then starts again.
    await expect(page.locator('#res-temp-input')).toHaveValue('3', { timeout: 1000 });
  }).toPass();
  await page.locator('#tab-registro').click();
  await expect(page.locator('#list')).toHaveText('Nessun dato trovato nel periodo selezionato.');
});

test('a badge says that records are unsent while write requests fail', async ({
  address,
  backstage,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MACHINES, { device: { isDriven: true } });
  const device = page.context();
  // Saves through the first tab while write requests are cut off, then looks for the badge in the
  // given tab. The route belongs to the context, so it affects both tabs, and it stays until the
  // caller removes it.
  const saveInVain = async (tab: Page) => {
    await device.route('**/Write/channel?*', (route) => route.abort());
    await choose(page, 'Friggitrice');
    await page.locator('#res-temp-input').fill('12');
    await save(page);
    await expect(tab.locator('#offline-badge')).toContainText('DATI NON ANCORA INVIATI');
  };
  await saveInVain(page);
  await device.unroute('**/Write/channel?*');
  // Sending may resume only at a later retry, so the wait is long.
  await expect(page.locator('#offline-badge')).toBeHidden({ timeout: 60_000 });

  // If the tab that saved a reading is closed, another tab sends the reading, and hides the offline badge.
  const other = await device.newPage();
  await other.goto(address);
  await saveInVain(other);
  // Closes the tab that took the second reading before it could be sent. The total of two below
  // needs the other tab to deliver it.
  await page.close();
  await device.unroute('**/Write/channel?*');
  await expect.poll(() => backstage.list(`${STORE}/registrazioni`), { timeout: 60_000 }).toHaveLength(2);
  await passTime(other, 60_000, Date.now());
  await expect(other.locator('#offline-badge')).toBeHidden();
});

test('if the server does not answer, the user can go on, and the photo is sent later', async ({
  backstage,
  server,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MACHINES);
  await choose(page, 'Frigo banco');

  // Neither the server nor the text recognition for photos answers.
  await page.context().route('**/analyzeImage', () => {});
  // Freezing comes before the photo, so that the upload hangs as well as the reading.
  server.freeze();
  await photograph(page);
  await page.locator('#res-temp-input').fill('3');
  await page.locator('#btn-save-haccp').click();
  // While the first reading is being saved, the cook goes on to the next machine.
  await page.getByRole('button', { name: 'Friggitrice' }).click();
  await page.locator('#res-temp-input').fill('12');
  // The page must stop waiting by itself and tell the user that the reading is kept offline. By
  // then the fryer's form is open, and answering this dialog must not clear its 12.
  await expect(page.locator('#sys-modal-title')).toHaveText('Salvato Offline', { timeout: 10_000 });
  await pressDialogButton(page);
  await expect(page.locator('#res-temp-input')).toHaveValue('12');
  await page.locator('#btn-save-haccp').click();
  await expect(page.locator('#res-area')).toBeHidden();
  await page.locator('#tab-registro').click();
  await expect(page.locator('#mode-registro')).toContainText('Friggitrice');
  await expect(page.locator('#mode-registro')).toContainText('Frigo banco');
  await expect(page.locator('#offline-badge')).toBeVisible();

  server.thaw();
  await expect(page.locator('#offline-badge')).toBeHidden();
  // Pairs each machine with its photo, to show that the late upload is attached to the fridge and
  // that the fryer's reading stays without one.
  const photos = async () =>
    (await backstage.list(`${STORE}/registrazioni`)).map(({ macchinario, url_immagine }) => [
      macchinario,
      url_immagine,
    ]);
  await expect.poll(photos).toContainEqual(['Frigo banco', expect.stringMatching(/^http/)]);
  expect(await photos()).toContainEqual(['Friggitrice', null]);
  expect(await backstage.list('registri_haccp')).toHaveLength(2);
});

test('a photo waits for an unreachable server, even after a reload', async ({
  backstage,
  server,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MACHINES);
  // The reload below happens while the server is down, so the service worker has to be ready
  // beforehand.
  await page.evaluate(async () => void (await navigator.serviceWorker.ready));
  await choose(page, 'Frigo banco');
  await server.kill();
  await photograph(page);
  await page.locator('#res-temp-input').fill('3');
  await page.locator('#btn-save-haccp').click();
  await expect(page.locator('#sys-modal-title')).toHaveText('Salvato Offline', { timeout: 10_000 });

  // Uploads fail at once now, instead of after 15 seconds.
  let isLost = true;
  // The flag is looked at for each request, so clearing it later lets uploads through without
  // removing the route.
  await page
    .context()
    .route('**/v0/b/**', (route) => (isLost ? route.fulfill({ status: 400 }) : route.continue()));
  await page.reload();
  await enterStore(page, 'Trattoria');
  // Cleared before the server returns, so that no upload is turned away once the server is back.
  isLost = false;
  await server.start();
  const photo = async () => (await backstage.list(`${STORE}/registrazioni`))[0]?.url_immagine;
  await expect.poll(photo).toMatch(/^http/);
});

test('staff are asked about oil near its limit until they have changed it', async ({ backstage, workIn }) => {
  // A second old reminder, for the fryer that is marked as deleted below.
  const sold = { ...OLD_NOTICE['avvisi_pendenti/old'], macchinario: 'Wok', data_rilevazione: new Date(1) };
  const page = await workIn(['macchinari'], {
    ...MACHINES,
    ...OLD_NOTICE,
    // The page does not ask about the oil of a deleted fryer.
    'macchinari/sold': { name: 'Wok', type: 'olio', max: 25, deleted: true },
    'avvisi_pendenti/sold': sold,
  });
  await putOffOldNotice(page);
  await choose(page, 'Friggitrice');
  // 25 is exactly the limit: it can be saved without a corrective action, yet it is near enough to
  // leave a reminder.
  await page.locator('#res-temp-input').fill('25');
  await save(page);
  await expect(page.locator('#res-area')).toBeHidden();
  const earlier = {
    tipo: 'CAMBIO_OLIO',
    macchinario: 'Friggitrice',
    valore_tpm: 22,
    data_rilevazione: new Date(0),
    risolto: false,
  };
  // Adds twenty older reminders for the same fryer, which must be treated together with the new
  // one.
  await backstage.writeMany(
    Array.from({ length: 20 }, (_, index) => [`${STORE}/avvisi_pendenti/${index}`, earlier]),
  );

  await page.reload();
  await enterStore(page, 'Trattoria');
  // The question about the oil must ignore a tap that was meant for the screen below it.
  const isMet = wouldAnswerNextQuestion(page);
  const question = page.locator('#sys-modal-msg', { hasText: 'ESEGUIRE IL CAMBIO OLIO ADESSO?' });
  await expect(question).toContainText('"Friggitrice"');
  // The question must show the 25% of the latest reading, not the 22% of the older reminders.
  await expect(question).toContainText('25%');
  expect(await isMet).toBe(false);
  // Putting the question off does not settle it: after a change to the store's own record, it must
  // be on the screen again.
  await pressDialogButton(page, 'Non ora');
  await backstage.write(STORE, { indirizzo: 'Via Roma 1' });
  await expect(question).toBeVisible();
  // A second session gets the same question while the first still has it open, so both can answer.
  const colleague = await workIn(['macchinari']);
  await expect(dialogText(colleague)).toContainText('ESEGUIRE IL CAMBIO OLIO ADESSO?');
  await pressDialogButton(page, 'Sì, cambiato');
  await expect(dialogText(page)).toContainText('registrato con successo');

  const settled = async () =>
    (await backstage.list(`${STORE}/avvisi_pendenti`)).filter(({ risolto }) => risolto).length;
  // Twenty written reminders and the one from the 25% reading make 21. Those for "Cuocipasta" and
  // "Wok" stay open.
  await expect.poll(settled).toBe(21);
  // The colleague answers a question that is already settled. The page must say so and not record
  // a second oil change.
  await pressDialogButton(colleague, 'Sì, cambiato');
  await expect(dialogText(colleague)).toContainText('è già stato registrato');
  expect(await backstage.list('registri_haccp')).toContainEqual(
    expect.objectContaining({ esito: 'CAMBIO OLIO', macchinario: 'Friggitrice', valore: 0 }),
  );
  // One is the 25% reading, the other the oil change.
  expect(await backstage.list(`${STORE}/registrazioni`)).toHaveLength(2);
  expect(await backstage.list('ticket_nc')).toEqual([]);
});

test("an oil reminder shows the fryer's new name, and a reading of fresh oil resolves it", async ({
  backstage,
  workIn,
}) => {
  // The reminder was stored under the name "Cuocipasta". The list of previous names is what
  // connects it with this fryer.
  const fryer = {
    name: 'Fritti sala',
    nomi_precedenti: ['Cuocipasta'],
    type: 'olio',
    max: 25,
    photoRule: 'NONE',
  };
  const page = await workIn(['macchinari'], { 'macchinari/oil': fryer, ...OLD_NOTICE });
  await expect(dialogText(page)).toContainText('"Fritti sala"');
  await pressDialogButton(page, 'Non ora');
  await choose(page, 'Fritti sala');
  // At 5% the oil counts as fresh, so the reminder is resolved although the user answered "Non
  // ora".
  await page.locator('#res-temp-input').fill('5');
  await save(page);
  await expect.poll(() => backstage.read(`${STORE}/avvisi_pendenti/old`)).toMatchObject({ risolto: true });
});

test('notes, photos and actions entered for an earlier reading are not saved with the next one', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['macchinari'], {
    ...MACHINES,
    ...OLD_NOTICE,
    'macchinari/Idromassaggio': { ...MACHINES['macchinari/Piscina'], name: 'Idromassaggio' },
  });
  const value = page.locator('#res-temp-input');
  const saved = () => backstage.list(`${STORE}/registrazioni`);

  await putOffOldNotice(page);
  // The user chooses "change the oil" for a mistyped value, and then corrects the value: the oil was not changed.
  await choose(page, 'Friggitrice');
  // 24 is below the limit of 25 but close to it, so it leaves a reminder that the last check
  // expects to find still open.
  await value.fill('24');
  await save(page);
  await choose(page, 'Friggitrice');
  await value.fill('27');
  await page.locator('#res-correction').selectOption('CAMBIO OLIO IMMEDIATO');
  // 17 is within the limit, so the oil change chosen for 27 no longer applies. Unlike the 5% in
  // the test above, it does not count as fresh oil either, so the reminder must stay.
  await value.fill('17');
  await page.locator('#res-note').fill('Filtrato');
  await save(page);

  await choose(page, 'Piscina');
  await expect(page.locator('#res-note')).toHaveValue('');
  await page.locator('#res-spa-cloro').fill('1.2');
  await page.locator('#res-spa-ph').fill('7.2');
  await page.locator('#res-note').fill('Bocchetta rotta');
  // The corrective action "add chlorine" was chosen for the previous value, so it is cleared.
  await value.fill('28');
  await page.locator('#res-spa-cloro').fill('0.2');
  await page.locator('#res-correction').selectOption('Aggiunta Cloro / Trattamento chimico');
  await page.locator('#res-spa-cloro').fill('1.2');
  await page.locator('#res-spa-ph').fill('8');
  await expect(page.locator('#res-correction')).toHaveValue('');
  // Switches pools with the first one unsaved. Had its chlorine and pH been carried over, the
  // temperature would complete the entry and give an outcome; "--" shows that they were not.
  await page.getByRole('button', { name: 'Idromassaggio' }).click();
  await value.fill('28');
  await expect(page.locator('#res-status')).toHaveText('--');
  await expect(page.locator('#res-note')).toHaveValue('');

  await choose(page, 'Frigo banco');
  await photograph(page);
  await expect(page.locator('#res-photo-preview')).toBeVisible();
  await page.locator('#tab-dashboard').click();
  await page.locator('#tab-rilevazione').click();
  // A short visit to another screen must not cost the user the photo. Six hours later it must be
  // gone, as the null in the stored record shows.
  await expect(page.locator('#res-photo-preview')).toBeVisible();
  await page.clock.setFixedTime(Date.now() + 6 * 3_600_000);
  await page.locator('#tab-dashboard').click();
  await page.locator('#tab-rilevazione').click();
  await value.fill('3');
  await save(page);

  // The three are the fryer at 24, the fryer at 17 and the fridge at 3. Neither pool was saved.
  await expect.poll(saved).toHaveLength(3);
  expect(await saved()).toContainEqual(
    expect.objectContaining({ macchinario: 'Frigo banco', note: '', url_immagine: null }),
  );
  const notices = await backstage.list(`${STORE}/avvisi_pendenti`);
  expect(notices.filter(({ macchinario }) => macchinario === 'Friggitrice')).toMatchObject([
    { risolto: false },
  ]);
});

test('the user is warned before an unsaved photo is lost; nine hours later, it is discarded', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(['macchinari'], { 'macchinari/1': { name: 'Frigo', min: 0, max: 4 } });
  // Reads the step that the page keeps in the browser history. It polls because the entry may be
  // written a moment after the click.
  const stepsAre = (count: number) => expect.poll(() => page.evaluate(() => history.state?.step)).toBe(count);
  await stepsAre(1);
  await page.locator('#tab-rilevazione').click();
  await stepsAre(2);
  await page.getByRole('button', { name: 'Frigo' }).click();
  await page.locator('#cameraInput').setInputFiles('app/public/icona_app_192.png');
  await expect(page.locator('#res-photo-preview')).toBeVisible();
  await page.goBack();
  await expect(page.locator('#mode-dashboard')).toBeVisible();
  // The first Back went from step 2 to the dashboard at step 1. Another one would leave the store
  // and lose the photo, so the warning must come here and not before.
  await page.goBack();
  await expect(dialogText(page)).toContainText('non è ancora salvato');
  await page.getByRole('button', { name: 'Resta' }).click();

  await page.locator('#tab-rilevazione').click();
  // Moves the page's clock without waiting; its timers go on running. The 3 can still be saved,
  // but the photo of nine hours ago must not be attached to it.
  await page.clock.setFixedTime(Date.now() + 9 * 3_600_000);
  await page.locator('#res-temp-input').fill('3');
  await page.locator('#btn-save-haccp').click();
  await expect
    .poll(() => backstage.list(`${STORE}/registrazioni`))
    .toMatchObject([{ temperatura: 3, url_immagine: null }]);
});
