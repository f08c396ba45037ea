import { readFileSync } from 'node:fs';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { ACCOUNTS } from './accounts';
import type { Server } from './server';

// Simulates a cloud project with two servers: one for the pages, and one for the cloud's host names. Both forward their
// requests to our own server, which has the records.

export interface CloudProject {
  /** Address of the server that sends the pages. The browser also uses it as a proxy, to reach the simulated cloud. */
  address: string;
  /**
   * The JSON files that tell the pages about the cloud project, by path. If a file is set to `undefined`, the server
   * answers that it does not exist.
   */
  settings: Record<string, object | undefined>;
  close(): void;
}

const read = (name: string) => readFileSync(join(import.meta.dirname, name), 'utf8');

export async function openCloudProject(server: Server): Promise<CloudProject> {
  const certificate = read('cloud/localhost.pem');
  const cloud = createSecureServer({ key: certificate, cert: certificate }, (asked, answer) =>
    answerAsCloud(server, asked, answer),
  );
  const settings = describeProject();
  const hosting = createServer((asked, answer) => answerAsHosting(server, settings, asked, answer));
  hosting.on('connect', ({ url = '' }, connection) => {
    connection.on('error', () => connection.destroy());
    if (!CLOUD.test(url)) return connection.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
    connection.write('HTTP/1.1 200 Connection Established\r\n\r\n');
    cloud.emit('connection', connection);
  });
  await new Promise<void>((ready) => hosting.listen(0, 'localhost', ready));
  return {
    address: `http://localhost:${(hosting.address() as AddressInfo).port}`,
    settings,
    close() {
      for (const part of [hosting, cloud]) {
        part.close();
        part.closeAllConnections();
      }
    },
  };
}

export const INIT = '/__/firebase/init.json';
export const DEPLOYMENT = '/deployment.json';

const describeProject = (): CloudProject['settings'] => ({
  [INIT]: {
    apiKey: 'local',
    appId: '1:123456789012:web:abc',
    authDomain: 'demo-local.firebaseapp.com',
    messagingSenderId: '123456789012',
    projectId: 'demo-local',
    storageBucket: 'local',
  },
  [DEPLOYMENT]: { technician: ACCOUNTS.technician, region: 'europe-west1' },
});

async function answerAsHosting(
  server: Server,
  settings: CloudProject['settings'],
  asked: IncomingMessage,
  answer: ServerResponse,
) {
  const { pathname } = new URL(asked.url!, server.address);
  const given = await forward(server, pathname, asked, answer);
  const headers = { ...given.headers, ...hostingHeaders(pathname) };
  if (pathname in settings) {
    given.resume();
    const file = settings[pathname];
    answer.writeHead(file ? 200 : 404, { 'content-type': 'application/json' }).end(JSON.stringify(file));
  } else if (pathname === '/sw.js') {
    // In a build for a cloud project, `deployment.json` is on the service worker's list of files.
    const worker = (await text(given)).replace('files:[', 'files:["/deployment.json",');
    answer.writeHead(200, { ...headers, 'content-length': Buffer.byteLength(worker) }).end(worker);
  } else {
    answer.writeHead(given.statusCode!, headers);
    given.pipe(answer);
  }
}

const { hosting } = JSON.parse(read('../firebase.json')) as {
  hosting: { headers: { source: string; headers: { key: string; value: string }[] }[] };
};

/** If two rules set the same header, the later one applies. */
const hostingHeaders = (path: string) =>
  Object.fromEntries(
    hosting.headers
      .filter(({ source }) => path.startsWith(source.replace('**', '')) || source === '**')
      .flatMap(({ headers }) => headers.map(({ key, value }) => [key.toLowerCase(), value])),
  );

const CLOUD = /\.(googleapis\.com|cloudfunctions\.net):443$/;

async function answerAsCloud(server: Server, asked: IncomingMessage, answer: ServerResponse) {
  const allowed = {
    'access-control-allow-origin': asked.headers.origin ?? '*',
    'access-control-allow-headers': asked.headers['access-control-request-headers'] ?? '*',
    'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE',
    'access-control-allow-credentials': 'true',
    'access-control-expose-headers':
      'X-Goog-Upload-URL, X-Goog-Upload-Status, X-Goog-Upload-Size-Received, X-HTTP-Session-Id',
  };
  if (asked.method === 'OPTIONS') return answer.writeHead(200, allowed).end();
  const host = asked.headers.host!;
  const given = await forward(server, pathOnOurServer(host, asked.url!), asked, answer);
  const upload = given.headers['x-goog-upload-url'];
  answer.writeHead(given.statusCode!, {
    ...given.headers,
    ...allowed,
    ...(upload && { 'x-goog-upload-url': `https://${host}${upload}` }),
  });
  given.pipe(answer);
}

function pathOnOurServer(host: string, path: string) {
  if (/^(identitytoolkit|securetoken)\./.test(host)) return `/${host}${path}`;
  if (/^(firestore|firebasestorage)\./.test(host)) return path;
  return host.endsWith('.cloudfunctions.net') ? `/functions${path}` : '/not-here';
}

/** Request headers that make the server send the whole file, uncompressed, even if the browser has it in its cache. */
const WHOLE_FILE = { 'accept-encoding': 'identity', 'if-none-match': '' };

/** Forwards a request to our server. If the connection to it fails, the page's connection is closed. */
const forward = (server: Server, path: string, asked: IncomingMessage, answer: ServerResponse) =>
  new Promise<IncomingMessage>((given) => {
    const { port } = new URL(server.address);
    const headers = { ...asked.headers, ...(path === '/sw.js' && WHOLE_FILE) };
    const passed = request({ port, path, method: asked.method, headers, agent: false }, (response) => {
      response.on('error', () => answer.destroy());
      given(response);
    });
    passed.on('error', () => answer.destroy());
    answer.on('close', () => passed.destroy());
    asked.pipe(passed);
  });
