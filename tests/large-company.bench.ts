/*
 * Fills the database with a large company's data, then clicks through the app as a manager and as
 * a cook and measures how long each list takes to appear. Each measurement adds a line to a shared
 * list, which is printed as one report at the end, so a step that fails leaves no report. The
 * steps build on each other: each one starts from the screen that the previous one left open.
 */
import { cpus, loadavg } from 'node:os';
import type { Page } from '@playwright/test';
import { ACCOUNTS } from './accounts';
import { expect, test } from './fixture';
import { timeFixedWork, timeText } from './load/phone';
import { pickStore } from './steps';

// How long people wait for the lists of a large company: 300 stores, 1,000 users, 5,000 records of today in the
// group's register, one store with 50,000 readings, and 2,200 tickets.

const DAY = 86_400_000;
/**
 * The same store as number 0 of the generated ones, so the readings below belong to a store that
 * is also in the long list.
 */
const OLD_STORE = 'anagrafica_locali/Store 000';

const each = <T>(many: number, make: (number: number) => T) =>
  Array.from({ length: many }, (_, number) => make(number));

/**
 * Pads to three digits: 7 becomes "Store 007".
 */
const numbered = (name: string, number: number) => `${name} ${String(number).padStart(3, '0')}`;

const lines: string[] = [];

/**
 * Measures how long the page takes after a click until the element `place` shows the text `words`. The page itself
 * measures this, since the test would notice the text too late.
 */
async function time(page: Page, what: string, press: () => Promise<unknown>, place: string, words = '') {
  // The listeners must be in place before the click, so this runs ahead of press.
  const shown = await page.evaluateHandle(
    ([place, words]) => {
      // NaN counts as false, so the first click or change sets the time and later events leave it
      // alone. Until then the search below finds nothing, and text that was already visible does
      // not end the measurement.
      let pressed = Number.NaN;
      for (const event of ['click', 'change'])
        addEventListener(event, () => (pressed ||= performance.now()), { capture: true, once: true });
      const taken = new Promise<number>((done) => {
        const look = () => {
          const found = pressed ? document.querySelector(place) : null;
          const isThere = found?.checkVisibility() && found.textContent.includes(words);
          // The timer fires after the current frame callback, so the time includes work that the
          // browser still does for this frame.
          if (isThere) setTimeout(() => done(performance.now() - pressed));
          else requestAnimationFrame(look);
        };
        look();
      });
      // The promise is wrapped in an object because evaluateHandle waits for a returned promise.
      // It would then wait for a click that comes only afterwards.
      return { taken };
    },
    [place, words] as const,
  );
  await press();
  const taken = await shown.evaluate(({ taken }) => taken);
  lines.push(`  ${what.padEnd(52)}${timeText(taken)}   aim: 1000 ms`);
}

