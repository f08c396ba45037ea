import { initializeApp } from 'firebase/app';
import { getMessaging, onBackgroundMessage } from 'firebase/messaging/sw';

/** The service worker: opens the application without a network, and shows push messages. */

declare const self: ServiceWorkerGlobalScope;

/** Written by the build: the files that this release consists of, and a name that changes with any of them. */
declare const RELEASE: { name: string; files: string[] };
const { name: CACHE, files: FILES } = RELEASE;

const SETTINGS = ['/__/firebase/init.json', '/deployment.json'];

/** The addresses of the application's page. An installed application starts at `/index.html`. */
const PAGE = ['/', '/index.html'];

/** Files in `/assets/` never change: their names contain a hash of their content. */
const mayChange = (file: string) => !file.startsWith('/assets/');

/** In ms. If the network takes longer, the cache is used: in a cold room, packets get lost without an error. */
const NETWORK_TIMEOUT = 1500;

/** Newer browsers accept routes for a service worker: these answer most requests without starting it. */
interface InstallEvent extends ExtendableEvent {
  addRoutes?(routes: { condition: { urlPattern: URLPatternInit }; source: Source }[]): Promise<void>;
}
type Source = 'network' | 'fetch-event' | 'race-network-and-fetch-handler' | { cacheName: string };

const route = (pathname: string, source: Source) => ({ condition: { urlPattern: { pathname } }, source });
const ANYWHERE = { hostname: '*', port: '*', pathname: '*' };

self.addEventListener('install', (event: InstallEvent) => {
  self.skipWaiting();
  event.waitUntil(cacheRelease());
  event.addRoutes?.([
    route('/', 'race-network-and-fetch-handler'),
    route('/assets/*', { cacheName: CACHE }),
    ...[...FILES.filter(mayChange), ...SETTINGS].map((file) => route(file, 'fetch-event')),
    { condition: { urlPattern: ANYWHERE }, source: 'network' },
  ]);
});

async function cacheRelease() {
  const cache = await caches.open(CACHE);
  await cache.addAll(
    FILES.map((file) => (mayChange(file) ? new Request(file, { cache: 'no-cache' }) : file)),
  );
  await Promise.all(SETTINGS.map(cacheSettings));
}

/** Caches a settings file. A cloud project may lack one of them, or have it among the files of the release. */
async function cacheSettings(file: string) {
  const answer = await fetch(file, { cache: 'no-cache' });
  if (answer.ok) await storeInCache(file, answer);
}

self.addEventListener('activate', (event) => event.waitUntil(deleteOldCaches()));

async function deleteOldCaches() {
  const names = await caches.keys();
  await Promise.all(names.filter((name) => name !== CACHE).map((name) => caches.delete(name)));
  await self.clients.claim();
}

// Answers only requests for the application's files and settings. All others bypass the worker: database, accounts,
// uploads, functions, health checks.
self.addEventListener('fetch', (event) => {
  const { origin, pathname: file } = new URL(event.request.url);
  if (event.request.method !== 'GET' || origin !== location.origin) return;
  if (!FILES.includes(file) && !SETTINGS.includes(file)) return;
  event.respondWith(mayChange(file) ? networkFirst(event, file) : cacheFirst(event, file));
});

/** Reads the whole file first: a stream breaks off when the browser stops the worker, and the page stays blank. */
async function fromCache(file: string) {
  const answer = await caches.match(file, { cacheName: CACHE });
  return answer && new Response(await answer.blob(), answer);
}

const cacheFirst = async ({ request }: FetchEvent, file: string) => (await fromCache(file)) ?? fetch(request);

async function networkFirst(event: FetchEvent, file: string) {
  const answer = fromNetwork(event, file);
  const timeout = new Promise<undefined>((done) => setTimeout(done, NETWORK_TIMEOUT));
  const first = await Promise.race([answer, timeout]).catch(() => undefined);
  return first ?? (await fromCache(file)) ?? answer;
}

/**
 * Returns a file from the network. Only settings are cached here: other files may already belong to a newer release.
 */
async function fromNetwork(event: FetchEvent, file: string) {
  const answer = await fetch(event.request);
  if (answer.status === 200 && SETTINGS.includes(file)) event.waitUntil(storeInCache(file, answer.clone()));
  return answer;
}

const storeInCache = async (file: string, answer: Response) => (await caches.open(CACHE)).put(file, answer);

// Runs before the handler of the messaging package, so that a click on a notification is handled only once.
self.addEventListener('notificationclick', (event) => {
  event.stopImmediatePropagation();
  event.notification.close();
  event.waitUntil(focusWindow());
});

async function focusWindow() {
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  // Ignore windows with another page, such as the guests' menu.
  const open = windows.find(({ url }) => PAGE.includes(new URL(url).pathname));
  await (open ? open.focus() : self.clients.openWindow('/'));
}

// This service worker gets the cloud settings from its own address. A file would arrive too late: the browser accepts
// listeners for push messages only at the start.
const project = Object.fromEntries(new URLSearchParams(location.search));
if (project.messagingSenderId && 'PushManager' in self) {
  try {
    onBackgroundMessage(getMessaging(initializeApp(project)), (message) =>
      console.info('Notifica push ricevuta in background:', message.messageId),
    );
  } catch (error) {
    // If push messages are unavailable, the service worker still has to make the application work offline.
    console.warn('Notifiche push non disponibili:', error);
  }
}
