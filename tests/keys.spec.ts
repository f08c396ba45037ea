/*
 * Drives the on-screen keypad and keyboard in a real browser and checks what reaches the fields,
 * where the focus goes and whether the panels cover what they serve. Keys are pressed through
 * `press`, which looks up buttons by label inside one of the two panels. Tests of the login page
 * open it fresh and wait until the keypad is attached, while tests of the work areas start signed
 * in through `workIn` and switch the kiosk mode on by script. Field values are compared after
 * short key sequences, so the expected text shows whether a key replaced the old value, was
 * appended or was ignored.
 */
import { devices, type Page } from '@playwright/test';
import { PASSWORD } from './accounts';
import { expect, STORE, signIn, test } from './fixture';
import { COMMITS, pickStore } from './steps';

// The on-screen keypad of phones, tablets and kiosks, and the on-screen keyboard of kiosks.

declare function showCustomPrompt(message: string): Promise<string | null>;
/**
 * Like the function above, this one lives in the page, not in the test process. The declaration
 * creates nothing: it lets callbacks for `page.evaluate` pass the type check, and calling it
 * outside such a callback would fail.
 */
declare function showCustomAlert(message: string): Promise<void>;

const keypad = '#virtual-keypad';
const keyboard = '#virtual-keyboard';

/**
 * Clicks one key after the other, because the order decides the text. The exact match keeps a key
 * such as "1" from also matching a longer label. A click waits until its button is visible, so
 * this also fails if the panel does not open.
 */
const press = async (page: Page, panel: string, keys: string[]) => {
  for (const key of keys) await page.locator(panel).getByRole('button', { name: key, exact: true }).click();
};

/** Adds a field for a temperature, of the type that rejects half-typed numbers. */
const addTemperature = (page: Page) =>
  page.evaluate(() => {
    // Keeps the id unique if the helper runs twice on one page. On the first call there is nothing
    // to remove.
    document.getElementById('vehicle-temp-fresh')?.remove();
    // A number input turns an assigned value such as "-" or "12." into an empty string. Half-typed
    // text can therefore not be read back from this field, which is why the test also looks at the
    // keypad's own display.
    document
      .getElementById('login-form')!
      .insertAdjacentHTML('afterbegin', '<input id="vehicle-temp-fresh" type="number" inputmode="decimal">');
  });

/**
 * Spread after the tablet's settings below, this replaces the tablet's user agent and leaves its
 * touch screen and size. A check of the user agent alone would take the device for a computer.
 */
const { userAgent } = devices['Desktop Chrome'];

// Registers one test per device, with the name in the title to keep the titles distinct. `as
// const` makes each entry a pair, so that `device` is not typed as possibly a string.
for (const [name, device] of [
  ['phone', devices['Pixel 7']],
  ['tablet with the user agent of a computer', { ...devices['Galaxy Tab S9'], userAgent }],
] as const)
  test(`on a ${name}, our on-screen keypad opens for numbers, but not our keyboard for e-mails`, async ({
    browser,
    address,
  }) => {
    // The context takes over the device's settings, including touch support, without which `tap`
    // throws.
    const page = await (await browser.newContext(device)).newPage();
    await page.goto(address);
    // The keypad is in the page but still hidden, so waiting for the default state, visible, would
    // time out.
    await page.locator(keypad).waitFor({ state: 'attached' });
    await addTemperature(page);

    await page.locator('#vehicle-temp-fresh').tap();
    // The second point and the last minus sign must have no effect: seven keys give "-12.5".
    await press(page, keypad, ['-', '1', '2', '.', '.', '5', '-']);
    await expect(page.locator('#numpad-display')).toHaveText('-12.5');
    // The user closes a message while typing a number.
    await page.evaluate(() => showCustomAlert('✅ Salvato!'));
    await page.locator('#sys-btn-confirm').tap();
    await expect(page.locator('#sys-modal')).toBeHidden();
    // The entry must survive the message: a 7 from a hardware key is appended to "-12.5", which
    // gives "-12.57".
    await page.keyboard.type('7');
    await page.locator('#key-close').tap();
    await expect(page.locator(keypad)).toBeHidden();
    await expect(page.locator('#vehicle-temp-fresh')).toHaveValue('-12.57');

    // Enter in the first field moves to the next one, and does not submit the form.
    const [name, next] = ['name', 'next'].map((id) => page.locator(`#${id}`));
    // A button without a type submits its form, so an unhandled Enter would reload the page and
    // remove both fields. The focus check below would then fail.
    await page.evaluate(() => {
      document.body.insertAdjacentHTML(
        'afterbegin',
        '<form><input id="name"><input id="next"><button></button></form>',
      );
    });
    await name!.press('Enter');
    await expect(next!).toBeFocused();

    // The field keeps the focus although our keyboard stays closed, so the device can offer its
    // own keys.
    await page.locator('#email').tap();
    await expect(page.locator(keyboard)).toBeHidden();
    await expect(page.locator('#email')).toBeFocused();
  });

