import { createPrivateKey, X509Certificate } from 'node:crypto';
import { readFileSync, unwatchFile, watchFile } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { createSecureServer, type Http2SecureServer } from 'node:http2';
import { networkInterfaces } from 'node:os';
import { CannotStart } from './cannot-start';
import { type HttpRequest, type HttpResponse, type Service, serve } from './http';
import type { Settings } from './settings';

/** Services by the prefix of their URL paths. The first match gets the request. */
export type Routes = readonly (readonly [start: string, service: Service])[];

export interface Listening {
  /** URL of the server for a browser on this machine. */
  address: string;
  /** URLs of the server for other devices. Empty unless the server listens on all network addresses. */
  otherAddresses: string[];
  stop(): Promise<void>;
}

/** Connections without any traffic are closed after this time, in ms. Pages with listeners cause traffic more often. */
const IDLE_TIMEOUT = 2 * 60_000;
/** How many requests an HTTP/2 connection may have open at once. By default, there is no limit. */
const MAX_CONCURRENT_REQUESTS = 250;
/**
 * Memory per HTTP/2 connection, in MB. With the default of 10, a slow device could not save anything while it loads a
 * month of photos. The real limit is in `backlog.ts`.
 */
const MAX_SESSION_MEMORY = 1000;

export async function listen(
  { host, port, tls }: Pick<Settings, 'host' | 'port' | 'tls'>,
  routes: Routes,
): Promise<Listening> {
  const answer = (request: HttpRequest, response: HttpResponse) => {
    // Without a listener, a disconnect could count as an uncaught exception.
    request.on('error', () => {});
    response.on('error', () => {});
    const url = addressIn(request);
    const service = routes.find(([start]) => url.pathname.startsWith(start))?.[1];
    if (service) void serve(service, request, response, url);
    else response.writeHead(404).end();
  };

  const server = tls ? secureServer(tls, answer) : createServer(answer);
  server.setTimeout(IDLE_TIMEOUT);
  const closeConnections = connectionCloser(server);

  await new Promise<void>((ready, failed) => {
    server.once('error', failed);
    server.listen(port, host, ready);
  }).catch((error: NodeJS.ErrnoException) => {
    throw new CannotStart(REASONS[error.code ?? '']?.(host, port) ?? error.message);
  });
  const bound = server.address();
  const addressAt = (name: string) =>
    `${tls ? 'https' : 'http'}://${name}:${typeof bound === 'object' ? bound?.port : port}`;
  const isOpenToAll = host === '0.0.0.0' || host === '::';
  return {
    address: addressAt(isOpenToAll || host === '127.0.0.1' ? 'localhost' : host),
    otherAddresses: isOpenToAll ? namesOnNetwork(tls).map(addressAt) : [],
    stop: () =>
      new Promise((stopped) => {
        server.close(() => stopped());
        closeConnections();
      }),
  };
}

/**
 * Returns the names or IP addresses by which other devices reach this server. With a certificate, browsers accept only
 * the names in it.
 */
function namesOnNetwork(tls: Settings['tls']): string[] {
  if (tls) {
    const { subjectAltName = '' } = new X509Certificate(readFileSync(tls.cert));
    const names = [...subjectAltName.matchAll(/(?:DNS|IP Address):([\w.-]+)(?=,|$)/g)].map(
      ([, name]) => name!,
    );
    return names.filter((name) => name !== 'localhost');
  }
  const addresses = Object.values(networkInterfaces()).flatMap((found) => found ?? []);
  return addresses
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => address);
}

/**
 * Uses HTTP/2, since browsers open only six connections to a server with HTTP/1.1. Older clients can still use
 * HTTP/1.1.
 */
function secureServer(
  files: NonNullable<Settings['tls']>,
  answer: (request: HttpRequest, response: HttpResponse) => void,
) {
  try {
    const settings = { maxConcurrentStreams: MAX_CONCURRENT_REQUESTS };
    const options = { allowHTTP1: true, settings, maxSessionMemory: MAX_SESSION_MEMORY };
    const server = createSecureServer({ ...readPair(files), ...options }, answer);
    reloadWhenRenewed(files, server);
    return server;
  } catch (error) {
    throw new CannotStart(`TLS_CERT and TLS_KEY cannot be used: ${(error as Error).message}`);
  }
}

function readPair(files: NonNullable<Settings['tls']>) {
  const [cert, key] = [readFileSync(files.cert), readFileSync(files.key)];
  // Node.js accepts a key of another type than the certificate's without an error, but no device could connect.
  if (!new X509Certificate(cert).checkPrivateKey(createPrivateKey(key)))
    throw new Error('the key is not that of the certificate');
  return { cert, key };
}

/**
 * Puts a renewed certificate to use without a restart. Its two files are replaced one after the other: until they
 * match, the old pair stays in use.
 */
function reloadWhenRenewed(files: NonNullable<Settings['tls']>, server: Http2SecureServer) {
  const renew = () => {
    try {
      server.setSecureContext(readPair(files));
    } catch (error) {
      console.error(
        `The renewed certificate cannot be used yet, the old one stays: ${(error as Error).message}`,
      );
    }
  };
  for (const file of Object.values(files)) {
    watchFile(file, { persistent: false }, renew);
    server.once('close', () => unwatchFile(file, renew));
  }
}

const REASONS: Record<string, (host: string, port: number) => string> = {
  EADDRINUSE: (_, port) =>
    `Port ${port} is taken by another program. Stop it, or set another one, such as PORT=${port + 1}.`,
  EACCES: (_, port) => `This user may not use port ${port}. Set one above 1023, such as PORT=8080.`,
  EADDRNOTAVAIL: (host) => `HOST is not an address of this machine: ${host}`,
  ENOTFOUND: (host) => `HOST is not an address of this machine: ${host}`,
};

function addressIn(request: HttpRequest): URL {
  const address = `http://server${request.url ?? '/'}`;
  return URL.canParse(address) ? new URL(address) : new URL('http://server/invalid');
}

/** Returns a function that closes all connections, so that open streams end. */
function connectionCloser(server: Server | Http2SecureServer): () => void {
  if ('closeAllConnections' in server) return () => server.closeAllConnections();
  const sockets = new Set<{ destroy(): void }>();
  server.on('secureConnection', (socket) => {
    sockets.add(socket);
    socket.once('close', () => sockets.delete(socket));
  });
  return () => {
    for (const socket of sockets) socket.destroy();
  };
}
