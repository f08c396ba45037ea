/*
 * Checks how the technician's settings reach the pages of other users: maintenance and lock,
 * working as another user, new versions, broadcasts and forced refreshes. The tests act in the
 * technician's page or write the records through backstage, and then watch other pages react
 * without being told to. Reloads are the central measure, so countLoads has to be attached before
 * the event that may cause one. Dialogs come in two kinds: the app's own, answered with
 * pressDialogButton, and the browser's, which need a listener before the click that opens them.
 */
import { existsSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { Page } from '@playwright/test';
import { ACCOUNTS, STAFF } from './accounts';
import { expect, STORE_NAME, signIn, test } from './fixture';
import { dialogText, enterStore, press, pressDialogButton } from './steps';

// What the technician sets in the console, and how it affects everyone else.

const curtain = (page: Page) => page.locator('#tech-curtain');
const lockScreen = (page: Page) => page.locator('#client-lock-screen');
const banner = (page: Page) => page.locator('#system-maintenance-banner');
const reservedAccess = (page: Page) => page.getByRole('button', { name: 'Accesso Riservato Zelu' });

/**
 * Needs an open console and leaves it open, so modes can be set one after another. It returns
 * after the console has confirmed the change, but other pages may still lag behind, so callers
 * check those with retrying expectations.
 */
async function setMode(technician: Page, mode: string, message: string) {
  await technician.getByLabel('Modalità Servizio').selectOption(mode);
  await technician.getByLabel('Messaggio Globale').fill(message);
  await technician.getByRole('button', { name: 'Applica Configurazione' }).click();
  await expect(technician.getByText('STATO SISTEMA AGGIORNATO')).toBeVisible();
}

/**
 * Needs the console to be closed. Several headings can match the name, and Playwright refuses to
 * check an ambiguous locator, hence the last one.
 */
async function openConsole(technician: Page) {
  await technician.getByRole('button', { name: 'Apri Console di Controllo' }).click();
  await expect(technician.getByRole('heading', { name: 'System Control' }).last()).toBeVisible();
}

test('users see a banner during maintenance, and a lock screen while the service is locked', async ({
  visit,
}) => {
  // The third page belongs to a visitor who has not signed in, as the sign-in page must follow the
  // mode too.
  const [technician, user, visitor] = await Promise.all([visit('technician'), visit('manager'), visit()]);
  await expect(curtain(technician)).toContainText('OPERATIVO (ACTIVE)');
  await openConsole(technician);

  await setMode(technician, 'warning', '');
  await expect(banner(visitor)).toContainText('Manutenzione in corso');
  await expect(banner(user)).toContainText('Manutenzione in corso');
  await expect(curtain(technician)).toContainText('MANUTENZIONE (WARNING)');

  // Open the on-screen keyboard now, so that the lock has something to close. Otherwise it would
  // stay on top of the lock screen.
  await visitor.locator('#login-kiosk-toggle').check();
  await visitor.locator('#email').click();
  await expect(visitor.locator('#virtual-keyboard')).toBeVisible();

  // The tags in the message must appear as plain characters on the lock screen.
  await setMode(technician, 'locked', 'Torniamo <b>domani</b>');
  await expect(lockScreen(user)).toContainText('Torniamo <b>domani</b>');
  await expect(visitor.locator('#virtual-keyboard')).toBeHidden();
  // The way past the lock is offered on the sign-in page only, not to somebody who is already
  // signed in.
  await expect(reservedAccess(user)).toBeHidden();
  await expect(banner(user)).toBeHidden();
  await expect(curtain(technician)).toContainText('SISTEMA BLOCCATO (LOCKED)');
  // The technician must stay outside the lock, or nobody could lift it.
  await expect(lockScreen(technician)).toBeHidden();

  // The service is still locked here. The button uncovers the sign-in form, without which a
  // technician who is signed out could not get back in.
  await reservedAccess(visitor).click();
  await visitor.locator('#email').fill('nobody@example.com');
  await expect(lockScreen(visitor)).toBeHidden();

  await setMode(technician, 'active', '');
  await expect(lockScreen(user)).toBeHidden();
  await expect(curtain(technician)).toContainText('OPERATIVO (ACTIVE)');
});

test("the technician can work as another user, sees that user's lock screen, and can return", async ({
  address,
  backstage,
  visit,
}) => {
  const technician = await visit('technician');
  // Tabs of one context share cookies and local storage, but each has its own session storage.
  const otherTab = await technician.context().newPage();
  await otherTab.goto(address);
  await openConsole(technician);
  await setMode(technician, 'locked', 'Torniamo domani');
  await technician.getByRole('button', { name: 'TOOLS' }).click();

  // Start listening before the click. Without a listener, Playwright dismisses a browser dialog by
  // itself, and its message could not be read.
  const told = technician.waitForEvent('dialog');
  await technician.locator('#ghost-email').fill('nobody@example.com');
  // The click is not awaited yet, because an open browser dialog blocks the page and the click may
  // not finish before it is accepted.
  const start = technician.getByRole('button', { name: 'Avvia Sessione' }).click();
  const dialog = await told;
  expect(dialog.message()).toBe('Utente non trovato nel database.');
  await dialog.accept();
  await start;

  await technician.getByLabel('Account Registrato').selectOption(ACCOUNTS.manager);
  await technician.getByRole('button', { name: 'Avvia Sessione' }).click();
  // The technician is exempt from the lock, but as the manager sees what the manager sees. The
  // ghost in the user chip shows that the session is borrowed.
  await expect(lockScreen(technician)).toContainText('Torniamo domani');
  await expect(curtain(technician)).toBeHidden();
  await expect(technician.locator('#user-chip')).toContainText('👻 manager');

  // The technician's other tab does not impersonate the user.
  await backstage.write('system_control/config', { adminMessage: 'Torniamo lunedì' });
  await expect(lockScreen(technician)).toContainText('Torniamo lunedì');
  // Both tabs receive the new message, but this one still shows it in the technician's curtain.
  await expect(curtain(otherTab)).toContainText('Torniamo lunedì');

  // Leaving asks for confirmation in a browser dialog, so the answer must be registered before the
  // click.
  technician.once('dialog', (question) => question.accept());
  await lockScreen(technician).getByRole('button', { name: 'ESCI GHOST' }).click();
  await expect(curtain(technician)).toContainText('SISTEMA BLOCCATO (LOCKED)');

  // Signing out also ends a session in which the technician works as another user.
  await backstage.write('system_control/config', { status: 'active' });
  await backstage.hire(STAFF.manutentore, { role: 'manutentore' });
  await openConsole(technician);
  await technician.getByRole('button', { name: 'TOOLS' }).click();
  await technician.locator('#ghost-email').fill(STAFF.manutentore);
  await technician.getByRole('button', { name: 'Avvia Sessione' }).click();
  await technician.locator('#maintenance-dashboard').getByRole('button', { name: 'Esci' }).click();
  await pressDialogButton(technician, 'Conferma');
  // Sign in again with the technician's own account. If the borrowed session had outlived the
  // sign-out, the maintenance dashboard would come back instead of the curtain.
  await signIn(technician, ACCOUNTS.technician);
  await expect(curtain(technician)).toContainText('OPERATIVO (ACTIVE)');
});

/** Counts how often a page loads, from now on. */
function countLoads(page: Page) {
  // An object is returned because its field goes on counting. A plain number would be copied and
  // stay at 0.
  const counted = { starts: 0 };
  page.on('load', () => counted.starts++);
  return counted;
}

test('a page reloads once for each announced version, but not for an announcement from the cache', async ({
  address,
  visit,
}) => {
  const [technician, visitor] = await Promise.all([visit('technician'), visit()]);
  await openConsole(technician);
  // The message serves as a mark: the offline tab can show it later only if it has the
  // announcement from the cache.
  await setMode(technician, 'warning', 'Nuova versione');
  const announce = async (version: string) => {
    await openConsole(technician);
    await technician.getByRole('button', { name: 'VERSIONI' }).click();
    await technician.locator('#tech-pwa-version').fill(version);
    await technician.getByRole('button', { name: 'Aggiorna Versione PWA' }).click();
  };
  // announce opens the console itself, so it has to be closed beforehand.
  await technician.getByRole('button', { name: 'Chiudi Console' }).click();

  const online = countLoads(visitor);
  await announce('99_01_01');
  await expect.poll(() => online.starts).toBe(1);
  // The technician's page reloads as well, but here only once the console is closed. Waiting for
  // the load has to begin together with the click, or a quick reload could be missed.
  await Promise.all([
    technician.waitForEvent('load'),
    technician.getByRole('button', { name: 'Chiudi Console' }).click(),
  ]);
  // Announcing the same version again must not reload the visitor a second time, so the count
  // stays at 1.
  await announce('99_01_01');
  await expect(technician.getByText('PWA AGGIORNATA')).toBeVisible();
  expect(online.starts).toBe(1);

  // Without an active service worker, the new tab could not load anything offline.
  await visitor.evaluate(() => navigator.serviceWorker.ready);
  await visitor.context().setOffline(true);
  const tab = await visitor.context().newPage();
  // Counting starts before the first visit, so this visit itself makes 1. Staying at 1 means that
  // the cached announcement caused no reload.
  const offline = countLoads(tab);
  await tab.goto(address);
  await expect(banner(tab)).toContainText('Nuova versione');
  expect(offline.starts).toBe(1);
  await tab.context().setOffline(false);
  // Back online, the announcement comes from the server and counts. The new tab has a session
  // storage of its own and thus no note of an earlier attempt, so it reloads, which makes 2.
  await expect.poll(() => offline.starts).toBe(2);
});

test('unsaved input delays a new version until the page has not been touched for four hours', async ({
  backstage,
  workIn,
}) => {
  const cook = await workIn(['merci', 'comande'], {
    'config/merci': { suppliers: ['Ittica'], types: [], checks: ['Imballi integri'] },
  });
  // The version for which this tab last reloaded itself. Session storage survives a reload, so the
  // page can tell that it has tried already. It is null before the first attempt.
  const attempt = () => cook.evaluate(() => sessionStorage.getItem('last_update_attempt'));
  const notice = cook.locator('#release-notice');
  const pages = countLoads(cook);
  const receive = () => cook.locator('#tab-merci').click();
  await backstage.write('sys_config/global', { appVersion: 'Build-1' });
  // The first version that a page learns of is only remembered. It causes no reload, as the count
  // of 0 below confirms.
  await expect.poll(() => cook.evaluate(() => localStorage.getItem('app_version'))).toBe('Build-1');

  // A changed checkbox is unsaved input, like typed text: the page must not reload.
  await receive();
  const check = cook.getByRole('checkbox', { name: 'Imballi integri' });
  // The checkbox starts out checked, so clearing it is the change that counts as input.
  await check.uncheck();
  await backstage.write('system_control/config', { appVersion: '99_01_01' });
  await expect(notice).toBeVisible();
  // Leaving the tab and coming back must neither reset the checkbox nor let the waiting reload
  // through.
  await cook.locator('#tab-dashboard').click();
  await receive();
  await expect(check).not.toBeChecked();
  expect([pages.starts, await attempt()]).toEqual([0, null]);
  // With the checkbox back in its initial state, nothing is unsaved any more, and the delayed
  // reload happens without another announcement.
  await check.check();
  await expect.poll(() => pages.starts).toBe(1);
  expect(await attempt()).toBe('99_01_01');

  // After a reload the page asks for the store again, so it has to be entered each time before
  // going on.
  await enterStore(cook, STORE_NAME);
  await receive();
  await cook.locator('#merci-ddt').fill('4711');
  await backstage.write('sys_config/global', { appVersion: 'Build-2' });
  await expect(dialogText(cook)).toContainText('AGGIORNAMENTO SISTEMA');
  // This other kind of announcement asks in a dialog. Even confirming it does not reload while the
  // delivery note number is unsaved. The notice appears instead.
  await pressDialogButton(cook);
  await expect(notice).toBeVisible();
  await expect(cook.locator('#merci-ddt')).toHaveValue('4711');
  // Clearing the form removes the unsaved input, which releases the second reload.
  await cook.getByRole('button', { name: 'Pulisci' }).click();
  await expect.poll(() => pages.starts).toBe(2);

  // Unsaved input delays the update to a new release, but only for four hours.
  await enterStore(cook, STORE_NAME);
  await receive();
  await cook.locator('#merci-ddt').fill('4712');
  await backstage.write('system_control/config', { appVersion: '99_01_02' });
  await expect(notice).toBeVisible();
  const begun = Date.now();
  // The limit of four hours is 14,400,000 ms. This step stands at 14,040,000 ms, just before it,
  // and the later one at 14,760,000 ms, just after it.
  await cook.clock.setFixedTime(begun + 3.9 * 3_600_000);
  // A fixed time stops only the clock, while timers go on running. The pause gives the page a
  // chance to reload wrongly, as the absence of a reload cannot be awaited.
  await cook.waitForTimeout(1500);
  expect(pages.starts).toBe(2);
  await cook.clock.setFixedTime(begun + 4.1 * 3_600_000);
  await expect.poll(() => pages.starts).toBe(3);

  // An open kitchen display does not reload: the new page would ask for the store, and nobody would see the next order.
  await enterStore(cook, STORE_NAME);
  await cook.locator('#tab-comande').click();
  await cook.locator('#tab-comande-kds').click();
  await press(cook, 'AVVIA KDS');
  await backstage.write('system_control/config', { appVersion: '99_01_03' });
  await expect(notice).toBeVisible();
  // Neither a click on the notice nor twelve hours without a touch may reload the page while the
  // kitchen display is open.
  await notice.click();
  await cook.clock.setFixedTime(begun + 12 * 3_600_000);
  await cook.waitForTimeout(1500);
  expect(pages.starts).toBe(3);
  // Closing the display lifts the block, and the version that has been waiting is loaded at once.
  await press(cook, '❌ ESCI');
  await expect.poll(() => pages.starts).toBe(4);
});

test('the pages show their version, and their source maps are not public', async ({ address, visit }) => {
  const page = await visit();
  // Each part of the version is padded to two digits, so 1.12.3 would become 01.12.03 at the foot
  // of the page and 01_12_03 in the global variable.
  const numbers = JSON.parse(readFileSync('package.json', 'utf8'))
    .version.split('.')
    .map((part: string) => part.padStart(2, '0'));
  await expect(page.locator('.signin-foot')).toContainText(`v${numbers.join('.')}`);
  await expect.poll(() => page.evaluate('globalThis.CURRENT_APP_VERSION')).toBe(numbers.join('_'));
  const script = (await page.locator('script[type=module]').getAttribute('src'))!;
  // The server must not hand out the map, but the build has to keep it in its own folder. Checking
  // both shows that the map is withheld and not merely missing.
  expect((await page.request.get(`${address}${script}.map`)).status()).toBe(404);
  expect(existsSync(`dist/source-maps/${basename(script)}.map`)).toBe(true);
});

test('a broadcast is shown once to each user, and a forced refresh reloads the page', async ({
  backstage,
  visit,
}) => {
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const [technician, user] = await Promise.all([visit('technician'), visit('manager')]);
  const send = async (message: string) => {
    // void makes the expression return nothing, so evaluate does not wait for the function's
    // promise, which cannot settle before the dialogs below are answered.
    await technician.evaluate('void setBroadcastMessage()');
    await technician.locator('#sys-modal-input').fill(message);
    // Answer three dialogs: the prompt, the confirmation and the broadcast itself. The last two can come in either
    // order.
    for (let dialog = 0; dialog < 3; dialog++) await pressDialogButton(technician);
  };

  await send('Manutenzione <i>alle 22</i>');
  await expect(dialogText(user)).toContainText('Manutenzione <i>alle 22</i>');
  await pressDialogButton(user);
  // After the reload, the next dialog has to be the new broadcast. If the old one were shown
  // again, it would stand in the way of the check that follows.
  await user.reload();
  await send('Rimandata a domani');
  await expect(dialogText(user)).toContainText('Rimandata a domani');
  await pressDialogButton(user);

  const refresh = async () => {
    // The technician's page reloads at the end of each refresh, so wait until it is ready before
    // starting another.
    await expect(curtain(technician)).toBeVisible();
    await technician.evaluate('void triggerGlobalRefresh()');
    await pressDialogButton(technician, 'Conferma');
    await expect(dialogText(technician)).toContainText('Aggiornamento lanciato!');
    await Promise.all([technician.waitForEvent('load'), pressDialogButton(technician)]);
  };
  await refresh();
  // Two refreshes pile up while the user has not answered. They must lead to a single dialog,
  // since the next press has to bring the offline message and not another request to update.
  await refresh();
  await expect(dialogText(user)).toContainText('AGGIORNAMENTO SISTEMA');
  // Offline, the page does not reload. Once it is online, it shows the message about the update again.
  await user.context().setOffline(true);
  await pressDialogButton(user);
  await expect(dialogText(user)).toContainText('Sei offline');
  await pressDialogButton(user);
  await user.context().setOffline(false);
  // The update is still due, so the question returns by itself, and this time confirming it
  // reloads the page.
  await expect(dialogText(user)).toContainText('AGGIORNAMENTO SISTEMA');
  await Promise.all([user.waitForEvent('load'), pressDialogButton(user)]);
});
