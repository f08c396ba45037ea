/*
 * Drives the channel service over real HTTP, on a free port and with a fresh server for each test.
 * The stream behind it is a stub: it records the client's messages in `heard`, while `channel` is
 * the server's end, through which a test sends messages back. A handshake comes first and uses up
 * number 0 in both directions; later requests carry the session's ID. A test can replace `receive`
 * at any time to delay or refuse messages.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Listening, listen } from '../../listen';
import { Refusal } from '../../refusal';
import { channels } from './channel';
import type { Channel } from './session';

// These tests send plain HTTP requests: they cover what the client package rarely does, such as repeating a message.

let server: Listening;
let address: string;
let channel: Channel;
let heard: unknown[];
let receive: (message: unknown) => Promise<void> | void;
const closed = vi.fn();

beforeEach(async () => {
  heard = [];
  receive = (message) => void heard.push(message);
  closed.mockClear();
  const service = channels(async (opened, _url, token) => {
    if (token === 'forged') throw new Refusal('UNAUTHENTICATED', 'The token is not valid.');
    channel = opened;
    return { receive: (message) => receive(message), close: closed };
  });
  server = await listen({ host: '127.0.0.1', port: 0 }, [['/', service]]);
  address = `${server.address}/channel`;
});

afterEach(() => server.stop());

/**
 * Posts messages in the client's form encoding. A message's number is `ofs` plus its index, so
 * offset 3 makes `req0` message 3. `ofs` must precede the messages, because the server applies it
 * while it reads.
 */
const post = (query: string, offset: number, messages: string[], headers = '') =>
  fetch(`${address}?${query}`, {
    method: 'POST',
    body: [
      `headers=${encodeURIComponent(headers)}`,
      `count=${messages.length}&ofs=${offset}`,
      ...messages.map((message, index) => `req${index}___data__=${encodeURIComponent(message)}`),
    ].join('&'),
  });

/** Returns the messages in an answer. The answer consists of JSON texts, each with its length in front. */
function unframe(answer: string): unknown[] {
  const texts: unknown[] = [];
  for (let rest = answer; rest; ) {
    const [length = ''] = rest.split('\n', 1);
    // For `14`, a line break and `[[1,["noop"]]]`, this is 2 + 1 + 14 = 17, where the next text
    // starts. Lengths count UTF-16 units, as `slice` does, so the emoji in these tests counts as
    // two.
    const end = length.length + 1 + Number(length);
    texts.push(...JSON.parse(rest.slice(length.length + 1, end)));
    rest = rest.slice(end);
  }
  return texts;
}

async function shakeHands(headers?: string): Promise<string> {
  const answer = await post('VER=8&RID=1', 0, ['{"first":true}'], headers);
  const [handshake] = unframe(await answer.text()) as [[number, [string, string]]];
  expect(handshake).toEqual([0, ['c', expect.any(String), '', 8, 14, 15_000]]);
  return handshake[1][1];
}

/** Sends one long-polling request, and returns the messages in its answer. */
const poll = async (session: string, from = 0) =>
  unframe(await (await fetch(`${address}?SID=${session}&RID=rpc&AID=${from}&CI=1`)).text());

test('messages that arrive late or twice are handled once and in the right order', async () => {
  const session = await shakeHands();
  // Messages 3 and 4 overtake 1 and 2. They are held back, and still wait for 2 after message 1
  // has arrived.
  await post(`SID=${session}`, 3, ['3', '4']);
  await post(`SID=${session}`, 1, ['"è 👍 +&="']);
  expect(heard).toEqual([{ first: true }, 'è 👍 +&=']);

  // Message 1 is a repetition and is dropped; message 2 closes the gap and releases 3 and 4.
  await post(`SID=${session}`, 1, ['"è 👍 +&="', '2']);
  await post(`SID=${session}`, 3, ['3', '4']);
  expect(heard).toEqual([{ first: true }, 'è 👍 +&=', 2, 3, 4]);
});

test('a client that reconnects can add all its listeners in its first request', async () => {
  // Each slash grows to `%2F`, so 6,000 characters become 7,200, and the 100 messages take a good
  // 720,000 bytes, below the limit of 1,000,000 for a first request.
  const followed = Array.from({ length: 100 }, (_, portion) => ({
    portion,
    stores: 'Trattoria/'.repeat(600),
  }));
  const answer = await post(
    'VER=8&RID=1',
    0,
    followed.map((target) => JSON.stringify(target)),
  );
  expect(answer.status).toBe(200);
  await vi.waitFor(() => expect(heard).toEqual(followed));
});

