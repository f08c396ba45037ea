import { chunksOf, type HttpRequest } from '../http';
import { Refusal } from '../refusal';

const MAX_HEAD_SIZE = 16 * 1024;
const EMPTY_LINE = '\r\n\r\n';

export interface Multipart {
  /** The first part of an upload: the page's description of the file, such as its type. */
  description: string;
  size: number;
  /** Second part of the upload: the file's content, in chunks. */
  content: AsyncIterable<Uint8Array>;
}

/**
 * Reads a two-part upload of the client package without holding the content in memory. The end mark comes last, so the
 * request's length tells where the content ends.
 */
export async function readMultipart(request: HttpRequest): Promise<Multipart> {
  const boundary = /boundary=([\w'()+,./:=? -]{1,70})/.exec(request.headers['content-type'] ?? '')?.[1];
  const length = Number(request.headers['content-length']);
  if (!boundary || !length) throw new Refusal('INVALID_ARGUMENT', 'Not an upload of known length.');

  const chunks = chunksOf(request)[Symbol.asyncIterator]();
  const next = async (): Promise<Buffer | undefined> => (await chunks.next()).value;

  let head = Buffer.alloc(0);
  let parts: Parts | undefined;
  while (!parts) {
    const chunk = await next();
    if (!chunk || head.length > MAX_HEAD_SIZE)
      throw new Refusal('INVALID_ARGUMENT', 'Not an upload of two parts.');
    head = Buffer.concat([head, chunk]);
    parts = partsIn(head, boundary);
  }
  const { description, start } = parts;
  const size = length - start - `\r\n--${boundary}--`.length;
  if (size < 0) throw new Refusal('INVALID_ARGUMENT', 'The upload has no end mark.');

  async function* content() {
    let remaining = size;
    for (let chunk: Buffer | undefined = head.subarray(start); chunk; chunk = await next()) {
      const part = chunk.subarray(0, remaining);
      remaining -= part.length;
      if (part.length) yield part;
    }
  }
  return { description, size, content: content() };
}

interface Parts {
  description: string;
  /** Position of the first byte of the uploaded file's content. */
  start: number;
}

/**
 * Format: --boundary, headers, empty line, description, --boundary, headers, empty line, content. Returns undefined
 * until the content begins.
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
