/*
 * Checks which screens each role reaches in the browser, and how people leave them again. A test
 * first creates stores and accounts through backstage, then opens pages with visit, workIn or
 * openOffice and reads the result there. Later writes through backstage act on pages that are
 * already open. shownTabs reduces the sidebar to a list of short names, so one comparison covers
 * both the choice of tabs and their order. The back button checks follow the step number that the
 * application keeps in history.state.
 */
import { devices, type Page } from '@playwright/test';
import { ACCOUNTS } from './accounts';
import { expect, STORE, signIn, test } from './fixture';
import {
  dialogText,
  pickStore,
  pressDialogButton,
  readDatabases,
  setPageLanguage,
  unfoldGroup,
} from './steps';

// How each role gets to its workplace, and how users move between screens.

const shownTabs = (page: Page) =>
  page
    .locator('.sidebar-nav .tab:visible')
    .evaluateAll((tabs) => tabs.map((tab) => tab.id.replace('tab-', '').replace('btn-back-sa-app', 'menu')));

const MODULES = { macchinari: true, merci: true, etichette: false };

test('users see only the stores assigned to them, and only the tabs for their role', async ({
  backstage,
  visit,
}) => {
  // The double quotes in the name are part of the test: it serves as a record path, an assignment,
  // a button label and a title, and must come through unchanged.
  await backstage.write('anagrafica_locali/Bar "Da Gino"', { type: 'fisso', features: MODULES });
  await backstage.write('anagrafica_locali/Trattoria', { type: 'fisso' });
  await backstage.hire('anna@example.com', { role: 'utente', locali_assegnati: ['Bar "Da Gino"'] });
  await backstage.hire('boss@example.com', { role: 'admin', locali_assegnati: ['ALL'] });
  await backstage.hire('idle@example.com', { locali_assegnati: [] });

  const cook = await visit('anna@example.com');
  await expect(cook.locator('#location-buttons-list')).not.toContainText('Trattoria');
  await pickStore(cook, 'Bar "Da Gino"');
  await expect(cook.locator('#topbar-locale-title')).toHaveText('🏢 Bar "Da Gino"');
  // shownTabs reads the page once and does not wait, so expect.poll repeats it until the tabs have
  // settled. The comparison is exact: an extra tab or a different order fails too.
  await expect.poll(() => shownTabs(cook)).toEqual(['dashboard', 'rilevazione', 'merci', 'registro']);

  // The cook's page is not reloaded, so the new tab must appear through a live update of the
  // store's record.
  await backstage.write('anagrafica_locali/Bar "Da Gino"', { features: { ...MODULES, scarti: true } });
  await expect(cook.locator('#tab-scarti')).toBeVisible();

  const boss = await visit('boss@example.com');
  await pickStore(boss, 'Bar "Da Gino"');
  await expect
    .poll(() => shownTabs(boss))
    .toEqual(['dashboard', 'rilevazione', 'merci', 'scarti', 'registro', 'report', 'opzioni']);
  // However long a screen is, only the screen itself scrolls, and not the page around it.
  await boss.locator('#tab-opzioni').click();
  await boss.locator('#card-config-turni > summary').click();
  // Reading scrollHeight right after the cards are opened makes the browser lay them out first, so
  // the number already includes them. A document 900 pixels high in a window of 768 would give
  // 132; 0 means that the page itself cannot scroll.
  const beyond = await boss.locator('#config-locale-cards details').evaluateAll((cards) => {
    for (const card of cards as HTMLDetailsElement[]) card.open = true;
    return document.documentElement.scrollHeight - innerHeight;
  });
  expect(beyond).toBe(0);

  const idle = await visit('idle@example.com');
  await expect(idle.locator('#location-buttons-list')).toContainText(
    'Non hai ancora nessun locale assegnato.',
  );
});

