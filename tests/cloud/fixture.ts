import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test as base, expect, type Page } from '@playwright/test';
import { SERVER } from './build-page';
import type { Heard } from './page/main';
import { PASSWORD } from './password';

export { expect };

/** The account that the server creates at its first start. */
const FIRST = 'first@example.com';

interface Server {
  address: string;
  start(settings?: Record<string, string>): Promise<void>;
  /** Ends the server as a power cut would. */
  kill(): Promise<void>;
}

interface Fixtures {
  /** A server of the test's own, with nothing in it but the first manager's account. */
  server: Server;
  /** Opens a page in a browser of its own, signed in as the first manager, somebody else, or nobody. */
  visit(email?: string | null, address?: string): Promise<Page>;
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the names of the fixtures from here
  server: async ({}, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'cloud-'));
    const server = serverIn(folder);
    await server.start();
    await use(server);
    await server.kill();
    rmSync(folder, { recursive: true, force: true });
  },

  visit: async ({ server, browser }, use) => {
    const faults: string[] = [];
    await use(async (email = FIRST, address = server.address) => {
      const context = await browser.newContext({ ignoreHTTPSErrors: true });
      const page = await context.newPage();
      page.on('pageerror', (error) => faults.push(error.message));
      await page.goto(address);
      await page.waitForFunction(() => globalThis.cloud);
      if (email) await page.evaluate(async (email) => void (await cloud.signIn(email)), email);
      return page;
    });
    expect(faults).toEqual([]);
  },
});

function serverIn(folder: string): Server {
  let process_: ChildProcess;
  let settings: Record<string, string> = {};
  const server: Server = {
    address: '',
    async start(given = settings) {
      settings = given;
      process_ = spawn(process.execPath, [SERVER], {
        env: {
          ...process.env,
          DATA_DIR: folder,
          PORT: new URL(server.address || 'http://localhost:0').port || '0',
          ADMIN_EMAIL: FIRST,
          ADMIN_PASSWORD: PASSWORD,
          ...settings,
        },
        stdio: ['ignore', 'pipe', 'inherit'],
      });
      server.address = await new Promise((ready, failed) => {
        process_.once('exit', () => failed(new Error('The server ended at its start.')));
        process_.stdout!.on('data', (text) => {
          const address = /^Ready: (\S+)/m.exec(String(text))?.[1];
          if (address) ready(address);
        });
      });
    },
    async kill() {
      if (process_.exitCode !== null || process_.signalCode !== null) return;
      const ended = new Promise((done) => process_.once('exit', done));
      process_.kill('SIGKILL');
      await ended;
    },
  };
  return server;
}

/** Waits until one of the page's listeners has exactly this from the server, with nothing pending. */
export async function expectHeard(page: Page, listener: string, documents: Record<string, unknown>) {
  const heard = () => page.evaluate((listener) => cloud.heard[listener], listener);
  await expect.poll(heard).toEqual({ documents, pending: false, cached: false } satisfies Heard);
}
