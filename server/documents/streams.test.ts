/*
 * Checks over real HTTP requests that a stream goes on while its user's identity stays the same,
 * and ends once it changes. Each case opens a Write channel as an admin, swaps `identify`, moves
 * the fake clock to the next identity check, and then reads what the server has sent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Caller } from '../caller';
import { openDatabase } from '../database';
import { type Listening, listen } from '../listen';
import { Refusal } from '../refusal';
import { openToAll } from './samples';
import { openDocuments } from './store';
import { documentStreams } from './streams';

let server: Listening;
let identify: () => Promise<Caller>;
const caller = (role?: string, hasRole = true): Caller => ({
  uid: 'a',
  email: 'a@example.com',
  claims: { role },
  hasRole,
});

beforeEach(async () => {
  // Fakes only `setInterval`, which drives the identity check. The HTTP requests keep their real
  // timers.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  const indexes = { indexes: [], fieldOverrides: [] };
  const documents = openDocuments({ database: openDatabase(':memory:'), indexes, guard: openToAll });
  // The closure reads `identify` at each call, so a test can replace it while the stream is open.
  const streams = documentStreams({ documents, guard: openToAll, identify: () => identify() });
  server = await listen({ host: '127.0.0.1', port: 0 }, [['/', streams]]);
});
afterEach(async () => {
  vi.useRealTimers();
  await server.stop();
});

test.each([
  ['goes on while nothing changes', async () => caller('admin'), false],
  ['ends when the account gets another role', async () => caller('lettore'), true],
  ['ends when the account loses its role record', async () => caller('admin', false), true],
  ['ends with its session', () => Promise.reject(new Refusal('UNAUTHENTICATED', 'Ended.')), true],
])('a stream %s', async (_, later, ends) => {
  identify = async () => caller('admin');
  const address = `${server.address}/google.firestore.v1.Firestore/Write/channel`;
  const body = `headers=${encodeURIComponent('Authorization: Bearer token')}&ofs=0&req0___data__={}`;
  const greeting = await (await fetch(`${address}?VER=8&RID=1`, { method: 'POST', body })).text();
  const [, session] = /"c","([^"]+)"/.exec(greeting)!;

  identify = later;
  // This equals the interval of the identity check, so one check runs, and it gets the identity
  // from `later`.
  await vi.advanceTimersByTimeAsync(30_000);
  const heard = await (await fetch(`${address}?SID=${session}&RID=rpc&AID=0&CI=1`)).text();
  expect(heard).toContain('streamToken');
  expect(heard.includes('UNAVAILABLE')).toBe(ends);
});
