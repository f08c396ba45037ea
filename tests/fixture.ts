import { join } from 'node:path';
import {
  type BrowserContext,
  type BrowserContextOptions,
  test as base,
  type ConsoleMessage,
  expect,
  type Page,
} from '@playwright/test';
import { ACCOUNTS, PASSWORD } from './accounts';
import { type Backstage, openBackstage } from './backstage';
import { newServer, type Server } from './server';

export { expect };

export interface Fixtures {
  /** A server of the test's own, freshly installed. */
  server: Server;
  address: string;
  /** What the test prepares and looks up behind the pages' backs. */
  backstage: Backstage;
  /** Opens the application in a browser of its own: as a first account, under an e-mail, or not signed in. */
  visit(as?: keyof typeof ACCOUNTS | (string & {}), device?: BrowserContextOptions): Promise<Page>;
  /** Opens a workspace of the head office as the manager, who has accepted the privacy text long ago. */
  openOffice(workspace: 'VISTA GENERALE' | 'GESTIONE TOTALE' | 'UNITÀ OPERATIVE'): Promise<Page>;
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the names of the fixtures from here
  server: async ({}, use) => {
    const server = newServer(join(import.meta.dirname, '../dist/server/main.js'), {
      TECH_EMAIL: ACCOUNTS.technician,
      TECH_PASSWORD: PASSWORD,
      ADMIN_EMAIL: ACCOUNTS.manager,
      ADMIN_PASSWORD: PASSWORD,
    });
    await server.start();
    await use(server);
    await server.remove();
  },

  address: ({ server }, use) => use(server.address),

  backstage: async ({ address }, use) => {
    const backstage = await openBackstage(address);
    await use(backstage);
    await backstage.close();
  },

  visit: async ({ address, browser }, use) => {
    const faults: string[] = [];
    const opened: BrowserContext[] = [];
    await use(async (as, device) => {
      const context = await browser.newContext({ locale: 'it-IT', ...device });
      opened.push(context);
      const page = await context.newPage();
      page.on('pageerror', (error) => faults.push(error.message));
      page.on('console', (message) => {
        if (isFault(message)) faults.push(`${message.text()} ${message.location().url}`);
      });
      await page.goto(address);
      if (as) await signIn(page, as in ACCOUNTS ? ACCOUNTS[as as keyof typeof ACCOUNTS] : as);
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
});

const LONGEST_CLOSING = 10_000;

/** What browser and cloud package say of a cut network, and of the picture elsewhere by which they look for one. */
const CUT_NETWORK = /net::ERR_|healthy Internet connection|HTTP error has no status|www\.google\.com/;

/** To the browser, a no of the accounts service is an error too, and so is a transaction that came second. */
const NO_FROM_SERVER = /accounts:|documents:commit/;

/** Of a page whose clock a journey has set, with `page.clock.setFixedTime`. */
const CLOCK_SET = /update time that is in the future/;

/** A screen can live with a refused query, and would show nothing for ever. */
const MISSING_INDEX = /requires an index/;

/** Whether a page has written an error of its own. */
const isFault = (message: ConsoleMessage) =>
  MISSING_INDEX.test(message.text()) ||
  (message.type() === 'error' &&
    !CUT_NETWORK.test(message.text()) &&
    !CLOCK_SET.test(message.text()) &&
    !NO_FROM_SERVER.test(message.location().url));

export async function signIn(page: Page, email: string) {
  await page.locator('#email').fill(email);
  await page.locator('#password').fill(PASSWORD);
  await page.locator('#btn-login').click();
  await expect(page.locator('#login-card')).toBeHidden();
}
