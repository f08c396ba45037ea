import { setTimeout as pause } from 'node:timers/promises';
import { Builder, By, type WebDriver } from 'selenium-webdriver';
import { ServiceBuilder } from 'selenium-webdriver/safari.js';
import { PASSWORD, STAFF } from './accounts';
import { test as base, expect, STORE } from './fixture';

// Everyday work in WebKit, the engine of iPads, iPhones and Safari. All other journeys run in Chromium.

const isMac = process.platform === 'darwin';

/** An iPad's user agent: it identifies as a Mac. */
const IPAD =
  'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/26.5 Safari/605.1.15';

const BROWSER = isMac
  ? { browserName: 'safari' }
  : {
      browserName: 'MiniBrowser',
      'webkitgtk:browserOptions': { args: ['--automation', `--user-agent=${IPAD}`] },
    };

/** The driver of WebKit, on a virtual screen. Both end after 90 seconds, even if the journey hangs. */
const hiddenDriver = (fileOfScreen: string) =>
  new ServiceBuilder('timeout').addArguments(
    ...['90', 'xvfb-run', '--auto-servernum', `--auth-file=${fileOfScreen}`, 'WebKitWebDriver'],
  );

const test = base.extend<{ ipad: WebDriver }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the names of the fixtures from here
  ipad: async ({}, use, journey) => {
    const program = isMac ? new ServiceBuilder('safaridriver') : hiddenDriver(journey.outputPath('screen'));
    const driver = program.build();
    const address = await driver.start().catch((cause) => {
      throw new Error('The driver of WebKit does not start. CONTRIBUTING.md says what it takes.', { cause });
    });
    const ipad = await new Builder().usingServer(address).withCapabilities(BROWSER).build();
    await use(ipad);
    await ipad.quit();
    await driver.kill();
  },
});

const type = (ipad: WebDriver, css: string, text: string) =>
  expect(() => ipad.findElement(By.css(css)).sendKeys(text), `type into ${css}`).toPass();

/** Clicks by a script: the driver's own click would miss the element while the page scrolls. */
const press = (ipad: WebDriver, css: string) =>
  expect(async () => {
    const pressed = await ipad.findElement(By.css(`${css}:not(:disabled)`));
    expect(await pressed.isDisplayed()).toBe(true);
    await ipad.executeScript('arguments[0].click()', pressed);
  }, `press ${css}`).toPass();

const see = (ipad: WebDriver, css: string, text: string, within?: { timeout: number }) =>
  expect(async () => expect(await ipad.findElement(By.css(css)).getText()).toContain(text)).toPass(within);

async function enterStore(ipad: WebDriver) {
  await press(ipad, '#location-buttons-list summary');
  await press(ipad, '.store-body');
  await press(ipad, '#tab-rilevazione');
}

async function saveReading(ipad: WebDriver, value: string) {
  await press(ipad, '#machine-tiles button');
  await type(ipad, '#res-temp-input', value);
  await press(ipad, '#btn-save-haccp');
}

test.beforeEach(async ({ server, backstage, ipad }) => {
  await backstage.hire(STAFF.utente, { role: 'utente' });
  const features = { macchinari: true, comande: true };
  await backstage.write(STORE, { type: 'fisso', features, creato_il: new Date() });
  await backstage.write(`${STORE}/macchinari/1`, { name: 'Frigo', min: 0, max: 4, photoRule: 'NONE' });
  await backstage.write(`${STORE}/config/comande_sale`, { sale: [{ nome: 'Sala', tavoli: ['Uno'] }] });
  await ipad.get(server.address);
  await type(ipad, '#email', STAFF.utente);
  await type(ipad, '#password', PASSWORD);
  await press(ipad, '#btn-login');
  await enterStore(ipad);
});

test('a reading saved on an iPad arrives on the server', async ({ backstage, ipad }) => {
  await saveReading(ipad, '3');
  const reading = { macchinario: 'Frigo', valore: 3 };
  await expect.poll(() => backstage.list('registri_haccp')).toMatchObject([reading]);
});

test('the page still works after a visit to another address in the same tab', async ({
  server,
  backstage,
  ipad,
}) => {
  // Let the page finish loading: otherwise, WebKit would not keep it in memory after the user leaves.
  await pause(1000);
  await ipad.get('about:blank');
  await ipad.get(server.address);
  await enterStore(ipad);
  await saveReading(ipad, '3');
  await expect.poll(() => backstage.list('registri_haccp')).toHaveLength(1);
});

test('an order that a colleague enters appears on an iPad at once', async ({ backstage, ipad }) => {
  await press(ipad, '#tab-comande');
  await see(ipad, '.table-tile', 'LIBERO');
  for (const guests of [2, 3, 4]) {
    // Without long polling, WebKit would show a change only when more data arrives. Pause, so that no other data hides
    // this fault.
    await pause(2000);
    await backstage.write(`${STORE}/comande_attive/1`, {
      ...{ sala: 'Sala', tavolo: 'Uno', tipo_ordine: 'tavolo', stato: 'in_attesa', coperti: guests },
      ...{ carrello: [], timestamp_invio: Date.now(), timestamp_modifica: Date.now() },
    });
    await see(ipad, '.table-tile', `${guests} COP`, { timeout: 5000 });
  }
});
