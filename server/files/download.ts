import { pipeline } from 'node:stream/promises';
import type { HttpRequest, HttpResponse } from '../http';
import type { Files, StoredFile } from './store';

/**
 * Sends a file so that it can never run as a page or a script of this site, whatever a user has uploaded. Only images,
 * audio, video and PDF keep their type. Browsers download SVG images and all other types instead of opening them.
 */
export async function download(
  files: Files,
  file: StoredFile,
  byToken: boolean,
  request: HttpRequest,
  response: HttpResponse,
) {
  const type = /^(image|audio|video)\/|^application\/pdf$/.test(file.contentType)
    ? file.contentType
    : 'application/octet-stream';
  const harmless = type !== 'application/octet-stream' && !type.includes('xml');
  const name = encodeURIComponent(file.path.slice(file.path.lastIndexOf('/') + 1)).replace(/'/g, '%27');

  const etag = `"${file.content}"`;
  response.setHeader('ETag', etag);
  response.setHeader('Cache-Control', cacheControl(file, byToken));
  response.setHeader('X-Content-Type-Options', 'nosniff');
  response.setHeader('Content-Type', type);
  response.setHeader(
    'Content-Disposition',
    `${harmless ? 'inline' : 'attachment'}; filename*=UTF-8''${name}`,
  );
  // The browser's PDF viewer does not work in a sandbox, and needs none.
  if (type !== 'application/pdf')
    response.setHeader('Content-Security-Policy', "sandbox; default-src 'none'");
  response.setHeader('Accept-Ranges', 'bytes');

  if (request.headers['if-none-match'] === etag) {
    response.writeHead(304).end();
    return;
  }
  const range = readRange(request.headers.range, file.size);
  if (range === 'outside') {
    response.writeHead(416, { 'Content-Range': `bytes */${file.size}` }).end();
    return;
  }
  if (file.size === 0) {
    response.writeHead(200, { 'Content-Length': 0 }).end();
    return;
  }
  const { start, end } = range ?? { start: 0, end: file.size - 1 };
  const handle = await files.open(file);
  // If the client has disconnected meanwhile, nothing else would close the file.
  if (response.destroyed) return handle.close();
  response.writeHead(range ? 206 : 200, {
    'Content-Length': end - start + 1,
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${file.size}` }),
  });
  await pipeline(handle.createReadStream({ start, end }), response);
}

/** Folder of users' certificates. The next user of a shared tablet must not find them in the browser's cache. */
const PERSONAL = 'utenti_docs/';

function cacheControl({ path }: StoredFile, byToken: boolean) {
  if (path.startsWith(PERSONAL)) return 'no-store';
  // Each upload gets a new token, so the content behind a URL with a token never changes.
  return byToken ? 'private, max-age=31536000, immutable' : 'private, no-cache';
}

/**
 * Parses a request for one range of bytes, as media players and the client package send it. Any other request gets the
 * whole file.
 */
function readRange(header: string | undefined, size: number) {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!first && !last) return undefined;
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start <= end ? { start, end } : 'outside';
}