test('a kiosk has an on-screen keypad and keyboard, also in dialogs; other computers do not', async ({
  visit,
}) => {
  const page = await visit();
  await page.locator(keypad).waitFor({ state: 'attached' });
  await addTemperature(page);
  await page.locator('#vehicle-temp-fresh').click();
  await expect(page.locator(keypad)).toBeHidden();

  // The same click on the same field had no effect before the kiosk mode was on. Now it opens the
  // keypad.
  await page.locator('#login-kiosk-toggle').check();
  await page.locator('#vehicle-temp-fresh').click();
  await press(page, keypad, ['-', '1', '9', '.', '5']);
  // The beginning of the number is visible, with its minus sign.
  expect(await page.locator('#numpad-display').evaluate((line) => line.scrollLeft)).toBe(0);
  // Another click on the field starts a new entry: 4 replaces "-19.5" instead of making "-19.54".
  await page.locator('#vehicle-temp-fresh').click();
  await press(page, keypad, ['4', 'CONFERMA OK']);
  await expect(page.locator('#vehicle-temp-fresh')).toHaveValue('4');

  await page.locator('#password').click();
  await press(page, keyboard, ['p', 'w']);
  // The preview shows one dot per character, so "pw" appears as two dots and the password stays
  // unreadable.
  await expect(page.locator('#vk-preview-text')).toHaveText('••');
  await press(page, keyboard, ['✔ OK']);

  // Not awaited here: the promise settles when the dialog is confirmed, which happens two steps
  // later. Waiting at this point would block the test.
  const lot = page.evaluate(() => showCustomPrompt('Lotto?'));
  // One press of SHIFT holds for the whole entry: W is still a capital after the visit to the
  // symbols. The 7 is among the letters, È among the symbols.
  await press(page, keyboard, ['⬆ SHIFT', 'Q', '7', '?123', 'È', 'ABC', 'W', '✔ OK']);
  await page.locator('#sys-btn-confirm').click();
  expect(await lot).toBe('Q7ÈW');
});

test('on a phone, Enter in the password field signs in, and does not move to the next field', async ({
  backstage,
  visit,
}) => {
  await backstage.hire('anna@example.com', { role: 'utente' });
  const page = await visit(undefined, devices['Pixel 7']);
  await page.locator(keypad).waitFor({ state: 'attached' });
  await page.locator('#email').fill('anna@example.com');
  await page.locator('#password').fill(PASSWORD);
  await page.locator('#password').press('Enter');
  await expect(page.locator('#login-card')).toBeHidden();
});

