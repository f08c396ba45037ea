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

/** One service of the server. It answers the request itself; what it throws becomes an error answer. */
export type Service = (request: HttpRequest, response: HttpResponse, url: URL) => Promise<void> | void;

const LARGE = 32 * 1024;
/** What is shorter travels in a few packets either way. */
const WORTH_PACKING = 4 * 1024;

/**
 * The body of a request as it arrives. Whoever stops reading leaves the connection open: the client then gets the
 * refusal that says why, in place of a broken connection, after which it would only try again.
 */
export const piecesOf = (request: HttpRequest) =>
  request.iterator({ destroyOnReturn: false }) as AsyncIterableIterator<Buffer>;

/** Reads the whole body of a request; one that is larger than the limit is refused. */
export async function readBody(request: HttpRequest, limit: number, isStranger = true): Promise<Buffer> {
  const pieces: Buffer[] = [];
  const backlog = new Backlog(() => request.destroy());
  try {
    for await (const piece of piecesOf(request)) {
      backlog.add(piece.length);
      if (backlog.size > limit)
        throw new Refusal('INVALID_ARGUMENT', `The request is larger than ${limit} bytes.`);
      pieces.push(piece);
    }
    // Many that arrive in the same moment would be read one after the other, while everybody else waits.
    if (backlog.size > LARGE) await nextTurn(isStranger);
  } finally {
    backlog.close();
  }
  return Buffer.concat(pieces);
}

/** Reads a body that holds one JSON object, whatever type it says it has. */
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

/**
 * Records repeat their fields' names thousands of times: packed, a register takes a tenth of the way. The texts follow
 * each other: to join thousands of them before they become bytes would take thirty times as long.
 */
export async function sendPacked(request: HttpRequest, response: HttpResponse, texts: string[]) {
  const content = Buffer.concat(texts.map((text) => Buffer.from(inPlainLetters(text), 'latin1')));
  const worthIt =
    content.length > WORTH_PACKING && /\bgzip\b/.test(String(request.headers['accept-encoding']));
  if (!worthIt) return sendContent(response, content);
  response.setHeader('Content-Encoding', 'gzip');
  sendContent(response, await pack(content, { level: 1 }));
}

/** The same JSON without any letter of its own for "è" or "✅": a page reads a large text ten times as fast so. */
const inPlainLetters = (json: string) =>
  json.replace(/[\u0080-\uffff]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`);

const pack = promisify<Buffer, ZlibOptions, Buffer>(gzip);

function sendContent(response: HttpResponse, content: Buffer, status = 200): void {
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': content.length,
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
  });
  response.end(content);
}

/** The token that the client package sends along: `Bearer` for most services, `Firebase` for the files. */
export function tokenOf(request: HttpRequest): string | undefined {
  return /^(?:Bearer|Firebase) +(\S+)$/i.exec(request.headers.authorization ?? '')?.[1];
}

/** Where a request comes from. Whoever has one IPv6 address has the other 2^64 of its network as well. */
export function addressOf(request: HttpRequest): string {
  const address = request.socket?.remoteAddress ?? '';
  if (!isIPv6(address) || address.includes('.')) return address;
  const [beginning] = address.split('::');
  return `${beginning}:0:0:0`.split(':').slice(0, 4).join(':');
}

/** Lets a service answer. Whatever it throws becomes an answer too, so that no request can end the process. */
export async function serve(service: Service, request: HttpRequest, response: HttpResponse, url: URL) {
  try {
    await service(request, response, url);
  } catch (error) {
    const refusal = isBrokenOff(error) ? undefined : asRefusal(error);
    // Under HTTP/2 a client whose request was broken off here would otherwise wait for an answer.
    if (!refusal || response.headersSent) response.destroy();
    else sendJson(response, refusal.toHttp(), refusal.httpStatus);
  } finally {
    // What nobody has read, and whoever stopped reading it, would block the connection for the client's next request.
    request.removeAllListeners('readable');
    request.resume();
  }
}

/** The client has gone in the middle of a request or an answer, as clients do. */
const isBrokenOff = (error: unknown) =>
  error instanceof Error &&
  'code' in error &&
  ['ECONNRESET', 'EPIPE', 'ERR_STREAM_PREMATURE_CLOSE'].includes(String(error.code));
