import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { extname, join, sep } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import type { HttpRequest, HttpResponse, Service } from './http';
import { Refusal } from './refusal';

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};
const COMPRESSED_ALREADY = new Set(['.jpg', '.mp3', '.png', '.webp', '.woff2']);

/** The pages load nothing from other sites and cannot be framed. They create `data:` and `blob:` images themselves. */
const PAGE_HEADERS = {
  'Content-Security-Policy': [
    "default-src 'self'",
    "img-src 'self' data: blob:",
    "media-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'self'",
    "frame-ancestors 'none'",
  ].join('; '),
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'same-origin',
};

interface Page {
  type: string;
  etag: string;
  cache: string;
  compressible: boolean;
  as(encoding: Encoding): Promise<Buffer>;
}

type Encoding = 'br' | 'gzip' | 'identity';

/**
 * Serves the built pages from memory, as they were at the server's start: a new build must not mix two versions in one
 * page.
 */
export function pages(folder: string): Service {
  const all = new Map(readFolder(folder).map((name) => [encodeURI(`/${name}`), readPage(folder, name)]));
  for (const [address, page] of [...all]) {
    // The QR codes on the tables contain the address of the guests' page without `.html`.
    if (address.endsWith('.html')) all.set(address.slice(0, -'.html'.length), page);
  }
  const start = all.get('/index.html');
  if (start) all.set('/', start);
  // Browsers request `/favicon.ico` for answers that specify no icon, such as `/health`.
  const sign = all.get('/image.png');
  if (sign) all.set('/favicon.ico', sign);

  return async (request, response, url) => {
    const page = all.get(url.pathname);
    if (!page) throw new Refusal('NOT_FOUND', 'There is no such page.');
    if (request.method !== 'GET' && request.method !== 'HEAD') {
      throw new Refusal('UNIMPLEMENTED', 'A page can only be read.');
    }
    await send(page, request, response);
  };
}

async function send(page: Page, request: HttpRequest, response: HttpResponse) {
  const headers = { ...PAGE_HEADERS, ETag: page.etag, 'Cache-Control': page.cache, Vary: 'Accept-Encoding' };
  if (request.headers['if-none-match'] === page.etag) {
    response.writeHead(304, headers);
    response.end();
    return;
  }
  const encoding = page.compressible ? encodingFor(request) : 'identity';
  const content = await page.as(encoding);
  response.writeHead(200, {
    ...headers,
    'Content-Type': page.type,
    'Content-Length': content.length,
    ...(encoding === 'identity' ? {} : { 'Content-Encoding': encoding }),
  });
  if (request.method === 'HEAD') response.end();
  else response.end(content);
}

function encodingFor(request: HttpRequest): Encoding {
  const accepted = String(request.headers['accept-encoding'] ?? '');
  return /\bbr\b/.test(accepted) ? 'br' : /\bgzip\b/.test(accepted) ? 'gzip' : 'identity';
}

function readFolder(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) =>
      join(entry.parentPath, entry.name)
        .slice(folder.length + 1)
        .replaceAll(sep, '/'),
    );
}

function readPage(folder: string, name: string): Page {
  const content = readFileSync(join(folder, name));
  const extension = extname(name);
  const made = new Map<Encoding, Promise<Buffer>>([['identity', Promise.resolve(content)]]);
  return {
    type: TYPES[extension] ?? 'application/octet-stream',
    etag: `"${createHash('sha256').update(content).digest('base64url').slice(0, 22)}"`,
    // The build adds a hash to the names of its assets, so their content never changes.
    cache: name.startsWith('assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
    compressible: !COMPRESSED_ALREADY.has(extension),
    /** Returns the page in this encoding. It is compressed on the first request, in another thread, and cached. */
    as(encoding) {
      if (!made.has(encoding)) made.set(encoding, compress(content, encoding));
      return made.get(encoding)!;
    },
  };
}

const compress = (content: Buffer, encoding: Encoding) =>
  encoding === 'br'
    ? promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } })
    : promisify(gzip)(content);
