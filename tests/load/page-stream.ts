import { Agent, type IncomingMessage, request } from 'node:http';

const DATABASE = 'projects/demo-local/databases/(default)';

/** The full name of a document, as it travels on the wire. */
export const nameOf = (path: string) => `${DATABASE}/documents/${path}`;

/**
 * A stream as the pages' client package keeps it with the server, without the browser around it: hundreds fit into one
 * test. Its messages are those of the wire.
 */
export interface PageStream {
  send(message: object): void;
  /** Breaks the connection off, as a page does that is closed. */
  close(): void;
}

export async function openStream(
  address: string,
  service: 'Listen' | 'Write',
  token: string,
  hear: (message: Record<string, unknown>) => void,
): Promise<PageStream> {
  const agent = new Agent({ keepAlive: true });
  const path = `/google.firestore.v1.Firestore/${service}/channel?VER=8&database=${encodeURIComponent(DATABASE)}`;
  let session = '';
  let heardUpTo = 0;
  let sent = 0;
  let waiting: string[] = [];
  let posting = false;

  const ask = (method: string, more: string, body?: string) =>
    new Promise<IncomingMessage>((answered, failed) => {
      const headers = { 'Content-Type': 'application/x-www-form-urlencoded' };
      request(`${address}${path}${session}&AID=${heardUpTo}${more}`, { agent, method, headers })
        .on('response', answered)
        .on('error', failed)
        .end(body);
    });

  async function post(headers = ''): Promise<unknown[]> {
    const messages = waiting.map((text, index) => `&req${index}___data__=${encodeURIComponent(text)}`);
    const body = `${headers}count=${messages.length}&ofs=${sent}${messages.join('')}`;
    sent += waiting.length;
    waiting = [];
    const texts: unknown[] = [];
    await readFrames(await ask('POST', '', body), (text) => texts.push(JSON.parse(text)));
    return texts;
  }

  /** One post at a time, with all that came together meanwhile. */
  async function postWaiting() {
    if (posting) return;
    posting = true;
    while (waiting.length) await post();
    posting = false;
  }

  async function listen() {
    for (;;) {
      await readFrames(await ask('GET', '&RID=rpc&CI=0&TYPE=xmlhttp'), (text) => {
        for (const [id, [message]] of JSON.parse(text) as [number, [Record<string, unknown>]][]) {
          heardUpTo = id;
          if (typeof message === 'object') hear(message);
        }
      });
    }
  }

  waiting.push(JSON.stringify({ database: DATABASE }));
  const headers = encodeURIComponent(`Authorization:Bearer ${token}\r\n`);
  const [handshake] = (await post(`headers=${headers}&`)) as [[[number, [string, string]]]];
  session = `&SID=${handshake[0][1][1]}`;
  listen().catch(() => {});

  return {
    send(message) {
      waiting.push(JSON.stringify(message));
      postWaiting().catch(() => {});
    },
    close: () => agent.destroy(),
  };
}

/** Takes the texts out of an answer as they arrive, by the length that stands before each. */
async function readFrames(answer: IncomingMessage, take: (text: string) => void) {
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
