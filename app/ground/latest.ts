/**
 * Tells whether an answer still belongs to the latest request (race condition, stale response). When a user asks for
 * something else, the earlier answer may arrive last, and must not be shown.
 *
 *     const nextLoad = latestOnly();
 *
 *     async function load() {
 *       const isLatest = nextLoad();
 *       const found = await read();
 *       if (isLatest()) show(found);
 *     }
 *
 * Answers about a store are also outdated once the user has left it: see `stay`.
 */
export function latestOnly() {
  let latest = 0;
  return () => {
    const mine = ++latest;
    return () => mine === latest;
  };
}