test('the head office can choose between the group view, full management and a store', async ({
  backstage,
  openOffice,
}) => {
  await backstage.write('anagrafica_locali/Alfa', {
    type: 'fisso',
    security_pin: '0042',
    creato_il: new Date(),
  });
  await backstage.write('anagrafica_locali/Alfa/config/turni', { APERTURA: { active: false } });
  await backstage.write('anagrafica_locali/Alfa/registrazioni/1', {
    macchinario: 'Frigo',
    temperatura: 4,
    timestamp: new Date(),
  });

  const manager = await openOffice('VISTA GENERALE');
  await expect.poll(() => shownTabs(manager)).toEqual(['menu', 'parco', 'registro', 'report']);
  await manager.locator('#btn-back-sa-app').click();
  await manager.getByRole('button', { name: 'GESTIONE TOTALE' }).click();
  await expect.poll(() => shownTabs(manager)).toEqual(['menu', 'opzioni']);
  await expect(manager.locator('#mode-opzioni')).toBeVisible();
  // The workspace "Full management" opens a store automatically. That store's readings must not stay on the page when
  // the manager opens the register of all stores.
  await expect(manager.locator('#list')).toContainText('Frigo');
  await manager.locator('#btn-back-sa-app').click();
  await manager.getByRole('button', { name: 'VISTA GENERALE' }).click();
  await manager.locator('#tab-registro').click();
  await expect(manager.locator('#list')).toHaveText('Nessun dato trovato.');

  await manager.locator('#btn-back-sa-app').click();
  await manager.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
  await pickStore(manager, 'Alfa');
  // The PIN is compared as text: 42 has the same numeric value as 0042 and must still be refused.
  // Further down, 0042 with spaces around it is accepted, so outer spaces do not count, but
  // leading zeros do.
  await manager.locator('#sys-modal-input').fill('42');
  await pressDialogButton(manager);
  await expect(dialogText(manager)).toContainText('PIN ERRATO');
  await pressDialogButton(manager);
  await manager.getByRole('button', { name: 'Alfa' }).first().click();
  await manager.locator('#sys-modal-input').fill(' 0042 ');
  await pressDialogButton(manager);
  await expect
    .poll(() => shownTabs(manager))
    .toEqual(['menu', 'dashboard', 'rilevazione', 'labels', 'registro', 'report']);
  const isAt = (step: number) => expect.poll(() => manager.evaluate('history.state?.step')).toBe(step);
  // The menu is step 0, the choice of stores step 1 and the open store step 2. The options opened
  // next become step 3, yet going back from there ends at the choice of stores, because Alfa has
  // been left.
  await isAt(2);
  // This button leads to the options of all stores, so the page leaves the open store.
  await manager.getByRole('button', { name: 'Vuoi aprire? Vai in Opzioni' }).click();
  await expect(manager.locator('#admin-locales-list')).toContainText('Alfa');
  expect(await shownTabs(manager)).toEqual(['menu', 'opzioni']);
  await isAt(3);
  await manager.goBack();
  await expect(manager.locator('#location-select-card')).toBeVisible();
});

test('staff of a closed store see no button that leads to the options', async ({ workIn }) => {
  const page = await workIn([], { 'config/turni': { APERTURA: { active: false } } });
  // The notice is awaited first, because a count of 0 buttons would also hold before the card is
  // drawn.
  await expect(page.locator('#mode-dashboard')).toContainText('LOCALE CHIUSO');
  await expect(page.locator('#phase-card-container').getByRole('button')).toHaveCount(0);
});

test('receptionists see only hotel rooms, read-only users only control room, register and report', async ({
  backstage,
  visit,
}) => {
  await backstage.write('anagrafica_locali/Alfa', { type: 'fisso' });
  await backstage.write('anagrafica_locali/Camera 7', { type: 'rooms' });
  await backstage.hire('desk@example.com', { role: 'receptionist' });
  await backstage.hire('reader@example.com', { role: 'lettore' });
  const desk = await visit('desk@example.com');
  await expect(desk.getByRole('button', { name: 'GESTIONE TOTALE' })).toBeHidden();
  await desk.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
  // Stores are listed in one foldable group per type; a fisso and a mobile store give two in a
  // later test. A single summary therefore means that the group with Alfa is missing for the
  // receptionist.
  await expect(desk.locator('#location-buttons-list summary')).toHaveCount(1);
  await unfoldGroup(desk, 'Camera 7');
  await expect(desk.locator('.store')).toContainText('LIBERA (Da Pulire');
  await expect(desk.locator('button.store-body')).toHaveCount(0);

  const reader = await visit('reader@example.com');
  await expect.poll(() => shownTabs(reader)).toEqual(['parco', 'registro', 'report']);
});

