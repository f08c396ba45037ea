import { initializeApp } from 'firebase/app';
import { getMessaging, onBackgroundMessage } from 'firebase/messaging/sw';

/** The service worker: opens the application where the network does not reach, and shows push messages. */

declare const self: ServiceWorkerGlobalScope;

/** Written by the build: the files that this release consists of, and a name that changes with any of them. */
declare const RELEASE: { name: string; files: string[] };
const { name: CACHE, files: FILES } = RELEASE;

const SETTINGS = ['/__/firebase/init.json', '/deployment.json'];

/** Where the application stands; an installed one starts at its file. */
const PAGE = ['/', '/index.html'];

/** Built files carry a mark of their content in their name. */
const mayChange = (file: string) => !file.startsWith('/assets/');

/** A network that stays silent this long counts as failed: a cold room swallows packets without a word. */
const PATIENCE = 1500;

/** What newer browsers can be told: who answers for an address, so that most requests need not wake the worker. */
interface InstallEvent extends ExtendableEvent {
  addRoutes?(routes: { condition: { urlPattern: URLPatternInit }; source: Source }[]): Promise<void>;
}
type Source = 'network' | 'fetch-event' | 'race-network-and-fetch-handler' | { cacheName: string };

const route = (pathname: string, source: Source) => ({ condition: { urlPattern: { pathname } }, source });
const ANYWHERE = { hostname: '*', port: '*', pathname: '*' };

self.addEventListener('install', (event: InstallEvent) => {
  self.skipWaiting();
  event.waitUntil(keepRelease());
  event.addRoutes?.([
    route('/', 'race-network-and-fetch-handler'),
    route('/assets/*', { cacheName: CACHE }),
    ...[...FILES.filter(mayChange), ...SETTINGS].map((file) => route(file, 'fetch-event')),
    { condition: { urlPattern: ANYWHERE }, source: 'network' },
  ]);
});

async function keepRelease() {
  const cache = await caches.open(CACHE);
  await cache.addAll(
    FILES.map((file) => (mayChange(file) ? new Request(file, { cache: 'no-cache' }) : file)),
  );
  await Promise.all(SETTINGS.map(keepSettings));
}

/** A cloud project need not have both files, and may have one among those of its release. */
async function keepSettings(file: string) {
  const answer = await fetch(file, { cache: 'no-cache' });
  if (answer.ok) await keep(file, answer);
}

self.addEventListener('activate', (event) => event.waitUntil(takeOver()));

async function takeOver() {
  const names = await caches.keys();
  await Promise.all(names.filter((name) => name !== CACHE).map((name) => caches.delete(name)));
  await self.clients.claim();
}

// Whatever is not named here goes past the worker untouched: database, accounts, uploads, functions, health checks.
self.addEventListener('fetch', (event) => {
  const { origin, pathname: file } = new URL(event.request.url);
  if (event.request.method !== 'GET' || origin !== location.origin) return;
  if (!FILES.includes(file) && !SETTINGS.includes(file)) return;
  event.respondWith(mayChange(file) ? networkFirst(event, file) : cacheFirst(event, file));
});

/** As a whole: what still runs through the worker breaks off when the browser ends it, and the page stays blank. */
async function kept(file: string) {
  const answer = await caches.match(file, { cacheName: CACHE });
  return answer && new Response(await answer.blob(), answer);
}

const cacheFirst = async ({ request }: FetchEvent, file: string) => (await kept(file)) ?? fetch(request);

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
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  // Whoever has looked at the guests' menu has it open in a window of its own.
  const open = windows.find(({ url }) => PAGE.includes(new URL(url).pathname));
  await (open ? open.focus() : self.clients.openWindow('/'));
}

// The page names its cloud project in the worker's address: listeners for push messages must be there at once.
const project = Object.fromEntries(new URLSearchParams(location.search));
if (project.messagingSenderId && 'PushManager' in self) {
  try {
    onBackgroundMessage(getMessaging(initializeApp(project)), (message) =>
      console.info('Notifica push ricevuta in background:', message.messageId),
    );
  } catch (error) {
    // A project that is not set up for messages opens without a network all the same.
    console.warn('Notifiche push non disponibili:', error);
  }
}
