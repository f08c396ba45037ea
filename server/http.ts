import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Http2ServerRequest, Http2ServerResponse } from 'node:http2';
import { isIPv6 } from 'node:net';
import { promisify } from 'node:util';
import { gzip, type ZlibOptions } from 'node:zlib';
import { Backlog } from './backlog';
import { parseJson } from './parse-json';
import { asRefusal, Refusal } from './refusal';
import { nextTurn } from './turns';

/** The same code serves HTTP/1.1 and HTTP/2. */
export type HttpRequest = IncomingMessage | Http2ServerRequest;
export type HttpResponse = ServerResponse | Http2ServerResponse;

/** Handles the requests to one part of the server. An error that it throws becomes the answer. */
export type Service = (request: HttpRequest, response: HttpResponse, url: URL) => Promise<void> | void;

const LARGE_BODY = 32 * 1024;
/** Shorter answers are not compressed: they take only a few packets anyway. */
const MIN_COMPRESSED_SIZE = 4 * 1024;

/**
 * The body of a request, in chunks as they arrive. If the caller stops reading early, the connection stays open: the
 * client must receive the refusal, or it would retry.
 */
export const chunksOf = (request: HttpRequest) =>
  request.iterator({ destroyOnReturn: false }) as AsyncIterableIterator<Buffer>;

/** Reads the whole body of a request. Throws a refusal if it exceeds the limit. */
export async function readBody(request: HttpRequest, limit: number, isStranger = true): Promise<Buffer> {
  const chunks: Buffer[] = [];
  const backlog = new Backlog(() => request.destroy());
  try {
    for await (const chunk of chunksOf(request)) {
      backlog.add(chunk.length);
      if (backlog.size > limit)
        throw new Refusal('INVALID_ARGUMENT', `The request is larger than ${limit} bytes.`);
      chunks.push(chunk);
    }
    // Parsing many large bodies that arrive together would block all other requests.
    if (backlog.size > LARGE_BODY) await nextTurn(isStranger);
  } finally {
    backlog.close();
  }
  return Buffer.concat(chunks);
}

/** Reads a body that holds one JSON object, whatever its content type. */
export async function readJson(
  request: HttpRequest,
  limit: number,
  isStranger = true,
): Promise<Record<string, unknown>> {
  const text = (await readBody(request, limit, isStranger)).toString('utf8');
  try {
    const value = parseJson(text || '{}', isStranger);
    if (typeof value === 'object' && value !== null && !Array.isArray(value)) {
      return value as Record<string, unknown>;
    }
  } catch (error) {
    if (error instanceof Refusal) throw error;
  }
  throw new Refusal('INVALID_ARGUMENT', 'The request is not a JSON object.');
}

export const sendJson = (response: HttpResponse, value: unknown, status = 200) =>
  sendContent(response, Buffer.from(JSON.stringify(value)), status);

/** Compresses large answers: records repeat their field names thousands of times. */
export async function sendCompressed(request: HttpRequest, response: HttpResponse, texts: string[]) {
  const content = Buffer.concat(texts.map((text) => Buffer.from(escapeNonAscii(text), 'latin1')));
  const shouldCompress =
    content.length > MIN_COMPRESSED_SIZE && /\bgzip\b/.test(String(request.headers['accept-encoding']));
  if (!shouldCompress) return sendContent(response, content);
  response.setHeader('Content-Encoding', 'gzip');
  sendContent(response, await compress(content, { level: 1 }));
}

/** Escapes non-ASCII characters such as "è" and "✅", so that a page can parse a large text faster. */
const escapeNonAscii = (json: string) =>
  json.replace(/[\u0080-\uffff]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`);

const compress = promisify<Buffer, ZlibOptions, Buffer>(gzip);

function sendContent(response: HttpResponse, content: Buffer, status = 200): void {
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': content.length,
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
  });
  response.end(content);
}

/** The token that the client package sends: `Bearer` for most services, `Firebase` for the files. */
export function tokenOf(request: HttpRequest): string | undefined {
  return /^(?:Bearer|Firebase) +(\S+)$/i.exec(request.headers.authorization ?? '')?.[1];
}

/** The sender's IP address. An IPv6 client has 2^64 of them, so only the part that names its network is returned. */
export function addressOf(request: HttpRequest): string {
  const address = request.socket?.remoteAddress ?? '';
  if (!isIPv6(address) || address.includes('.')) return address;
  const [beginning] = address.split('::');
  return `${beginning}:0:0:0`.split(':').slice(0, 4).join(':');
}

/**
 * Runs a service. An error that it throws becomes an answer, and does not end the process unless the database is
 * damaged.
 */
export async function serve(service: Service, request: HttpRequest, response: HttpResponse, url: URL) {
  try {
    await service(request, response, url);
  } catch (error) {
    const refusal = isDisconnect(error) ? undefined : asRefusal(error);
    // If no answer can be sent, abort the request: otherwise an HTTP/2 client would go on waiting.
    if (!refusal || response.headersSent) response.destroy();
    else sendJson(response, refusal.toHttp(), refusal.httpStatus);
  } finally {
    // Discard the rest of the body: it would block the connection for the next request.
    request.removeAllListeners('readable');
    request.resume();
  }
}

/** The client has disconnected during a request or an answer, which is normal. */
const isDisconnect = (error: unknown) =>
  error instanceof Error &&
  'code' in error &&
  ['ECONNRESET', 'EPIPE', 'ERR_STREAM_PREMATURE_CLOSE'].includes(String(error.code));
