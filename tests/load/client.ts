import { PASSWORD } from '../accounts';
import { nameOf, openStream, type PageStream } from './page-stream';

/** Signs in as a page does, and returns the token that goes with each request. */
export async function signIn(address: string, email: string): Promise<string> {
  const answer = await fetch(`${address}/identitytoolkit.googleapis.com/v1/accounts:signInWithPassword`, {
    method: 'POST',
    body: JSON.stringify({ email, password: PASSWORD }),
  });
  return (await answer.json()).idToken;
}

export interface Writer extends Pick<PageStream, 'close'> {
  /** Settles when the server has acknowledged the writes, all together. */
  commit(writes: object[]): Promise<void>;
}

/** A page that writes. */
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

/** Follows a collection below a document; `heard` is called for each of its documents, and for each change. */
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

/** Stores a file; settles when the server has acknowledged it. */
export async function upload(address: string, token: string, path: string, content: string) {
  const part = (text: string) => `--part\r\nContent-Type: text/plain\r\n\r\n${text}\r\n`;
  const answer = await fetch(`${address}/v0/b/local/o?name=${encodeURIComponent(path)}`, {
    method: 'POST',
    headers: {
      Authorization: `Firebase ${token}`,
      'X-Goog-Upload-Protocol': 'multipart',
      'Content-Type': 'multipart/related; boundary=part',
    },
    body: `${part('{}')}${part(content)}--part--`,
  });
  if (!answer.ok) throw new Error(await answer.text());
}
