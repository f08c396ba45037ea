import { type HttpRequest, piecesOf } from '../http';
import { Refusal } from '../refusal';

const LARGEST_HEAD = 16 * 1024;

export interface Multipart {
  /** The first part: what the page says about the file. */
  description: string;
  size: number;
  /** The second part: the content, piece by piece. */
  content: AsyncIterable<Uint8Array>;
}

/**
 * Reads an upload of two parts, as the client package sends it, without ever holding the content in memory: the
 * end mark stands at the very end, so the length of the request tells where the content ends.
 */
export async function readMultipart(request: HttpRequest): Promise<Multipart> {
  const boundary = /boundary=([\w'()+,./:=? -]{1,70})/.exec(request.headers['content-type'] ?? '')?.[1];
  const length = Number(request.headers['content-length']);
  if (!boundary || !length) throw new Refusal('INVALID_ARGUMENT', 'Not an upload of known length.');

  const pieces = piecesOf(request)[Symbol.asyncIterator]();
  const next = async (): Promise<Buffer | undefined> => (await pieces.next()).value;

  // --boundary, headers, empty line, description, --boundary, headers, empty line: then the content begins.
  const parts = new RegExp(
    `^--${literally(boundary)}\\r\\n(?:.+\\r\\n)*\\r\\n([^]*?)\\r\\n--${literally(boundary)}\\r\\n(?:.+\\r\\n)*\\r\\n`,
  );
  let head = Buffer.alloc(0);
  let found: RegExpExecArray | null = null;
  while (!found) {
    const piece = await next();
    if (!piece || head.length > LARGEST_HEAD)
      throw new Refusal('INVALID_ARGUMENT', 'Not an upload of two parts.');
    head = Buffer.concat([head, piece]);
    found = parts.exec(head.toString('latin1'));
  }
  const start = found[0].length;
  const size = length - start - `\r\n--${boundary}--`.length;
  if (size < 0) throw new Refusal('INVALID_ARGUMENT', 'The upload has no end mark.');

  async function* content() {
    let left = size;
    for (let piece: Buffer | undefined = head.subarray(start); piece; piece = await next()) {
      const part = piece.subarray(0, left);
      left -= part.length;
      if (part.length) yield part;
    }
  }
  return { description: Buffer.from(found[1]!, 'latin1').toString('utf8'), size, content: content() };
}

const literally = (text: string) => text.replace(/[^\w]/g, '\\$&');