test('on a small kiosk, on-screen keys do not cover their field, and a PIN uses the keypad', async ({
  backstage,
  visit,
}) => {
  // The leading zeros show that the PIN is handled as text: as a number, "0042" would become 42.
  await backstage.write('anagrafica_locali/Alfa', { type: 'fisso', security_pin: '0042' });
  await backstage.hire('anna@example.com', { role: 'utente' });
  const page = await visit(undefined, devices['Pixel 7']);
  await page.locator(keypad).waitFor({ state: 'attached' });
  await page.locator('#login-kiosk-toggle').check();
  // Checks that a field lies completely between the upper edge of the screen and the upper edge of
  // the panel's keys.
  const isSeenAbove = async (field: string, panel: string) => {
    await expect(page.locator(panel)).toBeVisible();
    // Returns the whole box. The lower edge is computed from it: a field at y 300 with a height of
    // 40 ends at 340.
    const bottom = async (selector: string) => (await page.locator(selector).boundingBox())!;
    // The field's edge is polled, because the page may still be scrolling. The panel's edge is
    // read once, before the polling starts, so the panel must be visible by then.
    await expect
      .poll(async () => (await bottom(field)).y + (await bottom(field)).height)
      .toBeLessThan((await bottom(`${panel} > section`)).y);
    // A field scrolled out at the top would also lie above the panel. Requiring the full ratio
    // rules that out.
    await expect(page.locator(field)).toBeInViewport({ ratio: 1 });
  };
  await page.locator('#password').tap();
  await isSeenAbove('#password', keyboard);
  // Closes the keyboard before the sign-in continues with the ordinary fields.
  await press(page, keyboard, ['✔ OK']);

  await signIn(page, 'anna@example.com');
  await pickStore(page, 'Alfa');
  await isSeenAbove('#sys-modal-input', keypad);
  await expect(page.locator('#keypad-title')).toHaveText('Inserimento');
  await press(page, keypad, ['0', '0', '4', '2']);
  await page.locator('#sys-btn-confirm').tap();
  await expect(page.locator('#mode-dashboard')).toBeVisible();
  await expect(page.locator(keypad)).toBeHidden();
});

test('on a wide kiosk, the keyboard does not cover the field of a form beside its list', async ({
  workIn,
}) => {
  const page = await workIn(['scarti'], {}, { device: { viewport: { width: 1280, height: 720 } } });
  // The click runs inside the page and works even if the toggle is not visible. Playwright's own
  // `check` would wait for visibility.
  await page.locator('#login-kiosk-toggle').evaluate((toggle: HTMLInputElement) => toggle.click());
  await page.locator('#tab-scarti').click();
  await page.locator('#scarti-notes').click();
  await expect(page.locator(keyboard)).toBeVisible();
  await expect(page.locator('#scarti-notes')).toBeInViewport({ ratio: 1 });
  // Measured from the top of the viewport, like the bounding box of the keyboard, so the two
  // numbers can be compared.
  const bottom = () =>
    page.locator('#scarti-notes').evaluate((notes) => notes.getBoundingClientRect().bottom);
  await expect.poll(bottom).toBeLessThan((await page.locator(`${keyboard} > section`).boundingBox())!.y);
});

test('on a kiosk, the stock of a dish is only saved when the number is complete', async ({
  backstage,
  workIn,
}) => {
  const prodotti = [{ id_catalogo: 'pasta', nome: 'Pasta', prezzo: 10, scorta_limite: 12 }];
  const menu = [{ nome: 'Primi', partita: 'cucina', prodotti }];
  const page = await workIn(['comande'], { 'config/comande_menu': { menu } });
  await page.locator('#login-kiosk-toggle').evaluate((toggle: HTMLInputElement) => toggle.click());
  await page.locator('#tab-comande').click();
  await page.locator('#tab-comande-kds').click();
  await page.getByRole('button', { name: 'AVVIA KDS' }).click();
  await page.locator('[data-station="cucina"]').click();
  await page.getByRole('button', { name: 'ESAURITI' }).click();
  // Reads the stock from the server, not from the page, which could show a number that was not
  // saved.
  const left = async () => {
    const stored = await backstage.read(`${STORE}/config/comande_menu`);
    return (stored!.menu as typeof menu)[0]!.prodotti[0]!.scorta_limite;
  };

  // Counting starts here, after the page is set up, so that earlier writes do not count.
  let changes = 0;
  page.on('request', (request) => COMMITS.test(request.url()) && changes++);
  await page.locator('.kds-stocked input').click();
  await press(page, keypad, ['2', '0']);
  // After "2" and "0", nothing may have been sent: saving at each key would briefly store a stock
  // of 2.
  expect(changes).toBe(0);
  await press(page, keypad, ['CONFERMA OK']);
  await expect.poll(left).toBe(20);
  await expect(page.locator('.kds-stocked input')).toHaveValue('20');
});

