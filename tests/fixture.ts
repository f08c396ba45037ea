import {
  type BrowserContext,
  type BrowserContextOptions,
  test as base,
  type ConsoleMessage,
  expect,
  type Page,
} from '@playwright/test';
import { ACCOUNTS, PASSWORD, STAFF } from './accounts';
import { type Backstage, type Fields, openBackstage } from './backstage';
import { type CloudProject, openCloudProject } from './cloud-project';
import { installedServer, signedInBefore } from './installation';
import { trackRepeatedTasks } from './load/hours';
import type { Server } from './server';

export { expect };

/** Marks a journey that `npm test` also runs on a simulated cloud project, since the pages work differently there. */
export const IN_CLOUD = { tag: '@cloud' };

export interface Fixtures {
  /** Whether the pages run on a simulated cloud project instead of our own server. */
  inCloud: boolean;
  /** A freshly installed server for this test. */
  server: Server;
  cloudProject: CloudProject | undefined;
  /** URL of the pages: on the simulated cloud project if `inCloud` is set, otherwise on our own server. */
  address: string;
  /** Reads and writes the database directly, without a page. */
  backstage: Backstage;
  /**
   * Opens the application in a new browser context. `as` is the user: one of the `ACCOUNTS` or an e-mail address.
   * Without it, nobody is signed in.
   */
  visit(as?: keyof typeof ACCOUNTS | (string & {}), device?: Device): Promise<Page>;
  /** Opens a workspace of the head office as the manager, who has accepted the privacy text. */
  openOffice(workspace: 'VISTA GENERALE' | 'GESTIONE TOTALE' | 'UNITÀ OPERATIVE'): Promise<Page>;
  /**
   * Opens a page inside a store, where most journeys begin. The store, its records and the user are written directly to
   * the database, and the user is signed in.
   *
   *     const page = await workIn(['macchinari'], {
   *       'macchinari/frigo': { name: 'Frigo', type: 'freddo', min: 0, max: 4 },
   *       '/registri_haccp/1': { type: 'temperature', locale: 'Trattoria' },
   *     });
   *     expect(await backstage.list(`${STORE}/registrazioni`)).toHaveLength(1);
   *
   * `modules` are switched on in the store, and all others off. The keys of `records` are paths in the store or, with a
   * slash at the beginning, in the whole database. Everything but `modules` is optional:
   *
   *     workIn([], {}, { role: 'admin', device: devices['Pixel 7'], type: 'rooms', at: '2026-03-02T11:30' })
   *
   * A second call opens a second device: `workIn(['macchinari'], {}, { role: 'admin' })` opens the same store for its
   * administrator.
   */
  workIn(modules: string[], records?: Record<string, Fields>, circumstances?: Circumstances): Promise<Page>;
}

interface Device extends BrowserContextOptions {
  /** The time at which the device's clock stands still. */
  at?: string | number | Date;
  /** Whether the test moves the device's clock, with `passTime`. */
  isDriven?: boolean;
  /** How far the device's clock is ahead of the server's, in ms. By default, both show the same time. */
  wrongBy?: number;
  /**
   * Whether the page reminds the head office of months to archive. In other journeys, that dialog would be in the way.
   */
  isReminded?: boolean;
}

interface Circumstances extends Pick<Device, 'at' | 'wrongBy'> {
  /** The user's role, by default `utente`. `STAFF` has the e-mail address of each role's user. */
  role?: 'utente' | 'admin' | 'superadmin';
  /** The store's name. By default, `STORE_NAME`. */
  store?: string;
  type?: 'fisso' | 'mobile' | 'rooms';
  device?: Device;
}

