import { isFirestoreCache } from './full-device';

/*
 * Notices that the user has deleted the browsing data while the page is open. Firestore would continue with an empty
 * cache, in which the user's role stays missing. So each new cache gets an ID, and a page only uses its first cache.
 * Import this module before the page stores anything.
 */

/** The cache's ID is in the name of an empty object store, after this prefix: reading a name needs no transaction. */
const ID_PREFIX = 'zelu_cache ';

/** The ID of the page's first cache, or an empty text if an earlier release created that cache. */
let ownId: string | undefined;

let resolveCacheDeleted = () => {};

export const untilCacheIsDeleted = new Promise<void>((resolve) => {
  resolveCacheDeleted = resolve;
});

const { open } = IDBFactory.prototype;
IDBFactory.prototype.open = function (name, version) {
  const request = open.call(this, name, version);
  if (!isFirestoreCache({ name })) return request;
  request.addEventListener('upgradeneeded', ({ oldVersion }) => {
    if (!oldVersion) request.result.createObjectStore(`${ID_PREFIX}${Math.random()}`);
  });
  request.addEventListener('success', (event) => {
    const id = [...request.result.objectStoreNames].find((store) => store.startsWith(ID_PREFIX)) ?? '';
    ownId ??= id;
    if (id === ownId) return;
    // The user has deleted the browsing data, and this cache is new and empty. Keep Firestore from using it.
    event.stopImmediatePropagation();
    request.result.close();
    resolveCacheDeleted();
  });
  return request;
};