test('a request with 1,000 messages is accepted, and one with 900,000 empty fields is refused', async () => {
  const session = await shakeHands();
  const numbers = Array.from({ length: 1_000 }, (_, index) => index);
  // Together with `headers`, `count` and `ofs`, these are 1,003 fields, exactly the limit.
  await post(`SID=${session}`, 1, numbers.map(String), 'X-Client: a');
  await vi.waitFor(() => expect(heard).toEqual([{ first: true }, ...numbers]));

  // The body is smaller than a first request may be, so it is the number of fields that gets it
  // refused. The two requests cover both parsers, the streaming one and the one for whole forms.
  const empty = (query: string) =>
    fetch(`${address}?${query}`, { method: 'POST', body: '&'.repeat(900_000) }).then(({ status }) => status);
  expect(await Promise.all([empty(`SID=${session}`), empty('VER=8&RID=1')])).toEqual([400, 400]);
});

test('an unreadable or too long message arrives as undefined, and the next ones still arrive', async () => {
  const session = await shakeHands();
  // A message that cannot be used still takes up its number. Otherwise message 3 would keep
  // waiting for the one before it.
  await post(`SID=${session}`, 1, ['{"broken":', `"${'x'.repeat(1_100_000)}"`, '3']);
  expect(heard).toEqual([{ first: true }, undefined, undefined, 3]);

  channel.trust();
  await post(`SID=${session}`, 4, [`"${'x'.repeat(1_100_000)}"`]);
  expect(heard.at(-1)).toHaveLength(1_100_000);
});

test('messages lost with a connection are sent again until they are confirmed', async () => {
  const session = await shakeHands();
  channel.send('"one 👍"');
  channel.send('"two"');
  expect(await poll(session)).toEqual([
    [1, ['one 👍']],
    [2, ['two']],
  ]);
  channel.send('"three"');
  expect(await poll(session, 1)).toEqual([
    [2, ['two']],
    [3, ['three']],
  ]);
  // Everything sent so far is confirmed, so this request has nothing to return until message 4
  // exists.
  const later = poll(session, 3);
  channel.send('"four"');
  expect(await later).toEqual([[4, ['four']]]);
});

test('a streaming answer begins at once, and ends when the next one is requested', async () => {
  const session = await shakeHands();
  const ask = () => fetch(`${address}?SID=${session}&RID=rpc&AID=0&CI=0`);
  const first = await ask();
  // The second request confirms nothing, so it gets the `noop` again. It also ends the first
  // answer, without which `first.text()` would not return.
  const second = await ask();
  expect(unframe(await first.text())).toEqual([[1, ['noop']]]);
  channel.send('"news"');
  const reader = second.body!.getReader();
  let text = '';
  while (!text.includes('news')) text += new TextDecoder().decode((await reader.read()).value);
  expect(unframe(text)).toEqual([
    [1, ['noop']],
    [2, ['news']],
  ]);
  await reader.cancel();
});

test('a refusal ends the stream: earlier messages are answered, later ones are ignored', async () => {
  const session = await shakeHands();
  receive = async (message) => {
    await new Promise((later) => setTimeout(later, 5));
    if (message === 'bad') throw new Refusal('PERMISSION_DENIED', 'No.');
    channel.send(JSON.stringify(message));
  };
  // All three arrive in one post, so `late` must be ignored although it reached the server before
  // `bad` ended the stream.
  await post(`SID=${session}`, 1, ['"good"', '"bad"', '"late"']);
  await vi.waitFor(() => expect(closed).toHaveBeenCalledOnce());
  await post(`SID=${session}`, 4, ['"later"']);
  channel.send('"too late"');
  expect(await poll(session)).toEqual([
    [1, ['good']],
    [2, [{ error: { code: 7, status: 'PERMISSION_DENIED', message: 'No.' } }]],
  ]);
});

test('a refused token is reported on the stream, where the client expects it', async () => {
  // The handshake itself succeeds despite the token, and the refusal follows as message 1. The
  // header has no space after its colon, which must be understood too.
  const session = await shakeHands('X-Client: a\r\nAuthorization:Bearer forged\r\n');
  expect(await poll(session)).toEqual([
    [1, [{ error: { code: 16, status: 'UNAUTHENTICATED', message: 'The token is not valid.' } }]],
  ]);
});

test('after a client ends its session, the server answers its next request with "Unknown SID"', async () => {
  const session = await shakeHands();
  expect((await fetch(`${address}?SID=${session}&TYPE=terminate`, { method: 'POST' })).status).toBe(200);
  expect(closed).toHaveBeenCalledOnce();
  const answer = await post(`SID=${session}`, 1, ['1']);
  expect([answer.status, await answer.text()]).toEqual([400, 'Unknown SID']);
});
