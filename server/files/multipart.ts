import { type HttpRequest, piecesOf } from '../http';
import { Refusal } from '../refusal';

const LARGEST_HEAD = 16 * 1024;
const EMPTY_LINE = '\r\n\r\n';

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

  let head = Buffer.alloc(0);
  let parts: Parts | undefined;
  while (!parts) {
    const piece = await next();
    if (!piece || head.length > LARGEST_HEAD)
      throw new Refusal('INVALID_ARGUMENT', 'Not an upload of two parts.');
    head = Buffer.concat([head, piece]);
    parts = partsIn(head, boundary);
  }
  const { description, start } = parts;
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
  return { description, size, content: content() };
}

interface Parts {
  description: string;
  /** Where the content begins. */
  start: number;
}

/**
 * --boundary, headers, empty line, description, --boundary, headers, empty line: then the content begins. Undefined
 * as long as not all of this has arrived.
 */
function partsIn(head: Buffer, boundary: string): Parts | undefined {
  const firstHeaders = head.indexOf(EMPTY_LINE);
  const secondPart = head.indexOf(`\r\n--${boundary}`, firstHeaders + EMPTY_LINE.length);
  const secondHeaders = head.indexOf(EMPTY_LINE, secondPart);
  if ([firstHeaders, secondPart, secondHeaders].includes(-1)) return undefined;
  return {
    description: head.toString('utf8', firstHeaders + EMPTY_LINE.length, secondPart),
    start: secondHeaders + EMPTY_LINE.length,
  };
}