test('the master PIN works for managers but not for staff, and the device does not store it', async ({
  backstage,
  server,
  visit,
}) => {
  await server.kill();
  await server.start({ MASTER_PIN: '24681357' });
  await backstage.write('anagrafica_locali/Alfa', { type: 'fisso', security_pin: '1111' });
  await backstage.hire('boss@example.com', { role: 'admin' });
  await backstage.hire('anna@example.com', { role: 'utente' });
  // Types the master PIN in place of the store's own PIN 1111 and leaves the outcome to the
  // caller, because the two uses expect opposite results: the admin gets in, the cook gets an
  // error message.
  const enterWithMasterPin = async (email: string) => {
    const page = await visit(email);
    await pickStore(page, 'Alfa');
    await page.locator('#sys-modal-input').fill('24681357');
    await pressDialogButton(page);
    return page;
  };
  const boss = await enterWithMasterPin('boss@example.com');
  await expect(boss.locator('#topbar-locale-title')).toBeVisible();
  // Finding 1111 proves that the dump really holds the store's data. Without this counterpart, an
  // empty dump would satisfy the check that the master PIN is absent.
  const kept = await readDatabases(boss);
  expect(kept).toContain('1111');
  expect(kept).not.toContain('24681357');

  // Offline, the message says that the PIN cannot be checked, not that it is wrong.
  await boss.context().setOffline(true);
  // void discards what selectLocale returns. If that were a promise waiting for the PIN dialog,
  // evaluate would wait as well, and the next line could not fill in the PIN.
  await boss.evaluate("void selectLocale('Alfa')");
  await boss.locator('#sys-modal-input').fill('24681357');
  await pressDialogButton(boss);
  await expect(dialogText(boss)).toContainText('non si può verificare');

  const cook = await enterWithMasterPin('anna@example.com');
  await expect(dialogText(cook)).toContainText('PIN ERRATO');
  await expect(cook.locator('#location-select-card')).toBeVisible();
});

test('a maintenance worker has their own page, and the technician can visit and leave it', async ({
  address,
  backstage,
  visit,
}) => {
  await backstage.hire('fixer@example.com', { role: 'manutentore' });
  const signOut = async (page: Page, from: string) => {
    await page.locator(from).getByRole('button', { name: 'Esci' }).click();
    await pressDialogButton(page, 'Conferma');
    await expect(page.locator('#login-card')).toBeVisible();
  };
  const fixer = await visit('fixer@example.com');
  await expect(fixer.locator('#tech-email-display')).toHaveText('fixer@example.com');
  // Signing out in one tab signs out the others.
  const otherTab = await fixer.context().newPage();
  await otherTab.goto(address);
  await signOut(otherTab, '#maintenance-dashboard');
  await expect(fixer.locator('#maintenance-dashboard')).toBeHidden();
  await expect(fixer.locator('#btn-login')).toBeEnabled();

  const technician = await visit('technician');
  await technician.getByRole('button', { name: 'Apri Console di Controllo' }).click();
  await technician.getByRole('button', { name: 'TOOLS' }).click();
  await technician.getByLabel('Account Registrato').selectOption('fixer@example.com');
  await technician.getByRole('button', { name: 'Avvia Sessione' }).click();
  await expect(technician.locator('#tech-email-display')).toHaveText(ACCOUNTS.technician);
  // This question is a native browser dialog. Playwright dismisses such dialogs when there is no
  // listener, so the one that accepts it must be in place before the click.
  technician.once('dialog', (question) => question.accept());
  await technician.getByRole('button', { name: 'ESCI GHOST' }).click();
  await signOut(technician, '#tech-curtain');
});

test('new users must accept the privacy text, and are signed out when their role is removed', async ({
  backstage,
  server,
  visit,
}) => {
  const stores = { locali_assegnati: ['Chiuso da tempo'] };
  await backstage.hire('new@example.com', { role: 'utente', privacyAccepted: false, ...stores });
  const page = await visit('new@example.com');
  await expect(page.locator('#privacy-modal')).toBeVisible();
  // Without a close button, Escape is the other way out to rule out: the click on the leave button
  // below would fail if the key had closed the dialog.
  await expect(page.locator('#btn-privacy-close')).toBeHidden();
  await page.keyboard.press('Escape');
  // A user who does not accept the privacy text can only sign out.
  await page.locator('#btn-privacy-leave').click();
  await signIn(page, 'new@example.com');
  // The acceptance of the privacy text stays pending on the device until the server answers.
  await page.evaluate(() => navigator.serviceWorker.ready);
  // The server is frozen before the acceptance, so the choice of stores must appear without its
  // answer. After the thaw, the poll below waits until privacyAccepted has reached the server.
  server.freeze();
  await page.locator('#btn-privacy-accept').click();
  await expect(page.locator('#location-select-card')).toBeVisible();
  server.thaw();
  await expect(page.locator('#location-buttons-list')).toContainText('Nessuna unità operativa');
  await expect
    .poll(() => backstage.read('ruoli_utenti/new@example.com'))
    .toMatchObject({ privacyAccepted: true });

  await backstage.fire('new@example.com');
  await expect(dialogText(page)).toContainText('Accesso revocato.');
  // The wait for the load event starts before the button is pressed. Started afterwards, it could
  // miss a quick reload and run into the time limit.
  await Promise.all([page.waitForEvent('load'), pressDialogButton(page)]);
  await expect(page.locator('#login-card')).toBeVisible();
});

