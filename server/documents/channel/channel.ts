import { randomUUID } from 'node:crypto';
import { addressOf, type HttpRequest, type HttpResponse, readBody, type Service } from '../../http';
import { Refusal } from '../../refusal';
import { type FormField, fieldsIn, formFields } from './form-fields';
import { answer, KEEP_ALIVE, TICK } from './outbox';
import { type Channel, Session, type Stream } from './session';

/** Opens the stream behind an address for a client that came with this token. */
export type OpenStream = (channel: Channel, url: URL, token: string | undefined) => Promise<Stream>;

/**
 * A token, and all that the client follows: after each break it asks for everything at once, and the head office follows
 * hundreds of stores.
 */
const LARGEST_FIRST_POST = 1_000_000;
/** So many streams may come from one address beside those of the staff: a hotel's guests share one, for example. */
const MOST_STRANGERS = 1_000;

/**
 * The transport of the streams: a lasting connection in both directions, made of plain HTTP requests. The client
 * posts its messages, and reads the server's from the answer of a GET that stays open.
 */
export function channels(open: OpenStream): Service {
  const sessions = new Map<string, Session>();

  setInterval(() => {
    for (const session of sessions.values()) if (!session.outbox.tick()) session.close();
  }, TICK).unref();

  async function shakeHands(request: HttpRequest, response: HttpResponse, url: URL) {
    const form = fieldsIn((await readBody(request, LARGEST_FIRST_POST)).toString('utf8'));
    // The client packs its headers into the form, so that the browser need not ask the server for leave.
    const token = /^authorization:\s*bearer\s+(\S+)/im.exec(form.get('headers') ?? '')?.[1];

    const id = randomUUID();
    const session = new Session(addressOf(request), () => sessions.delete(id));
    sessions.set(id, session);
    await session.open(open(session, url, token));
    if (!session.isTrusted && strangersFrom(session.address) > MOST_STRANGERS) {
      session.close();
      throw new Refusal('RESOURCE_EXHAUSTED', 'Too many open streams.');
    }
    answer(response, [[0, ['c', id, '', 8, 14, KEEP_ALIVE]]]);
    await takeMessages(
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
      // The client starts a new stream when it finds these two words.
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
    await takeMessages(session, formFields(request, session.longestMessage));
    answer(response, session.outbox.state);
  };
}

async function takeMessages(session: Session, fields: Iterable<FormField> | AsyncIterable<FormField>) {
  let offset = 0;
  for await (const { name, value } of fields) {
    if (name === 'ofs') offset = Number(value);
    const index = /^req(\d+)___data__$/.exec(name)?.[1];
    if (index) await session.take(offset + Number(index), value);
  }
}
