import { PASSWORD } from '../accounts';
import { nameOf, openStream, type PageStream } from './page-stream';

/** Signs in as a page does, and returns the token for further requests. */
export const signIn = (address: string, email: string, password = PASSWORD) =>
  callAccounts(address, 'signInWithPassword', { email, password });

export const signUp = (address: string, email: string, password: string) =>
  callAccounts(address, 'signUp', { email, password });

export const changePassword = (address: string, idToken: string, password: string) =>
  callAccounts(address, 'update', { idToken, password });

async function callAccounts(address: string, call: string, input: object): Promise<string> {
  const path = `/identitytoolkit.googleapis.com/v1/accounts:${call}`;
  const answer = await ask(address + path, { method: 'POST', body: JSON.stringify(input) });
  return (await answer.json()).idToken;
}

/** Throws if the server refuses the request. */
async function ask(address: string | URL, request: RequestInit): Promise<Response> {
  const answer = await fetch(address, request);
  if (!answer.ok) throw new Error(await answer.text());
  return answer;
}

export interface Writer extends Pick<PageStream, 'close'> {
  /** Resolves when the server has acknowledged all these writes. */
  commit(writes: object[]): Promise<void>;
}

/** Connects to the server like a page that writes. */
export async function openWriter(address: string, token: string): Promise<Writer> {
  const waiting: ((answer: object) => void)[] = [];
  const next = () => new Promise<object>((answered) => waiting.push(answered));
  const greeted = next();
  const stream = await openStream(address, 'Write', token, {}, (answer) => waiting.shift()?.(answer));
  await greeted;
  return {
    close: stream.close,
    async commit(writes) {
      stream.send({ streamToken: 'any', writes });
      const answer = await next();
      if ('error' in answer) throw new Error(JSON.stringify(answer.error));
    },
  };
}

/** Sends a request for each commit, as a page's transaction does. */
export const openCaller = (address: string, token: string): Pick<Writer, 'commit'> => ({
  async commit(writes) {
    await ask(`${address}/v1/${nameOf('').slice(0, -1)}:commit`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${token}` },
      body: JSON.stringify({ writes }),
    });
  },
});

/** Listens to a collection: calls `heard` for each existing, added or changed document. */
export function follow(
  address: string,
  token: string,
  parent: string,
  collectionId: string,
  heard: (document: { name: string }) => void,
): Promise<PageStream> {
  const query = { parent: nameOf(parent), structuredQuery: { from: [{ collectionId }] } };
  return openStream(address, 'Listen', token, { addTarget: { targetId: 2, query } }, ({ documentChange }) => {
    if (documentChange) heard((documentChange as { document: { name: string } }).document);
  });
}

const fileAddress = (address: string) => `${address}/v0/b/local/o`;

/** Returns the metadata that the pages send with a file: the user's ID. */
function description(token: string): string {
  const { user_id } = JSON.parse(Buffer.from(token.split('.')[1]!, 'base64url').toString());
  return JSON.stringify({ metadata: { uid: user_id } });
}

/** Stores a file. Resolves when the server acknowledges it. */
export async function upload(address: string, token: string, path: string, content: string) {
  const part = (text: string) => `--part\r\nContent-Type: text/plain\r\n\r\n${text}\r\n`;
  await ask(`${fileAddress(address)}?name=${encodeURIComponent(path)}`, {
    method: 'POST',
    headers: {
      Authorization: `Firebase ${token}`,
      'X-Goog-Upload-Protocol': 'multipart',
      'Content-Type': 'multipart/related; boundary=part',
    },
    body: `${part(description(token))}${part(content)}--part--`,
  });
}

/** Uploads a file in several requests, as a page does with a large file. */
export async function uploadInChunks(address: string, token: string, path: string, content: string) {
  const begun = await ask(`${fileAddress(address)}?name=${encodeURIComponent(path)}`, {
    method: 'POST',
    headers: {
      Authorization: `Firebase ${token}`,
      'X-Goog-Upload-Protocol': 'resumable',
      'X-Goog-Upload-Header-Content-Length': `${content.length}`,
    },
    body: description(token),
  });
  const target = new URL(begun.headers.get('X-Goog-Upload-URL')!, address);
  const half = Math.floor(content.length / 2);
  for (const [command, from, to] of [
    ['upload', 0, half],
    ['upload, finalize', half],
  ] as const) {
    await ask(target, {
      method: 'POST',
      headers: { 'X-Goog-Upload-Command': command, 'X-Goog-Upload-Offset': `${from}` },
      body: content.slice(from, to),
    });
  }
}

export async function removeFile(address: string, token: string, path: string) {
  await ask(`${fileAddress(address)}/${encodeURIComponent(path)}`, {
    method: 'DELETE',
    headers: { Authorization: `Firebase ${token}` },
  });
}
