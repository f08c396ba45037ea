import { execFile } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import Database from 'better-sqlite3';
import type { Backstage } from '../backstage';
import { expect, test } from '../fixture';
import type { Server } from '../server';
import { signIn } from './client';
import { contentOf, ITEMS, type Ledgers, openLedgers, READINGS, STOCK, startWork } from './staff';

// What the server has acknowledged must survive a crash, and be in every later backup. `npm run endurance` checks this
// ten times.

const CRASHES = 3;

test('a server killed while it saves keeps all that it acknowledged, and nothing incomplete', async ({
  server,
  backstage,
}) => {
  test.slow();
  const ledgers = openLedgers();
  for (let crash = 1; crash <= CRASHES; crash++) {
    const stopWork = await startWork(server.address, ledgers, `day${crash}`);
    await everybodySaves(ledgers);
    await pause(Math.random() * 500);
    const killed = server.kill();
    expect(stopWork()).toEqual([]);
    await killed;

    const expectAll = remember(ledgers);
    await server.start();
    await expectAll(server, backstage);
  }
  expect(server.complaints).toBe('');
});

test('a backup made while people save has all earlier data, and nothing incomplete', async ({
  server,
  backstage,
}) => {
  const ledgers = openLedgers();
  const backup = join(server.folder, 'backup');
  const stopWork = await startWork(server.address, ledgers, 'day');
  await everybodySaves(ledgers);
  const expectAll = remember(ledgers);
  await run('backup', server, backup);
  await everybodySaves(ledgers);
  const killed = server.kill();
  expect(stopWork()).toEqual([]);
  await killed;

  await run('restore', server, backup);
  await server.start();
  await expectAll(server, backstage);
});

/** Waits until the server has acknowledged one more change of each kind: readings, stock, photos and passwords. */
async function everybodySaves(ledgers: Ledgers) {
  const all = Object.values(ledgers);
  const before = all.map(({ acknowledged }) => acknowledged);
  await expect.poll(() => all.every(({ acknowledged }, kind) => acknowledged > before[kind]!)).toBe(true);
}

/**
 * Remembers what the server has acknowledged so far. The returned function checks that the server still has all of it,
 * or a later state.
 */
function remember(ledgers: Ledgers) {
  const [readings, stock, photos, passwords] = [
    ledgers.readings.remember(),
    ledgers.stock.remember(),
    ledgers.photos.remember(),
    ledgers.passwords.remember(),
  ];
  return async (server: Server, backstage: Backstage) => {
    const taken = new Map((await backstage.list(READINGS)).map(({ id, esito }) => [id, String(esito)]));
    const items = await backstage.list(STOCK);
    const files = storedFiles(server);
    expect([
      ...(await readings((id) => taken.get(id))),
      ...(await stock((person) => {
        const counts = items.filter((item) => item.person === person).map(({ count }) => String(count));
        return counts.length % ITEMS
          ? `${counts.length} items`
          : [...new Set(counts)].join(' and ') || undefined;
      })),
      ...(await photos((path) => files.get(path))),
      ...(await passwords(async (email, expected) => {
        for (const password of expected) {
          const signedIn = password && (await signIn(server.address, email, password).catch(() => undefined));
          if (signedIn) return password;
        }
        return undefined;
      })),
    ]).toEqual([]);
  };
}

/**
 * Returns the name of the photo in each stored file, or "a damaged file". Also checks the database and the number of
 * files.
 */
function storedFiles({ folder }: Server): Map<string, string> {
  const database = new Database(join(folder, 'database.sqlite'), { readonly: true });
  expect(database.pragma('integrity_check', { simple: true })).toBe('ok');
  const records = database.prepare<[], { path: string; content: string }>('SELECT * FROM files').all();
  database.close();
  expect(readdirSync(join(folder, 'files'))).toHaveLength(records.length);
  return new Map(
    records.map(({ path, content: name }) => {
      const content = readFileSync(join(folder, 'files', name), 'utf8');
      const photo = content.slice(0, content.indexOf('\n'));
      return [path, content === contentOf(photo) ? photo : 'a damaged file'];
    }),
  );
}

/** Runs a command on the data of a server. */
const run = (command: string, { folder }: Server, ...more: string[]) =>
  promisify(execFile)(process.execPath, [`dist/server/${command}.js`, command, ...more], {
    env: { ...process.env, DATA_DIR: folder },
  });