test('on a kiosk, the keypad opens when the user chooses a product type, and stays open', async ({
  workIn,
}) => {
  const page = await workIn(['merci']);
  await page.locator('#login-kiosk-toggle').evaluate((toggle: HTMLInputElement) => toggle.click());
  await page.locator('#tab-merci').click();
  const kinds = page.locator('#cart-type');
  await kinds.selectOption({ index: 1 });
  // In browsers on computers, choosing an option also clicks the list. This must not close the keypad.
  await kinds.evaluate((list: HTMLElement) => list.click());
  // The test does not click the temperature field itself. Choosing the type has to direct the
  // keypad to it.
  await press(page, keypad, ['4']);
  await expect(page.locator('#cart-add-temp')).toHaveValue('4');
});

test('on a kiosk, a waiter can confirm the note on a dish while the keyboard is open', async ({ workIn }) => {
  const prodotti = [{ id_catalogo: 'pasta', nome: 'Pasta', prezzo: 10 }];
  const page = await workIn(['comande'], {
    'config/comande_menu': { menu: [{ nome: 'Primi', partita: 'cucina', prodotti }] },
    'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['Uno'] }] },
  });
  await page.locator('#login-kiosk-toggle').evaluate((toggle: HTMLInputElement) => toggle.click());
  await page.locator('#tab-comande').click();
  await page.locator('.table-open').click();
  await page.locator('#comanda-piatti').getByRole('button', { name: 'Pasta' }).click();
  await page.locator('.till-line button', { hasText: '📝' }).click();
  await page.locator('#variazioni-note').click();
  await press(page, keyboard, ['o', 'k']);
  // Clicks at fixed coordinates, as a finger would. A locator's click would scroll the button into
  // view and retry, which could hide that the keyboard covers it or that the layout shifts during
  // the click.
  const confirm = (await page.getByText('💾 Conferma Variazioni').boundingBox())!;
  await page.mouse.click(confirm.x + confirm.width / 2, confirm.y + confirm.height / 2);
  await expect(page.locator('.till-line')).toContainText('ok');
  await expect(page.locator(keyboard)).toBeHidden();
});

