/*
 * How a part of the application arrives that is loaded when it is first needed. Most browsers ask for a module only once: one
 * that the network has lost on its way would be missing until somebody starts the page anew. So its files are fetched first,
 * which can be tried again, and the module finds them in the browser's cache.
 */

const fetched = new Map<string, Promise<void>>();

/** The build puts it around each `import()`, with the files that the part consists of. */
async function withFiles<T>(begin: () => Promise<T>, files: string[] = []): Promise<T> {
  await Promise.all(files.map((file) => arrival(`/${file}`)));
  return begin();
}

export { withFiles as __vitePreload };

function arrival(address: string): Promise<void> {
  const known = fetched.get(address);
  if (known) return known;
  // The page itself has asked for some of them.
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
