/*
 * Sends real HTTP requests to a file service that runs on a free local port, with its records in
 * memory and its contents in a temporary folder. The guard notes each question in `asked` and
 * answers with `allowed`, so a test can switch permission off between two requests. Both are reset
 * before each test, but server, database and folder are shared, and files stay behind for the
 * tests that follow. Hence later tests compare the folder with an earlier listing, while the first
 * test counts a single content and must stay first.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { Agent, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { openDatabase } from '../database';
import { type Listening, listen } from '../listen';
import type { FileAction } from './model';
import { fileService } from './service';
import { openFiles } from './store';

/**
 * The contents get a subfolder, so that a test can notice anything written next to it. The folder
 * for contents without a record also ends up in here and is removed with the rest.
 */
const surroundings = mkdtempSync(join(tmpdir(), 'files-'));
const folder = join(surroundings, 'files');
const database = openDatabase(':memory:');
const asked: [FileAction, string][] = [];
let allowed = true;
let server: Listening;
let root: string;

beforeAll(async () => {
  // `push` returns the new length, which is at least 1, so the expression notes the question and
  // then yields `allowed`.
  const guard = (_caller: unknown, action: FileAction, path: string) =>
    asked.push([action, path]) > 0 && allowed;
  const service = fileService(
    openFiles(database, folder),
    guard,
    () => undefined,
    async () => null,
  );
  server = await listen({ host: '127.0.0.1', port: 0 }, [['/', service]]);
  root = `${server.address}/v0/b/local/o`;
});
beforeEach(() => {
  allowed = true;
  asked.length = 0;
});
afterAll(async () => {
  await server.stop();
  rmSync(surroundings, { recursive: true });
});

/** Uploads a file in the same way as the client package. */
function upload(name: string, content: string, contentType = 'text/plain', by = 'Zoë') {
  // The type that counts is the one in this JSON. The header of the second part is skipped when
  // the upload is parsed.
  const description = JSON.stringify({ contentType, metadata: { by } });
  const head = `--12345\r\nContent-Type: application/json; charset=utf-8\r\n\r\n${description}\r\n--12345\r\n`;
  return fetch(`${root}?name=${encodeURIComponent(name)}`, {
    method: 'POST',
    headers: { 'X-Goog-Upload-Protocol': 'multipart', 'Content-Type': 'multipart/related; boundary=12345' },
    body: `${head}Content-Type: ${contentType}\r\n\r\n${content}\r\n--12345--`,
  });
}
/**
 * The slashes of a name become `%2F`. With an empty `query`, the answer is the file's description
 * instead of its content.
 */
const read = (name: string, query = '?alt=media', headers = {}) =>
  fetch(`${root}/${encodeURIComponent(name)}${query}`, { headers });

test('an upload replaces the previous file, and is downloaded unchanged, whole or in part', async () => {
  await upload('bar/foto.txt', 'first');
  // The text contains the boundary itself, which must not end the content early. It has 35
  // characters but 39 bytes, since € and ✅ take three bytes each, so a size counted in characters
  // would be noticed.
  const content = 'lunch\r\n--12345\r\nand dinner: 7 € ✅\r\n';
  const description = await (await upload('bar/foto.txt', content)).json();
  expect(description).toMatchObject({
    name: 'bar/foto.txt',
    size: String(Buffer.byteLength(content)),
    metadata: { by: 'Zoë' },
  });
  expect(await (await read('bar/foto.txt')).text()).toBe(content);
  // Both ends of a range are included: bytes 2 to 4 of "lunch" are "nch".
  const part = await read('bar/foto.txt', '?alt=media', { Range: 'bytes=2-4' });
  expect([part.status, await part.text()]).toEqual([206, 'nch']);
  // The access rules are asked before and after each upload.
  expect(asked.slice(0, 4).map(([action]) => action)).toEqual(['create', 'create', 'update', 'update']);
  // Replacing a file must also remove its previous content from the disk.
  expect(readdirSync(folder)).toHaveLength(1);
});

