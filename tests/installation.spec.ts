import { type ChildProcess, execFile, spawn } from 'node:child_process';
import {
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from '@playwright/test';
import Database from 'better-sqlite3';

// What a person does on the server itself: first start, new passwords, backup and restore.

const EMAIL = 'boss@example.com';
const DOCUMENTS = 'projects/demo-local/databases/(default)/documents';

let folder: string;
let running: ChildProcess | undefined;
let address: string;

test.beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'installation-'));
});
test.afterEach(async () => {
  await stop('SIGKILL');
  rmSync(folder, { recursive: true });
});

const environment = (more = {}) => ({
  ...process.env,
  DATA_DIR: join(folder, 'data'),
  PORT: '0',
  ADMIN_EMAIL: EMAIL,
  ...more,
});

/** Starts the server and returns what it printed until it was ready. */
async function start(more = {}): Promise<string> {
  const server = spawn(process.execPath, ['dist/server/main.js'], { env: environment(more) });
  running = server;
  let printed = '';
  for await (const text of server.stdout) {
    printed += text;
    address = /^Ready: (\S+)$/m.exec(printed)?.[1] ?? '';
    if (address) return printed;
  }
  throw new Error(`The server ended: ${printed}`);
}

async function stop(signal: NodeJS.Signals = 'SIGTERM') {
  const server = running;
  running = undefined;
  if (!server || server.exitCode !== null) return;
  const ended = new Promise((done) => server.once('exit', done));
  server.kill(signal);
  await ended;
}

/** Runs a command as `npm run` does, and returns what it printed. */
async function run(command: string, ...more: string[]): Promise<string> {
  const call = promisify(execFile)(process.execPath, [`dist/server/${command}.js`, command, ...more], {
    env: environment(),
  });
  call.child.stdin?.end();
  return call.then(
    ({ stdout }) => stdout,
    ({ stdout, stderr }) => stdout + stderr,
  );
}

async function post(path: string, body: object, token?: string) {
  const headers = token ? { Authorization: `Bearer ${token}` } : undefined;
  const answer = await fetch(address + path, { method: 'POST', body: JSON.stringify(body), headers });
  return answer.json();
}
const signIn = (password: string) =>
  post('/identitytoolkit.googleapis.com/v1/accounts:signInWithPassword', { email: EMAIL, password });
const write = (name: string, text: string, token: string) => {
  const update = { name: `${DOCUMENTS}/sys_config/${name}`, fields: { text: { stringValue: text } } };
  return post(`/v1/${DOCUMENTS}:commit`, { writes: [{ update }] }, token);
};
const read = async (name: string, token: string) =>
  (await post(`/v1/${DOCUMENTS}:batchGet`, { documents: [`${DOCUMENTS}/sys_config/${name}`] }, token))[0];

const upload = (content: string, token: string, name = 'fridge') =>
  fetch(`${address}/v0/b/local/o?name=photos/${name}.txt`, {
    method: 'POST',
    headers: {
      Authorization: `Firebase ${token}`,
      'X-Goog-Upload-Protocol': 'multipart',
      'Content-Type': 'multipart/related; boundary=1',
    },
    body: `--1\r\nA: b\r\n\r\n{}\r\n--1\r\nA: b\r\n\r\n${content}\r\n--1--`,
  });

/** Starts a command that waits for its turn to install. `printed` ends with "begun" once it has it. */
function install() {
  const work = `import { takeTurn } from './setup/one-at-a-time.mjs';
    await takeTurn(process.argv[1]);
    console.log('begun');
    setTimeout(process.exit, 60_000);`;
  const command = spawn(process.execPath, ['--input-type=module', '--eval', work, join(folder, 'sign')]);
  let printed = '';
  command.stdout.on('data', (text) => {
    printed += text;
  });
  return { command, printed: () => printed };
}

test('only one command installs at a time, and the next one begins after Ctrl+C or a power cut', async () => {
  let working = install();
  await expect.poll(working.printed).toBe('begun\n');
  for (const end of ['SIGINT', 'SIGKILL'] as const) {
    const next = install();
    await expect.poll(next.printed).toContain('Waiting for it');
    expect(next.printed()).not.toContain('begun');
    working.command.kill(end);
    await expect.poll(next.printed, { timeout: 30_000 }).toContain('begun');
    working = next;
  }
  working.command.kill();
});

test("the first start generates the manager's password and shows it once", async () => {
  const printed = await start();
  const [, password = ''] = /boss@example\.com, password (\S+)/.exec(printed) ?? [];
  expect(await signIn(password)).toHaveProperty('idToken');
  await stop();
  expect(await start()).not.toContain('password');
});

