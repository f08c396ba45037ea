import { pipeline } from 'node:stream/promises';
import type { HttpRequest, HttpResponse } from '../http';
import type { Files, StoredFile } from './store';

/**
 * Sends a file so that it can never run as a page or a script of this site, whatever a user has uploaded: only
 * pictures, sound, film and PDF keep their type, and all that could hold a script is saved instead of shown.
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

  const tag = `"${file.content}"`;
  response.setHeader('ETag', tag);
  response.setHeader('Cache-Control', keeping(file, byToken));
  response.setHeader('X-Content-Type-Options', 'nosniff');
  response.setHeader('Content-Type', type);
  response.setHeader(
    'Content-Disposition',
    `${harmless ? 'inline' : 'attachment'}; filename*=UTF-8''${name}`,
  );
  // The browser's own PDF viewer does not open in a sandbox, and needs none.
  if (type !== 'application/pdf')
    response.setHeader('Content-Security-Policy', "sandbox; default-src 'none'");
  response.setHeader('Accept-Ranges', 'bytes');

  if (request.headers['if-none-match'] === tag) {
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
  // Whoever has asked for it has gone away meanwhile: nothing else would close it.
  if (response.destroyed) return handle.close();
  response.writeHead(range ? 206 : 200, {
    'Content-Length': end - start + 1,
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${file.size}` }),
  });
  await pipeline(handle.createReadStream({ start, end }), response);
}

/** Who signs in next on a shared tablet must not find somebody's certificates in its browser. */
const PERSONAL = 'utenti_docs/';

function keeping({ path }: StoredFile, byToken: boolean) {
  if (path.startsWith(PERSONAL)) return 'no-store';
  // Each upload makes a token of its own, so what lies behind an address with a token never changes.
  return byToken ? 'private, max-age=31536000, immutable' : 'private, no-cache';
}

/** The one range that a player or the client package asks for; whatever else is answered with the whole file. */
function readRange(header: string | undefined, size: number) {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!first && !last) return undefined;
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start <= end ? { start, end } : 'outside';
}
