import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { ACCOUNTS } from '../accounts';
import type { Backstage } from '../backstage';
import { expect, test } from '../fixture';
import type { Server } from '../server';
import { openWriter, signIn, upload, type Writer } from './client';
import { nameOf } from './page-stream';

// Staff rely on what the application has once called saved, whatever happens to the machine then.
// `npm run endurance` does this ten times over.

const CRASHES = 3;
const PEOPLE = 10;
const ITEMS = 20;

const READINGS = 'anagrafica_locali/Bar/registrazioni';
const STOCK = 'anagrafica_locali/Bar/magazzino';

/** What the server has acknowledged. */
const readings = new Set<string>();
const photos = new Set<string>();
/** The latest count of each stocktaker. */
const counts = new Map<string, number>();

test.beforeEach(() => {
  for (const acknowledged of [readings, photos, counts]) acknowledged.clear();
});

test('a server that is killed while it saves keeps all that it acknowledged, and nothing by halves', async ({
  server,
  backstage,
}) => {
  for (let crash = 1; crash <= CRASHES; crash++) {
    const token = await signIn(server.address, ACCOUNTS.manager);
    const writers = await Promise.all(each(2 * PEOPLE, () => openWriter(server.address, token)));
    const known = [readings.size, photos.size];
    const work = each(PEOPLE, (person) => [
      takeReadings(writers[person]!, `${crash} ${person}`),
      countStock(writers[PEOPLE + person]!, `${person}`),
      takePhotos(server, token, `${crash} ${person}`),
    ]);
    for (const task of work.flat()) task.catch(() => {});
    await expect.poll(() => readings.size > known[0]! && photos.size > known[1]!).toBe(true);
    await pause(Math.random() * 500);
    await server.kill();
    for (const { close } of writers) close();

    await server.start();
    await expectReadings(backstage);
    await expectStock(backstage);
    expectFiles(server);
  }
});

const each = <Result>(many: number, make: (number: number) => Result) =>
  Array.from({ length: many }, (_, number) => make(number));

async function takeReadings({ commit }: Writer, name: string) {
  for (let number = 1; ; number++) {
    const id = `${name} ${number}`;
    const fields = { id: { stringValue: id }, macchinario: { stringValue: name } };
    await commit([{ update: { name: nameOf(`${READINGS}/${id}`), fields } }]);
    readings.add(id);
  }
}

/** Each batch brings all items of one stocktaker to the next count. */
async function countStock({ commit }: Writer, name: string) {
  for (let count = (counts.get(name) ?? 0) + 1; ; count++) {
    const fields = { name: { stringValue: name }, count: { integerValue: count } };
    await commit(each(ITEMS, (item) => ({ update: { name: nameOf(`${STOCK}/${name} ${item}`), fields } })));
    counts.set(name, count);
  }
}

const contentOf = (photo: string) => photo.repeat(10_000);

async function takePhotos({ address }: Server, token: string, name: string) {
  for (let number = 1; ; number++) {
    const photo = `photos/${name} ${number}`;
    await upload(address, token, photo, contentOf(photo));
    photos.add(photo);
  }
}

async function expectReadings(backstage: Backstage) {
  const found = new Set((await backstage.list(READINGS)).map(({ id }) => id));
  expect([...readings].filter((id) => !found.has(id))).toEqual([]);
}

async function expectStock(backstage: Backstage) {
  const stock = await backstage.list(STOCK);
  for (const [name, acknowledged] of counts) {
    const found = stock.filter((item) => item.name === name).map(({ count }) => Number(count));
    expect(found).toEqual(each(ITEMS, () => found[0]));
    expect(found[0]).toBeGreaterThanOrEqual(acknowledged);
  }
}

/** The database is sound, each photo has its record and its whole content, and nothing else lies about. */
function expectFiles({ folder }: Server) {
  const database = new Database(join(folder, 'database.sqlite'), { readonly: true });
  expect(database.pragma('integrity_check', { simple: true })).toBe('ok');
  const found = database.prepare<[], { path: string; content: string }>('SELECT * FROM files').all();
  database.close();
  const damaged = found.filter(
    ({ path, content }) => readFileSync(join(folder, 'files', content), 'utf8') !== contentOf(path),
  );
  expect(damaged).toEqual([]);
  expect(readdirSync(join(folder, 'files'))).toHaveLength(found.length);
  const paths = new Set(found.map(({ path }) => path));
  expect([...photos].filter((photo) => !paths.has(photo))).toEqual([]);
}
