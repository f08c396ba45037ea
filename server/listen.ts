import { createPrivateKey, X509Certificate } from 'node:crypto';
import { readFileSync, unwatchFile, watchFile } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { createSecureServer, type Http2SecureServer } from 'node:http2';
import { CannotStart } from './cannot-start';
import { type HttpRequest, type HttpResponse, type Service, serve } from './http';
import type { Settings } from './settings';

/** The services by the beginning of their addresses; the first that fits gets the request. */
export type Routes = readonly (readonly [start: string, service: Service])[];

export interface Listening {
  /** Where a browser on this machine finds the server. */
  address: string;
  stop(): Promise<void>;
}

/** A connection on which nothing moves for so long is given up. Whoever is alive says something more often. */
const SILENCE = 2 * 60_000;
/** On one connection under HTTP/2, which would let a client begin any number of them. */
const MOST_REQUESTS_AT_ONCE = 250;
/**
 * In MB, and more than ever lies waiting on one connection: `backlog.ts` sees to that. Beyond the usual 10 a slow device
 * that reads a month of photos could do nothing else meanwhile, not even save.
 */
const MOST_WAITING = 1000;

export async function listen(
  { host, port, tls }: Pick<Settings, 'host' | 'port' | 'tls'>,
  routes: Routes,
): Promise<Listening> {
  const answer = (request: HttpRequest, response: HttpResponse) => {
    // The client has gone: whoever is reading from it hears of that, and nobody else has to.
    request.on('error', () => {});
    response.on('error', () => {});
    const url = addressIn(request);
    const service = routes.find(([start]) => url.pathname.startsWith(start))?.[1];
    if (service) void serve(service, request, response, url);
    else response.writeHead(404).end();
  };

  const server = tls ? secureServer(tls, answer) : createServer(answer);
  server.setTimeout(SILENCE);
  const closeConnections = connectionsOf(server);

  await new Promise<void>((ready, failed) => {
    server.once('error', failed);
    server.listen(port, host, ready);
  }).catch((error: NodeJS.ErrnoException) => {
    throw new CannotStart(REASONS[error.code ?? '']?.(host, port) ?? error.message);
  });
  const bound = server.address();
  const name = host === '0.0.0.0' || host === '::' || host === '127.0.0.1' ? 'localhost' : host;
  return {
    address: `${tls ? 'https' : 'http'}://${name}:${typeof bound === 'object' ? bound?.port : port}`,
    stop: () =>
      new Promise((stopped) => {
        server.close(() => stopped());
        closeConnections();
      }),
  };
}

/** HTTP/2, so that a browser is not held to six connections, and HTTP/1.1 for whoever knows no other. */
function secureServer(
  files: NonNullable<Settings['tls']>,
  answer: (request: HttpRequest, response: HttpResponse) => void,
) {
  try {
    const settings = { maxConcurrentStreams: MOST_REQUESTS_AT_ONCE };
    const options = { allowHTTP1: true, settings, maxSessionMemory: MOST_WAITING };
    const server = createSecureServer({ ...readPair(files), ...options }, answer);
    takeUpRenewed(files, server);
    return server;
  } catch (error) {
    throw new CannotStart(`TLS_CERT and TLS_KEY cannot be used: ${(error as Error).message}`);
  }
}

function readPair(files: NonNullable<Settings['tls']>) {
  const [cert, key] = [readFileSync(files.cert), readFileSync(files.key)];
  // A key of another kind would be taken without a word, and then no device gets through.
  if (!new X509Certificate(cert).checkPrivateKey(createPrivateKey(key)))
    throw new Error('the key is not that of the certificate');
  return { cert, key };
}

/** The files are renewed one after the other: until they fit together, those of before stay in use. */
function takeUpRenewed(files: NonNullable<Settings['tls']>, server: Http2SecureServer) {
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

/** Open streams would keep a server from ending for as long as their pages are open. */
function connectionsOf(server: Server | Http2SecureServer): () => void {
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
