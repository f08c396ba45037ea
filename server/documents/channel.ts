import { randomUUID } from 'node:crypto';
import type { HttpRequest, HttpResponse, Service } from '../http';
import { asRefusal, Refusal } from '../refusal';
import { type FormField, formFields } from './form-fields';
import { answer, KEEP_ALIVE, Outbox, TICK } from './outbox';

/** The server's end of one stream. */
export interface Channel {
  /** Sends one message, given as JSON text. */
  send(message: string): void;
  /** Ends the stream and tells the client why, once every message that has arrived is answered. */
  end(refusal: Refusal): void;
  /** Lets the client send messages as long as the largest commit, in place of short ones. */
  trust(): void;
}

/** What a service does with a stream. */
export interface Stream {
  /**
   * Takes the client's messages strictly one after the other. What it throws ends the stream, and no later message
   * is handed over. A message that could not be read, or was too long, is `undefined`.
   */
  receive(message: unknown): Promise<void> | void;
  /** Nobody listens any more. */
  close(): void;
}

/** Opens a stream for a client that came to this address with this token. */
export type OpenStream = (channel: Channel, url: URL, token: string | undefined) => Promise<Stream>;

interface Session {
  address: string | undefined;
  outbox: Outbox;
  longestMessage: number;
  /** Takes the client's message with this number; settles when the next one may come. */
  take(number: number, text: string | undefined): Promise<void>;
  close(): void;
}

/** Messages are percent-encoded: the largest commit of 10 MB can grow to three times that. */
const LONGEST_MESSAGE = 32_000_000;
const LONGEST_MESSAGE_OF_STRANGERS = 1_000_000;
/** So many messages of one client wait for their turn; the next ones stay in the network. */
const MOST_WAITING = 10;
/** A browser has up to ten posts under way at once, which may overtake each other. */
const MOST_EARLY = 1_000;
const MOST_SESSIONS_OF_AN_ADDRESS = 2_000;
/** Characters that all clients together have not confirmed. Beyond this, the client with the most is dropped. */
const MOST_UNCONFIRMED = 400_000_000;

/**
 * The transport of the streams: a lasting connection in both directions, made of plain HTTP requests. The client
 * posts its messages, and reads the server's from the answer of a GET that stays open.
 */
export function channels(open: OpenStream): Service {
  const sessions = new Map<string, Session>();

  setInterval(() => {
    for (const session of sessions.values()) if (!session.outbox.tick()) session.close();
    dropHeaviest(sessions);
  }, TICK).unref();

  async function shakeHands(request: HttpRequest, response: HttpResponse, url: URL) {
    const address = request.socket.remoteAddress;
    const neighbours = [...sessions.values()].filter((session) => session.address === address);
    if (neighbours.length >= MOST_SESSIONS_OF_AN_ADDRESS) {
      throw new Refusal('RESOURCE_EXHAUSTED', 'Too many open streams.');
    }
    const fields: FormField[] = [];
    for await (const field of formFields(request, LONGEST_MESSAGE_OF_STRANGERS)) {
      if (fields.push(field) > MOST_EARLY) throw new Refusal('INVALID_ARGUMENT', 'Too many messages.');
    }
    const headers = fields.find(({ name }) => name === 'headers')?.value ?? '';
    const token = /^authorization:\s*bearer\s+(\S+)/im.exec(headers)?.[1];

    const id = randomUUID();
    const session = await openSession(
      address,
      (channel) => open(channel, url, token),
      () => sessions.delete(id),
    );
    sessions.set(id, session);
    answer(response, [[0, ['c', id, '', 8, 14, KEEP_ALIVE]]]);
    await takeMessages(session, fields);
  }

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

async function openSession(
  address: string | undefined,
  open: (channel: Channel) => Promise<Stream>,
  closed: () => void,
): Promise<Session> {
  const outbox = new Outbox();
  let stream: Stream | undefined;
  let over = false;
  let expected = 0;
  const early = new Map<number, string | undefined>();
  let waiting = 0;
  let work = Promise.resolve();

  const finish = (refusal: Refusal) => {
    if (over) return;
    outbox.send(JSON.stringify({ error: refusal.toStream() }));
    over = true;
    stream?.close();
  };
  const inTurn = (task: () => Promise<void> | void) => {
    waiting++;
    work = work
      .then(() => outbox.room())
      .then(() => (over ? undefined : task()))
      .catch((error) => finish(asRefusal(error)))
      .finally(() => waiting--);
  };

  const session: Session = {
    address,
    outbox,
    longestMessage: LONGEST_MESSAGE_OF_STRANGERS,
    async take(number, text) {
      // After a network fault the browser repeats a post whose messages may have arrived.
      if (over || number < expected) return;
      early.set(number, text);
      if (early.size > MOST_EARLY) return session.close();
      for (; early.has(expected); expected++) {
        const message = early.get(expected);
        early.delete(expected);
        inTurn(() => stream?.receive(read(message)));
      }
      if (waiting >= MOST_WAITING) await work;
    },
    close() {
      outbox.close();
      closed();
      if (over) return;
      over = true;
      stream?.close();
    },
  };

  const channel: Channel = {
    send: (message) => {
      if (!over) outbox.send(message);
    },
    end: (refusal) => inTurn(() => finish(refusal)),
    trust: () => {
      session.longestMessage = LONGEST_MESSAGE;
    },
  };
  try {
    stream = await open(channel);
  } catch (error) {
    finish(asRefusal(error));
  }
  return session;
}

function read(text: string | undefined): unknown {
  try {
    return text === undefined ? undefined : JSON.parse(text);
  } catch {
    return undefined;
  }
}

function dropHeaviest(sessions: Map<string, Session>): void {
  const heaviestFirst = [...sessions.values()].sort((a, b) => b.outbox.size - a.outbox.size);
  let unconfirmed = heaviestFirst.reduce((sum, { outbox }) => sum + outbox.size, 0);
  for (const session of heaviestFirst) {
    if (unconfirmed <= MOST_UNCONFIRMED) return;
    unconfirmed -= session.outbox.size;
    session.close();
  }
}
