import type { Page } from '@playwright/test';
import { ACCOUNTS, PASSWORD, STAFF } from './accounts';
import { expect, STORE, STORE_NAME, signIn, test } from './fixture';
import { changePassword, signIn as signInElsewhere } from './load/client';
import {
  dialogText,
  enterStore,
  holdRequests,
  MINIBAR,
  press,
  pressDialogButton,
  readOffline,
} from './steps';

test('the sign-in card uses the chosen language and explains why a sign-in has failed', async ({
  server,
  visit,
}) => {
  const page = await visit();
  const button = page.locator('#btn-login');
  await page.locator('#email').fill(ACCOUNTS.manager);
  await page.locator('#password').fill('sbagliata');
  await button.click();
  await expect(page.locator('#login-error')).toHaveText(/^Errore: email o password non corretti/);
  await expect(button).toHaveText('ACCEDI AL SISTEMA');

  await page.getByRole('button', { name: 'EN' }).click();
  await expect(button).toHaveText('SYSTEM LOGIN');
  await page.locator('#login-kiosk-toggle').check();
  await page.reload();
  await expect(page.getByRole('button', { name: 'EN' })).toHaveAttribute('aria-pressed', 'true');
  await expect(button).toHaveText('SYSTEM LOGIN');
  await expect(page.locator('#login-kiosk-toggle')).toBeChecked();
  await page.locator('#login-kiosk-toggle').uncheck();

  // Without the application's own timeout, the client package would wait half a minute for the silent server.
  server.freeze();
  await page.locator('#email').fill(ACCOUNTS.manager);
  await page.locator('#password').fill('sbagliata');
  await page.locator('#password').press('Enter');
  await expect(page.locator('#login-error')).toHaveText(/^Error: no connection/);
  server.thaw();

  await page.context().setOffline(true);
  await page.locator('#password').fill(PASSWORD);
  await page.locator('#btn-toggle-password').click();
  await expect(page.locator('#password')).toHaveAttribute('type', 'text');
  await page.locator('#password').press('Enter');
  await expect(page.locator('#login-error')).toHaveText(/^Error: no connection/);
});

test('if the application cannot be loaded, the sign-in card offers to reload the page', async ({
  browser,
  address,
}) => {
  const page = await (await browser.newContext({ serviceWorkers: 'block' })).newPage();
  let lose = () => {};
  const holdBack = async () => {
    const lost = new Promise<void>((done) => {
      lose = done;
    });
    await page.route('**/assets/application-*.js', (route) => lost.then(() => route.abort()));
  };
  await holdBack();
  await page.goto(address);
  await page.locator('#email').fill(ACCOUNTS.manager);
  await page.locator('#password').fill(PASSWORD);
  await page.locator('#btn-login').click();
  await expect(page.locator('#btn-login')).toHaveText('Accesso...');

  lose();
  await expect(page.locator('#login-error')).toContainText('non si è caricata del tutto');
  await page.unrouteAll();
  await page.getByRole('button', { name: 'RIPROVA' }).click();
  await signIn(page, ACCOUNTS.manager);
  await expect(page.locator('#privacy-modal')).toBeVisible();

  // Without a saved first screen, a signed-in user sees an empty frame. The sign-in card appears only after an error.
  await holdBack();
  await page.reload();
  await expect(page.locator('#starting')).toBeVisible();
  await expect(page.locator('#login-card')).toBeHidden();
  lose();
  await expect(page.locator('#login-error')).toContainText('non si è caricata del tutto');
});

