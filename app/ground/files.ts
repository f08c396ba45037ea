import { settings } from './project';

const OF_OUR_SERVER = /^\/v0\/b\/[^/]+\/o\//;

/**
 * Today's address of a stored file. A record keeps the address of the day on which it was written, and our own
 * server may have another name by now. Only web addresses are opened: a record could hold anything.
 */
export function fileAddress(
  stored: string | null | undefined,
  ownServer: string | null = settings.own ? location.origin : null,
): string | undefined {
  if (!stored || !URL.canParse(stored)) return undefined;
  const { protocol, pathname, search, href } = new URL(stored);
  if (protocol !== 'https:' && protocol !== 'http:') return undefined;
  return ownServer && OF_OUR_SERVER.test(pathname) ? ownServer + pathname + search : href;
}