test('a stranger gets no rights by registering the manager’s e-mail address first', async () => {
  await start({ ADMIN_EMAIL: 'other@example.com' });
  const stranger = { email: EMAIL, password: 'stranger' };
  const { idToken } = await post('/identitytoolkit.googleapis.com/v1/accounts:signUp', stranger);
  await stop();
  const [, password = ''] = /boss@example\.com, password (\S+)/.exec(await start()) ?? [];
  expect(await signIn(password)).toHaveProperty('idToken');
  expect(await signIn(stranger.password)).toHaveProperty('error');
  expect((await write('any', 'text', idToken)).error.status).toBe('UNAUTHENTICATED');
});

test('manager and technician need different e-mail addresses, and both can be changed later', async () => {
  const both = { TECH_EMAIL: EMAIL };
  await expect(start(both)).rejects.toThrow('The server ended');
  await start({ ...both, ADMIN_EMAIL: 'other@example.com' });
  await stop();
  await start({ TECH_EMAIL: 'other2@example.com', ADMIN_PASSWORD: 'password' });
  expect(await write('any', 'text', (await signIn('password')).idToken)).toHaveProperty('commitTime');
});

test('a new technician replaces the previous one, who loses all rights', async () => {
  await start({ TECH_EMAIL: EMAIL, TECH_PASSWORD: 'password', ADMIN_EMAIL: 'other@example.com' });
  const { idToken } = await signIn('password');
  expect(await write('any', 'text', idToken)).toHaveProperty('commitTime');
  await stop();
  await start({ TECH_EMAIL: 'next@example.com', ADMIN_EMAIL: 'other@example.com' });
  expect((await write('any', 'text', idToken)).error.status).toBe('PERMISSION_DENIED');
});

test('a second server cannot use the same data until the first one has ended', async () => {
  await start({ ADMIN_PASSWORD: 'password' });
  expect(await run('main')).toContain('Another server is running');
  await stop('SIGKILL');
  await start();
});

test('a server still stops on request when its stderr has been closed', async () => {
  await start({ NODE_OPTIONS: '--import=data:text/javascript,setInterval(console.error,200,1)' });
  running!.stderr!.destroy();
  await new Promise((done) => setTimeout(done, 1000));
  await stop();
});

test('setting a password on the command line signs the user out, even while the server runs', async () => {
  await start({ ADMIN_PASSWORD: 'password' });
  const { idToken } = await signIn('password');
  expect(await read('any', idToken)).toHaveProperty('missing');

  const [, invented = ''] = /is (\S+)/.exec(await run('password', 'Boss@example.com')) ?? [];
  expect(await read('any', idToken)).toBeUndefined();
  expect(await signIn('password')).toHaveProperty('error');
  expect(await signIn(invented)).toHaveProperty('idToken');
  expect(await run('password', 'nobody@example.com')).toContain('no account');
});

test('a role set on the server applies in the application', async () => {
  await start({ ADMIN_PASSWORD: 'password' });
  const { idToken } = await signIn('password');
  expect(await run('role', EMAIL, 'lettore')).toContain('Another server is running');
  await stop();
  expect(await run('role', 'Boss@example.com', 'lettore')).toContain('is lettore');
  await start();
  expect((await write('any', 'text', idToken)).error.status).toBe('PERMISSION_DENIED');
  const record = `${DOCUMENTS}/ruoli_utenti/${EMAIL}`;
  const [{ found }] = await post(`/v1/${DOCUMENTS}:batchGet`, { documents: [record] }, idToken);
  expect(found.fields).toMatchObject({ role: { stringValue: 'lettore' }, email: { stringValue: EMAIL } });

  await stop();
  await run('role', EMAIL, 'superadmin');
  await start();
  expect(await write('any', 'text', idToken)).toHaveProperty('commitTime');
});