/** The store that `workIn` opens by default, and its path in the database. */
export const STORE_NAME = 'Trattoria';
export const STORE = `anagrafica_locali/${STORE_NAME}`;

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the names of the fixtures from here
  server: async ({}, use) => {
    const server = installedServer();
    await server.start();
    await use(server);
    await server.remove();
  },

  inCloud: [false, { option: true }],

  cloudProject: async ({ inCloud, server }, use) => {
    const project = inCloud ? await openCloudProject(server) : undefined;
    await use(project);
    project?.close();
  },
  address: ({ server, cloudProject }, use) => use(cloudProject?.address ?? server.address),
  proxy: ({ cloudProject }, use) => use(cloudProject && { server: cloudProject.address }),
  ignoreHTTPSErrors: ({ inCloud }, use) => use(inCloud),

  backstage: async ({ server }, use) => {
    const backstage = await openBackstage(server.address);
    await use(backstage);
    await backstage.close();
  },

  visit: async ({ server, address, browser }, use) => {
    const faults: string[] = [];
    const opened: BrowserContext[] = [];
    await use(async (as, { at, isDriven, wrongBy = 0, isReminded, ...device } = {}) => {
      const email = as && as in ACCOUNTS ? ACCOUNTS[as as keyof typeof ACCOUNTS] : as;
      const context = await browser.newContext({
        locale: 'it-IT',
        timezoneId: 'Europe/Rome',
        ...device,
      });
      opened.push(context);
      if (at) await context.clock.setFixedTime(at);
      if (isDriven) await context.addInitScript(trackRepeatedTasks);
      await context.addInitScript(shiftServerTime, wrongBy);
      if (!isReminded)
        await context.addInitScript(() => sessionStorage.setItem('zelu_skip_report_alert', 'true'));
      const page = await context.newPage();
      page.on('pageerror', (error) => faults.push(error.message));
      page.on('console', (message) => {
        if (isFault(message)) faults.push(`${message.text()} ${message.location().url}`);
      });
      const session = email ? await signedInBefore(server.address, email) : undefined;
      const remembered =
        session && (await page.addInitScript((item) => localStorage.setItem(...item), session));
      await page.goto(address);
      await remembered?.dispose();
      if (remembered) await expect(page.locator('#login-card')).toBeHidden();
      else if (email) await signIn(page, email);
      return page;
    });
    // Open pages would keep looking for their server during the next tests. Closing can hang while a page reloads, so
    // limit the wait.
    const closed = Promise.all(opened.map((context) => context.close()));
    await Promise.race([closed, new Promise((done) => setTimeout(done, CLOSE_TIMEOUT))]);
    expect(faults).toEqual([]);
  },

  openOffice: ({ backstage, visit }, use) =>
    use(async (workspace) => {
      await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
      const page = await visit('manager');
      await page.getByRole('button', { name: workspace }).click();
      return page;
    }),

  workIn: ({ backstage, visit }, use) =>
    use(async (modules, records = {}, circumstances = {}) => {
      const { role = 'utente', store = STORE_NAME, type = 'fisso', device, at, wrongBy } = circumstances;
      const place = `anagrafica_locali/${store}`;
      await Promise.all([
        backstage.write(place, {
          type,
          features: Object.fromEntries(modules.map((name) => [name, true])),
          // A store that was created today cannot have missed any phase yesterday.
          ...(!at && { creato_il: new Date() }),
        }),
        backstage.hire(STAFF[role], { role }),
        ...Object.entries(records).map(([path, fields]) =>
          backstage.write(path.startsWith('/') ? path.slice(1) : `${place}/${path}`, fields),
        ),
      ]);
      const page = await visit(STAFF[role], { ...device, at, wrongBy });
      await page.locator('#location-select-card, #superadmin-menu-card').filter({ visible: true }).waitFor();
      await page.evaluate(async (store) => {
        const { enterSuperadminMode, selectLocale, CURRENT_ROLE } = globalThis as unknown as Entrance;
        if (CURRENT_ROLE === 'superadmin') enterSuperadminMode('LOCALE');
        await selectLocale(store, true);
      }, store);
      await expect(page.locator('#mode-dashboard')).toBeVisible();
      return page;
    }),
});

/**
 * Makes the server report the same time as the device, or `wrongBy` milliseconds earlier. Otherwise, the page would
 * correct the time that a journey has set.
 */
function shiftServerTime(wrongBy: number) {
  const ask = globalThis.fetch;
  globalThis.fetch = async (address, ...rest) => {
    const answer = await ask(address, ...rest);
    const told = Date.parse(answer.headers.get('date') ?? '');
    const isSet = wrongBy !== 0 || Math.abs(Date.now() - told) > 60_000;
    if (!isSet || (address !== '/health' && address !== '/sw.js')) return answer;
    const headers = new Headers(answer.headers);
    headers.set('date', new Date(Date.now() - wrongBy).toUTCString());
    return new Response(answer.body, { status: answer.status, headers });
  };
}

interface Entrance {
  CURRENT_ROLE: string;
  enterSuperadminMode(mode: string): void;
  selectLocale(store: string, skipPin: boolean): Promise<void>;
}

const CLOSE_TIMEOUT = 10_000;

/**
 * Errors that the browser and the cloud package log without a network. The package tests the connection with a picture
 * of google.com.
 */
const CUT_NETWORK = /net::ERR_|healthy Internet connection|HTTP error has no status|www\.google\.com/;

/** The browser also logs refused sign-ins and colliding transactions as errors. */
const REFUSED_BY_SERVER = /accounts:|securetoken|documents:commit/;

/** Logged if an answer would be too large. The page then requests it in parts. */
const ANSWER_TOO_LARGE = /status of 429/;

/** A server that has restarted does not know earlier uploads and streams. */
const NOT_FOUND = /status of 40[04]/;
const EARLIER_REQUEST = /upload_id=|(Listen|Write)\/channel.*SID=/;

/** The client package logs this warning if a journey has set the page's clock with `page.clock.setFixedTime`. */
const CLOCK_SET = /update time that is in the future/;

/**
 * Logged if the server refuses a query because its index is missing. The screen may then stay empty, so this is a fault
 * even if it is only logged as a warning.
 */
const MISSING_INDEX = /requires an index/;

/** Error on an iPad whose storage a journey has filled. It is expected, and the page also tells the user. */
const NO_ROOM = /Failed to persist write.*the device may be full/;

/** Whether a console message reports a fault. Expected errors do not count. */
const isFault = (message: ConsoleMessage) =>
  MISSING_INDEX.test(message.text()) ||
  (message.type() === 'error' &&
    !CUT_NETWORK.test(message.text()) &&
    !CLOCK_SET.test(message.text()) &&
    !NO_ROOM.test(message.text()) &&
    !ANSWER_TOO_LARGE.test(message.text()) &&
    !REFUSED_BY_SERVER.test(message.location().url) &&
    !(NOT_FOUND.test(message.text()) && EARLIER_REQUEST.test(message.location().url)));

export async function signIn(page: Page, email: string) {
  await page.locator('#email').fill(email);
  await page.locator('#password').fill(PASSWORD);
  await page.locator('#btn-login').click();
  await expect(page.locator('#login-card')).toBeHidden();
}
