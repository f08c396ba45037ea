import { initializeApp } from 'firebase/app';
import { getMessaging, onBackgroundMessage } from 'firebase/messaging/sw';

/** The service worker: opens the application where the network does not reach, and shows push messages. */

declare const self: ServiceWorkerGlobalScope;

/** Written by the build: the files that this release consists of, and a name that changes with any of them. */
declare const RELEASE: { name: string; files: string[] };
const { name: CACHE, files: FILES } = RELEASE;

const SETTINGS = ['/__/firebase/init.json', '/deployment.json'];

/** Built files carry a mark of their content in their name. */
const neverChanges = (file: string) => file.startsWith('/assets/');

/** A network that stays silent this long counts as failed: a cold room swallows packets without a word. */
const PATIENCE = 1500;

/** An event of newer browsers, which answer the named addresses by themselves, without waking the worker. */
interface InstallEvent extends ExtendableEvent {
  addRoutes?(routes: { condition: { urlPattern: URLPatternInit }; source: Source }[]): Promise<void>;
}
type Source = 'race-network-and-fetch-handler' | { cacheName: string };

self.addEventListener('install', (event: InstallEvent) => {
  self.skipWaiting();
  event.waitUntil(keepRelease());
  event.addRoutes?.([
    { condition: { urlPattern: { pathname: '/' } }, source: 'race-network-and-fetch-handler' },
    { condition: { urlPattern: { pathname: '/assets/*' } }, source: { cacheName: CACHE } },
  ]);
});

async function keepRelease() {
  const cache = await caches.open(CACHE);
  await cache.addAll(
    [...FILES, ...SETTINGS].map((file) =>
      neverChanges(file) ? file : new Request(file, { cache: 'no-cache' }),
    ),
  );
}

self.addEventListener('activate', (event) => event.waitUntil(takeOver()));

async function takeOver() {
  const names = await caches.keys();
  await Promise.all(names.filter((name) => name !== CACHE).map((name) => caches.delete(name)));
  await self.clients.claim();
}

// Whatever is not named here goes past the worker untouched: database, accounts, uploads, functions, health checks.
self.addEventListener('fetch', (event) => {
  const { origin, pathname } = new URL(event.request.url);
  if (event.request.method !== 'GET' || origin !== location.origin) return;
  const file = pathname === '/index.html' ? '/' : pathname;
  if (FILES.includes(file) && neverChanges(file)) event.respondWith(cacheFirst(event.request, file));
  else if (FILES.includes(file) || SETTINGS.includes(file)) event.respondWith(networkFirst(event, file));
});

const kept = async (file: string) => (await caches.open(CACHE)).match(file);

const cacheFirst = async (request: Request, file: string) => (await kept(file)) ?? fetch(request);

async function networkFirst(event: FetchEvent, file: string) {
  const answer = fromNetwork(event, file);
  const silence = new Promise<undefined>((done) => setTimeout(done, PATIENCE));
  const first = await Promise.race([answer, silence]).catch(() => undefined);
  return first ?? (await kept(file)) ?? answer;
}

/**
 * Only the settings are stored on their way through. A page may belong to a newer release already, whose other
 * files are not here: the worker of that release stores them all together.
 */
async function fromNetwork(event: FetchEvent, file: string) {
  const answer = await fetch(event.request);
  if (answer.status === 200 && SETTINGS.includes(file)) event.waitUntil(keep(file, answer.clone()));
  return answer;
}

const keep = async (file: string, answer: Response) => (await caches.open(CACHE)).put(file, answer);

// Ours comes before the messaging component's own handler, so that one click does one thing.
self.addEventListener('notificationclick', (event) => {
  event.stopImmediatePropagation();
  event.notification.close();
  event.waitUntil(bringForward());
});

async function bringForward() {
  const [open] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  await (open ? open.focus() : self.clients.openWindow('/'));
}

// The page names its cloud project in the worker's address: listeners for push messages must be there at once.
const project = Object.fromEntries(new URLSearchParams(location.search));
if (project.messagingSenderId && 'PushManager' in self) {
  onBackgroundMessage(getMessaging(initializeApp(project)), (message) =>
    console.info('Notifica push ricevuta in background:', message.messageId),
  );
}
