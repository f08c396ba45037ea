/*
 * Most browsers do not repeat the failed download of a module: a part of the application would be missing until the
 * page reloads. So the module's files are fetched first, since a failed `fetch` can be repeated. `import()` then finds
 * them in the browser's cache.
 */

const fetched = new Map<string, Promise<void>>();

/** The build wraps each `import()` in this function, and passes the files that the module needs. */
async function withFiles<T>(begin: () => Promise<T>, files: string[] = []): Promise<T> {
  await Promise.all(files.map((file) => loadFile(`/${file}`)));
  return begin();
}

export { withFiles as __vitePreload };

function loadFile(address: string): Promise<void> {
  const known = fetched.get(address);
  if (known) return known;
  // The page itself has already loaded some scripts and stylesheets: do not load them again.
  const isHere = document.querySelector(`[href="${address}"]:not([rel="preload"]), [src="${address}"]`);
  const file = isHere ? Promise.resolve() : address.endsWith('.css') ? addStyle(address) : readFile(address);
  fetched.set(address, file);
  file.catch(() => fetched.delete(address));
  return file;
}

async function readFile(address: string) {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${address}: ${answer.status}`);
  await answer.arrayBuffer();
}

const addStyle = (address: string) =>
  new Promise<void>((arrived, lost) => {
    const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: address });
    link.onload = () => arrived();
    link.onerror = () => {
      link.remove();
      lost(new Error(`${address} was lost.`));
    };
    document.head.append(link);
  });