test('a large file can be uploaded in chunks, even if one of them is sent twice', async () => {
  // The pattern repeats every 7 bytes, and 300,000 is not a multiple of 7. The second chunk
  // therefore starts with "b", and a chunk stored at the wrong place would spoil the comparison at
  // the end.
  const content = Buffer.alloc(700_000, 'abcdefg');
  const begun = await fetch(`${root}?name=video.mp4`, {
    method: 'POST',
    headers: {
      'X-Goog-Upload-Protocol': 'resumable',
      'X-Goog-Upload-Command': 'start',
      'X-Goog-Upload-Header-Content-Length': String(content.length),
    },
    body: JSON.stringify({ contentType: 'video/mp4' }),
  });
  const address = new URL(begun.headers.get('X-Goog-Upload-URL')!, root);
  const send = (command: string, start = 0, end = 0) =>
    fetch(address, {
      method: 'POST',
      headers: { 'X-Goog-Upload-Command': command, 'X-Goog-Upload-Offset': String(start) },
      body: content.subarray(start, end),
    });

  await send('upload', 0, 300_000);
  // Only 300,000 bytes have arrived, so a chunk at 400,000 would leave a gap.
  expect((await send('upload', 400_000, 500_000)).status).toBe(400);
  // Content that is still arriving is not a file yet.
  expect((await read('video.mp4', '')).status).toBe(404);
  await send('upload', 0, 300_000);
  // The repeated chunk counts once: 300,000 bytes, not 600,000.
  expect((await send('query')).headers.get('X-Goog-Upload-Size-Received')).toBe('300000');
  const last = await send('upload, finalize', 300_000, 700_000);
  expect([last.headers.get('X-Goog-Upload-Status'), await last.json()]).toMatchObject([
    'final',
    { size: '700000' },
  ]);
  expect(Buffer.from(await (await read('video.mp4')).arrayBuffer()).equals(content)).toBe(true);
});

test('an upload is refused if the access rules no longer allow it when it ends', async () => {
  // The announced length is 0, so the upload can be finalized without sending a chunk.
  const begun = await fetch(`${root}?name=photo`, {
    method: 'POST',
    headers: { 'X-Goog-Upload-Protocol': 'resumable', 'X-Goog-Upload-Header-Content-Length': '0' },
    body: '{}',
  });
  const address = new URL(begun.headers.get('X-Goog-Upload-URL')!, root);
  // Another upload takes the name meanwhile, so finishing the first one would now replace a file
  // instead of creating one.
  await upload('photo', 'evidence');
  allowed = false;
  const finish = () => fetch(address, { method: 'POST', headers: { 'X-Goog-Upload-Command': 'finalize' } });
  expect((await finish()).status).toBe(403);
  allowed = true;
  expect(await (await read('photo')).text()).toBe('evidence');
  // The refusal did not use up the upload: `keep` gives the content its partial name back when it
  // fails, so the same address works again.
  expect((await finish()).status).toBe(200);
});

test('on a full disk, uploads fail without leaving files, and can be finished once there is room', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // A record of this size exceeds a default SQLite page of 4096 bytes, so storing it needs
  // additional pages.
  const by = 'x'.repeat(10_000);
  const begun = await fetch(`${root}?name=later`, {
    method: 'POST',
    headers: { 'X-Goog-Upload-Protocol': 'resumable', 'X-Goog-Upload-Header-Content-Length': '0' },
    body: JSON.stringify({ metadata: { by } }),
  });
  const address = new URL(begun.headers.get('X-Goog-Upload-URL')!, root);
  const finish = () => fetch(address, { method: 'POST', headers: { 'X-Goog-Upload-Command': 'finalize' } });
  const present = readdirSync(folder);

  // The database may not grow beyond its present pages, so inserting the large record fails as it
  // would on a full disk.
  database.pragma(`max_page_count = ${database.pragma('page_count', { simple: true })}`);
  expect([(await upload('now', 'x', 'text/plain', by)).status, (await finish()).status]).toEqual([503, 503]);
  // Names are compared, too: content that had already received its final name would show up here
  // if it were not renamed back.
  expect(readdirSync(folder)).toEqual(present);
  database.pragma('max_page_count = 1000000');
  expect([(await finish()).status, (await read('later', '')).status]).toEqual([200, 200]);
  vi.restoreAllMocks();
});

test('the access rules apply to uploads, reads and deletions, but not to a link with a token', async () => {
  const { downloadTokens } = await (await upload('papers/licence.pdf', 'secret', 'application/pdf')).json();
  allowed = false;
  expect((await upload('papers/licence.pdf', 'changed')).status).toBe(403);
  expect((await read('papers/licence.pdf')).status).toBe(403);
  expect((await read('papers/licence.pdf', '?alt=media&token=')).status).toBe(403);
  expect((await fetch(`${root}/papers%2Flicence.pdf`, { method: 'DELETE' })).status).toBe(403);
  // The token opens the file although the guard refuses everything. The old text also proves that
  // the refused upload changed nothing.
  expect(await (await read('papers/licence.pdf', `?alt=media&token=${downloadTokens}`)).text()).toBe(
    'secret',
  );
});

test('a refused upload leaves the connection free for the next request', async () => {
  // With a single socket, the second request has to wait for the first one's connection. It would
  // get stuck if the rest of the refused body blocked it.
  const agent = new Agent({ keepAlive: true, maxSockets: 1 });
  const ask = (method: string, headers: object, body: string) =>
    new Promise<number | undefined>((answered, failed) => {
      // `resume` discards the answer's body. Without it, `end` would not come and the socket would
      // not be released.
      request(`${root}?name=large`, { agent, method, headers: { ...headers } })
        .on('response', (answer) => answer.resume().on('end', () => answered(answer.statusCode)))
        .on('error', failed)
        .end(body);
    });
  allowed = false;
  const large = `--1\r\n\r\n{}\r\n--1\r\n\r\n${'x'.repeat(1_000_000)}\r\n--1--`;
  const headers = { 'X-Goog-Upload-Protocol': 'multipart', 'Content-Type': 'multipart/related; boundary=1' };
  expect(await ask('POST', headers, large)).toBe(403);
  // A list without a delimiter is rejected before the rules are asked, hence 400 and not 403. What
  // matters is that an answer arrives.
  expect(await ask('GET', {}, '')).toBe(400);
});