test('on a phone, the first digit replaces the old price, and the next ones are appended', async ({
  workIn,
}) => {
  const prodotti = [{ id_catalogo: 'carbonara', nome: 'Carbonara', prezzo: 12 }];
  const menu = [{ nome: 'Primi', partita: 'cucina', prodotti }];
  const page = await workIn(
    ['comande'],
    { 'config/comande_menu': { menu } },
    { role: 'admin', device: devices['Pixel 7'] },
  );
  await page.locator('#tab-comande').tap();
  // Walks through the menus to the price dialog. Several buttons can match a name, so the last
  // visible one is taken: a locator with several matches would throw.
  for (const name of ['Opzioni', '🍔 Menu', /^Primi/, 'Prezzo'])
    await page.getByRole('button', { name }).filter({ visible: true }).last().tap();
  await page.locator('#price-new').tap();
  // A point as the first key continues the old price, so 12 becomes "12.5". A digit would replace
  // it.
  await press(page, keypad, ['.', '5']);
  await expect(page.locator('#price-new')).toHaveValue('12.5');
  // The loop runs once for each of the two characters, so DEL is tapped twice: "12.5" goes back to
  // "12".
  for (const _ of '.5') await page.locator(keypad).locator('[data-key=DEL]').tap();
  await page.locator('#price-new').tap();
  // The first digit replaces the old price. The next ones are appended to it.
  await press(page, keypad, ['1', '1', '.', '5']);
  await expect(page.locator('#price-new')).toHaveValue('11.5');
  await press(page, keypad, ['CONFERMA OK']);
  await page.locator('#price-new').tap();
  // The old price "11.5" already has a point, so a point cannot continue it. It starts a new
  // number, with a zero in front: "0.9".
  await press(page, keypad, ['.', '9']);
  await expect(page.locator('#price-new')).toHaveValue('0.9');
  await page.locator('#price-new').tap();
  await press(page, keypad, ['9']);
  await expect(page.locator('#price-new')).toHaveValue('9');
  await page.locator('#modal-modifica-prezzo [data-cross]').tap();

  // Whole numbers are typed on the phone's own keys.
  await page.getByRole('button', { name: 'Componibile' }).tap();
  await expect(page.locator('#comp-included')).toHaveValue('4');
  await page.locator('#comp-included').tap();
  // The first digit replaces the 4 here too: the result is "12", not "412".
  await page.keyboard.type('12');
  await expect(page.locator('#comp-included')).toHaveValue('12');
  // The phone's own keys for the next and the previous field fire no click.
  await page.locator('#comp-least').tap();
  // Sets the focus without a click. The next digit must still replace the value: "12" becomes "4",
  // not "124".
  await page.locator('#comp-included').focus();
  await page.keyboard.type('4');
  await expect(page.locator('#comp-included')).toHaveValue('4');
});

test('on a kiosk, a reservation can be entered with on-screen keys and a calendar', async ({ workIn }) => {
  const page = await workIn(['comande'], {}, { role: 'admin' });
  await page.locator('#login-kiosk-toggle').evaluate((toggle: HTMLInputElement) => toggle.click());
  await page.locator('#tab-comande').click();
  await page.getByRole('button', { name: 'PRENOTAZIONI' }).click();
  await page.locator('#reservation-people').click();
  await expect(page.locator('#keypad-title')).toHaveText('N° Persone *');
  // The field follows each key, so "20" is visible before the entry is confirmed.
  await press(page, keypad, ['2', '0']);
  await expect(page.locator('#reservation-people')).toHaveValue('20');
  await page.locator('#reservation-people').click();
  await press(page, keypad, ['4', 'CONFERMA OK']);
  await expect(page.locator('#reservation-people')).toHaveValue('4');
  await page.locator('#reservation-phone').click();
  // A phone number gets the keyboard instead of the keypad, and its leading zero is kept.
  await press(page, keyboard, ['0', '6', '✔ OK']);
  await expect(page.locator('#reservation-phone')).toHaveValue('06');
  // Replaces the browser's date picker with a stub that reports the id of the field it was called
  // on. The promise is not awaited yet, because it settles only after the click below.
  const calendar = page.evaluate(
    () =>
      new Promise((tell) => {
        HTMLInputElement.prototype.showPicker = function () {
          tell(this.id);
        };
      }),
  );
  // Clicks near the left edge, away from the browser's own calendar icon, so that the picker has
  // to be opened by the page's code.
  await page.locator('#reservation-day').click({ position: { x: 20, y: 20 } });
  expect(await calendar).toBe('reservation-day');
  await page.keyboard.press('Escape');

  await page.locator('#btn-comande-opzioni').click();
  await page.getByLabel('Costo Coperto').click();
  await expect(page.locator('#keypad-title')).toHaveText('Costo Coperto');
  await page.locator('#modal-comande-opzioni [data-cross]').click();

  // The keypad stays closed: it would show the PIN to people nearby.
  await page.locator('#tab-opzioni').click();
  await page.locator('#loc-config-pin').click();
  // Checking the focus first proves that the click has arrived. Otherwise the keypad could count
  // as hidden simply because nothing had happened yet.
  await expect(page.locator('#loc-config-pin')).toBeFocused();
  await expect(page.locator(keypad)).toBeHidden();
});
