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
import { keepHours } from './load/hours';
import type { Server } from './server';

export { expect };

/** Marks a journey that `npm test` takes on a cloud project as well: there is something of its own there. */
export const IN_CLOUD = { tag: '@cloud' };

export interface Fixtures {
  /** Whether the pages belong to a real cloud project; else our own server has them. */
  inCloud: boolean;
  /** A server of the test's own, freshly installed. */
  server: Server;
  cloudProject: CloudProject | undefined;
  /** Where the pages are. */
  address: string;
  /** What the test prepares and looks up behind the pages' backs. */
  backstage: Backstage;
  /**
   * Opens the application in a browser of its own: as a first account, under an e-mail, or not signed in. Who has
   * an account from the start has signed in there before; others type their password.
   */
  visit(as?: keyof typeof ACCOUNTS | (string & {}), device?: Device): Promise<Page>;
  /** Opens a workspace of the head office as the manager, who has accepted the privacy text long ago. */
  openOffice(workspace: 'VISTA GENERALE' | 'GESTIONE TOTALE' | 'UNITÀ OPERATIVE'): Promise<Page>;
  /**
   * A page inside a store, which is where most journeys begin: the store, its records and whoever works there are
   * written behind the scenes, and the page opens signed in.
   *
   *     const page = await workIn(['macchinari'], {
   *       'macchinari/frigo': { name: 'Frigo', type: 'freddo', min: 0, max: 4 },
   *       '/registri_haccp/1': { type: 'temperature', locale: 'Trattoria' },
   *     });
   *     expect(await backstage.list(`${STORE}/registrazioni`)).toHaveLength(1);
   *
   * Modules are those that the store has switched on. Records stand under their place in the store, or with a slash
   * before it in the whole company. Everything else is said where it matters:
   *
   *     workIn([], {}, { role: 'admin', device: devices['Pixel 7'], type: 'rooms', at: '2026-03-02T11:30' })
   *
   * Called again it opens a second device: `workIn([], {}, { role: 'admin' })` lets the boss into the same store.
   */
  workIn(modules: string[], records?: Record<string, Fields>, circumstances?: Circumstances): Promise<Page>;
}

interface Device extends BrowserContextOptions {
  /** The time at which its clock stands still. */
  at?: string | number | Date;
  /** Whether the test lets its hours pass, with `pass`. */
  isDriven?: boolean;
  /** By how many milliseconds it is ahead of the server, or behind it. Else both show the same hour. */
  wrongBy?: number;
  /** Whether the head office is reminded there of months to archive: over any other journey that would open at some moment. */
  isReminded?: boolean;
}

interface Circumstances extends Pick<Device, 'at' | 'wrongBy'> {
  /** Staff (`utente`) unless told otherwise; `STAFF` has everybody's e-mail. */
  role?: 'utente' | 'admin' | 'superadmin';
  /** Another store than the trattoria. */
  store?: string;
  type?: 'fisso' | 'mobile' | 'rooms';
  device?: Device;
}

/** The store of `workIn`, and its place in the database. */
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
      if (isDriven) await context.addInitScript(keepHours);
      await context.addInitScript(showServerTheHour, wrongBy);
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
    // Left open, the pages would go on looking for their server while the next tests run.
    // A page that is just starting again can keep the browser from closing it: no test has to wait for that.
    const closed = Promise.all(opened.map((context) => context.close()));
    await Promise.race([closed, new Promise((done) => setTimeout(done, LONGEST_CLOSING))]);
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
          // A store that has opened today has missed nothing yesterday.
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

/** Where a journey has set the page's clock, the server answers the page's question for the hour as if it were that late. */
function showServerTheHour(wrongBy: number) {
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

/** By what the page itself leads into a store, and past its PIN. */
interface Entrance {
  CURRENT_ROLE: string;
  enterSuperadminMode(mode: string): void;
  selectLocale(store: string, skipPin: boolean): Promise<void>;
}

const LONGEST_CLOSING = 10_000;

/** What browser and cloud package say of a cut network, and of the picture elsewhere by which they look for one. */
const CUT_NETWORK = /net::ERR_|healthy Internet connection|HTTP error has no status|www\.google\.com/;

/** To the browser, a no of the accounts service is an error too, and so is a transaction that came second. */
const NO_FROM_SERVER = /accounts:|securetoken|documents:commit/;

/** What is too much for one answer is asked for in parts. */
const TOO_MUCH_AT_ONCE = /status of 429/;

/** A server that has started again says so of the uploads and streams from before. */
const FORGOTTEN = /status of 40[04]/;
const BEGUN_BEFORE = /upload_id=|(Listen|Write)\/channel.*SID=/;

/** Of a page whose clock a journey has set, with `page.clock.setFixedTime`. */
const CLOCK_SET = /update time that is in the future/;

/** A screen can live with a refused query, and would show nothing for ever. */
const MISSING_INDEX = /requires an index/;

/** Of an iPad that a journey has filled: the page says so itself. */
const NO_ROOM = /Failed to persist write.*the device may be full/;

/** Whether a page has written an error of its own. */
const isFault = (message: ConsoleMessage) =>
  MISSING_INDEX.test(message.text()) ||
  (message.type() === 'error' &&
    !CUT_NETWORK.test(message.text()) &&
    !CLOCK_SET.test(message.text()) &&
    !NO_ROOM.test(message.text()) &&
    !TOO_MUCH_AT_ONCE.test(message.text()) &&
    !NO_FROM_SERVER.test(message.location().url) &&
    !(FORGOTTEN.test(message.text()) && BEGUN_BEFORE.test(message.location().url)));

export async function signIn(page: Page, email: string) {
  await page.locator('#email').fill(email);
  await page.locator('#password').fill(PASSWORD);
  await page.locator('#btn-login').click();
  await expect(page.locator('#login-card')).toBeHidden();
}