test('how long users wait for the lists of a large company', async ({ backstage, visit }) => {
  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  await backstage.writeMany(
    each(300, (number) => [
      `anagrafica_locali/${numbered('Store', number)}`,
      { type: number % 3 ? 'fisso' : 'rooms', features: { macchinari: true, etichette: true } },
    ]),
  );
  // Number 0 is divisible by 3 and was just created as "rooms", so this has to come after the bulk
  // write to make it a "fisso" store.
  await backstage.write(OLD_STORE, { type: 'fisso' });
  await backstage.writeMany(
    each(1000, (number) => [
      `ruoli_utenti/${numbered('user', number)}@example.com`,
      { role: 'utente', locali_assegnati: [numbered('Store', number % 300)] },
    ]),
  );
  // The records lie one millisecond apart, so all 5,000 fall into the first five seconds of today.
  const midnight = new Date().setHours(0, 0, 0, 0);
  await backstage.writeMany(
    each(5000, (number) => [
      `registri_haccp/today ${number}`,
      {
        type: 'temperature',
        locale: numbered('Store', number % 300),
        timestamp: midnight + number,
        operatore: 'anna',
        esito: '✅ CONFORME',
        macchinario: 'Frigo',
        valore: 3,
      },
    ]),
  );
  await backstage.write(`${OLD_STORE}/macchinari/1`, { name: 'Frigo 0', type: 'freddo', min: 0, max: 4 });
  // Spreads the readings evenly over a year, one about every 10.5 minutes. A week holds roughly
  // 960 of them, and each of the 45 machines has about 1,111. Temperatures run from 2 to 4
  // degrees, within the limits of the machine above.
  await backstage.writeMany(
    each(50_000, (number) => [
      `${OLD_STORE}/registrazioni/${number}`,
      {
        macchinario: `Frigo ${number % 45}`,
        temperatura: 2 + (number % 7) / 3,
        stato: '✅ CONFORME',
        email: 'anna@example.com',
        timestamp: new Date(Date.now() - (number * 365 * DAY) / 50_000),
      },
    ]),
  );

  await backstage.writeMany(
    each(2200, (number) => [
      `ticket_nc/${number}`,
      {
        locale: 'Store 000',
        macchinario: `Frigo ${number}`,
        stato_ticket: number < 200 ? 'APERTO 🔴' : 'CHIUSO 🟢',
        timestamp_ultimo_agg: midnight + number,
      },
    ]),
  );

  const manager = await visit('manager');
  await timeFixedWork(manager);
  await manager.locator('#superadmin-menu-card').waitFor();
  // The second round shows how long the same lists take once they have been open before. Inside
  // the loop, visit is a text and hides the function that opens pages.
  for (const visit of ['first', 'again']) {
    await time(
      manager,
      `store picker, ${visit}`,
      () => manager.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click(),
      '#location-buttons-list summary',
    );
    const rooms = manager.locator('#location-buttons-list details', { hasText: 'Strutture' });
    await time(
      manager,
      `how its rooms stand, ${visit}`,
      () => rooms.locator('summary').click(),
      '#location-buttons-list details[open]',
      'Da Pulire',
    );
    await manager.locator('#btn-back-sa-list').click();
  }
  // Waits for the highest store number, so a list that is still missing that store does not count
  // as shown.
  await time(
    manager,
    'list of stores',
    () => manager.getByRole('button', { name: 'GESTIONE TOTALE' }).click(),
    '#admin-locales-list',
    'Store 299',
  );
  await time(
    manager,
    'a store’s configuration',
    () => manager.getByRole('button', { name: 'Opzioni Store: Store 150' }).click(),
    '#config-locale-title',
    'Store 150',
  );
  await manager.getByRole('button', { name: '⬅️ Indietro' }).click();
  await time(
    manager,
    'list of users',
    () => manager.getByRole('button', { name: 'Gestione Utenti' }).click(),
    '#admin-users-list',
    'user 999@example.com',
  );

  await backstage.hire('anna@example.com', { role: 'utente', locali_assegnati: ['Store 000'] });
  const cook = await visit('anna@example.com');
  await pickStore(cook, 'Store 000');
  await expect(cook.locator('#tab-registro')).toBeVisible();
  await showRegister(cook, 'a week of 50,000 readings, first');
  await time(cook, '200 open tickets', () => cook.locator('#btn-reg-ticket').click(), '.ticket');
  await time(
    cook,
    '2,000 closed tickets',
    () => cook.locator('#tck-tab-chiusi').click(),
    '.ticket[data-state=closed]',
  );
  await cook.keyboard.press('Escape');
  // Leaves the register, so that opening it again is a real change of screen.
  await cook.locator('#tab-dashboard').click();
  await showRegister(cook, 'a week of 50,000 readings, again');
  await cook.locator('#local-stats-panel summary').click();
  await cook.locator('#graph-date-start').fill(new Date(Date.now() - 365 * DAY).toISOString().slice(0, 10));
  // Choosing an option fires a change event instead of a click, which is why the measurement
  // listens for both.
  await time(
    cook,
    'a year of one machine as a chart',
    () => cook.locator('#graph-machine-select').selectOption('Frigo 0'),
    '#graph-area canvas',
  );

  // The load average of the last minute helps to tell a slow app from a busy computer.
  const busy = `${loadavg()[0]!.toFixed(1)} busy programs on ${cpus().length} processors`;
  console.log(`\nA large company (${busy})\n${lines.join('\n')}\n`);
});

/**
 * Ends at the first visible entry of the list. The test above can use this constant because its
 * body runs after the whole module has loaded.
 */
const showRegister = (page: Page, what: string) =>
  time(page, what, () => page.locator('#tab-registro').click(), '#list li');
