import { type BrowserContext, test as base, expect, type Page } from '@playwright/test';
import { ACCOUNTS, PASSWORD } from '../accounts';
import { newServer, type Server } from '../server';
import { SERVER } from './build-page';
import type { Heard } from './page/main';

export { expect };

interface Fixtures {
  /** A freshly installed server for each test. */
  server: Server;
  /** Opens the test page in a new browser context, signed in as the first manager, another user, or nobody. */
  visit(email?: string | null, address?: string): Promise<Page>;
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the names of the fixtures from here
  server: async ({}, use) => {
    const server = newServer(SERVER, { ADMIN_EMAIL: ACCOUNTS.manager, ADMIN_PASSWORD: PASSWORD });
    await server.start();
    await use(server);
    await server.remove();
  },

  visit: async ({ server, browser }, use) => {
    const faults: string[] = [];
    const opened: BrowserContext[] = [];
    await use(async (email = ACCOUNTS.manager, address = server.address) => {
      const context = await browser.newContext({ ignoreHTTPSErrors: true });
      opened.push(context);
      const page = await context.newPage();
      page.on('pageerror', (error) => faults.push(error.message));
      await page.goto(address);
      await page.waitForFunction(() => globalThis.cloud);
      if (email) await page.evaluate(async (email) => void (await cloud.signIn(email)), email);
      return page;
    });
    for (const context of opened) await context.close();
    expect(faults).toEqual([]);
  },
});

/** Waits until a listener of the page has exactly these documents from the server, without pending writes. */
export async function expectHeard(page: Page, listener: string, documents: Record<string, unknown>) {
  const heard = () => page.evaluate((listener) => cloud.heard[listener], listener);
  await expect.poll(heard).toEqual({ documents, pending: false, cached: false } satisfies Heard);
}