test("the guide's example for sensors and printers works, but only with the correct service key", async () => {
  const SERVICE_KEY = 'a-key-that-nobody-guesses';
  await start({ ADMIN_PASSWORD: 'password', SERVICE_KEY });
  const { idToken } = await signIn('password');
  const store = 'anagrafica_locali/Bar Centrale';
  const fields = Object.entries({ ip: '10.0.0.7', printerIp: '10.0.0.7', payload_base64: btoa('2 x Pizza') });
  const texts = Object.fromEntries(fields.map(([name, text]) => [name, { stringValue: text }]));
  const printers = { lista: { arrayValue: { values: [{ mapValue: { fields: texts } }] } } };
  const ticket = { ...texts, timestamp: { integerValue: '1' } };
  const commit = (...writes: object[]) => post(`/v1/${DOCUMENTS}:commit`, { writes }, idToken);
  await commit({ update: { name: `${DOCUMENTS}/${store}/config/stampanti`, fields: printers } });
  await commit({ update: { name: `${DOCUMENTS}/${store}/spooler_stampe/1`, fields: ticket } });

  const example = /```js\n(.*?)```/s.exec(readFileSync('docs/sensors-and-printers.md', 'utf8'))![1]!;
  const program = join(folder, 'example.mjs');
  writeFileSync(program, example.replace('http://localhost:8080', address));
  const runExample = (key: string) =>
    promisify(execFile)(process.execPath, [program], { env: { ...process.env, SERVICE_KEY: key } });
  await expect(runExample('a-key-that-somebody-has-guessed')).rejects.toThrow('UNAUTHENTICATED');
  expect((await runExample(SERVICE_KEY)).stdout).toContain('10.0.0.7, port 9100: 2 x Pizza');

  const structuredQuery = { from: [{ collectionId: 'registrazioni' }] };
  const [reading] = await post(`/v1/${DOCUMENTS}/${store}:runQuery`, { structuredQuery }, idToken);
  expect(reading.document.fields).toMatchObject({
    temperatura: { doubleValue: 3.5 },
    timestamp: { timestampValue: expect.any(String) },
  });
  const names = ['iot_health/sensor-1', `${store}/spooler_stampe/1`].map((path) => `${DOCUMENTS}/${path}`);
  const found = await post(`/v1/${DOCUMENTS}:batchGet`, { documents: names }, idToken);
  expect(found).toMatchObject([
    { found: { fields: { macchinario_nome: { stringValue: 'Frigo 1' } } } },
    { missing: names[1] },
  ]);
});

test('restoring a backup brings back all records and files, with new update times', async () => {
  const backup = join(folder, 'backup');
  await start({ ADMIN_PASSWORD: 'password' });
  const { idToken } = await signIn('password');
  await write('limit', 'right', idToken);
  await upload('right', idToken);
  expect(await run('backup', backup)).toContain('1 files');

  await write('limit', 'wrong', idToken);
  await write('added', 'later', idToken);
  await upload('later', idToken, 'freezer');
  const seen = await read('limit', idToken);
  expect(await run('restore', backup)).toContain('Another server is running');
  await stop();
  await run('restore', backup);
  expect(existsSync(join(folder, 'data', 'restored.sqlite'))).toBe(false);

  await start();
  const restored = await read('limit', idToken);
  expect(restored.found.fields.text.stringValue).toBe('right');
  expect(restored.found.updateTime > seen.found.updateTime).toBe(true);
  expect(await read('added', idToken)).toHaveProperty('missing');
  const photo = async (name: string) => {
    const headers = { Authorization: `Firebase ${idToken}` };
    return (await fetch(`${address}/v0/b/local/o/photos%2F${name}.txt?alt=media`, { headers })).text();
  };
  expect(await photo('fridge')).toBe('right');

  // A second restore does not delete the data that the first one replaced.
  await stop();
  await run('restore', backup);
  await start();
  await stop();
  const data = join(folder, 'data');
  const [before = ''] = readdirSync(data).filter((name) => name.startsWith('replaced-'));
  // Large folders are often links to another disk.
  const linked = join(folder, 'linked');
  symlinkSync(data, linked);
  expect(await run('restore', join(linked, before))).toContain('in place');
  await start();
  expect((await read('added', idToken)).found.fields.text.stringValue).toBe('later');
  expect(await photo('freezer')).toBe('later');
});

test('if root restores a backup, its files belong to the owner of the data folder', async () => {
  test.skip(process.getuid?.() !== 0, 'Only root can give files away.');
  const data = join(folder, 'data');
  await start({ ADMIN_PASSWORD: 'password' });
  await upload('photo', (await signIn('password')).idToken);
  await run('backup', join(folder, 'backup'));
  await stop();
  rmSync(data, { recursive: true });
  mkdirSync(data);
  chownSync(data, 1234, 1234);
  await run('restore', join(folder, 'backup'));
  const [photo = ''] = readdirSync(join(data, 'files'));
  for (const name of ['database.sqlite', 'lock', 'files', join('files', photo)])
    expect(statSync(join(data, name))).toMatchObject({ uid: 1234, gid: 1234 });
});

