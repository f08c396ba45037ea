import { randomUUID } from 'node:crypto';
import { addressOf, type HttpRequest, type HttpResponse, readBody, type Service } from '../../http';
import { Refusal } from '../../refusal';
import { type FormField, parseForm, streamFormFields } from './form-fields';
import { answer, KEEP_ALIVE, TICK_INTERVAL } from './outbox';
import { type Channel, Session, type Stream } from './session';

/** Opens the stream at a URL for a client with this token. */
export type OpenStream = (channel: Channel, url: URL, token: string | undefined) => Promise<Stream>;

/**
 * Limit of a client's first request, in bytes. After a disconnect, it contains all the client's listeners again: in the
 * head office, these can be hundreds.
 */
const MAX_FIRST_POST_SIZE = 1_000_000;
/** Limit of open streams per IP address, not counting those of staff. All guests of a hotel can share one address. */
const MAX_STRANGERS_PER_ADDRESS = 1_000;

/**
 * A two-way connection between client and server, made of plain HTTP requests. The client posts its messages, and
 * receives the server's messages through a GET that stays open.
 */
export function channels(open: OpenStream): Service {
  const sessions = new Map<string, Session>();

  setInterval(() => {
    for (const session of sessions.values()) if (!session.outbox.tick()) session.close();
  }, TICK_INTERVAL).unref();

  async function shakeHands(request: HttpRequest, response: HttpResponse, url: URL) {
    const form = parseForm((await readBody(request, MAX_FIRST_POST_SIZE)).toString('utf8'));
    // The client sends its HTTP headers in a field of the form, so that the browser needs no preflight request.
    const token = /^authorization:\s*bearer\s+(\S+)/im.exec(form.get('headers') ?? '')?.[1];

    const id = randomUUID();
    const session = new Session(addressOf(request), () => sessions.delete(id));
    sessions.set(id, session);
    await session.open(open(session, url, token));
    if (!session.isTrusted && strangersFrom(session.address) > MAX_STRANGERS_PER_ADDRESS) {
      session.close();
      throw new Refusal('RESOURCE_EXHAUSTED', 'Too many open streams.');
    }
    answer(response, [[0, ['c', id, '', 8, 14, KEEP_ALIVE]]]);
    await receiveMessages(
      session,
      Array.from(form, ([name, value]) => ({ name, value })),
    );
  }

  const strangersFrom = (address: string) =>
    [...sessions.values()].filter((one) => one.address === address && !one.isTrusted).length;

  return async (request, response, url) => {
    const id = url.searchParams.get('SID');
    if (!id) return shakeHands(request, response, url);

    const session = sessions.get(id);
    if (!session) {
      // The text "Unknown SID" makes the client start a new stream.
      response.writeHead(400, { 'Content-Type': 'text/plain' });
      response.end('Unknown SID');
      return;
    }
    if (url.searchParams.get('TYPE') === 'terminate') {
      session.close();
      response.writeHead(200);
      response.end();
      return;
    }
    session.outbox.confirm(Number(url.searchParams.get('AID')));
    if (request.method === 'GET') {
      session.outbox.writeTo(response, url.searchParams.get('CI') === '1');
      return;
    }
    await receiveMessages(session, streamFormFields(request, session.longestMessage));
    answer(response, session.outbox.state);
  };
}

async function receiveMessages(session: Session, fields: Iterable<FormField> | AsyncIterable<FormField>) {
  let offset = 0;
  for await (const { name, value } of fields) {
    if (name === 'ofs') offset = Number(value);
    const index = /^req(\d+)___data__$/.exec(name)?.[1];
    if (index) await session.take(offset + Number(index), value);
  }
}
