import { Agent, type IncomingMessage, request } from 'node:http';

const DATABASE = 'projects/demo-local/databases/(default)';

/** The full name of a document, as requests use it. */
export const nameOf = (path: string) => `${DATABASE}/documents/${path}`;

type Message = Record<string, unknown>;

/**
 * A stream to the server, as the client package opens it in a page. It needs no browser, so one test can open hundreds.
 * It sends and receives raw messages.
 */
export interface PageStream {
  send(message: Message): void;
  /** Disconnects, like a page that is closed. */
  close(): void;
}

export async function openStream(
  address: string,
  service: 'Listen' | 'Write',
  token: string,
  first: Message,
  hear: (message: Message) => void,
): Promise<PageStream> {
  const agent = new Agent({ keepAlive: true });
  let session = '';
  let heard = 0;
  let sent = 0;
  let waiting = [first];
  let posting = false;

  const ask = (method: string, more: string, body?: string) =>
    new Promise<IncomingMessage>((answered, failed) => {
      const path = `/google.firestore.v1.Firestore/${service}/channel?VER=8${session}&AID=${heard}${more}`;
      request(`${address}${path}`, { agent, method }).on('response', answered).on('error', failed).end(body);
    });

  /** Posts all waiting messages, and returns the answer. */
  async function post(headers = ''): Promise<unknown> {
    const texts = waiting.map((message) => JSON.stringify({ database: DATABASE, ...message }));
    const messages = texts.map((text, index) => `req${index}___data__=${encodeURIComponent(text)}`);
    const body = [`headers=${encodeURIComponent(headers)}`, `ofs=${sent}`, ...messages].join('&');
    sent += waiting.length;
    waiting = [];
    let answer: unknown;
    await readTexts(await ask('POST', '', body), (text) => {
      answer = JSON.parse(text);
    });
    return answer;
  }

  /** Receives messages as they arrive. Sends a new request whenever the server ends its answer. */
  async function listen() {
    for (;;) {
      await readTexts(await ask('GET', '&CI=0'), (text) => {
        for (const [number, [message]] of JSON.parse(text) as [number, [Message | 'noop']][]) {
          heard = number;
          if (message !== 'noop') hear(message);
        }
      });
    }
  }

  const greeting = await post(`Authorization:Bearer ${token}`);
  session = `&SID=${(greeting as [[number, [string, string]]])[0][1][1]}`;
  listen().catch(() => {});

  return {
    async send(message) {
      waiting.push(message);
      if (posting) return;
      posting = true;
      try {
        while (waiting.length) await post();
      } catch {
        // The connection is lost, so no answer will come. Nobody awaits `send`, so it must not reject.
      }
      posting = false;
    },
    close: () => agent.destroy(),
  };
}

/** Calls `take` with each text of an answer as it arrives. Each text is preceded by its length. */
async function readTexts(answer: IncomingMessage, take: (text: string) => void) {
  let rest = '';
  for await (const piece of answer.setEncoding('utf8')) {
    rest += piece;
    for (;;) {
      const begin = rest.indexOf('\n') + 1;
      const end = begin + Number(rest.slice(0, begin));
      if (begin === 0 || rest.length < end) break;
      take(rest.slice(begin, end));
      rest = rest.slice(end);
    }
  }
}