test('if two stores are tapped one after the other, the second one opens', async ({ backstage, visit }) => {
  await backstage.write('anagrafica_locali/Alfa', { type: 'fisso', security_pin: '1111' });
  await backstage.write('anagrafica_locali/Beta', { type: 'mobile' });
  await backstage.hire('anna@example.com', { role: 'utente' });
  const cook = await visit('anna@example.com');
  await expect(cook.locator('#location-buttons-list summary')).toHaveCount(2);
  // Both calls run in one evaluate, with no round trip between them, so Beta is requested while
  // Alfa is still being opened. Alfa has a PIN, and its dialog must not remain on top of Beta.
  await cook.evaluate(() => {
    const page = globalThis as unknown as { selectLocale(store: string): void };
    page.selectLocale('Alfa');
    page.selectLocale('Beta');
  });
  await expect(cook.locator('#topbar-locale-title')).toHaveText('🚚 Beta');
  await expect(cook.locator('#sys-modal')).toBeHidden();
  // Each store gets a different module, so the tabs reveal which record the page follows. Alfa is
  // changed first: once Beta's gas tab is visible, Alfa's earlier change has had its chance to
  // show up by mistake.
  await backstage.write('anagrafica_locali/Alfa', { features: { scarti: true } });
  await backstage.write('anagrafica_locali/Beta', { features: { gas: true } });
  await expect(cook.locator('#tab-gas')).toBeVisible();
  await expect(cook.locator('#tab-scarti')).toBeHidden();
  await expect(cook.locator('#topbar-locale-title')).toHaveText('🚚 Beta');
});

test('while the server is silent, the store opens from the cache', async ({ backstage, server, visit }) => {
  await backstage.write('anagrafica_locali/Alfa', { type: 'fisso' });
  await backstage.write('anagrafica_locali/Camera 7', { type: 'rooms' });
  // An invalid record must not hide the state of the rooms.
  await backstage.write('registri_haccp/2', { fase: 5, locale: 'Camera 7', timestamp: Date.now() });
  await backstage.hire('anna@example.com', { role: 'utente' });
  const cook = await visit('anna@example.com');
  await unfoldGroup(cook, 'Camera 7');
  const room = cook.locator('.store .chip');
  await expect(room).toContainText('Da Pulire');

  // The cache still shows the room as dirty. The server's answer corrects this, even if it is late.
  await cook.context().setOffline(true);
  // The write happens while the page is offline, and the server is frozen before the connection
  // returns. If the connection came back first, the page could learn of HK_FERMATA too early, and
  // the check of the cached state would fail.
  await backstage.write('registri_haccp/1', {
    fase: 'HK_FERMATA',
    locale: 'Camera 7',
    timestamp: Date.now(),
  });
  server.freeze();
  await cook.context().setOffline(false);
  await cook.evaluate('void loadLocalesForSelection()');
  await expect(room).toContainText('Da Pulire');
  server.thaw();
  await expect(room).toContainText('Pronta');

  await pickStore(cook, 'Alfa');
  await expect(cook.locator('#topbar-locale-title')).toHaveText('🏢 Alfa');
  await cook.evaluate(() => navigator.serviceWorker.ready);
  // Returns two durations: from the reload until the group is unfolded, and from the tap until the
  // store's title shows. With 'commit', the reload does not wait for the load event, which a
  // silent server could delay.
  const open = async () => {
    const times = [Date.now()];
    await cook.reload({ waitUntil: 'commit' });
    await unfoldGroup(cook, 'Alfa');
    times.push(Date.now());
    await cook.getByRole('button', { name: 'Alfa' }).first().click();
    await expect(cook.locator('#topbar-locale-title')).toHaveText('🏢 Alfa');
    return [times[1]! - times[0]!, Date.now() - times[1]!] as const;
  };
  // The run with an answering server is the yardstick, so the speed of the machine largely cancels
  // out. If a step takes 900 ms here and 4000 ms with the frozen server, the difference of 3100 ms
  // is within the limit of 8000.
  const usual = await open();
  server.freeze();
  const silent = await open();
  // Without the application's own timeouts, the client package would wait ten seconds or more for each answer.
  for (const [step, time] of silent.entries()) expect(time - usual[step]!).toBeLessThan(8000);
});