test('a user who signs out is told that their unsent records stay on the device', async ({ visit }) => {
  const page = await visit('technician');
  await expect(page.locator('#tech-curtain')).toBeVisible();
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.reload();
  await expect(page.locator('#tech-curtain')).toBeVisible();

  // Each time the technician opens the page, it saves the time in their role record. Offline, this write stays pending.
  await page.context().setOffline(true);
  await page.reload();
  const modal = page.locator('#sys-modal');
  await page.locator('#logout-btn').click();
  await expect(modal).toContainText('Invio degli ultimi dati');
  await expect(modal).toContainText('resta su questo dispositivo');
  await expect(modal).toContainText('nessuno può accedere');
  await modal.getByRole('button', { name: 'Annulla' }).click();
  await expect(modal).toBeHidden();
  await expect(page.locator('#user-chip')).toContainText('TECH');

  await page.locator('#logout-btn').click();
  await modal.getByRole('button', { name: 'Esci comunque' }).click();
  await expect(page.locator('#login-card')).toBeVisible();

  // The sign-in card names the user whose records are still unsent.
  const waiting = page.locator('#login-unsent');
  await expect(waiting).toContainText('dati non ancora inviati');
  await expect(waiting).toContainText('tech');
  await page.context().setOffline(false);
  await signIn(page, ACCOUNTS.technician);
  await expect(page.locator('#tech-curtain')).toBeVisible();
  await expect.poll(() => page.evaluate(() => localStorage.getItem('zelu_left_behind'))).toBe('');
  await page.locator('#logout-btn').click();
  await expect(page.locator('#login-card')).toBeVisible();
  await expect(waiting).toBeHidden();
});

test('a sign-out succeeds even if the tablet falls asleep in the middle of it', async ({ workIn }) => {
  const page = await workIn(['macchinari']);
  await page.evaluate(() => {
    const sleep = () => {
      for (const end = Date.now() + 3200; Date.now() < end; );
    };
    const begin = IDBDatabase.prototype.transaction;
    IDBDatabase.prototype.transaction = function (...what) {
      const begun = begin.apply(this, what);
      if (this.name === 'firebaseLocalStorageDb' && begun.mode !== 'readonly') {
        IDBDatabase.prototype.transaction = begin;
        queueMicrotask(sleep);
      }
      return begun;
    };
    document.getElementById('logout-btn')!.click();
    sleep();
  });
  await expect(page.locator('#login-card')).toBeVisible();
  await expect(page.locator('#login-unsent')).toBeHidden();
});

test('if a session expires, the sign-in card names the user, and signing in sends unsent records', async ({
  backstage,
  server,
  workIn,
}) => {
  const page = await workIn(['macchinari'], MINIBAR);
  await readOffline(page);

  const password = 'a new battery';
  await changePassword(server.address, await signInElsewhere(server.address, STAFF.utente), password);
  await page.context().setOffline(false);
  const waiting = page.locator('#login-unsent');
  await expect(waiting).toContainText('anna');
  await page.locator('#email').fill(STAFF.utente);
  await page.locator('#password').fill(password);
  await page.locator('#btn-login').click();
  await expect.poll(() => backstage.list(`${STORE}/registrazioni`)).toHaveLength(1);
  await page.locator('#logout-btn').click();
  await expect(page.locator('#login-card')).toBeVisible();
  await expect(waiting).toBeHidden();
});

/** Reloads a page without its service worker, and holds back the application until the returned function is called. */
async function startSlowly(page: Page) {
  await page.evaluate(async () => (await navigator.serviceWorker.ready).unregister());
  const letGo = await holdRequests(page, /assets\/application/);
  await page.reload({ waitUntil: 'commit' });
  return letGo;
}

test('a returning user sees their first screen before the application has loaded', async ({
  backstage,
  visit,
}) => {
  for (const store of ['Bar <b>', 'Mensa'])
    await backstage.write(`anagrafica_locali/${store}`, { type: 'fisso' });
  const booking = { checkIn: '2026-01-01', checkOut: '2099-01-01', isCheckedIn: true };
  await backstage.write('anagrafica_locali/Camera 7', { type: 'rooms', ...booking });
  await backstage.hire(STAFF.utente, { role: 'utente' });
  const page = await visit(STAFF.utente);
  const list = page.locator('#location-buttons-list');
  const picture = () => page.evaluate(() => localStorage.getItem('zelu_first_screen'));
  const isKept = () => expect.poll(picture).toContain('Camera 7');
  await expect(list.locator('.store .chip')).toContainText('IN FERMATA');
  await isKept();
  // The saved first screen does not contain the state of rooms, which may change before the next start.
  expect(await picture()).not.toContain('FERMATA');

  const bar = list.getByRole('button', { name: 'Bar <b>' }).first();
  const pressBar = async () => {
    await list.locator('summary', { hasText: 'Sedi Fisse' }).click();
    await bar.click();
    await expect(bar).toHaveAttribute('aria-busy', 'true');
  };

  // A press on the saved first screen takes effect once the real screen is there.
  let letGo = await startSlowly(page);
  await pressBar();
  await expect(page.locator('#mode-dashboard')).toBeHidden();
  // The group of the clicked store stays unfolded, although the head office has added another store to this group.
  await backstage.write('anagrafica_locali/Forno', { type: 'fisso' });
  letGo();
  await expect(page.locator('#topbar-locale-title')).toHaveText('🏢 Bar <b>');

  // If the user has lost access meanwhile, only the saved picture of the first screen appears, never the application.
  // The picture is then deleted.
  await page.reload();
  await isKept();
  letGo = await startSlowly(page);
  await pressBar();
  await backstage.fire(STAFF.utente);
  letGo();
  await expect(dialogText(page)).toContainText('Accesso revocato.');
  await expect(page.locator('#app')).toBeHidden();
  await Promise.all([page.waitForEvent('load'), pressDialogButton(page)]);
  await expect(page.locator('#login-card')).toBeVisible();
  await expect(page.locator('#app')).toBeHidden();
  expect(await picture()).toBeNull();
});

