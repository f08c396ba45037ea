import { Agent, request } from 'node:http';
import { connect } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { ACCOUNTS } from '../accounts';
import { expect, test } from '../fixture';
import { openCaller, openWriter, signIn } from './client';
import { type Damaged, damage, randomFrom } from './damage';
import { EXPENSIVE_DOCUMENTS, EXPENSIVE_REQUESTS } from './expensive-requests';
import { nameOf } from './page-stream';
import { REQUESTS } from './requests';

// Guests and strangers can reach the server, too. Whatever they send, and even if they never read the answers, staff
// must be able to go on working.

const ROOT = nameOf('').slice(0, -1);

/** The longest acceptable wait for the server, in ms, even on a busy machine. */
const MAX_WAIT = 5_000;

/**
 * Writes and reads again and again. The returned function stops this and returns the longest time that one write and
 * one read have taken, in ms.
 */
async function startWorking(address: string, token: string): Promise<() => Promise<number>> {
  const { commit, close } = await openWriter(address, token);
  const write = { update: { name: nameOf('sys_config/work'), fields: { done: { booleanValue: true } } } };
  const lookUp = {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}` },
    body: JSON.stringify({ structuredQuery: { from: [{ collectionId: 'sys_config' }] } }),
  };
  let longest = 0;
  let working = true;
  const work = (async () => {
    while (working) {
      const began = performance.now();
      await commit([write]);
      const answer = await fetch(`${address}/v1/${ROOT}:runQuery`, lookUp);
      if (!answer.ok) throw new Error(await answer.text());
      await answer.text();
      longest = Math.max(longest, performance.now() - began);
      await pause(20);
    }
  })();
  return async () => {
    working = false;
    await work;
    close();
    return longest;
  };
}

test('the server answers malformed requests, does not crash, and stays responsive for others', async ({
  server,
}) => {
  const { address } = server;
  const token = await signIn(address, ACCOUNTS.manager);
  const stopWorking = await startWorking(address, token);
  const random = randomFrom(test.info().repeatEachIndex);
  const agent = new Agent({ keepAlive: true });
  const send = (damaged: Damaged) =>
    new Promise<number | undefined>((answered) => {
      const { hostname, port } = new URL(address);
      const { method, address: path, headers, body } = damaged;
      request({ hostname, port, path, method, headers, agent, timeout: MAX_WAIT })
        .on('response', (answer) => answer.resume().on('close', () => answered(answer.statusCode)))
        .on('timeout', () => answered(undefined))
        .on('error', () => answered(400))
        .end(body);
    });

  const tokens = [token, token, '', 'forged', `${token.slice(0, -3)}abc`, 'x'.repeat(5_000)];
  const unanswered: Damaged[] = [];
  for (let round = 0; round < 100; round++) {
    const requests = REQUESTS.map((one) => damage(one, tokens, random));
    const statuses = await Promise.all(requests.map(send));
    unanswered.push(...requests.filter((_, index) => [undefined, 500].includes(statuses[index])));
  }
  agent.destroy();
  expect(unanswered).toEqual([]);
  expect(server.complaints).toBe('');
  expect(await stopWorking()).toBeLessThan(MAX_WAIT);
});

test('requests that are expensive to answer do not block others', async ({ server }) => {
  const token = await signIn(server.address, ACCOUNTS.manager);
  const manager = openCaller(server.address, token);
  for (const write of EXPENSIVE_DOCUMENTS) await manager.commit([write]);
  for (const { what, address, content, times = 5 } of EXPENSIVE_REQUESTS) {
    const stopWorking = await startWorking(server.address, token);
    const body = typeof content === 'string' ? content : JSON.stringify(content);
    const post = () => fetch(`${server.address}${address}`, { method: 'POST', body }).then((a) => a.text());
    await Promise.all(Array.from({ length: times }, post));
    expect(await stopWorking(), what).toBeLessThan(MAX_WAIT);
  }
  expect(server.complaints).toBe('');
});

test("a client that skips a message cannot fill the server's memory with later messages", async ({
  server,
}) => {
  await server.kill();
  await server.start({ NODE_OPTIONS: '--max-old-space-size=200' });
  const stopWorking = await startWorking(server.address, await signIn(server.address, ACCOUNTS.manager));
  const channel = `${server.address}/google.firestore.v1.Firestore/Listen/channel`;
  const greeting = await (await fetch(`${channel}?VER=8`, { method: 'POST', body: 'ofs=0' })).text();
  const session = /"c","([^"]+)"/.exec(greeting)![1];
  for (let later = 1; later <= 300; later++) {
    const body = `ofs=${later}&req0___data__=${'x'.repeat(900_000)}`;
    await fetch(`${channel}?SID=${session}`, { method: 'POST', body }).catch(() => {});
  }
  expect(await stopWorking()).toBeLessThan(MAX_WAIT);
  expect(server.complaints).toBe('');
});

test('clients that read nothing or never finish their request do not block others', async ({
  server,
  backstage,
}) => {
  const DOCUMENTS = 10;
  const CLIENTS = 100;
  const catalogue = 'allergeni_catalogo';
  for (let number = 0; number < DOCUMENTS; number++) {
    await backstage.write(`${catalogue}/${number}`, { text: 'x'.repeat(900_000) });
  }
  // The clients below ask for much more data than this small server can hold.
  await server.kill();
  await server.start({ NODE_OPTIONS: '--max-old-space-size=200' });

  const isLinux = process.platform === 'linux';
  const before = isLinux ? server.memory() : 0;

  const { hostname, port } = new URL(server.address);
  const query = { from: [{ collectionId: catalogue }] };
  const follow = JSON.stringify({
    addTarget: { targetId: 2, query: { parent: ROOT, structuredQuery: query } },
  });
  const read = JSON.stringify({ structuredQuery: query });
  const post = (address: string, body: string, length = body.length) =>
    `POST ${address} HTTP/1.1\r\nHost: a\r\nAccept-Encoding: gzip\r\nContent-Length: ${length}\r\n\r\n${body}`;
  const requests = [
    post(
      '/google.firestore.v1.Firestore/Listen/channel?VER=8',
      `ofs=0&req0___data__=${encodeURIComponent(follow)}`,
    ),
    post(`/v1/${ROOT}:runQuery`, read),
    post(`/v1/${ROOT}:runQuery`, read.padEnd(900_000), 1_000_000),
    'GET /health HTTP/1.1\r\nHost:',
  ];

  const stopWorking = await startWorking(server.address, await signIn(server.address, ACCOUNTS.manager));
  const sockets = requests.flatMap((text) =>
    Array.from({ length: CLIENTS }, () => {
      const socket = connect(Number(port), hostname).on('error', () => {});
      socket.pause().write(text);
      return socket;
    }),
  );
  await pause(3_000);
  for (const socket of sockets) socket.destroy();
  expect(await stopWorking()).toBeLessThan(MAX_WAIT);
  expect(server.complaints).toBe('');
  if (isLinux) expect(server.memory()).toBeLessThan(before + 200);
});