test('the back button opens the previous screen, and asks before unsaved input is lost', async ({
  backstage,
  workIn,
  openOffice,
}) => {
  const page = await workIn(['macchinari'], { 'macchinari/1': { name: 'Frigo', max: 4 } });
  // The browser's history changes a moment after the screen, so wait for it.
  const isAt = (step: number, on = page) => expect.poll(() => on.evaluate('history.state?.step')).toBe(step);
  await isAt(1);
  await page.locator('#tab-rilevazione').click();
  await page.getByRole('button', { name: 'Frigo' }).click();
  await page.locator('#res-note').fill('guarnizione rotta');
  await isAt(2);
  await page.locator('#tab-registro').click();
  await page.goBack();
  await expect(page.locator('#mode-rilevazione')).toBeVisible();
  await expect(page.locator('#res-note')).toHaveValue('guarnizione rotta');
  await page.goBack();
  await expect(page.locator('#mode-dashboard')).toBeVisible();

  // The note is still unsaved, so leaving the store asks first. After 'Resta' the next attempt
  // must ask again, which requires that staying does not use up the step in the history.
  await page.goBack();
  await pressDialogButton(page, 'Resta');
  await expect(page.locator('#mode-dashboard')).toBeVisible();
  await page.goBack();
  await pressDialogButton(page, 'Esci');
  await expect(page.locator('#location-select-card')).toBeVisible();
  await expect(page.locator('#topbar-locale-title')).toBeHidden();
  // The browser's forward button does not reopen the store.
  await page.goForward();
  await expect(page.locator('#location-select-card')).toBeVisible();

  // On the first screen, going back closes a dialog instead of leaving the application.
  await page.reload();
  const own = page.locator('#modal-user-docs');
  await page.getByRole('button', { name: 'I Miei Documenti' }).click();
  await expect(own).toBeVisible();
  await page.goBack();
  await expect(own).toBeHidden();
  await pickStore(page, 'Trattoria');
  await page.locator('#btn-back').click();
  await expect(page.locator('#location-select-card')).toBeVisible();
  await pickStore(page, 'Trattoria');
  await isAt(1);
  // After a reload, the steps in the browser's history are counted from 0 again.
  await page.reload();
  await isAt(0);
  await pickStore(page, 'Trattoria');
  await isAt(1);
  // The register becomes step 2, with the home screen at step 1 below it. Once the till setting
  // has removed the home screen, a single goBack must skip that step and reach the choice of
  // stores.
  await page.locator('#tab-registro').click();
  await isAt(2);
  // A store that is only used as a till has no home screen to go back to.
  await backstage.write(STORE, { features: { comande: true, pos_only: true } });
  await expect(page.locator('#tab-dashboard')).toBeHidden();
  await page.goBack();
  await expect(page.locator('#location-select-card')).toBeVisible();

  const manager = await openOffice('GESTIONE TOTALE');
  await isAt(1, manager);
  await manager.getByRole('button', { name: 'Gestione Utenti' }).click();
  await manager.getByRole('button', { name: 'Fascicolo Documenti' }).first().click();
  const documents = manager.getByRole('dialog', { name: 'Gestione Documenti' });
  await expect(documents).toBeVisible();
  // The step is 2 both while the dialog is open and after it has closed, so the dialog does not
  // count as a step. Going back closes it and leaves the user list in place.
  await isAt(2, manager);
  await manager.goBack();
  await expect(documents).toBeHidden();
  await isAt(2, manager);
  await expect(manager.locator('#admin-view-users')).toBeVisible();
  await manager.goBack();
  await expect(manager.locator('#admin-view-locali')).toBeVisible();
  await manager.goBack();
  await expect(manager.locator('#superadmin-menu-card')).toBeVisible();
});

