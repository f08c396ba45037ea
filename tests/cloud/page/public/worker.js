// Caches the test page, so that it can be reloaded without a network.
const isPage = ({ method, url }) => method === 'GET' && /^\/(|assets\/.*)$/.test(new URL(url).pathname);

self.addEventListener('install', () => self.skipWaiting());
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));
self.addEventListener('fetch', (event) => {
  if (!isPage(event.request)) return;
  event.respondWith(
    fetch(event.request)
      .then(async (answer) => {
        const cache = await caches.open('page');
        await cache.put(event.request, answer.clone());
        return answer;
      })
      .catch(() => caches.match(event.request)),
  );
});