test('a restore refuses a damaged backup, and the next backup replaces its damaged files', async () => {
  const backup = join(folder, 'backup');
  const data = join(folder, 'data');
  await start({ ADMIN_PASSWORD: 'password' });
  const { idToken } = await signIn('password');
  for (let number = 0; number < 10; number++) await write(`${number}`, 'x'.repeat(10_000), idToken);
  await upload('evidence', idToken);
  await run('backup', backup);
  await stop();
  const [photo = ''] = readdirSync(join(data, 'files'));
  const contents = () =>
    [join(data, 'database.sqlite'), join(data, 'files', photo)].map((file) => readFileSync(file));
  const before = contents();

  const sums = join(backup, 'SHA256SUMS');
  const noted = readFileSync(sums);
  const pageOverwritten = (content: Buffer) => Buffer.from(content).fill('x', 8192, 12_288);
  const damages: [file: string, damage: (content: Buffer) => Buffer, isOlder?: boolean][] = [
    // One changed letter of a text: only the checksum can detect that.
    [
      'database.sqlite',
      (content) => Buffer.from(content).fill('y', content.lastIndexOf('xxx'), content.lastIndexOf('xxx') + 1),
    ],
    ['database.sqlite', pageOverwritten, true],
    [`files/${photo}`, () => Buffer.from('evil ence')],
    [`files/${photo}`, (content) => content.subarray(3), true],
  ];
  for (const [name, damage, isOlder] of damages) {
    const file = join(backup, name);
    const whole = readFileSync(file);
    writeFileSync(file, damage(whole));
    if (isOlder) rmSync(sums);
    expect(await run('restore', backup), `${name}, ${isOlder}`).toMatch(/damaged.*Nothing has been changed/s);
    expect(contents()).toEqual(before);
    writeFileSync(file, whole);
    writeFileSync(sums, noted);
  }

  writeFileSync(join(backup, 'files', photo), 'evil');
  expect(await run('restore', backup, '--incomplete')).toContain('in place');
  expect(contents()[1]).toEqual(before[1]);
  await start();
  await run('backup', backup);
  expect(readFileSync(join(backup, 'files', photo))).toEqual(before[1]);
  expect(await run('backup', backup)).toContain('1 files');
});

test('with a missing or damaged database, the server changes nothing and says what to do', async () => {
  const data = join(folder, 'data');
  const file = join(data, 'database.sqlite');
  await start({ ADMIN_PASSWORD: 'password' });
  await stop();
  renameSync(file, `${file}.lost`);
  expect(await run('main')).toMatch(/was in use.*npm run restore/s);
  renameSync(`${file}.lost`, file);

  await start();
  const { idToken } = await signIn('password');
  await upload('evidence', idToken);
  for (let number = 0; number < 10; number++) await write(`${number}`, 'x'.repeat(100_000), idToken);
  await stop();

  renameSync(file, `${file}.lost`);
  // Start the server twice: if the first, failed start created a new database, the second start would accept it.
  for (const _ of [1, 2]) expect(await run('main')).toMatch(/are 1 uploaded files.*npm run restore/s);
  expect(readdirSync(join(data, 'files'))).toHaveLength(1);

  const damaged = readFileSync(`${file}.lost`);
  writeFileSync(file, damaged.fill('damage', damaged.length / 2));
  expect(await run('main')).toMatch(/damaged.*npm run restore/s);
});

test("a backup deletes only its own old copies, and refuses a server's data folder", async () => {
  const files = join(folder, 'stick', 'files');
  mkdirSync(join(files, 'holidays'), { recursive: true });
  writeFileSync(join(files, 'thesis.txt'), 'mine');
  writeFileSync(join(files, 'a'.repeat(32)), 'an old copy');
  await start();
  expect(await run('backup', join(folder, 'stick'))).toContain('Everything is in');
  expect(readdirSync(files).sort()).toEqual(['holidays', 'thesis.txt']);

  await stop();
  renameSync(join(folder, 'data'), join(folder, 'data of last year'));
  await start();
  expect(await run('backup', join(folder, 'data of last year'))).toContain('Choose another folder');
});

test('no backup is made in the data folder, of an empty database, or while another one runs', async () => {
  const backup = join(folder, 'backup');
  await start();
  expect(await run('backup', join(folder, 'data'))).toContain('Choose another folder');
  const both = await Promise.all([run('backup', backup), run('backup', backup)]);
  for (const said of both) expect(said).toMatch(/Everything is in|Another backup is being written/);
  expect(both.join()).toContain('Everything is in');
  await stop();
  truncateSync(join(folder, 'data', 'database.sqlite'));
  for (const command of [
    ['backup', backup],
    ['password', EMAIL],
  ])
    expect(await run(...(command as [string, string]))).toContain('missing or empty');
  expect(await run('restore', backup)).toContain('in place');
});

test('a backup can replace a damaged database, but never one that is in use', async () => {
  const backup = join(folder, 'backup');
  const file = join(folder, 'data', 'database.sqlite');
  await start({ ADMIN_PASSWORD: 'password' });
  await write('limit', 'right', (await signIn('password')).idToken);
  await run('backup', backup);
  await stop('SIGKILL');

  const other = new Database(file);
  other.prepare('SELECT * FROM documents').all();
  expect(await run('restore', backup)).toContain('Another command');
  other.close();

  writeFileSync(file, 'damaged');
  expect(await run('main')).toContain('npm run restore');
  expect(await run('restore', backup)).toContain('in place');
  await start();
  const restored = await read('limit', (await signIn('password')).idToken);
  expect(restored.found.fields.text.stringValue).toBe('right');
});