test('the page reloads when the user returns to it from another site', async ({ visit }) => {
  const page = await visit();
  // When the user returns, the browser may restore the old page. Its database is closed, so the page must reload.
  const begun = page.waitForEvent('load');
  // Browsers set persisted to true when they bring a page back from the back/forward cache.
  // Sending the event by hand stands in for such a return.
  await page.evaluate(() => {
    dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
  });
  await begun;
});

test('on a phone, the bottom bar and the keypad also fit in English and with a large font', async ({
  workIn,
}) => {
  const device = { ...devices['Pixel 7'], viewport: { width: 390, height: 664 } };
  const page = await workIn(['macchinari', 'merci', 'pulizie'], {}, { device });
  await setPageLanguage(page, 'en');
  await expect(page.locator('#tab-rilevazione')).toContainText('Measurements');
  const words = ['#tab-dashboard', '#tab-rilevazione', '#tab-merci', '#tab-pulizie', '#btn-menu'];
  // Measures the space between neighbouring labels. A range encloses the text itself, not the
  // wider button around it. The selectors must be listed from left to right: slice(1) shifts the
  // index by one, so places[place] is the neighbour on the left. If one text ends at 60 and the
  // next starts at 75, the gap is 15; overlapping texts give a negative number.
  const leastGap = async () => {
    const places = await Promise.all(
      words.map((word) =>
        page.locator(word).evaluate((element) => {
          const range = document.createRange();
          range.selectNodeContents(element);
          const { left, right } = range.getBoundingClientRect();
          return { left, right };
        }),
      ),
    );
    return Math.min(...places.slice(1).map(({ left }, place) => left - places[place]!.right));
  };
  expect(await leastGap()).toBeGreaterThan(8);

  // The font size is set through the DevTools protocol, so this test needs a Chromium browser. 32
  // is twice the usual default of 16, and the poll below allows time for the new layout.
  const settings = await page.context().newCDPSession(page);
  await settings.send('Page.setFontSizes', { fontSizes: { standard: 32 } });
  await expect.poll(leastGap).toBeGreaterThan(8);
  await page.getByRole('button', { name: 'Goods Receipt' }).tap();
  await expect(page.getByRole('button', { name: 'Clear All' })).toBeInViewport({ ratio: 1 });
  await page.locator('#vehicle-temp-frozen').tap();
  await page.keyboard.type('-19.5');
  const value = page.locator('#numpad-display');
  await expect(value).toHaveText('-19.5');
  expect(await value.evaluate((line) => line.scrollWidth - line.clientWidth)).toBe(0);
  await expect(page.getByRole('button', { name: 'CONFIRM OK' })).toBeInViewport({ ratio: 1 });
});

test('the sidebar shows all tabs that a store can have, even on a low screen', async ({ workIn }) => {
  const modules = [
    'merci',
    'macchinari',
    'pulizie',
    'buffet',
    'scarti',
    'hotel_laundry',
    'legionella_control',
  ];
  modules.push('gas', 'smaltimento', 'tamponi', 'allergeni', 'comande', 'etichette');
  // Each row gives the role, touch, window height, number of tabs and least height of the first
  // tab. Admins have two tabs more than staff. At 36 pixels each, 17 tabs take 612 of the 768
  // pixels.
  for (const [role, hasTouch, height, count, least] of [
    ['utente', true, 768, 15, 40],
    ['admin', false, 768, 17, 36],
    ['admin', true, 820, 17, 41],
  ] as const) {
    const device = { viewport: { width: 1024, height }, hasTouch, isMobile: hasTouch };
    const page = await workIn(modules, {}, { role, device });
    const tabs = page.locator('.sidebar-nav .tab').filter({ visible: true });
    await expect(tabs).toHaveCount(count);
    const [first, last, logout] = await Promise.all(
      [tabs.first(), tabs.last(), page.locator('#logout-btn')].map(async (one) => (await one.boundingBox())!),
    );
    // If the last tab starts at 650 and is 40 high, it ends at 690, and the logout button must not
    // begin above that.
    expect(last!.y + last!.height).toBeLessThanOrEqual(logout!.y);
    expect(first!.height).toBeGreaterThanOrEqual(least);
  }
});