test('a folder lists only its own files and folders, page by page', async () => {
  // `store/a/` holds two files but must appear once, and `store2` must not count as part of
  // `store`.
  for (const name of ['store/b.txt', 'store/a/1.txt', 'store/a/2.txt', 'store/c.txt', 'store2/x.txt']) {
    await upload(name, name);
  }
  const list = async (query: string) => (await fetch(`${root}?${query}`)).json();
  // The folder `store/a/` and the file `store/b.txt` fill the page of two, so the next page
  // continues after `store/b.txt`.
  const first = await list('prefix=store/&delimiter=/&maxResults=2');
  expect(first).toMatchObject({ prefixes: ['store/a/'], items: [{ name: 'store/b.txt' }] });
  const second = await list(`prefix=store/&delimiter=/&pageToken=${encodeURIComponent(first.nextPageToken)}`);
  expect(second).toEqual({ prefixes: [], items: [{ name: 'store/c.txt', bucket: 'local' }] });
  expect(await list('prefix=sto&delimiter=/')).toHaveProperty('error');
  expect(await list('prefix=store/')).toHaveProperty('error');
});

test('file names sent by clients never reach the disk', async () => {
  const before = readdirSync(surroundings);
  // Two dots are an acceptable name, because a path serves only as a key in the database.
  expect((await upload('../outside.txt', 'harmless')).status).toBe(200);
  expect(await (await read('../outside.txt')).text()).toBe('harmless');
  expect(readdirSync(surroundings)).toEqual(before);
  // Each of these has an empty name between, before or after its slashes, or a control character.
  for (const name of ['', '/etc/passwd', 'a//b', 'a/', 'a\u0000b'])
    expect((await upload(name, 'x')).status).toBe(400);
});

test.each([
  ['text/html', 'application/octet-stream', 'attachment'],
  ['text/javascript', 'application/octet-stream', 'attachment'],
  ['image/svg+xml', 'image/svg+xml', 'attachment'],
  ['image/jpeg\r\nX: y', 'image/jpeg', 'inline'],
  ['application/pdf', 'application/pdf', 'inline'],
])('an upload of type %j is served as %s, %s', async (sent, served, shown) => {
  // JSON escapes the line break in the JPEG row, so it reaches the server inside the type. It must
  // not become a header of its own in the download.
  const description = { contentType: sent };
  await fetch(`${root}?name=page`, {
    method: 'POST',
    headers: { 'X-Goog-Upload-Protocol': 'multipart', 'Content-Type': 'multipart/related; boundary=1' },
    body: `--1\r\nA: b\r\n\r\n${JSON.stringify(description)}\r\n--1\r\nA: b\r\n\r\n<script>\r\n--1--`,
  });
  const { headers } = await read('page');
  expect(headers.get('Content-Type')).toBe(served);
  expect(headers.get('Content-Disposition')).toMatch(shown);
  expect(headers.get('X-Content-Type-Options')).toBe('nosniff');
});

test('when the server starts, it deletes interrupted uploads and keeps complete files', async () => {
  await upload('kept.txt', 'kept');
  const contents = readdirSync(folder);
  const interrupted = await openFiles(database, folder).receive();
  await interrupted.write(Buffer.from('half a fi'), 0);
  expect(readdirSync(folder)).toHaveLength(contents.length + 1);
  // Opening the folder again does what a restart does: it removes partial contents, even though
  // `interrupted` still holds its file open.
  const files = openFiles(database, folder);
  expect(readdirSync(folder)).toEqual(contents);
  await interrupted.drop();
  const handle = await files.open(files.find('kept.txt')!);
  expect(await handle.readFile('utf8')).toBe('kept');
  await handle.close();
});

test('files that the database does not list are set aside, and come back once it lists them', async () => {
  const told = vi.spyOn(console, 'info').mockImplementation(() => {});
  await upload('photo', 'evidence');
  const contents = readdirSync(folder);
  // An empty database knows none of the contents, so all of them are moved aside.
  openFiles(openDatabase(':memory:'), folder);
  expect(readdirSync(folder)).toEqual([]);
  expect(told).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(`: ${contents.length}$`));
  openFiles(database, folder);
  expect(readdirSync(folder)).toEqual(contents);
  // The running server finds the content again, because it returned under the same name.
  expect(await (await read('photo')).text()).toBe('evidence');
  told.mockRestore();
});