test('if the user or the role has changed, a tap on the cached first screen opens no store', async ({
  backstage,
  server,
  visit,
}) => {
  for (const store of ['Bar', 'Mensa'])
    await backstage.write(`anagrafica_locali/${store}`, { type: 'fisso' });
  await backstage.hire(STAFF.utente, { role: 'utente' });
  await backstage.hire(STAFF.admin, { role: 'admin' });
  const page = await visit(STAFF.utente);
  const list = page.locator('#location-buttons-list');
  const isKept = () =>
    expect.poll(() => page.evaluate(() => localStorage.getItem('zelu_first_screen'))).toContain('Bar');
  await isKept();
  await changePassword(server.address, await signInElsewhere(server.address, STAFF.utente), 'a new battery');

  await page.clock.setFixedTime(Date.now() + 86_400_000);
  const pressBar = async () => {
    const letGo = await startSlowly(page);
    await list.locator('summary').click();
    await list.getByRole('button', { name: 'Bar' }).first().click();
    return letGo;
  };
  let letGo = await pressBar();
  letGo();
  await expect(page.locator('#login-card')).toBeVisible();
  await expect(list).toBeEmpty();
  await page.clock.setFixedTime(Date.now());
  await signIn(page, STAFF.admin);
  await expect(list).toContainText('Mensa');

  await isKept();
  letGo = await pressBar();
  await backstage.hire(STAFF.admin, { role: 'superadmin' });
  letGo();
  await press(page, 'UNITÀ OPERATIVE');
  await expect(list).toContainText('Mensa');
  await page.waitForTimeout(1000);
  await expect(list).toBeVisible();

  await backstage.hire(STAFF.admin, { role: 'admin' });
  await page.reload();
  await isKept();
  await backstage.hire(STAFF.admin, { role: 'lettore' });
  await page.reload();
  await expect(page.locator('#mode-parco')).toBeVisible();
  await expect(list).toBeHidden();
});

test('an old browser can open a store, and fill the cart in the guests’ menu', async ({
  address,
  workIn,
}) => {
  const dish = { id_catalogo: 'Pasta', nome: 'Pasta', prezzo: 10 };
  const page = await workIn([], {
    'config/comande_prefs': { self_order_attivo: true },
    'config/comande_menu': { menu: [{ nome: 'Piatti', prodotti: [dish] }] },
  });
  await page.addInitScript(() => {
    const forget = (owner: object, ...names: string[]) => {
      for (const name of names) delete (owner as Record<string, unknown>)[name];
    };
    forget(Element.prototype, 'checkVisibility');
    forget(URL, 'canParse');
    forget(AbortSignal, 'timeout');
    forget(Array.prototype, 'toSorted', 'toReversed', 'toSpliced', 'with');
  });
  await page.reload();
  await enterStore(page, STORE_NAME);

  await page.goto(`${address}/menu_digitale?locale=${STORE_NAME}&sala=Interna&tavolo=5`);
  await page.getByRole('button', { name: ': Pasta' }).click();
  await page.locator('#btn-confirm-customize').click();
  await page.locator('#btn-open-cart').click();
  const pasta = page.locator('#md-modal-cart li', { hasText: 'Pasta' });
  await pasta.getByRole('button', { name: 'Uno in più' }).click();
  await expect(pasta).toContainText('€ 20.00');
});
